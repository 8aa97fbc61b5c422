#pragma once

class Installer;

/// The Create menu, Collect New Revision, and what is dropped on the desk.
void installCreating(Installer& installer);
