#pragma once

class Installer;

void installViewer(Installer& installer);
