#pragma once

#include <QStringList>

#include "monitor/error_log.h"

/// One key of the settings store, with its text values and the names of the keys below it as they were when
/// it was loaded last. A failure raises Error and gives False, an empty text or -1. The store has no handles
/// and no access masks: a key is open when it is there.
class CRegistry {
public:
    enum : quint32 { classesRoot = 0x80000000, currentUser, localMachine, users };
    static constexpr int created = 1, existed = 2;

    ErrorEvent Error;
    /// Opening a key makes it when it is missing.
    bool AutoCreate = true;
    qint16 SubKeyCount = 0;

    bool SaveRegistryValue(quint32 root, const QString& path, const QString& name, const QString& value);
    /// These two turn AutoCreate off. An empty value counts as none.
    [[nodiscard]] QString GetRegistryValue(quint32 root, const QString& path, const QString& name,
                                           const QString& otherwise);
    [[nodiscard]] bool ValueExists(quint32 root, const QString& path, const QString& name);

    [[nodiscard]] quint32 Root() const { return m_root; }
    void setRoot(quint32 root);
    [[nodiscard]] const QString& Key() const { return m_key; }
    /// Loads the key.
    void setKey(const QString& path);
    void Refresh();

    [[nodiscard]] qint16 ValueCount() const { return qint16(m_names.size()); }
    void setValueCount(qint16) const;
    [[nodiscard]] QString GetName(int index) const { return m_names.value(index); }
    [[nodiscard]] QString GetSubKey(int index) const { return m_subKeys.value(index); }
    [[nodiscard]] QString GetValue(int index) const { return m_values.value(index); }
    [[nodiscard]] QString GetValue(const QString& name) const;
    bool SetValue(const QString& name, const QString& text);
    bool SetValue(int index, const QString& text) { return SetValue(GetName(index), text); }
    bool DeleteValue(const QString& name);

    /// Makes a key below this one, which is this one's from then on; with a name and a text, also that value.
    bool Create(const QString& subKey, const QString& name = {}, const QString& text = {});
    /// Removes a key with all that is below it: 0, or -1 when there is none.
    qint32 DeleteKeyAdv(const QString& subKey);
    bool DeleteKey(const QString& subKey);
    /// Makes the key when it is missing, and gives what names it in the store; empty after a failure.
    [[nodiscard]] QString GetKeyHandle(quint32 root, const QString& path);
    bool OpenKey();
    /// These two pass their failure on after Error.
    int CreateEx();
    void GetKeyInfo();

    void setDefault(const QString& text) { m_text = text; }
    [[nodiscard]] const QString& ProcdureName() const { return m_text; }

private:
    [[nodiscard]] QString place() const;
    void RaiseRegistryError(const QString& member, const Failure& failure) const;

    quint32 m_root = localMachine;
    QString m_key, m_text;
    QStringList m_names, m_values, m_subKeys;
};
