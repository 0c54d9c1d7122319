// Small routines for texts, numbers, field values, dates and lists in settings files.
#pragma once

#include <QDate>
#include <QString>
#include <QStringList>
#include <QVariant>

class IniFile;

// --- Parts of texts ---

// Without the quotes around it, and with each doubled quote inside as one; a text that isn't quoted
// stays as it is.
QString DequoteStr(const QString& text, QChar quote);

// The characters from the position up to the first delimiter. Positions count from 0 and end behind
// the delimiter.
QString ReadToDelim(const QString& text, int& position, const QString& delimiters);

// The next field of a line. Inside quotes a delimiter is text and a doubled quote is one quote.
// After the last field the position is behind the end of the line, and all further fields are
// empty.
QString GetCSVField(const QString& line, int& position, QChar delimiter, QChar quote);
QString GetCSVFieldTrim(const QString& line, int& position, QChar delimiter, QChar quote);

// Splits at delimiters outside quotes; the quotes stay. Empty parts count, but not an empty last
// one. Returns the number of parts. QChar() means no quotes.
int SplitStr(const QString& text, QChar delimiter, QChar quote, QStringList& list);

enum TPadMode { pmLeft = 0, pmCenter = 1, pmRight = 2 };
// Exactly so many characters: what is too long loses its end (left) or its beginning (others).
QString PadStr(const QString& text, int width, int mode);

QString RepeatAppend(const QString& text, int count);
QString TabToSemicolon(QString text);
// A name that can be a file name: without spaces and punctuation.
QString StripNameChars(const QString& text);
QString StripNameChars30(const QString& text); // at most 30 characters
// For captions that would take "&" for a keyboard mark.
QString DoubleAmpersand(QString text);

// --- Numbers ---

int HexByteToInt(const QString& text);           // two hexadecimal digits, anything else is 0
bool IsHexStr(const QString& text);              // upper case only; an empty text is one
int StrToIntVal(const QString& text, bool zero); // unreadable: 0 with the flag, else -1
template <class T>
bool IsInRange(T value, T min, T max) {
    return min <= value && value <= max;
}
QString GetErlaubteWerteText(int min, int max); // translated

// --- Field values; Null is QVariant() ---

QVariant IntToVar(int value); // 0 and below are Null
QVariant IntToVarNull(int value, bool allowZero);
int VarToInt(const QVariant& value);                 // Null or unreadable: -1
int VarToIntDef(const QVariant& value, bool zero);   // Null or unreadable: 0 with the flag, else -1
double VarToFloat(const QVariant& value);            // Null or unreadable: 0
double VarToFloatPos(const QVariant& value);         // also 0 for what is below 0
bool VarEqual(const QVariant& a, const QVariant& b); // texts without regard to case

// --- Dates and times ---

QDate DatumStrToDate(const QString& text); // "31.1.2024"; invalid when it is no date
// 0 to 99 become a year of the last hundred: this year's number and above lie in the 1900s.
int ExpandYear2(int year);
QString GetDateTimeText();  // now, as people of this system write it, with the day of the week
QString GetTimeText();      // now
QString GetDateTimeStamp(); // now, for file names: "20240131_093005007"

// --- Lists in settings files: "Count" and "Item0", "Item1" … ---

void ReadIniStringList(const IniFile& ini, const QString& section, QStringList& list);
void WriteIniStringList(IniFile& ini, const QString& section, const QStringList& list);
