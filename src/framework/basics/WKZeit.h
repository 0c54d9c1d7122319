// Competition times and result codes.
//
// A time is a signed 32-bit count of hundredths of a second, and tables store it as such. Values
// from Zeit::Keine upward are marks and no times. Needs QtCore only: the display board compiles it.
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
constexpr int Max = 1000 * Stunde - 1; // a sum with anything above is no time

constexpr int Keine = 360000001;         // no time: every empty time field
constexpr int Notstart = 360000050;      // in a leg's start field: starts in the leg's mass start
constexpr int AlsNull = 360000099;       // prints as "0.00"
constexpr int GeraeteFehler = 360000099; // plus the code 1 to 14 of a punching device's error
} // namespace Zeit

enum TWKZeitFormat : std::uint8_t {
    MMMSS,  // total minutes and seconds
    SSMMSS, // hours, minutes, seconds
    MMM,    // total minutes
    SSMM,   // hours and minutes
    MMMSSZ, // as the first two, with tenths
    SSMMSSZ,
    MMMSSHH, // and with hundredths
    SSMMSSHH
};

// A time value with what it takes to show it. Init leaves no field as it was; what it isn't given
// is result code 0, hours with minutes and seconds, zero time 0, a running time.
struct TWKZeit {
    TWKZeitFormat WKZeitFormat = SSMMSS;
    int Nullzeit = 0; // the event's zero time, from midnight
    int ncKen = 0; // result code: 0 OK, 1 "N Ang", 2 "Aufg", 3 "Fehlst", 4 "Disqu", 5 "ZeitUeb"…
    int Wert = Zeit::Keine;     // from the zero time, also when it is shown as clock time
    bool WKZeitAbs = false;     // shown as clock time
    bool ShowSIErrText = false; // device errors print as "Err1" to "ErrE", else as nothing

    TWKZeit& Clear();
    TWKZeit& Init(int wert);
    TWKZeit& Init(int wert, int nc);
    TWKZeit& Init(int wert, TWKZeitFormat format);
    TWKZeit& Init(int wert, int nc, TWKZeitFormat format);
    TWKZeit& Init(int wert, TWKZeitFormat format, int nullzeit, bool absolut);
    // From a time of day, taken as the first one after the zero time. An invalid one is no time.
    TWKZeit& Init(QTime uhrzeit, TWKZeitFormat format, int nullzeit);
    // From a clock reading any number of days away from the event's zero date.
    TWKZeit& Init(const QDateTime& uhrzeit, TWKZeitFormat format, QDate nzDatum, int nullzeit);

    bool IsNull() const { return Wert == Zeit::Keine && ncKen == 0; }
    void RoundTime();      // cuts what the format doesn't show
    QTime GetTime() const; // the time of day; invalid for marks and outside of the zero time's day

    QString RptText() const;        // for lists: the time, or the result's word
    QString RptNCText() const;      // the result's word
    QString RptDiffText() const;    // with "+" when above 0
    QString RptExcelText() const;   // as spreadsheets read a time: 0:05:03 for 5:03
    QString RptNcExcelText() const; // the same, or the result's word

    // Both set Wert and return false for what is no time in this format. An empty text is no time.
    bool StrToZeit(const QString& text); // a refused text leaves Wert as it was
    // As typed into an edit: a clock time of two fields is hours and minutes, and one before the
    // zero time is the next day's. May change Wert even when it refuses.
    bool CheckFormat(const QString& text);

    int GetRptNCSort() const;                  // see WKZeitStatusRang
    int CompareTo(const TWKZeit& zeit2) const; // -1, 0, 1: by result, then by time
    void Add(const TWKZeit& zeit2);
    void Sub(const TWKZeit& zeit2);
};

// Sums and differences; Zeit::Keine when an operand or the result is no time.
int AddWKZeit(int a, int b);
int SubWKZeit(int a, int b);

// Seconds for data exchange, with "." before the decimals of the formats that have both hours and
// decimals. Empty for marks.
QString WKZeitToSekStr(int wert, TWKZeitFormat format);

bool HasWKZeitFraction(TWKZeitFormat format);
bool IsZeitSeparator(QChar c); // may stand between the parts of a typed time

// Where a result code stands in result lists: OK, then 6, 5, 3, 4, 2, 1 and the user's codes.
int WKZeitStatusRang(int nc);

// Translates the words of result codes; the program sets MLText.
using TWKZeitTextHook = QString (*)(const QString&);
void SetWKZeitTextHook(TWKZeitTextHook hook);

struct TWKZeitItem {
    int IdNr; // of a team or runner
    int ncKen;
    int Wert;
};

// Results to be ranked. Equal ones keep the order in which they were added.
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
