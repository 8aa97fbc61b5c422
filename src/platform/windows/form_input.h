#pragma once

#include <QObject>

class Form;

/// Watches what reaches the program's windows: keeps input from the blocked ones, and knows when the program
/// is being ended from outside.
class FormInput : public QObject {
    Q_OBJECT

public:
    static void watch();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    FormInput();
};
