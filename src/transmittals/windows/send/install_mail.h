#pragma once

class Installer;

/// E-mail: its settings, address book and windows, and Help > Email Support.
void installMail(Installer& installer);
