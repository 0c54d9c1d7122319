#include "services/oris/OMWKDaten.h"

#include "framework/web/ZNHttpNeu.h"
#include "services/link/ServiceHosts.h"
#include "services/oris/OrisGroup.h"

static constexpr TServiceInfo Oris{ptOris, "ORIS", "OrisCfg", "Oris", rqOris, "V110AB"};

TOMWKDaten& OMWKDatenOrAbort() {
    return dynamic_cast<TOMWKDaten&>(AktLinkOrAbort(ptOris));
}

TOMWKDaten::TOMWKDaten(const QString& wkVerz) : TDownloadLink(Oris, wkVerz) {
    Open(WithRaceIdFields(
        {
            IdField("IdNr", OrisIdNr),
            TableVersionField(),
            TextField("WKBez", 60, OrisWKBez),
            TextField("OrisWKTyp", 60, OrisWKTyp),
            IntField("SportIdNr", OrisSportIdNr),
            TextField("SportId", 60, OrisSportId),
            DateField("WKNzDatum", OrisNzDatum),
            NullzeitField(OrisNullZeit),
            XMLVersionField(),
            IdField("OrisOrganisationId", OrisOrganisationId),
            TextField("OrisClub", 60, OrisClub),
            TextField("OrisClubShort", 10, OrisClubShort),
        },
        OrisRaceIdNr));
}

void TOMWKDaten::AddEventGroupBox(TControlPlace place) const {
    auto* const group = new TOrisGroup;
    group->ShowOrisWK(*this);
    place.Items->addWidget(group);
}

QString TOMWKDaten::EventText() const {
    return QString::number(OrisIdNr) + ' ' + OrisWKBez;
}

// --- Requests ---

TServiceLogin TOMWKDaten::Login() const {
    return {GetServiceHost("ORIS"), " ", " "};
}

QString TOMWKDaten::OrisGetEventList(const TDateRange& days, bool ofAllClubs) const {
    QString path = AddUrlParam("/api/?format=xml&method=getEventList", "all=1");
    if (days.From.isValid()) path = AddUrlParam(path, "datefrom=" + DateToOrisStr(days.From));
    if (days.To.isValid()) path = AddUrlParam(path, "dateto=" + DateToOrisStr(days.To));
    if (!ofAllClubs) path = AddUrlParam(path, "club=" + QString::number(OrisOrganisationId));
    return Get(path, "Wettkaempfe herunterladen");
}

QString TOMWKDaten::DownloadToFile(TDownloadKind kind) const {
    const QString event = "&comp=" + QString::number(OrisIdNr);
    const QString agendas[]{
        "classes" + event,
        "entries" + event,
        "entries" + event,
        "clubs&officialonly=false",
        "registration&sport=" + QString::number(OrisSportIdNr),
    };
    return Get("/ExportIOF30?agenda=" + agendas[kind],
               DownloadTitle(kind == dkStrecken ? dkMld : kind));
}

// --- Dates and codes of ORIS ---

QString DateToOrisStr(QDate date) {
    return date.toString("yyyy-MM-dd");
}

QDate OrisStrToDate(const QString& text) {
    const QStringList parts = text.trimmed().split('-');
    if (parts.size() != 3) return {};
    // If a part is no number, toInt() returns 0 and the date is invalid.
    return {parts[0].toInt(), parts[1].toInt(), parts[2].toInt()};
}

bool IsCsosCode(const QString& code) {
    return !code.isEmpty() && code[0] > '9';
}
