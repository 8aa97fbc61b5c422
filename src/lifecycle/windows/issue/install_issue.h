#pragma once

class Installer;

/// Issue control, properties, access, batches and the administration programs.
void installIssueControl(Installer& installer);
