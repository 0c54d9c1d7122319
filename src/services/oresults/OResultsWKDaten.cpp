#include "services/oresults/OResultsWKDaten.h"

#include "framework/basics/XMLAllg.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/web/ZNHttpRequest.h"
#include "platform/files/Files.h"
#include "services/key/Refusals.h"
#include "services/link/ReplyLines.h"
#include "services/link/ServiceHosts.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QUrl>

static constexpr TServiceInfo OResults{.Portal = ptOResults,
                                       .Name = "Quendoria",
                                       .TableName = "OResultsCfg",
                                       .LogPrefix = "ORes",
                                       .rqKind = rqOResults,
                                       .IsEncrypted = true};

TOResWKDaten& OResWKDatenOrAbort() {
    return dynamic_cast<TOResWKDaten&>(AktLinkOrAbort(ptOResults));
}

TOResWKDaten::TOResWKDaten(const QString& wkVerz) : TServiceLink(OResults, wkVerz) {
    constexpr int Text = TApiKeyEvent::TextLength;
    Open({
        {{"UserId", ftInteger}},
        IdField("WKIdNr", Event.IdNr),
        TableVersionField(),
        TextField("WKBez", Text, Event.Bez),
        TextField("WKApiKey", TApiKeyEvent::KeyLength, OResWKApiKey),
        TextField("WKTyp", Text, Event.Typ),
        DateField("WKNzDatum", Event.NzDatum),
        NullzeitField(Event.NullZeit),
        TextField("Organiser", Text, Event.Organiser),
        TextField("Location", Text, Event.Location),
    });
}

void TOResWKDaten::AddEventGroupBox(TControlPlace place) const {
    auto* const group = new TApiKeyEventGroup({Service.Name, "Organisator", true, ""}, false);
    group->ShowApiKeyEvent(Event);
    place.Items->addWidget(group);
}

// --- Requests ---

TServiceLogin TOResWKDaten::Login() const {
    return {.Host = GetServiceHost(Service.Name), .Password = OResWKApiKey};
}

TApiKeyEvent TOResWKDaten::OResGetEvent(const QString& apiKey) const {
    const QString fileName = ReplyFileOrAbort(
        Request({.Path = "/events/" + QUrl::toPercentEncoding(apiKey),
                 .Title = "Wettkaempfe herunterladen",
                 .Login = TServiceLogin{.Host = Login().Host, .Password = apiKey}}));
    QJsonObject reply;
    RunFileReadOrAbort(Owner(), fileName,
                       [&] { reply = QJsonDocument::fromJson(ReadWholeFile(fileName)).object(); });
    if (reply.isEmpty()) ShowFehlerAbort(Owner(), "Falsches Format der Import-Datei");

    const auto text = [&](const char* key) { return reply.value(key).toString().simplified(); };
    const QDateTime start = XMLStrToDateTime(text("date"));
    TApiKeyEvent event{.IdNr = reply.value("id").toInt(-1),
                       .Bez = text("name"),
                       .Typ =
                           MLText(reply.value("isRelay").toBool() ? "omtype_Relay" : "wk_Einzel"),
                       .Organiser = text("organizer"),
                       .Location = text("place"),
                       .NzDatum = start.date()};
    event.SetNullZeit(start.time());
    return event;
}

QString TOResWKDaten::UploadPath(TUploadKind kind) const {
    return kind == ukStartliste ? "/start-lists" : kind == ukFunkposten ? "/courses" : "/results";
}

// If the key is unknown, the service answers "forbidden" to an upload, and "not found" to a search.
std::optional<QString> TOResWKDaten::UnknownKeyText(const TServiceReply& reply) const {
    if (reply.Code != (reply.IsPost ? HttpForbidden : HttpNotFound)) return {};
    return MLText("Der Api-Key ist auf Quendoria nicht bekannt!");
}

std::optional<QString> TOResWKDaten::RefusalText(const TServiceReply& reply) const {
    const std::optional<QStringList> lines = ReadRefusal(reply);
    if (!lines) return {};
    return RefusalMessage(Service.Name, *lines, "\n");
}
