#include "services/olevents/olEventsWKDaten.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/web/ZNHttpRequest.h"
#include "platform/files/IniFile.h"
#include "services/key/Refusals.h"
#include "services/link/ServiceHosts.h"

static constexpr TServiceInfo olEvents{.Portal = ptolEvents,
                                       .Name = "Brandelis",
                                       .TableName = "olEventsCfg",
                                       .LogPrefix = "olEv",
                                       .rqKind = rqOlEvents,
                                       .IsEncrypted = true};

TolEvWKDaten& olEvWKDatenOrAbort() {
    return dynamic_cast<TolEvWKDaten&>(AktLinkOrAbort(ptolEvents));
}

TolEvWKDaten::TolEvWKDaten(const QString& wkVerz)
    : TDownloadLink(olEvents, wkVerz),
      IsolEvTest(IniFile(AppCfg().GetIniDateiName()).ReadBool(olEvents.Name, "Staging", false)) {
    constexpr int Text = TApiKeyEvent::TextLength;
    std::vector<TLinkField> fields{
        IdField("WKIdNr", Event.IdNr),
        TableVersionField(),
        TextField("WKBez", Text, Event.Bez),
        TextField("WKToken", TApiKeyEvent::KeyLength, olEvWKToken),
        TextField("WKTyp", Text, Event.Typ),
        {{"SportIdNr", ftInteger}},
        {{"SportId", ftString, Text}},
        DateField("WKNzDatum", Event.NzDatum),
        NullzeitField(Event.NullZeit),
        XMLVersionField(),
        {{"OrganisationId", ftInteger}},
        TextField("Club", Text, Event.Organiser),
    };
    for (size_t i = 1; i <= NoRaceIds.size(); ++i) {
        fields.push_back({{"RaceIdNr" + QString::number(i), ftInteger}});
    }
    Open(std::move(fields));
}

void TolEvWKDaten::AddEventGroupBox(TControlPlace place) const {
    auto* const group = new TApiKeyEventGroup({Service.Name, "Verein", false, "-1"}, IsolEvTest);
    group->ShowApiKeyEvent(Event);
    place.Items->addWidget(group);
}

QString TolEvWKDaten::EventText() const {
    return QString::number(Event.IdNr) + ' ' + Event.Bez;
}

// --- Requests ---

TServiceLogin TolEvWKDaten::Login() const {
    return {.Host = GetServiceHost(IsolEvTest ? "TestBrandelis" : "Brandelis"),
            .Password = olEvWKToken};
}

QString TolEvWKDaten::RacePath(const QString& list, const char* format) const {
    return QString("/api/%1/v1/races/%2/%3").arg(format, QString::number(Event.IdNr), list);
}

QString TolEvWKDaten::olEvGetEventList(const QString& token) const {
    return ReplyFileOrAbort(
        Request({.Path = "/api/iof/v1/eventlist",
                 .Title = "Wettkaempfe herunterladen",
                 .Login = TServiceLogin{.Host = Login().Host, .Password = token}}));
}

QString TolEvWKDaten::DownloadToFile(TDownloadKind kind) const {
    if (kind == dkKat) return Get(RacePath("classlist"), DownloadTitle(dkKat));
    return Get(RacePath("entrylist"), DownloadTitle(dkMld));
}

QString TolEvWKDaten::UploadPath(TUploadKind kind) const {
    if (kind == ukFunkposten) return RacePath("radiocontrollist", "xml");
    return RacePath(kind == ukStartliste ? "startlist" : "resultlist");
}

std::optional<QString> TolEvWKDaten::UnknownKeyText(const TServiceReply& reply) const {
    if (reply.Code != HttpForbidden) return {};
    return MLText("Das Token ist auf Brandelis nicht bekannt!");
}

// Each line of a refusal holds one reason as a JSON object.
std::optional<QString> TolEvWKDaten::RefusalText(const TServiceReply& reply) const {
    const std::optional<QStringList> lines = ReadRefusal(reply);
    if (!lines) return {};
    const QString key = R"({"error":)";
    QStringList reasons;
    for (const QString& line : lines->filter(key)) {
        reasons += line.mid(line.indexOf(key) + key.size());
        reasons.last().chop(1);
    }
    return RefusalMessage(Service.Name, reasons, "\n\n");
}
