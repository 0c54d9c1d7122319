/*
 * Connects a competition to Eventor's web interface. The constructor binds the members to stored
 * fields; Login turns the installation, the test switch and the program's settings into a host and
 * an account for the requests. Downloads build a path with ApiPath and return the file of the
 * reply. Uploads first write the event's ids into the list on disk and then post that same file.
 * RefusalText and FormatUploadError turn a refused upload into readable lines.
 */
#include "services/eventor/EMWKDaten.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/XMLAllg.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/web/ZNHttpNeu.h"
#include "platform/files/Files.h"
#include "services/eventor/EventorGroup.h"
#include "services/link/ReplyLines.h"
#include "services/link/ServiceHosts.h"

namespace {

constexpr TServiceInfo Eventor{ptEventor, "Eventor", "EventorCfg", "Ev", rqEventor, "V110AD"};
constexpr char Version3[] = "version=3.0";
// Refusals arrive as negative HTTP status codes, so the range of 4xx errors runs from -499 up to
// -400, both included.
constexpr int BadRequest = -400, LastRefusal = -499;

QString ApiPath(const QString& path, const QStringList& parameters = {}) {
    QString query;
    for (const QString& parameter : parameters) query = AddUrlParam(query, parameter);
    return "/api" + path + query;
}

// The two lambdas hold a reference to install, which must therefore outlive the field. A stored
// number outside eviIOF to eviAUS becomes eviSWE, because the value later serves as an index into
// EventorInstallNames and the arrays of logins.
TLinkField EventorInstallField(TEventorInstall& install) {
    return {{"EvInstallId", ftInteger, 0, int{eviSWE}},
            [&install] { return int{install}; },
            [&install](const QVariant& value) {
                const int id = VarToInt(value);
                install = IsInRange<int>(id, eviIOF, eviAUS) ? TEventorInstall(id) : eviSWE;
            }};
}

} // namespace

TEMWKDaten& EMWKDatenOrAbort() {
    // The cast to a reference throws std::bad_cast if the open link is of another class.
    return dynamic_cast<TEMWKDaten&>(AktLinkOrAbort(ptEventor));
}

TEMWKDaten::TEMWKDaten(const QString& wkVerz) : TDownloadLink(Eventor, wkVerz) {
    // Opened in the constructor's body, not by the base constructor, because the fields refer to
    // members that exist and have their defaults only from here on.
    Open(WithRaceIdFields(
        {
            IdField("IdNr", EvIdNr),
            TableVersionField(),
            EventorInstallField(EvInstallId),
            TextField("WKBez", 60, EvWKBez),
            TextField("EvWKTyp", 60, EvWKTyp),
            DateField("WKNzDatum", EvNzDatum),
            NullzeitField(EvNullZeit),
            XMLVersionField(),
            IdField("EvOrganisationId", EvOrganisationId),
            TextField("EvClub", 60, EvClub),
            BoolField("UseTestEventor", UseTestEventor),
        },
        EvRaceIdNr));
}

// --- Panels and texts for windows ---

QString TEMWKDaten::ServerName() const {
    return UseTestEventor ? "TestEventor" : "Eventor";
}

void TEMWKDaten::AddEventGroupBox(TControlPlace place) const {
    auto* const group = new TEventorGroup("Wettkampf Eventor");
    group->AddEvent(false);
    group->AddServerFields(EvInstallId, UseTestEventor);
    group->ShowEventorWK(*this);
    place.Items->addWidget(group);
}

void TEMWKDaten::AddServerGroupBox(TControlPlace place) const {
    auto* const group = new TEventorGroup("Eventor");
    group->AddServerFields(EvInstallId, UseTestEventor);
    place.Items->addWidget(group);
}

QString TEMWKDaten::EventText() const {
    return QString::number(EvIdNr) + ' ' + EvWKBez;
}

QStringList TEMWKDaten::SourceLinesForProtocol(TDownloadKind kind) const {
    QStringList lines{MLText("Server") + ": " + ServerName()};
    // The archive requests carry no event id, so their protocol names the server alone.
    if (kind != dkArchivClubs && kind != dkArchivTeiln) lines += EventLine();
    return lines;
}

// --- Downloads ---

TServiceLogin TEMWKDaten::Login() const {
    // The host is looked up by server and installation: the test server with eviSWE gives
    // "TestEventor_Sverige". The account depends on the installation alone, so the test and the
    // real server share it.
    return {GetServiceHost(ServerName() + '_' + EventorInstallNames[EvInstallId]),
            AppCfg().EvUsername[EvInstallId], AppCfg().EvPassword[EvInstallId]};
}

QString TEMWKDaten::EvGetEventList(const TDateRange& days) const {
    QStringList parameters;
    // An open end of the range is left out of the query, so the list is not limited on that side.
    if (days.From.isValid()) parameters += "fromDate=" + DateToXMLStr(days.From);
    if (days.To.isValid()) parameters += "toDate=" + DateToXMLStr(days.To);
    parameters += "organisationIds=" + QString::number(EvOrganisationId);
    return Get(ApiPath("/events", parameters), "Wettkaempfe herunterladen");
}

