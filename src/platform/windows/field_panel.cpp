#include "platform/windows/field_panel.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QGridLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QTextEdit>

#include "platform/windows/theme.h"

ShownText::ShownText(QWidget* parent) : QLineEdit(parent) {
    setReadOnly(true);
    QPalette flat;
    flat.setBrush(QPalette::Base, Qt::NoBrush);
    setPalette(flat);
    connect(this, &QLineEdit::textChanged, this, [this] { setCursorPosition(0); });
}

void ShownText::mouseReleaseEvent(QMouseEvent* event) {
    QLineEdit::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton && !hasSelectedText()) Q_EMIT clicked();
}

FieldPanel::FieldPanel(int columns, QWidget* parent)
    : QWidget(parent), m_grid(new QGridLayout(this)), m_columns(columns) {
    m_grid->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
    m_grid->setHorizontalSpacing(Theme::gap + 2);
    m_grid->setVerticalSpacing(Theme::gap);
    for (int i = 0; i < columns; ++i) m_grid->setColumnStretch(2 * i + 1, 1);
}

void FieldPanel::add(QWidget* control, const QString& tag, bool wide) {
    if (wide && m_next % m_columns) m_next += m_columns - m_next % m_columns;
    const int row = m_next / m_columns, column = 2 * (m_next % m_columns);
    m_next += wide ? m_columns : 1;

    const bool tall = qobject_cast<QAbstractScrollArea*>(control);
    // A tab belongs to the keyboard's way through the fields, not into a text.
    if (auto* text = qobject_cast<QPlainTextEdit*>(control)) text->setTabChangesFocus(true);
    if (auto* text = qobject_cast<QTextEdit*>(control)) text->setTabChangesFocus(true);
    m_grid->addWidget(control, row, column + 1, 1, wide ? -1 : 1);
    if (tall) m_grid->setRowStretch(row, 1);
    if (qobject_cast<QAbstractButton*>(control)) return setTag(control, tag);

    auto* label = new QLabel(this);
    label->setBuddy(control);
    label->setTextFormat(Qt::PlainText);
    m_tags.insert(control, label);
    m_grid->addWidget(label, row, column, tall ? Qt::AlignTop : Qt::AlignVCenter);
    setTag(control, tag);
}

void FieldPanel::setTag(QWidget* control, const QString& tag) {
    if (QLabel* label = m_tags.value(control)) label->setText(tag);
    if (auto* button = qobject_cast<QAbstractButton*>(control)) button->setText(tag);
    control->setAccessibleName(QString(tag).remove(QLatin1Char('&')).trimmed());
}

void FieldPanel::setFieldVisible(QWidget* control, bool visible) {
    control->setVisible(visible);
    if (QLabel* label = m_tags.value(control)) label->setVisible(visible);
}
