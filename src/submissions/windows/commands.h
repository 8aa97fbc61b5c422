#pragma once

class Folfound;

/// The menu entries for applications and publishing. A data set without a submission database shows none.
void addSubmissionCommands(Folfound& desktop);
