// Names of the files of an output that gives each group one of its own.
#pragma once

#include <QString>

class TBaseDlgForm;
class TZNDateiEdit;

// "Liste.pdf" and 3 give "Liste_0003.pdf".
QString NumberedFileName(const QString& mainFileName, int number);

// What an earlier output left: the numbered files in a row from 1 to the first that is missing.
// "Liste_alt.pdf" and "Liste_2024.pdf" are the user's own and stay. Raises EFileError.
// An output that has just replaced some of them names the first that it hasn't.
void DeleteNumberedFiles(const QString& mainFileName, int first = 1);

// For ValidateData of files that are to be e-mailed: marks a name that would become too long with
// number and time stamp.
void CheckEMailDateiname(TBaseDlgForm& dialog, TZNDateiEdit& edit, bool uniqueFileNames);
