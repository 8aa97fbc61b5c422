#pragma once

#include <QFileDialog>
#include <QPointer>

#include "platform/ask/ask.h"

/// The choice of files or a folder. A window that needs more than ask::files() gives can put fields of its
/// own below the list. Paths are system paths.
class FileChooser : public QFileDialog {
    Q_OBJECT

public:
    explicit FileChooser(const ask::FileChoice& choice, QWidget* owner = nullptr);
    ~FileChooser() override;

    /// The panels stay their window's: they go back to it when the chooser is gone.
    void addFields(QWidget* panel);

    /// Shows the chooser and waits. No paths when it was cancelled.
    [[nodiscard]] QStringList run();

Q_SIGNALS:
    /// A file was selected in the list, not yet chosen.
    void browsed(const QString& path);

protected:
    void accept() override;

private:
    struct Guest {
        QPointer<QWidget> panel, home;
    };
    class QGridLayout* makeRoom(QWidget* panel);
    void chooseAsNamed(const QString& typed);
    [[nodiscard]] bool isSelectedAsTyped(const QString& typed, qsizetype selected) const;

    QList<Guest> m_guests;
};
