#pragma once

class Installer;

void installWorkflow(Installer& installer);
