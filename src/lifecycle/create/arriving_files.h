#pragma once

#include "register/doc_record.h"

/// A file from outside, with those that come beside it, on its way to a document.

/// Whether files of this base name are a document's.
[[nodiscard]] bool isFileOfOurs(const QString& base);
/// The same of a file that is there, by whichever drive letter somebody has got to it: projects may have one
/// of their own. That takes longer, and is for a single file.
[[nodiscard]] bool isReachedAsOurs(const QString& path);

struct ArrivingFile {
    QString source, extension;
};
/// While there is one, a person has chosen these files, and said of some that they come with no other, though
/// they have its name.
class ChosenFiles {
public:
    explicit ChosenFiles(const QStringList& files, const QStringList& apart = {});
    ~ChosenFiles();
    ChosenFiles(const ChosenFiles&) = delete;
    ChosenFiles& operator=(const ChosenFiles&) = delete;

private:
    const QStringList m_chosenBefore, m_apartBefore;
};
[[nodiscard]] bool isAmongChosen(const QString& file);
/// Whether a file that nobody has chosen comes with one of its name: a drawing with its plot and its remarks.
/// The person's own Letter.odt is no part of the Letter.pdf that somebody has sent. What the program has
/// unpacked itself belongs together.
[[nodiscard]] bool comesUnchosen(const QString& chosen, const QString& beside);
/// No document comes with more. Whoever selects it later has each of them looked into.
inline constexpr qsizetype mostBeside = 100;
/// A file and those that share its base name, less the side file and what no sender can say of his drawing.
/// Without an extension it gets the given one.
/// A Failure when there are too many, or when one beside it is a link out of the folder.
[[nodiscard]] QList<ArrivingFile> filesArrivingWith(const QString& path, const QString& otherwise = {});
/// Those that come to a new document. When the file is another document's own, what people have drawn on that
/// one stays with it, and so does the .PDF that shows it.
[[nodiscard]] QList<ArrivingFile> filesToBeginWith(const QString& path, const QString& otherwise);
/// For a file of this type that takes the place of another document's, or is its next revision. Where
/// somebody unpacks a delivery over an earlier one, the .PDF or the drawing that came with that still lies
/// beside the new file: it goes along as an earlier one.
void markEarlierFiles(QList<ArrivingFile>& arriving, const QString& type, const DocRecord& before);
/// Whether a file may lie beside the document: some send the .PDF of a drawing today, or in another folder,
/// and its .DWG next week.
[[nodiscard]] bool isOtherTypeOf(const DocRecord& document, const DocRecord& incoming);
/// The same, whatever it is called: some write the title behind the .PDF's name only. Nobody but the person
/// can tell "A-101-B Roof.pdf", which shows A-101-B.dwg, from its data sheet.
[[nodiscard]] bool mayBeOtherTypeOf(const DocRecord& document, const DocRecord& incoming);
/// Whether the document's own file still holds when this one, of another type, takes its place: both show the
/// same revision.
[[nodiscard]] bool staysBeside(const DocRecord& document, const DocRecord& incoming);
/// Whether it may be the document as somebody has got it from here, who may have written remarks into it.
[[nodiscard]] bool mayBeOursReturned(const QString& file, const DocRecord& document);
/// Whether somebody who chooses a file should be told that this one, which lies beside it under its name,
/// comes with it: not of what only describes it.
[[nodiscard]] bool isWorthTelling(const QString& beside);
/// The names of those that come with it; of many, the first.
[[nodiscard]] QStringList companionsOf(const QString& file);
/// Of an archive or a saved mail, which becomes one document whatever it holds; empty for any other file. A
/// ZIP archive with a single document has been unpacked before.
[[nodiscard]] QString noteOnWrapping(const QString& file);
/// Copies all of them to a base name, or none. With them, remarks of ours may come back that lie beside the
/// revision before.
void copyArriving(const QList<ArrivingFile>& arriving, const QString& base,
                  const std::optional<DocRecord>& before);

/// The same for a document that has files already. What has been drawn there goes to Recycle first: gives
/// what the user must be told of it, or nothing.
[[nodiscard]] QString copyOver(QList<ArrivingFile> arriving, const DocRecord& document);
