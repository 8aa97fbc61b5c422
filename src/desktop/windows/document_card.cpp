#include "desktop/windows/document_card.h"

#include <QBoxLayout>
#include <QEvent>
#include <QPainter>
#include <QStyle>

#include "platform/values/values.h"
#include "platform/windows/pictures.h"
#include "platform/windows/theme.h"
#include "register/state.h"

namespace {

/// A sheet of paper that names the kind of file.
QPixmap filePicture(const QString& extension, int side, const QWidget& on) {
    QPixmap picture = pictures::icon("DOCUMENT").pixmap(QSize(side, side), on.devicePixelRatioF());
    QPainter painter(&picture);
    QFont font = on.font();
    font.setPixelSize(side / 6);
    font.setBold(true);
    painter.setFont(font);
    // The drawn sheet has lines of writing where the name goes.
    const QRect name(side / 4, side * 7 / 16, side / 2, side * 5 / 16);
    painter.fillRect(name, on.palette().window());
    painter.setPen(on.palette().color(QPalette::WindowText));
    painter.drawText(name, Qt::AlignCenter, extension);
    return picture;
}

/// Shows by dots that a text is longer than its place.
class Line : public QLabel {
protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, width());
        style()->drawItemText(&painter, rect(), int(alignment()), palette(), isEnabled(), shown,
                              foregroundRole());
    }
};

QString joined(const QStringList& parts) {
    QStringList filled = parts;
    filled.removeAll(QString());
    return filled.join(QStringLiteral("  \u00B7  "));
}

QString said(const QString& word, const QString& value) {
    return value.trimmed().isEmpty() ? QString() : word + ' ' + value.trimmed();
}

QString standing(const DocRecord& document, bool online) {
    const QString date =
        values::isUnset(document.ISSDATE) ? QString() : values::format(document.ISSDATE, u"dd-mmm-yyyy");
    return joined({document.ISSUE.trimmed(), document.PROJECT.trimmed(), said("issued", date),
                   online ? QString() : "its file can't be reached"});
}

}  // namespace

DocumentCard::DocumentCard(const CurrentDocument& document, QWidget* parent)
    : QWidget(parent),
      m_document(document),
      m_picture(new QLabel),
      m_title(new Line),
      m_number(new Line),
      m_state(new Line) {
    setObjectName("DetailCard");
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addStretch();
    for (QLabel* label : {m_title, m_number, m_state}) {
        label->setTextFormat(Qt::PlainText);
        label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        texts->addWidget(label);
    }
    texts->addStretch();
    QFont bold = m_title->font();
    bold.setWeight(QFont::DemiBold);
    m_title->setFont(bold);
    m_state->setForegroundRole(QPalette::PlaceholderText);

    auto* around = new QHBoxLayout(this);
    around->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
    around->setSpacing(Theme::margin);
    around->addWidget(m_picture, 0, Qt::AlignCenter);
    around->addLayout(texts, 1);

    connect(&document, &CurrentDocument::changed, this, &DocumentCard::refill);
    refill();
}

void DocumentCard::refill() {
    const bool selected = CurrentDocument::isSelected();
    m_picture->setVisible(selected);
    const DocRecord& document = glb_CurrentDoc;
    m_title->setText(selected ? document.TITLE.trimmed() : "No document is selected");
    m_number->setText(selected ? joined({document.DWGNO.trimmed(), said("Sheet", document.SHEETNO),
                                         said("Revision", document.REVDESCRIPTION)})
                               : QString());
    m_state->setText(selected ? standing(document, m_document.marks().online) : QString());
    if (selected) m_picture->setPixmap(filePicture(document.EXT.trimmed().mid(1).toUpper(), 48, *this));
}

void DocumentCard::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange && m_picture) refill();
}
