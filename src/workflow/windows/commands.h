#pragma once

class Folfound;

/// The desktop's Workflow menu, and the check for notes that wait for the user.
void addWorkflowCommands(Folfound& desktop);
