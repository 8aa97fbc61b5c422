#include "foundation/paths.h"
#include "platform/ask/ask.h"
#include "platform/drawing/comparison.h"
#include "platform/windows/progress_panel.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/vm2k_view.h"

/// Several documents on top of each other. A comparison begins when all of its files have been read.

void Vm2kView::compareDocuments(const QList<DocRecord>& documents) {
    showDocument(documents.first(), true);
    m_toCompare = documents.mid(1);
    openNextCompared();
    menus()["mnuViewFolder"].setEnabled(false);
    compare();
}

bool Vm2kView::isRead(const QString& path) const {
    return m_settings.contains(path.toUpper()) || m_unreadable.contains(path.toUpper());
}

/// Each file has a reader of its own, and a workstation has room for some of them.
void Vm2kView::openNextCompared() {
    constexpr int atOnce = 6;
    const auto beingRead = [this] {
        const QStringList files = m_view->files();
        return std::count_if(files.begin(), files.end(),
                             [this](const QString& path) { return !isRead(path); });
    };
    while (!m_toCompare.isEmpty() && beingRead() < atOnce) {
        QList<DocRecord> rest = std::exchange(m_toCompare, {});
        showDocument(rest.takeFirst(), false);
        m_toCompare = rest;
    }
}

void Vm2kView::stopComparing() {
    m_wantsComparison = false;
    m_toCompare.clear();
    m_progress->hide();
    tell("The comparison was stopped");
}

void Vm2kView::compare() {
    if (m_view->files().size() < 2) {
        ask::message("You must have more than one document to perform a compare", ask::Icon::Information);
        return;
    }
    m_wantsComparison = true;
    compareWhenRead();
}

/// Only then is it known how each file is turned.
void Vm2kView::compareWhenRead() {
    if (!m_wantsComparison) return;
    openNextCompared();
    m_wantsComparison = true;
    const QStringList files = m_view->files();
    const auto read =
        std::count_if(files.begin(), files.end(), [this](const QString& path) { return isRead(path); });
    const auto all = files.size() + m_toCompare.size();
    m_progress->setFill(100.0 * double(read) / double(std::max<qsizetype>(all, 1)));
    m_progress->setCaption(QString("%1 of %2 read").arg(read).arg(all));
    m_progress->setVisible(read < all);
    if (files.size() < 2 || read < all) return;
    m_wantsComparison = false;

    const auto entry = [](const QColor& colour, const QString& text) {
        return QStringLiteral("<span style='color:%1'>\u25A0</span>&nbsp;%2")
            .arg(colour.name(), text.toHtmlEscaped());
    };
    const QString shared = files.size() == 2 ? "In both" : "In all";
    QStringList entries{entry(drawing::sharedColour(), shared),
                        entry(drawing::recolouredColour(), shared + ", other colour")};
    for (int n = 0; n < files.size(); ++n) {
        const DocRecord* document = documentOf(files[n]);
        entries += entry(drawing::comparedColour(n),
                         "Only in " + (document ? nameOf(*document) : GetFileNameOfPath(files[n])));
    }
    m_comparedLegend = entries.join(" &nbsp; &nbsp; ");
    m_view->Compare();
}

QString Vm2kView::legend() const {
    return m_view->currentFile() == DrawingView::comparison ? m_comparedLegend : QString();
}
