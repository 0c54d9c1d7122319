// The program's only settings object, and functions that depend on it.
#pragma once

#include "framework/config/OLAppCfg.h"

class TQVAppCfg : public TOLAppCfg {};

// Returns the program's settings. The first call reads them. Set the application's name before,
// since the settings folder depends on it.
TQVAppCfg& AppCfg();
void FreeAppCfg(); // the next AppCfg() reads the settings again

QString GetAppVersionText(); // "QV12 V.12.1"

// Returns the settings file of the window with this number: "Form000001234.ini".
QString GetFormIniDateiName(int code);
// Returns the settings file of a report or import. `code` is its number with nine digits.
QString GetReportIniDateiName(const QString& code);
// Inserts the suffix before ".ini". The result names the settings file of a variant of the same
// window.
QString AddIniSuffix(const QString& fileName, const QString& suffix);
QString GetMLTranslatorIniName();
QString GetHelpDateiName(int language);

// Returns the delimiter with this index: 0 is a tab, 1 ";", 2 ",", 3 a space, and any higher index
// `character`. A negative index returns the delimiter that the user has chosen.
QChar GetCSVDelimiter(int index = -1, QChar character = ' ');
QString GetCSVStringDelimiter(); // one character, or empty
