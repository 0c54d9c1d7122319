// The link between the open competition and an event of OResults, which users know as Quendoria.
// The API key alone identifies the event.
#pragma once

#include "services/key/ApiKeyEvent.h"
#include "services/link/ServiceLink.h"
#include "services/upload/UploadLink.h"

class TOResWKDaten : public TServiceLink, public IUploadLink {
public:
    explicit TOResWKDaten(const QString& wkVerz);

    TApiKeyEvent Event;
    QString OResWKApiKey;

    bool IsLinked() const override { return Event.IdNr > 0; }
    void AddEventGroupBox(TControlPlace place) const override;

    // Returns the event that has this API key. If the request fails, shows a message and aborts.
    TApiKeyEvent OResGetEvent(const QString& apiKey) const;
    QString UploadPath(TUploadKind kind) const override;

    TServiceLogin Login() const override;
    std::optional<QString> UnknownKeyText(const TServiceReply& reply) const override;
    std::optional<QString> RefusalText(const TServiceReply& reply) const override;
};

TOResWKDaten& OResWKDatenOrAbort(); // see AktLinkOrAbort
