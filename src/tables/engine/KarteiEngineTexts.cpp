// The functions of TKarteiEngine that convert values to and from the engine's text formats, and
// split texts into words for the full-text index.
#include "engine/expression/QuotedText.h"
#include "engine/fulltext/WordLists.h"
#include "engine/support/text/ValueTexts.h"
#include "tables/engine/EngineValues.h"
#include "tables/engine/KarteiEngine.h"

// --- Words ---

void TKarteiEngine::BuildWordList(const QString& tableName, const QString& fieldName,
                                  const QString& wordBuffer, TKarteiStringList& wordList,
                                  const QString& spaceChars, const QString& includeChars,
                                  bool occurrences, bool partialWords) {
    const kartei::TKarteiWordRules rules = {kartei::TextToCharSet(ToAnsi(spaceChars)),
                                            kartei::TextToCharSet(ToAnsi(includeChars)),
                                            occurrences, partialWords};
    // The engine's events go along because they hold the text and token filters, which are called
    // with the names of the table and the field.
    kartei::BuildWordList(Handle().Events, ToAnsi(tableName), ToAnsi(fieldName), ToAnsi(wordBuffer),
                          rules, wordList);
}

void TKarteiEngine::GetDefaultTextIndexParams(QStringList& stopWords, QString& spaceChars,
                                              QString& includeChars) {
    stopWords = FromAnsiList(kartei::GetDefaultTextIndexStopWords());
    // The character sets are returned as texts, the form in which BuildWordList takes them.
    spaceChars = FromAnsi(CharSetToText(kartei::GetDefaultTextIndexSpaceChars()));
    includeChars = FromAnsi(CharSetToText(kartei::GetDefaultTextIndexIncludeChars()));
}

// --- Values ---

static kartei::TKarteiDateTime ToDays(QDate date, QTime time) {
    // Counts days from 30 December 1899 and adds the time as a fraction of a day. Noon on 1
    // January 1900 gives 2 + 0.5 = 2.5. The base date must stay the one that the engine's date
    // functions use, or all dates would shift.
    return static_cast<double>(QDate(1899, 12, 30).daysTo(date)) +
           kartei::MSecsOfDayToDateTime(time.msecsSinceStartOfDay());
}

QString TKarteiEngine::QuotedSQLStr(const QString& value) {
    return FromAnsi(kartei::QuotedSQLStrOf(ToAnsi(value)));
}

QString TKarteiEngine::DateToAnsiStr(QDate value) {
    // Midnight adds no fraction, so the engine gets a whole number of days.
    return FromAnsi(kartei::DateToAnsiStr(ToDays(value, {0, 0})));
}

QString TKarteiEngine::TimeToAnsiStr(QTime value, bool militaryTime) {
    // Doesn't use ToDays, since there is no date: the value is just the fraction of the day, such
    // as 0.25 for 06:00.
    const kartei::TKarteiDateTime time = kartei::MSecsOfDayToDateTime(value.msecsSinceStartOfDay());
    return FromAnsi(kartei::TimeToAnsiStr(time, militaryTime));
}

QString TKarteiEngine::DateTimeToAnsiStr(const QDateTime& value, bool militaryTime) {
    return FromAnsi(kartei::DateTimeToAnsiStr(ToDays(value.date(), value.time()), militaryTime));
}

QDate TKarteiEngine::AnsiStrToDate(const QString& value) {
    // Goes through a full date and time and drops the time; AnsiStrToTime does the same and drops
    // the date.
    return FromEngineTime(kartei::AnsiStrToDate(ToAnsi(value))).date();
}

QTime TKarteiEngine::AnsiStrToTime(const QString& value) {
    return FromEngineTime(kartei::AnsiStrToTime(ToAnsi(value))).time();
}

QDateTime TKarteiEngine::AnsiStrToDateTime(const QString& value) {
    return FromEngineTime(kartei::AnsiStrToDateTime(ToAnsi(value)));
}

QString TKarteiEngine::BooleanToAnsiStr(bool value) {
    return FromAnsi(kartei::BooleanToAnsiStr(value));
}

bool TKarteiEngine::AnsiStrToBoolean(const QString& value) {
    return kartei::AnsiStrToBoolean(ToAnsi(value));
}

QString TKarteiEngine::FloatToAnsiStr(double value) {
    return FromAnsi(kartei::ExtendedToAnsiStr(value));
}

double TKarteiEngine::AnsiStrToFloat(const QString& value) {
    return kartei::AnsiStrToFloat(ToAnsi(value));
}

QString TKarteiEngine::CurrToAnsiStr(qint64 value) {
    // The integer is passed on unscaled, and AnsiStrToCurr returns it in the same form, so callers
    // must keep to the engine's scale for currency values.
    return FromAnsi(kartei::CurrToAnsiStr(value));
}

qint64 TKarteiEngine::AnsiStrToCurr(const QString& value) {
    return kartei::AnsiStrToCurr(ToAnsi(value));
}
