#pragma once

class Installer;

void installDetail(Installer& installer);
