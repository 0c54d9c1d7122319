// The open competition's link to an event of OResults, which people know as Quendoria. The API key
// alone says which event an upload belongs to.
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
    void AddEventGroup(TControlPlace to) const override;

    // The event of any key; the link keeps its own. A failure is told and aborts.
    TApiKeyEvent OResGetEvent(const QString& apiKey) const;
    QString UploadPath(TUploadKind kind) const override;

    TServiceLogin Login() const override;
    std::optional<QString> UnknownKeyText(const TServiceReply& reply) const override;
    std::optional<QString> RefusalText(const TServiceReply& reply) const override;
};

TOResWKDaten& OResWKDaten(); // see AktLink
