#pragma once

#include <QAbstractItemView>
#include <QJsonArray>
#include <QJsonObject>
#include <QPointer>
#include <optional>

#include "places.h"

/// Everything there is to press in one window, popup or box, for a test that goes through a program without
/// knowing what it will meet. Of long lists the first rows stand for the others.
class Things {
public:
    void look(QWidget& window);
    [[nodiscard]] bool none() const { return m_things.isEmpty(); }

    /// {"window", "kind", "text", "focus", "at", "status", "rows", "things": [{"name", "kind", "value"}]}; a
    /// thing's number is its place there, "at" is the name of the one that keys go to, and the rows are the
    /// current ones of its lists.
    [[nodiscard]] const QJsonObject& seen() const { return m_seen; }
    /// Nothing when it has gone meanwhile.
    [[nodiscard]] std::optional<Place> at(int number) const;

private:
    void add(const QString& name, const QString& kind, const Place& place, const QString& value = {});
    void addAllIn(QWidget& area);
    void addEntries(QWidget& menu, const QString& kind);
    void addCellsOf(QAbstractItemView& list);
    bool addControl(QWidget& control);

    struct Thing {
        Place place;
        QPointer<QWidget> widget;
        QPersistentModelIndex cell;
    };
    QList<Thing> m_things;
    QJsonArray m_names;
    QJsonObject m_rows;  ///< the current ones of the lists
    QString m_pages;     ///< the tabs that are in front
    QJsonObject m_seen;
};

/// Where one of these windows says a word: in a control, anywhere in a list, or as a tool tip.
[[nodiscard]] QJsonArray placesOf(const QString& word, const QWidgetList& windows);
