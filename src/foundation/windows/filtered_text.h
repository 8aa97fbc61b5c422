#pragma once

#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>

#include "foundation/text.h"

/// A text that may end up in files of lines and commas: it takes neither these nor quotes, also when it is
/// pasted. Where a pasted line ends, a space keeps the words apart, and so it does with the figures of "1,5".
class FilteredText : public QPlainTextEdit {
public:
    bool filtered = true;
    QString allowed;  ///< all the same

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (const QString typed = event->text(); !typed.isEmpty()) {
            const int at = textCursor().position(), refusedAt = std::exchange(m_refusedAt, -1);
            if (refuses(typed.front())) {
                m_refusedAt = at;
                return event->ignore();  // it may still press a button: Enter then means OK
            }
            if (at == refusedAt && typed.front().isDigit() && document()->characterAt(at - 1).isDigit())
                insertPlainText(" ");
        }
        QPlainTextEdit::keyPressEvent(event);
    }
    void insertFromMimeData(const QMimeData* source) override {
        if (!filtered) return QPlainTextEdit::insertFromMimeData(source);
        QString text = source->text().replace("\r\n", " ");
        for (const char sign : {'\r', '\n', '\t'}) text.replace(sign, ' ');
        for (qsizetype at = text.size() - 1; at >= 0; --at)
            if (refuses(text[at])) {
                const bool isInFigures =
                    at > 0 && text[at - 1].isDigit() && at + 1 < text.size() && text[at + 1].isDigit();
                text.replace(at, 1, isInFigures ? " " : "");
            }
        insertPlainText(text);
    }

private:
    [[nodiscard]] bool refuses(QChar sign) const {
        return filtered && KeyFilterDelimitersQuotes(sign) && !allowed.contains(sign);
    }

    int m_refusedAt = -1;  ///< where the last key was refused
};
