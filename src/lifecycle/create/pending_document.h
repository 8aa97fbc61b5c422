#pragma once

#include <QSet>

#include "config/property_sheet.h"
#include "register/doc_record.h"

/// The words that stand for a base document where the new file is a copy of one from outside.
inline const QString importedBase = QStringLiteral("[IMPORT]"), externalBase = QStringLiteral("[EXTERNAL]");

/// A numbered document that is being described before it is registered. What it came with can't be changed,
/// except its title.
class PendingDocument {
public:
    /// Completes the record: the next sheet for "-1", the file type of a given file, the file of a base
    /// document.
    explicit PendingDocument(DocRecord prepared);

    [[nodiscard]] const DocRecord& record() const { return m_record; }
    [[nodiscard]] PropertySheet subLoadDocRows() const;

    enum class Next { Nothing, ChooseFile, Refused };
    /// Takes an edit over. An empty value changes nothing. When it is refused, the user has been told.
    Next set(const QString& key, const QString& value);

    /// Takes over the number that the record got when its own was taken, with what hangs on it.
    void takeNumber(const DocRecord& renumbered);

    /// The file from outside that the document is based on; empty when there is none.
    [[nodiscard]] const QString& attached() const { return m_attached; }
    void attach(const QString& path);
    void clearAttachment();

private:
    Next subSetBaseDocument(const QString& size);
    void subSetApplication(const QString& name);
    [[nodiscard]] QStringList baseDocuments() const;

    DocRecord m_record;
    QString m_attached;
    QSet<QString> m_given;      ///< the members that had a value
    bool m_typeChosen = false;  ///< the file type was asked for, and didn't just come with a base document
};

/// The name of a base document's file in the folder BORDERS; empty when there is no such base document.
[[nodiscard]] QString GetBaseDocFile(const QString& size);

/// The folders of a project that the user may file something in, as "number,sheet,MAIN", in order.
[[nodiscard]] QStringList subLoadFoldersInProject(const QString& project);
