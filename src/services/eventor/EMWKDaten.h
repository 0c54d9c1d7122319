// The open competition's link to an event of one of Eventor's installations.
#pragma once

#include "services/download/DownloadLink.h"
#include "services/eventor/EMKonst.h"
#include "services/link/DateRange.h"

class TEMWKDaten : public TDownloadLink, public TEventorEvent {
public:
    explicit TEMWKDaten(const QString& wkVerz);

    int EvOrganisationId = -1; // of the club for which the user acts
    QString EvClub;
    TEventorInstall EvInstallId = eviSWE;
    bool UseTestEventor = false;

    bool IsLinked() const override { return EvIdNr > 0; }
    bool HasArchivDownloads() const override { return EvInstallId != eviIOF; }
    bool IsTestServer() const override { return UseTestEventor; }

    void AddEventGroup(TControlPlace to) const override;
    void AddServerGroup(TControlPlace to) const override;
    QStringList ProtocolLines(TDownloadKind kind) const override;
    QString TeilnIdentCaption() const override { return "Teilnehmer identifizieren mit"; }

    // --- They return the reply's file ---

    QString EvGetEventList(const TDateRange& days) const; // of the user's club
    QString EvGetAuth() const;                            // tells a login that is refused as such
    QString EvGetClubs() const;
    QString Download(TDownloadKind kind) const override;

    // --- They put the event's id into the file, post it and tell the outcome. Stages count from 1

    void EvPostStartlist(const QString& fileName, int etappe = -1) const;
    void EvPostResults(const QString& fileName, int etappe = -1) const;

protected:
    TServiceLogin Login() const override;
    std::optional<QString> RefusalText(const TServiceReply& reply) const override;
    QString EventText() const override;

private:
    QString ServerName() const;
    void EvPostRequest(const QString& path, const QString& fileName, int etappe,
                       const QString& title) const;
};

TEMWKDaten& EMWKDaten(); // see AktLink

// Into a list in IOF XML 3.0 or 2.0.3 that the program has written. Raises EFileError.
void InjectEventId(const QString& fileName, const TEventorEvent& event, int etappe);
// Eventor's reasons for refusing an upload, each on its line.
QString FormatUploadError(QString text);
