// Links the open competition to an event in ORIS, which gets no uploads and needs no login.
#pragma once

#include "framework/basics/WKZeit.h"
#include "services/download/DownloadLink.h"
#include "services/link/DateRange.h"

inline constexpr int OrisCfgHelp = 83210; // of the settings dialog and its lists

struct TOrisEvent {
    int OrisIdNr = -1; // 0 or less: no event
    QString OrisWKBez;
    QString OrisWKTyp; // discipline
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
    void AddEventGroupBox(TControlPlace place) const override;

    // Both functions return the name of the file with the reply.
    QString OrisGetEventList(const TDateRange& days, bool ofAllClubs) const;
    QString DownloadToFile(TDownloadKind kind) const override;

protected:
    TServiceLogin Login() const override;
    QString EventText() const override;

private:
    // Fields of the table for which ORIS sends no values.
    int OrisNullZeit = Zeit::Keine;
    TRaceIds OrisRaceIdNr = NoRaceIds;
};

TOMWKDaten& OMWKDatenOrAbort(); // see AktLinkOrAbort

QString DateToOrisStr(QDate date);        // "2024-03-05"
QDate OrisStrToDate(const QString& text); // also "2024-3-5"; invalid if the text is no date
// Returns whether a club or runner belongs to the Czech federation. Only its codes begin with a
// letter.
bool IsCsosCode(const QString& code);
