#pragma once

#include <QByteArray>
#include <QMap>
#include <QSet>
#include <map>

#include "foundation/doc_key.h"
#include "program/life/surroundings.h"
#include "register/doc_record.h"

namespace life {

/// Everything that the office keeps about its documents, as it is between two steps.
struct State {
    /// A row that hangs off a sheet.
    struct Row {
        QString number, sheet;
        std::map<QString, QString> fields{};  ///< the others, by their names in capitals

        [[nodiscard]] QString operator[](const QString& field) const {
            const auto found = fields.find(field);
            return found == fields.end() ? QString() : found->second;
        }
        bool operator==(const Row&) const = default;
        bool operator<(const Row& other) const {
            return std::tie(number, sheet, fields) < std::tie(other.number, other.sheet, other.fields);
        }
    };

    QList<DocRecord> documents;        ///< of all registers
    QMap<QString, QList<Row>> tables;  ///< "HISTORY MAIN", sorted
    /// Of the catalogue and of the equipment, with their fields: "part P-1", "item PUMP".
    QMap<QString, std::map<QString, QString>> records;
    QStringList inspections;
    QStringList sent;  ///< what the records of transmittals say has gone out, and to whom
    struct OnTray {
        DocKey document;
        bool ticked = false;
    };
    QList<OnTray> tray;  ///< the first one
    /// The documents that people were sent inside the system, by the messages that name them.
    QMap<QString, QList<DocKey>> messages;
    QMap<QString, QByteArray> files;     ///< by their machine paths
    QMap<QString, QDateTime> lastWrite;  ///< of the files
    /// The plots that people see and are sent in the place of drawings, by the machine paths of those.
    QMap<QString, QByteArray> plots;
    Surroundings surroundings;  ///< what isn't the office's

    [[nodiscard]] static State of(const QStringList& folders);

    bool operator==(const State& other) const {
        return documents == other.documents && tables == other.tables && files == other.files;
    }
    [[nodiscard]] const DocRecord* find(const DocKey& key) const;
    /// Another one's row names the same file.
    [[nodiscard]] bool sharesFile(const DocRecord& document) const;
    [[nodiscard]] QList<Row> rowsOf(const QString& table, const DocKey& document) const;
    /// Every line that somebody has written and that still stands in some file.
    [[nodiscard]] QSet<QByteArray> lines() const;

private:
    void readPlots();
};

/// By which people tell in a comment what they have seen in a file.
[[nodiscard]] QString signOf(const QByteArray& content);
/// All revisions of one sheet have the same: "BR-1001- Sht. 01".
[[nodiscard]] QString sheetOf(const DocRecord& document);
/// On a medium, from which its files may come back in place of those here.
[[nodiscard]] bool isAway(const DocRecord& document);
/// In force, perhaps only until its change is issued.
[[nodiscard]] bool isInForce(const DocRecord& document);

}  // namespace life
