// Competition times and result codes.
//
// A time is a signed 32-bit count of 1/100 s, also in tables. Values from Zeit::Keine upwards are
// special values. This file uses only QtCore, because the display board's program compiles it too.
#pragma once

#include <QDateTime>
#include <QString>

#include <cstdint>
#include <vector>

namespace Zeit {
constexpr int Sekunde = 100;
constexpr int Minute = 60 * Sekunde;
constexpr int Stunde = 60 * Minute;
constexpr int Tag = 24 * Stunde;
constexpr int Max = 1000 * Stunde - 1; // largest time that can be added or subtracted

constexpr int Keine = 360000001;    // no time; the value of all empty time fields
constexpr int Notstart = 360000050; // as start time: the runner starts in the leg's mass restart
constexpr int AlsNull = 360000099;  // prints as "0.00"
constexpr int GeraeteFehler = 360000099; // plus 1 to 14: error code of a punching device
} // namespace Zeit

enum TWKZeitFormat : std::uint8_t {
    MMMSS,  // total minutes and seconds
    SSMMSS, // hours, minutes, seconds
    MMM,    // total minutes
    SSMM,   // hours and minutes
    MMMSSZ, // like the first two formats, with tenths
    SSMMSSZ,
    MMMSSHH, // like the first two formats, with hundredths
    SSMMSSHH
};

// A time value and how to show it. Fields for which Init() has no argument get their defaults.
struct TWKZeit {
    TWKZeitFormat WKZeitFormat = SSMMSS;
    int Nullzeit = 0; // the event's zero time, since midnight
    int ncKen = 0; // result code: 0 OK, 1 "N Ang", 2 "Aufg", 3 "Fehlst", 4 "Disqu", 5 "ZeitUeb"…
    int Wert = Zeit::Keine;     // since the zero time, even if it is shown as time of day
    bool WKZeitAbs = false;     // shown as time of day
    bool ShowSIErrText = false; // show device errors as "Err1" to "ErrE", otherwise as nothing

    TWKZeit& Clear();
    TWKZeit& Init(int wert);
    TWKZeit& Init(int wert, int nc);
    TWKZeit& Init(int wert, TWKZeitFormat format);
    TWKZeit& Init(int wert, int nc, TWKZeitFormat format);
    TWKZeit& Init(int wert, TWKZeitFormat format, int nullzeit, bool absolut);
    // Sets the first moment after the zero time with this time of day. An invalid time of day gives
    // Zeit::Keine.
    TWKZeit& Init(QTime uhrzeit, TWKZeitFormat format, int nullzeit);
    // `nzDatum` is the date of the zero time.
    TWKZeit& Init(const QDateTime& uhrzeit, TWKZeitFormat format, QDate nzDatum, int nullzeit);

    bool IsNull() const { return Wert == Zeit::Keine && ncKen == 0; }
    void RoundTime(); // truncates to the unit that the format shows
    // Returns an invalid time if `Wert` is no time or isn't on the day of the zero time.
    QTime GetTime() const;

    QString RptText() const; // for lists: the time, or the text of the result code
    QString RptNCText() const;
    QString RptDiffText() const;    // with "+" in front of positive times
    QString RptExcelText() const;   // with hours, as spreadsheets expect: "0:05:03" for "5:03"
    QString RptNcExcelText() const; // RptExcelText(), or the text of the result code

    // StrToZeit and CheckFormat parse a text into Wert, and return false if it doesn't fit the
    // format. An empty text gives Zeit::Keine.
    bool StrToZeit(const QString& text); // keeps Wert if it returns false
    // Parses a time that the user has typed. If WKZeitAbs is set, "9:30" means hours and minutes,
    // and a time before the zero time belongs to the next day. May change Wert even on failure.
    bool CheckFormat(const QString& text);

    int GetRptNCSort() const; // see WKZeitStatusRang
    // Compares the times if the result codes are equal, otherwise the ranks of the codes.
    int CompareTo(const TWKZeit& zeit2) const;
    void Add(const TWKZeit& zeit2);
    void Sub(const TWKZeit& zeit2);
};

// Return Zeit::Keine if an argument is above Zeit::Max or the result is no valid time.
int AddWKZeit(int a, int b);
int SubWKZeit(int a, int b);

// Returns the time in seconds for data exchange, or an empty text for special values. Only SSMMSSZ
// and SSMMSSHH have decimals.
QString WKZeitToSekStr(int wert, TWKZeitFormat format);

bool HasWKZeitFraction(TWKZeitFormat format);
bool IsZeitSeparator(QChar c);

// The order of result codes in result lists is 0 (OK), 6, 5, 3, 4, 2, 1, then the user's codes.
int WKZeitStatusRang(int nc);

// Sets the function that translates result codes. The program passes MLText.
using TWKZeitTextHook = QString (*)(const QString&);
void SetWKZeitTextHook(TWKZeitTextHook hook);

struct TWKZeitItem {
    int IdNr; // of a team or runner
    int ncKen;
    int Wert;
};

// Sorts results by result code, OK first, and then by time. Equal results keep their order.
class TWKZeitListe {
public:
    int AddObject(int idNr, int wert, int nc); // returns the index
    void SortList();
    void Clear() { items_.clear(); }

    int Count() const { return static_cast<int>(items_.size()); }
    const TWKZeitItem& operator[](int index) const { return items_[index]; }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

private:
    std::vector<TWKZeitItem> items_;
};
