#pragma once

#include <QWidget>

/// The head of the log-on window: the product's name over the lines of a drawing.
class TitleBand : public QWidget {
public:
    TitleBand(const QString& name, const QString& purpose, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};
