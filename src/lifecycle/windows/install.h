#pragma once

class Installer;

void installLifeCycle(Installer& installer);
