// Small functions for texts, numbers, field values, dates and lists.
#pragma once

#include <QDate>
#include <QString>
#include <QStringList>
#include <QVariant>

class IniFile;

// --- Parts of texts ---

// Removes the quotes around a text: "a ""b""" becomes a "b". Returns other texts unchanged.
QString DequoteStr(const QString& text, QChar quote);

// Moves `position` behind the delimiter.
QString ReadToDelim(const QString& text, int& position, const QString& delimiters);

// Returns the next field and moves `position` behind it. Within quotes, a delimiter is text, and a
// doubled quote is a single one. Behind the last field, returns an empty text.
QString GetCSVField(const QString& line, int& position, QChar delimiter, QChar quote);
QString GetCSVFieldTrim(const QString& line, int& position, QChar delimiter, QChar quote);

// Splits the text at delimiters outside quotes, and returns the number of parts. Keeps quotes and
// empty parts. A delimiter at the end begins no new part. Pass QChar() as `quote` if the text has
// no quotes.
int SplitStr(const QString& text, QChar delimiter, QChar quote, QStringList& list);

enum TPadMode { pmLeft = 0, pmCenter = 1, pmRight = 2 };
// Returns exactly `width` characters. A longer text loses its end with pmLeft, otherwise its
// beginning.
QString PadStr(const QString& text, int width, int mode);

QString RepeatAppend(const QString& text, int count);
QString TabToSemicolon(QString text);
// Removes spaces and punctuation, for use as a file name.
QString StripNameChars(const QString& text);
QString StripNameChars30(const QString& text);
// Doubles "&", because a single one in a caption marks a keyboard shortcut.
QString DoubleAmpersand(QString text);

// --- Numbers ---

int HexByteToInt(const QString& text); // two hexadecimal digits; 0 for any other text
bool IsHexStr(const QString& text);    // accepts upper case only; true for an empty text
// Returns the number in the text. If there is none, returns 0 with `zeroIfUnreadable`, else -1.
int StrToIntVal(const QString& text, bool zeroIfUnreadable);
template <class T>
bool IsInRange(T value, T min, T max) {
    return min <= value && value <= max;
}
QString GetErlaubteWerteText(int min, int max); // translated

// --- Field values; Null is QVariant() ---

QVariant IntToVar(int value); // Null for 0 and negative values
QVariant IntToVarNull(int value, bool allowZero);
QVariant DateTimeOrNull(const QDateTime& time); // Null if the time is invalid
int VarToInt(const QVariant& value);            // Null or unreadable: -1
// Null or unreadable: 0 with `zeroIfUnreadable`, otherwise -1.
int VarToIntDef(const QVariant& value, bool zeroIfUnreadable);
double VarToFloat(const QVariant& value);            // Null or unreadable: 0
double VarToFloatPos(const QVariant& value);         // Null, unreadable or negative: 0
bool VarEqual(const QVariant& a, const QVariant& b); // ignores the letter case of texts

// --- Dates and times ---

QDate DatumStrToDate(const QString& text); // "31.1.2024"; invalid if the text is no date
// Expands a two-digit year to one of the last 100 years: in 2026, 25 means 2025, and 26 means 1926.
int ExpandYear2(int year);
QString GetDateTimeText();  // now, in the system's format, with the day of the week
QString GetTimeText();      // now
QString GetDateTimeStamp(); // now, for file names: "20240131_093005007"

// --- Lists in settings files: "Count" and "Item0", "Item1" … ---

void ReadIniStringList(const IniFile& ini, const QString& section, QStringList& list);
void WriteIniStringList(IniFile& ini, const QString& section, const QStringList& list);
