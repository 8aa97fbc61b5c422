#pragma once

class Installer;

void installSubmissions(Installer& installer);
