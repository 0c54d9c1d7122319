#include "framework/basics/WKZeit.h"

#include "framework/basics/Wertung.h"

#include <QLocale>
#include <QScopedValueRollback>

#include <algorithm>
#include <limits>
#include <optional>
#include <tuple>

namespace {

TWKZeitTextHook textHook = nullptr;

bool HasHours(TWKZeitFormat format) {
    return format % 2 == 1;
}

QChar ReadTimeSeparator() {
    const QString format = QLocale::system().timeFormat(QLocale::ShortFormat);
    const auto found = std::find_if(format.begin(), format.end(),
                                    [](QChar c) { return c.isPunct() && c != '\''; });
    return found == format.end() ? QChar(':') : *found;
}

QChar TimeSeparator() {
    static const QChar separator = ReadTimeSeparator();
    return separator;
}

int TruncateToFormat(int wert, TWKZeitFormat format) {
    static constexpr int units[] = {
        Zeit::Sekunde, Zeit::Sekunde, Zeit::Minute, Zeit::Minute, 10, 10, 1, 1};
    if (wert >= Zeit::Keine || format > SSMMSSHH) return wert;
    return wert / units[format] * units[format];
}

int ZeitOrKeine(std::int64_t wert) {
    return wert >= std::numeric_limits<int>::min() && wert < Zeit::Keine ? static_cast<int>(wert)
                                                                         : Zeit::Keine;
}

QString TwoDigits(std::int64_t number) {
    return QString::number(number).rightJustified(2, '0');
}

// Truncates the time to the smallest unit of the format.
QString FormatUnsignedTime(std::int64_t v, TWKZeitFormat format, bool withZeroHours) {
    QString text;
    if (HasHours(format)) {
        const std::int64_t hours = v / Zeit::Stunde;
        const std::int64_t minutes = v % Zeit::Stunde / Zeit::Minute;
        text = hours > 0 || withZeroHours
                   ? QString::number(hours) + TimeSeparator() + TwoDigits(minutes)
                   : QString::number(minutes);
    } else {
        text = QString::number(v / Zeit::Minute);
    }
    if (format == MMM || format == SSMM) return text;
    text += TimeSeparator() + TwoDigits(v % Zeit::Minute / Zeit::Sekunde);
    if (format == MMMSSZ || format == SSMMSSZ) text += ',' + QString::number(v % 100 / 10);
    if (format == MMMSSHH || format == SSMMSSHH) text += ',' + TwoDigits(v % 100);
    return text;
}

std::optional<int> ParseNumber(QStringView text, int max) {
    if (text.isEmpty() || text.size() > 6) return {};
    int number = 0;
    for (const QChar c : text) {
        if (c < '0' || c > '9') return {};
        number = number * 10 + (c.unicode() - '0');
    }
    if (number > max) return {};
    return number;
}

qsizetype FindSeparatorOrEnd(QStringView text) {
    return std::find_if(text.begin(), text.end(), IsZeitSeparator) - text.begin();
}

// Parses "m:ss" into 1/100 s.
std::optional<int> ParseMinutesAndSeconds(QStringView text) {
    const qsizetype separator = FindSeparatorOrEnd(text);
    if (text.size() != separator + 3) return {};
    const auto minutes = ParseNumber(text.first(separator), 59999);
    const auto seconds = ParseNumber(text.sliced(separator + 1), 59);
    if (!minutes || !seconds) return {};
    return *minutes * Zeit::Minute + *seconds * Zeit::Sekunde;
}

// Parses "h:m:s" or "m:s" into 1/100 s.
std::optional<int> ParseHoursMinutesSeconds(QStringView text, int maxHours) {
    const qsizetype first = FindSeparatorOrEnd(text);
    if (first == text.size()) return {};
    QStringView minutesText = text.first(first);
    QStringView secondsText = text.sliced(first + 1);
    std::optional<int> hours = 0;
    if (const qsizetype second = FindSeparatorOrEnd(secondsText); second < secondsText.size()) {
        hours = ParseNumber(minutesText, maxHours);
        minutesText = secondsText.first(second);
        secondsText = secondsText.sliced(second + 1);
    }
    const auto minutes = ParseNumber(minutesText, 59);
    const auto seconds = ParseNumber(secondsText, 59);
    if (!hours || !minutes || !seconds) return {};
    return *hours * Zeit::Stunde + *minutes * Zeit::Minute + *seconds * Zeit::Sekunde;
}

// Appends the parts that the format leaves out, down to the hundredths.
QString AppendMissingZeros(QString text, TWKZeitFormat format) {
    if (format == MMM || format == SSMM) text += TimeSeparator() + QStringLiteral("00");
    if (format <= SSMM) return text + ",00";
    return HasWKZeitFraction(format) && format <= SSMMSSZ ? text + '0' : text;
}

qsizetype CountSeparators(const QString& typed) {
    return std::count_if(typed.begin(), typed.end(), IsZeitSeparator);
}

// Returns whether ParseTime() reads the text as minutes and seconds: "9:30", or in formats without
// seconds "9" (9 minutes).
bool IsReadAsMinutesSeconds(const QString& typed, TWKZeitFormat format) {
    return CountSeparators(typed) + (format == MMM || format == SSMM ? 1 : 0) == 1;
}

// A colon is no decimal mark: 1:05:12 means hours, minutes and seconds.
bool IsDecimalMark(QChar c) {
    return c == ',' || c == '.';
}

std::optional<int> ParseTime(const QString& typed, TWKZeitFormat format, bool absolute) {
    const QString text = AppendMissingZeros(typed, format);
    if (text.size() < 3 || !IsDecimalMark(text[text.size() - 3])) return {};
    const auto hundredths = ParseNumber(QStringView(text).last(2), 99);
    const QStringView whole = QStringView(text).chopped(3);
    const auto wert = HasHours(format) ? ParseHoursMinutesSeconds(whole, absolute ? 23 : 999)
                                       : ParseMinutesAndSeconds(whole);
    if (!hundredths || !wert) return {};
    return *wert + *hundredths;
}

} // namespace

