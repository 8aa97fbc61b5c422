#pragma once

class Installer;

void installDesktop(Installer& installer);
