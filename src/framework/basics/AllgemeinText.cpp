#include "framework/basics/AllgemeinText.h"

#include "framework/basics/ProgramLocale.h"
#include "framework/basics/ZNML.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QDateTime>
#include <QLocale>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

// --- Parts of texts ---

QString DequoteStr(const QString& text, QChar quote) {
    if (text.size() < 2 || !text.startsWith(quote) || !text.endsWith(quote)) return text;
    return text.mid(1, text.size() - 2).replace(QString(2, quote), QString(quote));
}

QString ReadToDelim(const QString& text, int& position, const QString& delimiters) {
    QString result;
    while (position < text.size()) {
        const QChar c = text[position++];
        if (delimiters.contains(c)) break;
        result += c;
    }
    return result;
}

QString GetCSVField(const QString& line, int& position, QChar delimiter, QChar quote) {
    QString field;
    if (!quote.isNull() && position < line.size() && line[position] == quote) {
        ++position;
        while (position < line.size()) {
            const QChar c = line[position++];
            if (c != quote) {
                field += c;
            } else if (position < line.size() && line[position] == quote) {
                field += quote;
                ++position;
            } else {
                break;
            }
        }
    }
    // Reads an unquoted field, or the stray text behind a closing quote.
    return field + ReadToDelim(line, position, delimiter);
}

QString GetCSVFieldTrim(const QString& line, int& position, QChar delimiter, QChar quote) {
    return GetCSVField(line, position, delimiter, quote).trimmed();
}

int SplitStr(const QString& text, QChar delimiter, QChar quote, QStringList& list) {
    list.clear();
    QString item;
    bool quoted = false;
    for (const QChar c : text) {
        if (c == delimiter && !quoted) {
            list += item;
            item.clear();
            continue;
        }
        if (!quote.isNull() && c == quote) quoted = !quoted;
        item += c;
    }
    if (!item.isEmpty()) list += item;
    return static_cast<int>(list.size());
}

QString PadStr(const QString& text, int width, int mode) {
    switch (mode) {
    case pmRight:
        return text.rightJustified(width).right(width);
    case pmCenter: {
        QString result = text.trimmed();
        while (result.size() < width) result = ' ' + result + ' ';
        return result.right(width);
    }
    default:
        return text.leftJustified(width, ' ', true);
    }
}

QString RepeatAppend(const QString& text, int count) {
    return text.repeated(count);
}

QString TabToSemicolon(QString text) {
    return text.replace('\t', ';');
}

QString StripNameChars(const QString& text) {
    static const QString strip = ".,;:-?* /\\\"<>|";
    QString result;
    for (const QChar c : text.trimmed()) {
        if (!strip.contains(c)) result += c;
    }
    return result;
}

QString StripNameChars30(const QString& text) {
    return StripNameChars(text).left(30);
}

QString DoubleAmpersand(QString text) {
    return text.replace('&', "&&");
}

// --- Numbers ---

int HexByteToInt(const QString& text) {
    if (text.size() != 2 || !IsHexStr(text.toUpper())) return 0;
    return text.toInt(nullptr, 16);
}

