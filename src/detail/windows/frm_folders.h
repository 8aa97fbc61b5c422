#pragma once

class QWidget;

/// Lists the folders of a project, and files the desktop's documents in them. Returns when it is closed.
void ShowFolders(QWidget* owner);
