#pragma once

#include "foundation/doc_key.h"

/// A list of register documents in one text, as workflow notes, messages and transmittals store it:
/// "number,sheet,register;number,sheet,register". Keys are trimmed, an empty register is MAIN, and letter
/// case doesn't matter.
class DocKeyList {
public:
    DocKeyList() = default;
    explicit DocKeyList(const QList<DocKey>& keys);
    [[nodiscard]] QString text() const;

    /// Exactly this key: "01" is not in a list that holds "101".
    [[nodiscard]] bool contains(const DocKey& key) const;
    /// The same in any register.
    [[nodiscard]] bool containsSheet(const QString& number, const QString& sheet) const;
    /// False for a key that is there already, and for one that can't be listed: no document ("...."), or a
    /// number with a separator in it.
    bool add(const DocKey& key);
    /// Removes every occurrence. False when there was none.
    bool remove(const DocKey& key);

    [[nodiscard]] const QList<DocKey>& keys() const { return m_keys; }
    [[nodiscard]] bool isEmpty() const { return m_keys.isEmpty(); }
    [[nodiscard]] qsizetype size() const { return m_keys.size(); }
    [[nodiscard]] auto begin() const { return m_keys.begin(); }
    [[nodiscard]] auto end() const { return m_keys.end(); }

    /// A LIKE pattern that narrows a search to the rows whose list may hold this sheet. It matches others
    /// too: check each row with contains().
    [[nodiscard]] static QString likePattern(const QString& number, const QString& sheet);

private:
    friend DocKeyList ParseDocList(const QString& text);

    QList<DocKey> m_keys;
};

/// Skips items that are no key. A key that the text has twice stays twice.
[[nodiscard]] DocKeyList ParseDocList(const QString& text);
