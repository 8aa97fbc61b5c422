#pragma once

#include <QDateTime>
#include <QString>

/// One row of a register: one sheet of one revision of a document. The members carry the names of the
/// register's columns.
struct DocRecord {
    qint16 UI = 0;
    QString USE, DWGNO, TITLE, DRGNO;
    QString FILEDESC;  ///< the file's path and name without its extension
    QString EXT;       ///< the extension with its dot
    QString PARTNO, ISSUE, APP, NOTES;
    qint16 REV = 0;
    QString REVDESCRIPTION, DRAWINGREGISTER, SHEETNO;
    QDateTime DATE, ISSDATE;
    QString PROJECT, DRAWNBY, ISSUEBY, CUSTOMER, DRGTYPE, DSIZE, MOD1;
    qint16 NOSHEET = 0;
    QString APPROVED;
    qint16 IREV = 0;
    QString TMPOS;
    bool ARCHIVE = false;
    QString SCALE, LOCATION, LOCATIONNOTE, ONLINE;
    QString DBSOURCE;  ///< the register it was read from: MAIN, ARCH or SCAN
    QString DWGFILE;   ///< FILEDESC and EXT; no column
    double TIMETAKEN = 0;
    QString SEEDFILE;
    QString VMUSER1, VMUSER2, VMUSER3, VMUSER4, VMUSER5, VMUSER6, VMUSER7, VMUSER8, VMUSER9, VMUSER10;
    QString CHECKED, VOLUME, ACTIVEWFID;

    bool operator==(const DocRecord&) const = default;
};
