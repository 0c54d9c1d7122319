// The open competition's link to an event of ORIS. Nothing is uploaded there, and it needs no
// login.
#pragma once

#include "framework/basics/WKZeit.h"
#include "services/download/DownloadLink.h"
#include "services/link/DateRange.h"

inline constexpr int OrisCfgHelp = 83210; // of the settings dialog and its lists

struct TOrisEvent {
    int OrisIdNr = -1; // none unless it is above 0
    QString OrisWKBez;
    QString OrisWKTyp; // its discipline
    QDate OrisNzDatum;
    int OrisSportIdNr = -1;
    QString OrisSportId; // the sport's name
};

class TOMWKDaten : public TDownloadLink, public TOrisEvent {
public:
    explicit TOMWKDaten(const QString& wkVerz);

    int OrisOrganisationId = -1; // of the club for which the user acts
    QString OrisClub, OrisClubShort;

    bool IsLinked() const override { return OrisIdNr > 0; }
    void AddEventGroup(TControlPlace to) const override;

    // Both return the reply's file.
    QString OrisGetEventList(const TDateRange& days, bool ofAllClubs) const;
    QString Download(TDownloadKind kind) const override;

protected:
    TServiceLogin Login() const override;
    QString EventText() const override;

private:
    // The table has them; ORIS tells neither.
    int OrisNullZeit = Zeit::Keine;
    TRaceIds OrisRaceIdNr = NoRaceIds;
};

TOMWKDaten& OMWKDaten(); // see AktLink

QString DateToOrisStr(QDate date);        // "2024-03-05"
QDate OrisStrToDate(const QString& text); // also "2024-3-5"; invalid for what is no date
// The codes of the federation's clubs and runners begin with a letter, those of foreigners don't.
bool IsCsosCode(const QString& code);
