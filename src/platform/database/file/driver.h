#pragma once

#include <functional>

#include "platform/database/file/session.h"

namespace database::file {

/// A database that is one file.
class FileDriver final : public Driver {
public:
    ~FileDriver() override;

    void open(const QString& source, const QString& user, const QString& password) override;
    void close() override;
    [[nodiscard]] std::unique_ptr<Statement> run(const QString& statement, const Values& values) override;
    void interrupt() override;
    void begin() override;
    void commit() override;
    void rollBack() override;

    [[nodiscard]] QStringList tables() override;
    [[nodiscard]] QList<Column> columns(const QString& table) override;
    void createTable(const QString& name, const QList<Column>& columns) override;
    void addColumn(const QString& table, const Column& column) override;
    void renameColumn(const QString& table, const QString& from, const QString& to) override;
    void dropColumn(const QString& table, const QString& name) override;
    void setNullable(const QString& table, const QString& column, bool nullable) override;
    void addIndex(const QString& table, const QString& name, const QStringList& columns) override;
    void resizeColumn(const QString& table, const QString& column, int width) override;

    [[nodiscard]] QString rowKey(const QString& table) override;
    [[nodiscard]] QVariant insertedKey(const QString& table) override;
    [[nodiscard]] QString unchanged(const Column& column) const override;
    [[nodiscard]] QString onlyOne(const QString& statement) override { return statement; }
    [[nodiscard]] QString first(int rows, const QString& statement) override {
        return statement + " LIMIT " + QString::number(rows);
    }
    [[nodiscard]] qint64 draw(const QString& table, const QString& column) override;

private:
    [[nodiscard]] QVariant value(const QString& statement, const Values& values = {});
    void execute(const QString& statement, const Values& values = {});
    [[nodiscard]] bool inTransaction() const;
    /// Somebody who restores or synchronises a database puts another file in its place. What was open would
    /// go on showing the old one, and could store nothing.
    void followFile(bool writes);
    /// Makes a change of several statements as a whole, also as a part of a transaction.
    void asOne(const std::function<void()>& change);

    [[nodiscard]] Column column(const QString& table, const QString& name);
    [[nodiscard]] QString tableText(const QString& table);
    void redefine(const QString& table, const Column& column);
    void rebuild(const QString& table, const Column& numbered);

    std::shared_ptr<Session> m_session;
};

}  // namespace database::file
