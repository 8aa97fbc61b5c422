#pragma once

#include <QProgressBar>

/// How far a long operation has come, with a caption on it. A click, or Space when it has the focus, asks the
/// operation to stop; whether it does is the operation's business.
class ProgressPanel : public QProgressBar {
    Q_OBJECT

public:
    explicit ProgressPanel(const QString& name, QWidget* parent = nullptr);

    /// Percent.
    [[nodiscard]] int fill() const { return value(); }
    void setFill(double percent);
    void setCaption(const QString& caption);

Q_SIGNALS:
    void clicked();

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
};
