#pragma once

#include <QHash>
#include <QToolButton>

#include "desktop/windows/desk_context.h"

/// The colour key: which colour the rows below a document have, one small button a kind. A click shows the
/// rows of that kind below the selected document.
class KeyPanel : public QWidget {
    Q_OBJECT

public:
    explicit KeyPanel(const DeskContext& context, QWidget* parent = nullptr);

    void showState(const desk::Situation& now);

private:
    const desk::Commands& m_commands;
    QHash<QString, QToolButton*> m_buttons;
};
