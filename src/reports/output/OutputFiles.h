// File names for outputs.
#pragma once

#include <QStringList>

class QWidget;
class TBaseDlgForm;
class TZNDateiEdit;

// Returns false if `path` is empty or only a folder.
bool HasFileName(const QString& path);

// Returns "Liste_0003.pdf" for "Liste.pdf" and 3.
QString NumberedFileName(const QString& mainFileName, int number);

// Returns a name such as "Herbststaffel 2026 - Ergebnis.pdf" in the folder of the last output.
QString ProposedFileName(const QWidget* report, const QString& title, const QString& extension);

// Returns `lastFile`, or a proposed name if it is empty. If `lastFile` was itself proposed, updates
// the competition's name in it.
QString LastOrProposedFile(const QWidget* report, const QString& title, const QString& extension,
                           const QString& lastFile);

// Removes the competition's name from a proposed file name that is too long for e-mails.
QString ShortenForEMail(const QString& proposedFile, const QString& title);

// Returns the numbered files of an earlier output, from `first` on. Ends at the first missing
// number, so that a user's own "Liste_2024.pdf" isn't included.
QStringList FindNumberedFiles(const QString& mainFileName, int first = 1);
// Deletes the numbered files that an earlier, longer output has left. `first` is the first number
// not used by the new output. Throws EFileError.
void DeleteNumberedFiles(const QString& mainFileName, int first = 1);

// Marks the edit as wrong if its file name with number and time stamp is too long for e-mails.
void CheckEMailDateinameLength(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames);

// Returns false if one of the files exists and the user wants to keep it.
bool ConfirmOverwrite(QWidget* owner, const QString& caption, const QStringList& files);

// Like ConfirmOverwrite(), but throws EAbort if the user refuses. Call it last in ValidateData().
void CheckFehlerAndConfirmOverwrite(TBaseDlgForm& dialog, const QStringList& files);
