// The common interface of the web services for radio punches. The settings are in SpClientIP.ini.
//
// Dates and times are those of the controls' clocks, marked as UTC so that time zones and summer
// time never change them.
#pragma once

#include "framework/web/ZNHttpRequest.h"

#include <QDateTime>
#include <QSet>

class IniFile;

// A Daze unit. Its incidents are its punches. All times are by the service's clock.
struct TDazeUnit {
    QString UnitId;
    QDateTime LastZeit = {};  // of the newest incident, but not before TWebCfg::Start
    QDateTime AskedUpTo = {}; // no incident before this time can be missing
    QSet<std::pair<QDateTime, QString>> AcceptedIncidents =
        {}; // incidents that the service may send again

    bool operator==(const TDazeUnit&) const = default;
};

// The settings for the requests. Start and LastId also record which punches have been fetched.
struct TWebCfg {
    QString URL; // the host
    QString Request;
    QString ApiKey;
    int Id = 0; // of the competition, at the service
    int LastId = 0;
    QDateTime Start;
    std::vector<TDazeUnit> DazeUnits;
    bool ThisDayOnly = true; // a setting of the window, not stored in the file

    bool operator==(const TWebCfg&) const = default;
};

struct TWebPunch {
    int CodeNr;
    int ChipNr;
    QDateTime Zeit;
};

struct TWebAnswer {
    std::vector<TWebPunch> Punches;
    // Punches from outside the requested period, for example from a test or with a wrong date. The
    // next answers may contain the same punches again.
    std::vector<TWebPunch> OtherDays;
    QStringList Unreadable; // skipped parts, as shown in the log
};

struct TWebService {
    const char* Caption; // German, for MLText
    const char* Name;    // in requests and messages
    const char* Prefix;  // for control names, answer files and the host's key in defaults.ini
    const char* Section;
    const char* UsualRequest;
    const char* IdKey = nullptr; // nullptr if the service has units instead of Id and LastId
    bool HasApiKey = false;

    // `unit` is the index of the Daze unit, or 0 for other services.
    THttpCall (*GetPunches)(const TWebCfg& cfg, int unit);
    // Returns the new punches, and marks them as fetched in `cfg`. Throws if the text is no valid
    // answer.
    TWebAnswer (*ReadPunches)(const QString& text, TWebCfg& cfg, int unit);

    bool HasUnits() const { return !IdKey; }
    QString UsualHost() const; // may be empty

    // `defaultStart` replaces a missing start date or time.
    TWebCfg ReadCfg(const IniFile& ini, const QDateTime& defaultStart) const;
    void WriteCfg(IniFile& ini, const TWebCfg& cfg) const;
};

// --- For the services ---

QDateTime ZonelessDateTime(QDate date, QTime time); // invalid unless both are valid

// Formats: "2024-05-18" and "9:05:00". Invalid texts give an invalid value.
QString FormatWebDate(QDate date);
QString FormatWebTime(QTime time);
QDate ParseWebDate(const QString& text);
QTime ParseWebTime(const QString& text);

// Leaves out empty lines. Throws if the text isn't a list, but for example the login page of a
// network.
QStringList SplitAnswerLines(const QString& text, QChar expectedDelimiter);
QStringList SplitAnswerFields(const QString& line, QChar delimiter); // trimmed
// Returns std::nullopt if a number or the time is invalid.
std::optional<TWebPunch> ParseWebPunch(const QString& code, const QString& card,
                                       const QDateTime& zeit);
