// What the web services that hand out radio punches have in common: their settings in
// SpClientIP.ini, the forms of dates and times, and what an answer gives.
//
// Dates and times are those of the clocks at the controls. They are held as UTC, so that no zone or
// change to summer time ever moves them.
#pragma once

#include "framework/web/ZNHttpRequest.h"

#include <QDateTime>
#include <QSet>

class IniFile;

// A Daze unit that is asked for its incidents. Its moments are those of the service's clock.
struct TDazeUnit {
    QString UnitId;
    QDateTime LastZeit = {};  // of its newest incident; the common start when that is later
    QDateTime AskedUpTo = {}; // nothing before it can be missing
    QSet<std::pair<QDateTime, QString>> AcceptedIncidents =
        {}; // incidents that the service will send again

    bool operator==(const TDazeUnit&) const = default;
};

// What to ask a service, and how far its punches have been taken.
struct TWebCfg {
    QString URL; // the host
    QString Request;
    QString ApiKey;
    int Id = 0; // of the competition at the service
    int LastId = 0;
    QDateTime Start;
    std::vector<TDazeUnit> DazeUnits;
    bool ThisDayOnly = true; // a setting of the window: it isn't in the file

    bool operator==(const TWebCfg&) const = default;
};

struct TWebPunch {
    int CodeNr;
    int ChipNr;
    QDateTime Zeit;
};

struct TWebAnswer {
    std::vector<TWebPunch> Punches;
    // New ones that weren't asked for: those of a test, or of a clock with a wrong date. They come
    // again with every answer.
    std::vector<TWebPunch> OtherDays;
    QStringList Unreadable; // what was skipped, as the log names it
};

struct TWebService {
    const char* Caption; // native
    const char* Name;    // in requests and messages
    const char* Prefix;  // of its controls, its answer files and its host in defaults.ini
    const char* Section;
    const char* UsualRequest;
    const char* IdKey = nullptr; // none: it has units instead of Id and LastId
    bool HasApiKey = false;

    // `unit` counts the Daze units from 0; the others have one request.
    THttpCall (*GetPunches)(const TWebCfg& cfg, int unit);
    // Moves cfg behind what it returns. Raises when the text as a whole is no such answer.
    TWebAnswer (*ReadPunches)(const QString& text, TWebCfg& cfg, int unit);

    bool HasUnits() const { return !IdKey; }
    QString UsualHost() const; // may be empty

    // A start date or time that isn't set is that of `zero`.
    TWebCfg ReadCfg(const IniFile& ini, const QDateTime& zero) const;
    void WriteCfg(IniFile& ini, const TWebCfg& cfg) const;
};

// --- For the services ---

QDateTime WebDateTime(QDate date, QTime time); // invalid unless both are valid

// "2024-05-18" and "9:05:00"; what can't be read is invalid.
QString WebDateToStr(QDate date);
QString WebTimeToStr(QTime time);
QDate WebStrToDate(const QString& text);
QTime WebStrToTime(const QString& text);

// Without empty ones. Raises for what is no such list: the login page of a network, or a message.
QStringList SplitAnswerLines(const QString& text, QChar delimiter);
QStringList SplitAnswerFields(const QString& line, QChar delimiter); // trimmed
// None when a number or the moment can't be read.
std::optional<TWebPunch> ParseWebPunch(const QString& code, const QString& card,
                                       const QDateTime& zeit);
