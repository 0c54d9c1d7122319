// Names of the files of an output that gives each group one of its own.
#pragma once

#include <QStringList>

class QWidget;
class TBaseDlgForm;
class TZNDateiEdit;

// False for a folder, which a layout or a dialog names until the user has chosen a file.
bool IsFileName(const QString& name);

// "Liste.pdf" and 3 give "Liste_0003.pdf".
QString NumberedFileName(const QString& mainFileName, int number);

// In the folder of the last output: "Herbststaffel 2026 - Ergebnis nach Kategorien.pdf".
QString ProposedFileName(const QWidget* report, const QString& title, const QString& extension);

// For the dialog of an output: its last file, or a proposal while it has none and where the last
// one was named after another competition in the same way.
QString LastOrProposedFile(const QWidget* report, const QString& title, const QString& extension,
                           const QString& lastFile);

// E-mails need short names: leaves the competition out of a proposal that is too long for them.
QString ShortenForEMail(const QString& proposedFile, const QString& title);

// What an earlier output left: the numbered files in a row from 1 to the first that is missing.
// "Liste_alt.pdf" and "Liste_2024.pdf" are the user's own.
QStringList FindNumberedFiles(const QString& mainFileName, int first = 1);
// Raises EFileError. An output that has just replaced some of them names the first that it hasn't.
void DeleteNumberedFiles(const QString& mainFileName, int first = 1);

// For ValidateData of files that are to be e-mailed: marks a name that would become too long with
// number and time stamp.
void CheckEMailDateiname(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames);

// False when one of the files is there and the user wants to keep it.
bool ConfirmOverwrite(QWidget* owner, const QString& caption, const QStringList& files);

// The same for ValidateData, after all other checks; aborts.
void ConfirmOverwriteOrAbort(TBaseDlgForm& dialog, const QStringList& files);
