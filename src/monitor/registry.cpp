#include "monitor/registry.h"

#include "platform/settings/registry.h"
#include "platform/values/values.h"

namespace {

constexpr int unableToOpen = int(0x80040201), notAvailable = int(0x80040207), notCreated = int(0x80040209);

QString placeOf(quint32 root, const QString& path) {
    static const QStringList roots = {"HKEY_CLASSES_ROOT", "HKEY_CURRENT_USER", "HKEY_LOCAL_MACHINE",
                                      "HKEY_USERS"};
    const QString name = roots.value(qint64(root) - CRegistry::classesRoot);
    if (name.isEmpty()) throw Failure("Cannot Open Parent Key", failures::invalidArgument);
    return name + '\\' + path;
}

}  // namespace

QString CRegistry::place() const {
    return placeOf(m_root, m_key);
}

void CRegistry::RaiseRegistryError(const QString& member, const Failure& failure) const {
    if (Error) Error(ErrorTexts::of(failure, "Name." + member));
}

bool CRegistry::SaveRegistryValue(quint32 root, const QString& path, const QString& name,
                                  const QString& value) {
    m_root = root;  // not by setRoot, which would make the key used last under this root too
    setKey(path);
    return SetValue(name, value);
}

QString CRegistry::GetRegistryValue(quint32 root, const QString& path, const QString& name,
                                    const QString& otherwise) {
    AutoCreate = false;
    setRoot(root);
    setKey(path);
    const QString value = GetValue(name);
    return value.isEmpty() ? otherwise : value;
}

bool CRegistry::ValueExists(quint32 root, const QString& path, const QString& name) {
    return !GetRegistryValue(root, path, name, {}).isEmpty();
}

void CRegistry::setRoot(quint32 root) {
    m_root = root;
    OpenKey();
}

void CRegistry::setKey(const QString& path) {
    m_key = path;
    Refresh();
}

void CRegistry::Refresh() {
    reporting(Error, "Name.Refresh", false, [this] {
        GetKeyInfo();
        return true;
    });
}

void CRegistry::setValueCount(qint16) const {
    RaiseRegistryError("ValueCount", Failure("The Let Property is not available", notAvailable));
}

QString CRegistry::GetValue(const QString& name) const {
    for (qsizetype index = 0; index < m_names.size(); ++index)
        if (values::same(m_names[index], name)) return m_values[index];
    return {};
}

bool CRegistry::SetValue(const QString& name, const QString& text) {
    return OpenKey() && reporting(Error, "Name.SetValue", false, [&] {
               settings::setValue(place(), name, text);
               return true;
           });
}

bool CRegistry::DeleteValue(const QString& name) {
    return OpenKey() && reporting(Error, "Name.DeleteValue", false, [&] {
               const bool there = settings::value(place(), name).isValid();
               settings::removeValue(place(), name);
               GetKeyInfo();
               return there;
           });
}

bool CRegistry::Create(const QString& subKey, const QString& name, const QString& text) {
    if (subKey != m_key) m_key += '\\' + subKey;
    return reporting(Error, "Name.Create", false, [&] {
        CreateEx();
        return name.isEmpty() || text.isEmpty() || SetValue(name, text);
    });
}

qint32 CRegistry::DeleteKeyAdv(const QString& subKey) {
    return reporting(Error, "Name.DeleteKeyAdv", -1, [&] {
        const QString below = place() + '\\' + subKey;
        if (subKey.isEmpty() || !settings::hasKey(below)) return -1;
        settings::removeKey(below);
        settings::createKey(place());  // the store keeps a key that has no value only by those below it
        return 0;
    });
}

bool CRegistry::DeleteKey(const QString& subKey) {
    bool failed = false;
    const ErrorEvent before = Error;
    Error = [&](const ErrorTexts& error) {
        failed = true;
        if (before) before(error);
    };
    DeleteKeyAdv(subKey);
    Error = before;
    return !failed;
}

QString CRegistry::GetKeyHandle(quint32 root, const QString& path) {
    return reporting(Error, "Name.GetKeyHandle", QString(), [&] {
        settings::createKey(placeOf(root, path));
        return placeOf(root, path);
    });
}

bool CRegistry::OpenKey() {
    if (m_key.isEmpty() || m_root == 0) return false;
    return reporting(Error, "Name.OpenKey", false,
                     [this] { return AutoCreate ? CreateEx() != 0 : settings::hasKey(place()); });
}

int CRegistry::CreateEx() {
    try {
        if (settings::hasKey(place())) return existed;
        settings::createKey(place());
        return created;
    } catch (const Failure& failure) {
        RaiseRegistryError("CreateEx", failure);
        throw Failure("Unknown Error: " + QString::number(failure.number()), notCreated);
    }
}

void CRegistry::GetKeyInfo() {
    for (QStringList* list : {&m_names, &m_values, &m_subKeys}) list->clear();
    SubKeyCount = 0;
    if (!OpenKey()) {
        const Failure failure("Unable to open Key", unableToOpen);
        RaiseRegistryError("GetKeyInfo", failure);
        throw failure;
    }
    for (const QString& name : settings::names(place())) {
        const QVariant value = settings::value(place(), name);
        if (value.typeId() != QMetaType::QString) continue;
        m_names.append(name);
        m_values.append(value.toString());
    }
    m_subKeys = settings::keysBelow(place());
    SubKeyCount = qint16(m_subKeys.size());
}
