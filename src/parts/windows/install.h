#pragma once

class Installer;

void installParts(Installer& installer);
