#pragma once

class Installer;

void installMaintenance(Installer& installer);
