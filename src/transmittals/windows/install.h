#pragma once

class Installer;

void installTransmittals(Installer& installer);
