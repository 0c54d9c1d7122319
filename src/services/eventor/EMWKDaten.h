// The link between the open competition and an event in Eventor.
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

    void AddEventGroupBox(TControlPlace place) const override;
    void AddServerGroupBox(TControlPlace place) const override;
    QStringList SourceLinesForProtocol(TDownloadKind kind) const override;
    QString TeilnIdentCaption() const override { return "Teilnehmer identifizieren mit"; }

    // --- Downloads. They return the reply's file ---

    QString EvGetEventList(const TDateRange& days) const; // of the user's club
    QString EvGetAuth() const; // shows a message of its own if the login is refused
    QString EvGetClubs() const;
    QString DownloadToFile(TDownloadKind kind) const override;

    // --- Uploads. They put the event's id into the file and post it. Stages count from 1 ---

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

TEMWKDaten& EMWKDatenOrAbort(); // see AktLinkOrAbort

// Writes the event's id into a list in IOF XML 3.0 or 2.0.3 that this program has written. Throws
// EFileError.
void InjectEventId(const QString& fileName, const TEventorEvent& event, int etappe);
// Formats Eventor's reasons for refusing an upload, one on each line.
QString FormatUploadError(QString text);