QString TEMWKDaten::EvGetAuth() const {
    // Uses Request instead of Get to see the code itself. A code such as -401 gets the message
    // about the login; other codes are left to ReplyFileOrAbort.
    const TServiceReply reply =
        Request({ApiPath("/authenticatePerson"), "Zugangsberechtigung pruefen"});
    if (IsInRange(reply.Code, LastRefusal, BadRequest)) {
        ShowFehlerAbort(
            Owner(), "Benutzer/Passwort auf Eventor unbekannt oder unzureichende Zugriffsrechte");
    }
    return ReplyFileOrAbort(reply);
}

QString TEMWKDaten::EvGetClubs() const {
    return Get(ApiPath("/export/organisations", {Version3}), "Vereine herunterladen");
}

QString TEMWKDaten::DownloadToFile(TDownloadKind kind) const {
    const QString event = "eventId=" + QString::number(EvIdNr);
    const QString entries =
        ApiPath("/export/entries", {event, "includeContactDetails=true", Version3});
    // Indexed by kind, so the order must match TDownloadKind. The entries path stands twice
    // because the runners' names are read from the same file as the entries.
    const QString paths[]{
        ApiPath("/export/classes", {event, Version3}),
        entries,
        entries,
        ApiPath("/export/clubs", {Version3}),
        ApiPath("/export/cachedcompetitors", {"organisationIds=1", "zip=false", Version3}),
    };
    // Names the file being fetched, hence the title of dkMld for dkStrecken too.
    return Get(paths[kind], DownloadTitle(kind == dkStrecken ? dkMld : kind));
}

// --- Uploads ---

void TEMWKDaten::EvPostStartlist(const QString& fileName, int etappe) const {
    EvPostRequest("/import/startlist", fileName, etappe, "Startliste hochladen");
}

void TEMWKDaten::EvPostResults(const QString& fileName, int etappe) const {
    EvPostRequest("/import/resultlist", fileName, etappe, "Ergebnis hochladen");
}

void TEMWKDaten::EvPostRequest(const QString& path, const QString& fileName, int etappe,
                               const QString& title) const {
    // Changes the file itself. InjectEventId does not look for ids that are already there, so a
    // second call with the same file would insert them again: write the list anew for each upload.
    RunFileReadOrAbort(Owner(), fileName, [&] { InjectEventId(fileName, *this, etappe); });
    Post(ApiPath(path), title, fileName);
}

std::optional<QString> TEMWKDaten::RefusalText(const TServiceReply& reply) const {
    // Only code -400 with a text has reasons to show. Otherwise the empty result says that there
    // is no special text.
    if (reply.Code != BadRequest || reply.ErrorText.isEmpty()) return {};
    return FormatUploadError(reply.ErrorText);
}

QString FormatUploadError(QString text) {
    constexpr int MostShown = 2000;
    // Cuts before the replacements, so the limit applies to the raw text: of 2500 characters the
    // first 1999 stay, followed by the marker.
    if (text.size() > MostShown)
        text = text.left(MostShown - 1) + "\n.....>>.....>>.....>>..... + ";
    // Turns "Name missing., Club unknown.'" into the lines "Name missing" and "Club unknown.", the
    // closing quote being dropped.
    text.replace("., ", "\n");
    if (text.endsWith('\'')) text.chop(1);
    return text;
}

// Edits the file as bytes, so that it keeps its encoding.
void InjectEventId(const QString& fileName, const TEventorEvent& event, int etappe) {
    const auto element = [](const char* name, int id) {
        return XMLTagValue(name, QString::number(id)).toLatin1() + "\r\n";
    };
    QByteArray list = ReadWholeFile(fileName);
    qsizetype tag = list.indexOf("<IOFVersion version=");
    QByteArray ids;
    // An IOFVersion element marks a list in 2.0.3, where the ids go on the lines after it. In 3.0
    // the id becomes a child of Event, directly after its start tag.
    if (tag >= 0) {
        ids = element("EventId", event.EvIdNr);
        // Stage 2 takes EvRaceIdNr[1]. The default of -1, or a stage beyond the array, writes the
        // event's id alone.
        if (IsInRange<int>(etappe, 1, std::ssize(event.EvRaceIdNr))) {
            ids += element("EventRaceId", event.EvRaceIdNr[etappe - 1]);
        }
    } else {
        tag = list.indexOf(XMLStartTag("Event").toLatin1());
        ids = element("Id", event.EvIdNr);
    }
    // The ids go in at the start of the line after the tag. If the tag or a line break after it is
    // not found, the file stays unchanged.
    const qsizetype lineEnd = tag < 0 ? -1 : list.indexOf('\n', tag);
    if (lineEnd >= 0) ReplaceFile(fileName, list.insert(lineEnd + 1, ids));
}
