// File names for outputs, including those that write a separate file for each group.
#pragma once

#include <QStringList>

class QWidget;
class TBaseDlgForm;
class TZNDateiEdit;

// Returns false if `name` is a folder. Layouts and dialogs hold a folder until the user has chosen
// a file.
bool IsFileName(const QString& name);

// Returns "Liste_0003.pdf" for "Liste.pdf" and 3.
QString NumberedFileName(const QString& mainFileName, int number);

// Returns a name in the folder of the last output, such as "Herbststaffel 2026 - Ergebnis nach
// Kategorien.pdf".
QString ProposedFileName(const QWidget* report, const QString& title, const QString& extension);

// Returns the file name that the dialog of an output shows first: the last file if there is one, or
// else a proposal. If the last file has a proposed name with another competition, replaces the
// competition.
QString LastOrProposedFile(const QWidget* report, const QString& title, const QString& extension,
                           const QString& lastFile);

// Removes the competition from a proposed name that is too long for e-mails.
QString ShortenForEMail(const QString& proposedFile, const QString& title);

// Returns the numbered files of an earlier output, from `first` to the last before a gap. Files
// such as "Liste_alt.pdf" and "Liste_2024.pdf" belong to the user and aren't included.
QStringList FindNumberedFiles(const QString& mainFileName, int first = 1);
// Deletes these files. Throws EFileError. If an output has just replaced some of them, pass the
// first number that it hasn't used.
void DeleteNumberedFiles(const QString& mainFileName, int first = 1);

// Call it in ValidateData if the files will be e-mailed. Marks a name as an error if it would be
// too long with number and time stamp.
void CheckEMailDateiname(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames);

// Returns false if one of the files exists and the user wants to keep it.
bool ConfirmOverwrite(QWidget* owner, const QString& caption, const QStringList& files);

// Does the same in ValidateData, but aborts instead of returning false. Call it after all other
// checks.
void ConfirmOverwriteOrAbort(TBaseDlgForm& dialog, const QStringList& files);
