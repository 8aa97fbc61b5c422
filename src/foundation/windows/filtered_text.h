#pragma once

#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>

#include "foundation/text.h"

/// A text that may end up in files of lines and commas: it takes neither these nor quotes, also when it is
/// pasted. Where a pasted line ends, a space keeps the words apart.
class FilteredText : public QPlainTextEdit {
public:
    bool filtered = true;
    QString allowed;  ///< all the same

protected:
    void keyPressEvent(QKeyEvent* event) override {
        // What the box doesn't take may still press a button: Enter then means OK.
        if (!event->text().isEmpty() && refuses(event->text().front())) return event->ignore();
        QPlainTextEdit::keyPressEvent(event);
    }
    void insertFromMimeData(const QMimeData* source) override {
        if (!filtered) return QPlainTextEdit::insertFromMimeData(source);
        QString text = source->text().replace("\r\n", " ");
        for (const char sign : {'\r', '\n', '\t'}) text.replace(sign, ' ');
        insertPlainText(text.removeIf([this](QChar sign) { return refuses(sign); }));
    }

private:
    [[nodiscard]] bool refuses(QChar sign) const {
        return filtered && KeyFilterDelimitersQuotes(sign) && !allowed.contains(sign);
    }
};
