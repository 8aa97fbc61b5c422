#include "parts/lookup_tables.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"

namespace {

QStringList keysOf(const QString& name, const QString& column, const QString& what) {
    QStringList keys;
    const auto read = [&] {
        const BorrowedTable table(name, "PARTSDB");
        const QString key = database::Connection::quoted(column);
        auto row = table->read("SELECT DISTINCT " + key + " FROM " + table.quoted() + " ORDER BY " + key);
        while (row.next()) keys.append(fnSafeTrim(row.text(0)));
    };
    attempt("Error Loading Part " + what + ' ', read, ask::Icon::Exclamation);
    keys.removeAll(QString());
    keys.removeDuplicates();
    return keys;
}

}  // namespace

QStringList LoadPartGroups() {
    return keysOf("GROUPTBL", "GroupName", "Groups");
}

QStringList LoadPartColours() {
    return keysOf("COLOURTBL", "Colour", "Colours");
}

QStringList LoadPartMaterials() {
    return keysOf("MATERIALTBL", "Material", "Materials");
}

QStringList LoadPartSuppliers() {
    return keysOf("SUPPLIERTBL", "SupplierID", "Suppliers");
}

QStringList LoadPartUnitCodes() {
    return keysOf("UNITTBL", "Unitcode", "Unit Codes");
}

std::function<QStringList()> partChoices(const QString& column) {
    static const QHash<QString, std::function<QStringList()>> loaders = {{"GROUP", LoadPartGroups},
                                                                         {"COLOUR", LoadPartColours},
                                                                         {"MATERIAL", LoadPartMaterials},
                                                                         {"SUPPLIERID", LoadPartSuppliers},
                                                                         {"UNITCODE", LoadPartUnitCodes}};
    return loaders.value(column);
}
