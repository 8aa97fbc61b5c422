#include "viewer/file_settings.h"

#include <QFile>
#include <QXmlStreamReader>

#include "foundation/logs.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/xml_fields.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/values.h"
#include "platform/xml/xml.h"

namespace {

const QString rootName = QStringLiteral("Vellumark_Viewer_Settings");
constexpr int formatVersion = 8;
/// Of what is read of a file. Another than ours may have the name, and any size.
constexpr qint64 longest = 64 << 10;
/// Begins the names of what earlier versions didn't write.
constexpr char newer[] = "Calibrated";

using Values = clsRxViewSettings::Values;

/// Calls a function with the name, the type and the member of each value, in the order of the file.
template <class Visit>
void forEachField(const Visit& visit) {
    visit("MeasureUnit", "STRING", &Values::MeasureUnit);
    visit("CustomUnitName", "STRING", &Values::CustomUnitName);
    visit("Rotation", "LONG", &Values::Rotation);
    visit("MeasurePrecision", "LONG", &Values::MeasurePrecision);
    visit("MeasureType", "LONG", &Values::MeasureType);
    visit("MeasureUseFileDPI", "LONG", &Values::MeasureUseFileDPI);
    visit("MeasureResolution", "DOUBLE", &Values::MeasureResolution);
    visit("Calibration", "DOUBLE", &Values::Calibration);
    visit("CalibratedFile", "STRING", &Values::CalibratedFile);
    visit("CalibratedPages", "STRING", &Values::CalibratedPages);
}

void take(const QString& text, QString& value) {
    value = fnXMLUnescape(text);
}
void take(QString text, double& value) {
    value = values::number(text.replace(u',', u'.'));
}
void take(QString text, int& value) {
    value = values::toInt32(values::number(text.replace(u',', u'.')));
}

/// The name of a file's first element; empty for what can't be read or is no XML.
QString rootOf(const QString& path) {
    QXmlStreamReader content(ordinary::beginning(files::native(path), longest));
    content.setEntityExpansionLimit(0);  // a stranger's file may have them make up millions of letters
    return content.readNextStartElement() ? content.name().toString() : QString();
}

QString centralFolder() {
    return glb_strCentralPath.trimmed() + "\\ViewSet\\";
}

void logged(const char* routine, const std::function<void()>& step) {
    try {
        step();
    } catch (const Failure& failure) {
        WriteErrorLog(routine, failure, "Unknown Error");
    }
}

/// The size and the date of a file; empty if it isn't there.
QString stateOf(const QString& path) {
    if (path.isEmpty() || !files::exists(path)) return {};
    return QString::number(files::size(path)) + ' ' +
           files::modified(path).toUTC().toString(QStringLiteral("yyyy-MM-dd hh:mm:ss"));
}

void readFields(const QString& path, Values& into) {
    const QDomElement root = xml::parse(files::read(path, longest)).documentElement();
    if (root.tagName() != rootName) throw Failure(path + " is no viewer settings file");
    forEachField([&](const char* name, const char*, auto member) {
        logged("clsRxViewSettings.Read", [&] {
            const QDomElement element = root.elementsByTagName(name).at(0).toElement();
            if (element.isNull() && QByteArrayView(name).startsWith(newer)) return void(into.*member = {});
            if (element.isNull()) throw Failure(path + " has no " + name);
            take(element.text(), into.*member);
        });
    });
}

}  // namespace

bool isViewerSettings(const QString& path) {
    return ::values::same(GetExtension(path).trimmed(), u".XML") && rootOf(path) == rootName;
}

QString clsRxViewSettings::SettingsFileName() const {
    if (m_viewFile.isEmpty()) return {};
    const FilePathParts parts = SplitFilePath(m_viewFile);
    const QString name = parts.name + ".XML", beside = SplitPath(m_viewFile).folder + name;
    const bool central = m_of == Of::FileFromOutside || ::values::same(parts.extension, u".XML") ||
                         fnIsRemovableDrive(SplitPathRoot(m_viewFile).root) ||
                         (files::exists(beside) && rootOf(beside) != rootName);
    return central ? centralFolder() + name : beside;
}

bool clsRxViewSettings::isOutdated(const QString& path) const {
    if (values.MeasureType != calibrated || m_shown.isEmpty()) return false;
    if (!values.CalibratedFile.isEmpty()) return values.CalibratedFile != m_shown;
    return files::modified(m_viewFile) > files::modified(path);
}

void clsRxViewSettings::Read() {
    logged("clsRxViewSettings.Read", [&] {
        m_shown = stateOf(m_viewFile);
        const QString path = SettingsFileName();
        if (path.isEmpty() || !files::exists(path)) return;
        readFields(path, values);
        if (isOutdated(path)) values.MeasureType = outdated;
    });
    m_stored = values;
}

void clsRxViewSettings::Save() {
    logged("clsRxViewSettings.Save", [&] {
        const QString path = SettingsFileName();
        // A colleague may have moved or deleted it meanwhile. Left alone, these would be in the next one's
        // way.
        if (path.isEmpty() || !files::exists(m_viewFile)) return;
        const bool exists = files::exists(path);
        if (exists && values == m_stored) return;
        if (values.MeasureType == calibrated &&
            (m_stored.MeasureType != calibrated || values.Calibration != m_stored.Calibration))
            values.CalibratedFile = m_shown;
        Values merged = values;
        if (exists) {
            if (const QString root = rootOf(path); !root.isEmpty() && root != rootName)
                throw Failure(path + " is no viewer settings file");
            logged("clsRxViewSettings.Read", [&] { readFields(path, merged); });
        }
        if (merged.MeasureType == outdated) merged.MeasureType = byFile;
        QDomDocument document;
        const QDomNode root = document.appendChild(document.createElement(rootName));
        AddXmlFieldElement(document, root, "Version", formatVersion, "INTEGER");
        forEachField([&](const char* name, const char* type, auto member) {
            const Values& source = values.*member == m_stored.*member ? merged : values;
            AddXmlFieldElement(document, root, name, source.*member, type);
        });
        if (path.startsWith(centralFolder())) files::createFolder(centralFolder().chopped(1));
        xml::save(document, path);
        m_stored = values;
    });
}
