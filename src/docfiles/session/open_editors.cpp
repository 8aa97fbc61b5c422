#include "docfiles/session/open_editors.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "docfiles/file_moves.h"
#include "foundation/text.h"

namespace {

QString listPath() {
    return localFile("EDITORS.JSN");
}

QString typeOf(const DocRecord& document) {
    return fnSafeTrim(document.EXT).toUpper();
}

QJsonObject noted() {
    return files::exists(listPath()) ? QJsonDocument::fromJson(files::read(listPath())).object()
                                     : QJsonObject();
}

}  // namespace

void noteEditor(const DocRecord& document) {
    QJsonObject editors = noted();
    editors.insert(typeOf(document),
                   QString(fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO)));
    files::write(listPath(), QJsonDocument(editors).toJson());
}

void forgetEditor(const DocRecord& document) {
    QJsonObject editors = noted();
    if (editors.take(typeOf(document)).isUndefined()) return;
    editors.isEmpty() ? files::remove(listPath()) : files::write(listPath(), QJsonDocument(editors).toJson());
}

std::optional<QString> leftInEditor(const DocRecord& document) {
    const QJsonValue name = noted().value(typeOf(document));
    return name.isString() ? std::optional(name.toString()) : std::nullopt;
}

QMap<QString, QString> leftInEditors() {
    QMap<QString, QString> documents;
    for (const auto& [type, name] : noted().toVariantMap().asKeyValueRange())
        documents[type] = name.toString();
    return documents;
}
