#pragma once

#include <QLabel>

#include "desktop/current_document.h"

/// The current document at a glance: a picture of its file, what it is called and where it stands. It follows
/// the current document by itself.
class DocumentCard : public QWidget {
    Q_OBJECT

public:
    explicit DocumentCard(const CurrentDocument& document, QWidget* parent = nullptr);

protected:
    void changeEvent(QEvent* event) override;

private:
    void refill();

    const CurrentDocument& m_document;
    QLabel *m_picture, *m_title, *m_number, *m_state;
};