bool IsHexStr(const QString& text) {
    return std::all_of(text.begin(), text.end(),
                       [](QChar c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F'); });
}

int StrToIntVal(const QString& text, bool zeroIfUnreadable) {
    bool ok;
    const int value = text.toInt(&ok);
    return ok ? value : zeroIfUnreadable ? 0 : -1;
}

QString GetErlaubteWerteText(int min, int max) {
    return MLText("Erlaubte Werte:") + QString(" %1 - %2").arg(min).arg(max);
}

// --- Field values ---

namespace {

bool IsText(const QVariant& value) {
    return value.typeId() == QMetaType::QString;
}

// Texts may contain the system's decimal separator or a point.
std::optional<double> ToNumber(const QVariant& value) {
    if (value.isNull()) return std::nullopt;
    bool ok;
    double number;
    if (IsText(value)) {
        QString text = value.toString().trimmed();
        number = text.replace(GetUserLocale().DecimalSeparator, ".").toDouble(&ok);
    } else {
        number = value.toDouble(&ok);
    }
    if (!ok || !std::isfinite(number)) return std::nullopt;
    return number;
}

} // namespace

QVariant IntToVar(int value) {
    return IntToVarNull(value, false);
}

QVariant IntToVarNull(int value, bool allowZero) {
    return value > 0 || (value == 0 && allowZero) ? QVariant(value) : QVariant();
}

QVariant DateTimeOrNull(const QDateTime& time) {
    return time.isValid() ? QVariant(time) : QVariant();
}

int VarToInt(const QVariant& value) {
    return VarToIntDef(value, false);
}

int VarToIntDef(const QVariant& value, bool zeroIfUnreadable) {
    const int none = zeroIfUnreadable ? 0 : -1;
    const auto number = ToNumber(value);
    if (!number) return none;
    const double rounded = std::nearbyint(*number); // rounds halves to even, like the tables
    if (rounded < std::numeric_limits<int>::min() || rounded > std::numeric_limits<int>::max())
        return none;
    return static_cast<int>(rounded);
}

double VarToFloat(const QVariant& value) {
    return ToNumber(value).value_or(0);
}

double VarToFloatPos(const QVariant& value) {
    return std::max(0.0, VarToFloat(value));
}

bool VarEqual(const QVariant& a, const QVariant& b) {
    if (a.isNull() || b.isNull()) return a.isNull() && b.isNull();
    if (IsText(a) && IsText(b)) return a.toString().compare(b.toString(), Qt::CaseInsensitive) == 0;
    if (IsText(a) || IsText(b)) {
        const auto x = ToNumber(a), y = ToNumber(b);
        return x && y && *x == *y;
    }
    return a == b;
}

// --- Dates and times ---

QDate DatumStrToDate(const QString& text) {
    const QStringList parts = text.split('.');
    if (parts.size() != 3) return {};
    bool day, month, year;
    const QDate date(parts[2].toInt(&year), parts[1].toInt(&month), parts[0].toInt(&day));
    return day && month && year ? date : QDate();
}

int ExpandYear2(int year) {
    if (!IsInRange(year, 0, 99)) return year;
    return year < QDate::currentDate().year() - 2000 ? 2000 + year : 1900 + year;
}

QString GetDateTimeText() {
    const UserLocale& formats = GetUserLocale();
    const QLocale locale = ProgramLocale();
    const QDateTime now = QDateTime::currentDateTime();
    // Adds the seconds, to tell lists of the same minute apart.
    QString time = formats.ShortTimeFormat;
    if (!time.contains("ss")) time.replace("mm", "mm:ss");
    return locale.standaloneDayName(now.date().dayOfWeek(), QLocale::ShortFormat) + ' ' +
           locale.toString(now, formats.ShortDateFormat + ' ' + time);
}

QString GetTimeText() {
    return QLocale::system().toString(QTime::currentTime(), GetUserLocale().ShortTimeFormat);
}

QString GetDateTimeStamp() {
    return QDateTime::currentDateTime().toString("yyyyMMdd_HHmmsszzz");
}

// --- Lists in settings files ---

void ReadIniStringList(const IniFile& ini, const QString& section, QStringList& list) {
    list.clear();
    // A damaged file may contain any count.
    const int count = std::min<int>(ini.ReadInteger(section, "Count", 0), ini.Keys(section).size());
    for (int i = 0; i < count; ++i) list += ini.ReadString(section, QString("Item%1").arg(i));
}

void WriteIniStringList(IniFile& ini, const QString& section, const QStringList& list) {
    ini.EraseSection(section);
    ini.WriteInteger(section, "Count", static_cast<int>(list.size()));
    for (int i = 0; i < list.size(); ++i)
        ini.WriteString(section, QString("Item%1").arg(i), list[i]);
}
