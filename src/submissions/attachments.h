#pragma once

#include <QStringList>
#include <chrono>

#include "platform/programs/command.h"

/// A file that came with a submission.
struct AttachmentItem {
    QString AttachName;      ///< also the name of the folder that it is expanded into
    QString AttachFileName;  ///< by which it is found
    QString FileName;        ///< the file that a compressed attachment holds
    QString Dwgno, ShtNo, title, Revd, Drgtype;
    QString ExtractedFile;  ///< the path of the attachment as it was received
    QString ExpandedFile;   ///< the path of FileName, once it has been expanded
    QString Application;    ///< the applications that it belongs to, separated by ";"
    bool Compressed = false;
};

/// The attachments of one submission. Their names come from outside and aren't trusted.
class clsAttachment {
public:
    /// The first entry with the file name, in any letter case; without a name, the one at the place from 1.
    struct Selection {
        QString AttachFileName{};
        int index = 0;
    };
    using Text = QString AttachmentItem::*;

    /// Gives the new count, or 0 with the reason in Error().
    int Add(const QString& name, const QString& extractedFile, const QString& attachFileName);
    void AddApplication(const Selection& which, const QString& application);
    bool Delete(const Selection& which);

    /// An empty item when there is no such entry.
    [[nodiscard]] AttachmentItem item(const Selection& which) const { return m_items.value(placeOf(which)); }
    /// Changes nothing when there is no such entry.
    void SetAttachValue(const Selection& which, Text member, const QString& value);
    [[nodiscard]] QStringList ReturnAttachNames(const Selection& which) const;
    [[nodiscard]] int Count() const { return int(m_items.size()); }
    [[nodiscard]] const QString& Error() const { return m_error; }

    /// Expands a cabinet into a folder of the attachment's name below the given one. True when the cabinet
    /// held the expected file.
    [[nodiscard]] bool Expand(const Selection& which, const QString& expandPath);

private:
    /// From 0; -1 for none.
    [[nodiscard]] qsizetype placeOf(const Selection& which) const;

    QList<AttachmentItem> m_items;
    QString m_error;
};

/// Runs a program out of sight, and ends it when it takes too long.
class vmTesser {
public:
    /// False when the program couldn't be started.
    [[nodiscard]] bool RunapCompletelySilentTimeOut(const programs::Command& command,
                                                    std::chrono::milliseconds limit);

    bool Terminated = false;  ///< the last program that ran was ended by force
};
