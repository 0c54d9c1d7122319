// The program's settings, and what is asked of them everywhere.
#pragma once

#include "framework/config/OLAppCfg.h"

class TQVAppCfg : public TOLAppCfg {};

// There is one for the whole program. The first call reads it, so the application must have its
// name by then.
TQVAppCfg& AppCfg();
void FreeAppCfg(); // the next call reads anew

QString GetAppVersionText(); // "QV12 V.12.1"

// The settings file of the window with this number: "Form000001234.ini".
QString GetFormIniDateiName(int code);
// The settings file of a report or import, whose number is given as text with nine digits.
QString GetReportIniDateiName(const QString& code);
// Puts the suffix in front of ".ini": a variant of one window's file.
QString AddIniSuffix(const QString& fileName, const QString& suffix);
QString GetMLTranslatorIniName();
QString GetHelpDateiName(int language);

// 0 tab, 1 ";", 2 ",", 3 space, above the character given; below 0 what the user has chosen.
QChar GetCSVDelimiter(int index = -1, QChar character = ' ');
QString GetCSVStringDelimiter(); // one character or none
