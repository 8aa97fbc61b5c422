#include "foundation/read_together.h"

#include "foundation/connections.h"

void readTogether(const QList<TableQuestion>& questions,
                  const std::function<void(qsizetype question, const database::Reader& row)>& visit) {
    QMap<int, QList<qsizetype>> places;  // by their database
    for (qsizetype at = 0; at < questions.size(); ++at)
        places[singleDatabase() ? 0 : int(databaseOfAlias(questions[at].alias).value_or(LogicalDb::Main))]
            .append(at);
    for (const QList<qsizetype>& some : std::as_const(places)) {
        std::list<BorrowedTable> tables;
        QStringList statements;
        database::Values values;
        for (const qsizetype at : some) {
            const TableQuestion& one = questions[at];
            tables.emplace_back(one.table, one.alias);
            statements += "SELECT " + one.columns + "," + QString::number(at) + " FROM " +
                          tables.back().quoted() + " WHERE " + one.condition;
            values += one.values;
        }
        auto row = tables.front()->read(statements.join(" UNION ALL "), values);
        while (row.next()) visit(qsizetype(row.integer(row.columns() - 1)), row);
    }
}

QList<bool> rowsAreThere(QList<TableQuestion> questions) {
    for (TableQuestion& one : questions) one.columns = "COUNT(*)";
    QList<bool> there(questions.size());
    readTogether(questions, [&](qsizetype question, const database::Reader& row) {
        there[question] = row.integer(0) > 0;
    });
    return there;
}