TWKZeit& TWKZeit::Clear() {
    return *this = TWKZeit();
}

TWKZeit& TWKZeit::Init(int wert) {
    return Init(wert, 0, SSMMSS);
}

TWKZeit& TWKZeit::Init(int wert, int nc) {
    return Init(wert, nc, SSMMSS);
}

TWKZeit& TWKZeit::Init(int wert, TWKZeitFormat format) {
    return Init(wert, 0, format);
}

TWKZeit& TWKZeit::Init(int wert, int nc, TWKZeitFormat format) {
    Clear();
    Wert = wert;
    ncKen = nc;
    WKZeitFormat = format;
    return *this;
}

TWKZeit& TWKZeit::Init(int wert, TWKZeitFormat format, int nullzeit, bool absolut) {
    Init(wert, 0, format);
    Nullzeit = nullzeit;
    WKZeitAbs = absolut;
    return *this;
}

TWKZeit& TWKZeit::Init(QTime uhrzeit, TWKZeitFormat format, int nullzeit) {
    Init(Zeit::Keine, format, nullzeit, true);
    if (!uhrzeit.isValid()) return *this;
    std::int64_t wert = TruncateToFormat(uhrzeit.msecsSinceStartOfDay() / 10, format);
    if (wert < nullzeit) wert += Zeit::Tag;
    Wert = ZeitOrKeine(wert - nullzeit);
    return *this;
}

TWKZeit& TWKZeit::Init(const QDateTime& uhrzeit, TWKZeitFormat format, QDate nzDatum,
                       int nullzeit) {
    Init(Zeit::Keine, format, nullzeit, true);
    if (!uhrzeit.isValid() || !nzDatum.isValid()) return *this;
    // Compares dates and times of day, so that a change to summer time doesn't matter.
    const std::int64_t days = nzDatum.daysTo(uhrzeit.date());
    const std::int64_t wert = days * Zeit::Tag + uhrzeit.time().msecsSinceStartOfDay() / 10 -
                              TruncateToFormat(nullzeit, format);
    if (wert >= -Zeit::Max && wert <= Zeit::Max)
        Wert = TruncateToFormat(static_cast<int>(wert), format);
    return *this;
}

void TWKZeit::RoundTime() {
    Wert = TruncateToFormat(Wert, WKZeitFormat);
}

QTime TWKZeit::GetTime() const {
    if (Wert >= Zeit::Keine) return {};
    const std::int64_t clock = std::int64_t(Wert) + (Nullzeit < Zeit::Keine ? Nullzeit : 0);
    if (clock < 0 || clock >= Zeit::Tag) return {};
    return QTime::fromMSecsSinceStartOfDay(TruncateToFormat(static_cast<int>(clock), WKZeitFormat) *
                                           10);
}

QString TWKZeit::RptText() const {
    if (IsNull()) return {};
    if (ncKen != 0 && !WKZeitAbs) return RptNCText();
    if (Wert == Zeit::AlsNull) return "0.00";
    if (Wert >= Zeit::Keine) {
        const int error = Wert - Zeit::GeraeteFehler;
        if (!ShowSIErrText || error < 1 || error > 14) return {};
        return "Err" + QString::number(error, 16).toUpper();
    }
    if (WKZeitFormat > SSMMSSHH) return {};

    std::int64_t v = Wert;
    if (WKZeitAbs) {
        v = (v + Nullzeit) % Zeit::Tag;
        if (v < 0) v += Zeit::Tag;
    }
    const QString text = FormatUnsignedTime(v < 0 ? -v : v, WKZeitFormat, WKZeitAbs);
    return v < 0 ? '-' + text : text;
}

QString TWKZeit::RptNCText() const {
    const Wertung::TArt* const art = Wertung::Art(ncKen);
    if (!art || !art->Wort) return {};
    const QString word = art->Wort;
    return textHook ? textHook(word) : word;
}

QString TWKZeit::RptDiffText() const {
    if (Wert == Zeit::Keine) return {};
    const QString text = RptText();
    return Wert > 0 && !text.isEmpty() ? '+' + text : text;
}

