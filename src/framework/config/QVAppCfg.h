// The program's only settings object, and functions that depend on it.
#pragma once

#include "framework/config/OLAppCfg.h"

class TQVAppCfg : public TOLAppCfg {};

// Returns the program's settings. Set the application's name before the first call, since the
// settings folder depends on it.
TQVAppCfg& AppCfg();
void FreeAppCfg(); // the next AppCfg() reads the settings again

QString GetAppVersionText(); // "QV12 V.12.1"

// Returns the settings file of the window with this number: "Form000001234.ini".
QString GetFormIniDateiName(int code);
// Returns the settings file of a report or import. `code` is its number with nine digits.
QString GetReportIniDateiName(const QString& code);
// Inserts the suffix before ".ini", to name the settings file of a variant of the window.
QString AddIniSuffix(const QString& fileName, const QString& suffix);
QString GetMLTranslatorIniName();
QString XMLTempFileFolder(); // for the temporary file of an XML reader
QString GetHelpDateiName(int language);

// `index` is 0 for a tab, 1 for ";", 2 for ",", 3 for a space, above 3 for `character`, and
// negative for the delimiter that the user has chosen.
QChar GetCSVDelimiter(int index = -1, QChar character = ' ');
QString GetCSVStringDelimiter(); // one character, or empty
