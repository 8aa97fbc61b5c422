#pragma once

class Folfound;

/// The menu entries for applications and publishing. A data set without a submission database shows only
/// "Copy to Remote Working", which serves any document.
void addSubmissionCommands(Folfound& desktop);