QString TWKZeit::RptExcelText() const {
    QString text = RptText();
    const bool belowOneHour = Wert > -Zeit::Stunde && Wert < Zeit::Stunde;
    if (WKZeitAbs || ncKen != 0 || text.isEmpty() || !HasHours(WKZeitFormat) || !belowOneHour)
        return text;
    if (Wert < 0) text.remove(0, 1);
    if (std::abs(Wert) < 10 * Zeit::Minute) text.prepend('0');
    text = QString('0') + TimeSeparator() + text;
    return Wert < 0 ? '-' + text : text;
}

QString TWKZeit::RptNcExcelText() const {
    return ncKen == 0 ? RptExcelText() : RptNCText();
}

bool TWKZeit::StrToZeit(const QString& text) {
    QString typed = text.trimmed();
    if (typed.isEmpty()) {
        Wert = Zeit::Keine;
        return true;
    }
    const bool negative = typed.startsWith('-');
    if (negative) typed.remove(0, 1);
    if (WKZeitFormat > SSMMSSHH) return false;
    const auto parsed = ParseTime(typed, WKZeitFormat, WKZeitAbs);
    if (!parsed) return false;
    const std::int64_t wert = std::int64_t(*parsed) - (WKZeitAbs ? Nullzeit : 0);
    Wert = ZeitOrKeine(negative ? -wert : wert);
    return true;
}

bool TWKZeit::CheckFormat(const QString& text) {
    const QScopedValueRollback format(WKZeitFormat);
    // Reduces the decimals of the format to those of the text. In a time of day such as 11,30,47
    // the last part is the seconds, not decimals.
    const bool hasDecimals = !WKZeitAbs || CountSeparators(text) > 2;
    while (HasWKZeitFraction(WKZeitFormat) && !(hasDecimals && StrToZeit(text))) {
        WKZeitFormat = TWKZeitFormat(WKZeitFormat - (WKZeitFormat >= MMMSSHH ? 2 : 4));
    }
    if (!StrToZeit(text)) return false;
    if (!WKZeitAbs || Wert >= Zeit::Keine) return true;

    std::int64_t clock = std::int64_t(Wert) + Nullzeit;
    if (clock < Zeit::Stunde && IsReadAsMinutesSeconds(text, WKZeitFormat)) {
        // The text, such as 09:00, was parsed as minutes and seconds, but means hours and minutes.
        if (clock >= 24 * Zeit::Minute) return false;
        clock *= 60;
    }
    if (clock < Nullzeit) clock += Zeit::Tag;
    Wert = ZeitOrKeine(clock - Nullzeit);
    return true;
}

int TWKZeit::GetRptNCSort() const {
    return WKZeitStatusRang(ncKen);
}

int TWKZeit::CompareTo(const TWKZeit& zeit2) const {
    const auto compare = [](int a, int b) { return a < b ? -1 : a > b ? 1 : 0; };
    return ncKen == zeit2.ncKen ? compare(Wert, zeit2.Wert)
                                : compare(GetRptNCSort(), zeit2.GetRptNCSort());
}

void TWKZeit::Add(const TWKZeit& zeit2) {
    Wert = AddWKZeit(Wert, zeit2.Wert);
}

void TWKZeit::Sub(const TWKZeit& zeit2) {
    Wert = SubWKZeit(Wert, zeit2.Wert);
}

int AddWKZeit(int a, int b) {
    return a > Zeit::Max || b > Zeit::Max ? Zeit::Keine : ZeitOrKeine(std::int64_t(a) + b);
}

int SubWKZeit(int a, int b) {
    return a > Zeit::Max || b > Zeit::Max ? Zeit::Keine : ZeitOrKeine(std::int64_t(a) - b);
}

QString WKZeitToSekStr(int wert, TWKZeitFormat format) {
    if (wert >= Zeit::Keine) return {};
    if (format != SSMMSSZ && format != SSMMSSHH) return QString::number(wert / Zeit::Sekunde);
    const QString text = QString::number(wert / 100.0, 'f', 2);
    return format == SSMMSSZ ? text.chopped(1) : text;
}

bool HasWKZeitFraction(TWKZeitFormat format) {
    return format >= MMMSSZ && format <= SSMMSSHH;
}

bool IsZeitSeparator(QChar c) {
    return c == ':' || c == ',' || c == '.' || c == TimeSeparator();
}

int WKZeitStatusRang(int nc) {
    const Wertung::TArt* const art = Wertung::Art(nc);
    return art ? art->Rang : nc;
}

void SetWKZeitTextHook(TWKZeitTextHook hook) {
    textHook = hook;
}

int TWKZeitListe::AddObject(int idNr, int wert, int nc) {
    items_.push_back({idNr, nc, wert});
    return Count() - 1;
}

void TWKZeitListe::SortList() {
    // Codes 7 and 10 share a rank, but their times aren't comparable. So the key contains the code.
    const auto key = [](const TWKZeitItem& item) {
        return std::make_tuple(WKZeitStatusRang(item.ncKen), item.ncKen, item.Wert);
    };
    std::stable_sort(items_.begin(), items_.end(),
                     [&](const auto& a, const auto& b) { return key(a) < key(b); });
}
