#include "docfiles/session/open_editors.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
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

/// An entry is the document's name, or an object with that for one whose editor has crashed.
const QString crashedOver = QStringLiteral("crashedOver");

LeftInEditor read(const QJsonValue& entry) {
    if (entry.isObject()) return {entry.toObject().value(crashedOver).toString(), true};
    return {entry.toString()};
}

}  // namespace

void noteEditor(const DocRecord& document, bool crashed) {
    QJsonObject editors = noted();
    const QString name = fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO);
    editors.insert(typeOf(document), crashed ? QJsonValue(QJsonObject{{crashedOver, name}}) : name);
    files::write(listPath(), QJsonDocument(editors).toJson());
}

void forgetEditor(const DocRecord& document) {
    QJsonObject editors = noted();
    if (editors.take(typeOf(document)).isUndefined()) return;
    editors.isEmpty() ? files::remove(listPath()) : files::write(listPath(), QJsonDocument(editors).toJson());
}

std::optional<LeftInEditor> leftInEditor(const DocRecord& document) {
    const LeftInEditor left = read(noted().value(typeOf(document)));
    return left.document.isEmpty() ? std::nullopt : std::optional(left);
}

QMap<QString, QString> leftInEditors() {
    QMap<QString, QString> documents;
    const QJsonObject editors = noted();
    for (const QString& type : editors.keys()) documents[type] = read(editors.value(type)).document;
    return documents;
}
