// Competition times and result codes.
//
// A time is a signed 32-bit count of hundredths of a second, and tables store it as such. Values
// from Zeit::Keine upwards are special values, not times. This file uses only QtCore, because the
// display board's program compiles it too.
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
constexpr int Notstart = 360000050; // as start time of a leg: the runner starts in its mass restart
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

// A time value and how to show it. Each Init() resets the fields for which it has no argument to
// their defaults.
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
    // Sets the first moment after the zero time that has this time of day. For an invalid time of
    // day, sets Zeit::Keine.
    TWKZeit& Init(QTime uhrzeit, TWKZeitFormat format, int nullzeit);
    // Sets a date and time that may be any number of days away from `nzDatum`, the date of the zero
    // time.
    TWKZeit& Init(const QDateTime& uhrzeit, TWKZeitFormat format, QDate nzDatum, int nullzeit);

    bool IsNull() const { return Wert == Zeit::Keine && ncKen == 0; }
    void RoundTime(); // truncates to the unit that the format shows
    // Returns the time of day. It is invalid for special values, and if the time isn't on the day
    // of the zero time.
    QTime GetTime() const;

    QString RptText() const;        // for lists: the time, or the text of the result code
    QString RptNCText() const;      // the text of the result code
    QString RptDiffText() const;    // RptText() with "+" in front of positive times
    QString RptExcelText() const;   // with hours, as spreadsheets expect: "0:05:03" for "5:03"
    QString RptNcExcelText() const; // RptExcelText(), or the text of the result code

    // Both parse a text into Wert, and return false if it is no time in this format. An empty text
    // gives Zeit::Keine.
    bool StrToZeit(const QString& text); // keeps Wert if it returns false
    // Parses a time that the user has typed. If WKZeitAbs is set, "9:30" means hours and minutes,
    // and a time before the zero time belongs to the next day. May change Wert even if it returns
    // false.
    bool CheckFormat(const QString& text);

    int GetRptNCSort() const; // see WKZeitStatusRang
    // Compares the times if the result codes are equal, otherwise the ranks of the codes. Returns
    // -1, 0 or 1.
    int CompareTo(const TWKZeit& zeit2) const;
    void Add(const TWKZeit& zeit2);
    void Sub(const TWKZeit& zeit2);
};

// Adds or subtracts two times. Returns Zeit::Keine if a time is above Zeit::Max or the result is no
// time.
int AddWKZeit(int a, int b);
int SubWKZeit(int a, int b);

// Returns the time in seconds for data exchange. Only SSMMSSZ and SSMMSSHH have decimals, after a
// point. Returns an empty text for special values such as Zeit::Keine.
QString WKZeitToSekStr(int wert, TWKZeitFormat format);

bool HasWKZeitFraction(TWKZeitFormat format);
bool IsZeitSeparator(QChar c); // whether it separates the parts of a typed time

// Returns the rank of a result code in result lists. The order of the codes is 0 (OK), 6, 5, 3, 4,
// 2, 1, then the user's codes.
int WKZeitStatusRang(int nc);

// Sets the function that translates the texts of result codes. The program passes MLText.
using TWKZeitTextHook = QString (*)(const QString&);
void SetWKZeitTextHook(TWKZeitTextHook hook);

struct TWKZeitItem {
    int IdNr; // of a team or runner
    int ncKen;
    int Wert;
};

// Sorts results by rank and time. Equal results keep the order in which they were added.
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
