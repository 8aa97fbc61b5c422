#pragma once

class QWidget;

/// A report with a grid in it, in a window of its own.
void showReport(QWidget* owner);
