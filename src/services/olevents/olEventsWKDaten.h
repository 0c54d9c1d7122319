// The link between the open competition and an event of olEvents, which users know as Brandelis.
#pragma once

#include "services/download/DownloadLink.h"
#include "services/key/ApiKeyEvent.h"
#include "services/upload/UploadLink.h"

class TolEvWKDaten : public TDownloadLink, public IUploadLink {
public:
    explicit TolEvWKDaten(const QString& wkVerz);

    TApiKeyEvent Event;
    QString olEvWKToken;
    const bool IsolEvTest; // "Staging" in the section "Brandelis" of the main settings file

    bool IsLinked() const override { return Event.IdNr > 0; }
    bool IsTestServer() const override { return IsolEvTest; }
    void AddEventGroupBox(TControlPlace place) const override;

    // Returns the reply's file with the events of the token, which needn't be the linked one.
    QString olEvGetEventList(const QString& token) const;
    QString DownloadToFile(TDownloadKind kind) const override;
    QString UploadPath(TUploadKind kind) const override;

    TServiceLogin Login() const override;
    std::optional<QString> UnknownKeyText(const TServiceReply& reply) const override;
    std::optional<QString> RefusalText(const TServiceReply& reply) const override;

protected:
    QString EventText() const override;

private:
    QString RacePath(const QString& list, const char* format = "iof") const;
};

TolEvWKDaten& olEvWKDatenOrAbort(); // see AktLinkOrAbort
