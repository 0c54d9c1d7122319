#include "online/web/IPClientDaze.h"

#include "base/Errors.h"
#include "framework/basics/ZNML.h"
#include "framework/web/ZNHttpNeu.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUrl>

namespace {

THttpCall DazeGetPunches(const TWebCfg& cfg, int unit) {
    const QString start = FormatWebDate(cfg.Start.date()) + ' ' + FormatWebTime(cfg.Start.time());
    return {.UserAgent = DazeService.Name,
            .Host = cfg.URL,
            .Path = cfg.Request + QUrl::toPercentEncoding(cfg.DazeUnits.at(unit).UnitId) +
                    AddUrlParam({}, "MinDate=" + QUrl::toPercentEncoding(start)),
            .Username = " ",
            .Password = " "};
}

// --- An incident ---

QJsonValue FindMemberIgnoringCase(const QJsonObject& object, const char* name) {
    for (auto member = object.begin(); member != object.end(); ++member) {
        if (member.key().compare(QLatin1String(name), Qt::CaseInsensitive) == 0) return *member;
    }
    return {};
}

QString Number(const QJsonObject& object, const char* name) {
    const QJsonValue value = FindMemberIgnoringCase(object, name);
    return value.isNull() ? "0" : value.toVariant().toString();
}

struct TIPDazeStempel {
    explicit TIPDazeStempel(const QJsonObject& incident)
        : TransponderNumber(Number(incident, "TransponderNumber")),
          PostCode(Number(incident, "PostCode")),
          IncidentNumber(Number(incident, "IncidentNumber")),
          MessageType(FindMemberIgnoringCase(incident, "MessageType").toString()),
          ServerTimeStamp(FindMemberIgnoringCase(incident, "ServerTimeStamp").toString()),
          IncidentTimeStamp(FindMemberIgnoringCase(incident, "IncidentTimeStamp").toString()) {}

    QString TransponderNumber, PostCode, IncidentNumber;
    QString MessageType;
    QString ServerTimeStamp;   // "2024-05-18T10:05:00"
    QString IncidentTimeStamp; // "10:04:58.1230000"

    QDateTime ServerZeit() const {
        return ZonelessDateTime(ParseWebDate(ServerTimeStamp.section('T', 0, 0)),
                                ParseWebTime(ServerTimeStamp.section('T', 1)));
    }
    QTime IncidentZeit() const {
        if (!IncidentTimeStamp.contains('.')) return {};
        return ParseWebTime(IncidentTimeStamp.section('.', 0, 0));
    }
    // The unit sends no date. If its time is far ahead of the service's clock, the punch was before
    // midnight.
    QDateTime PunchZeit() const {
        const QDateTime received = ServerZeit();
        const QDateTime punched = ZonelessDateTime(received.date(), IncidentZeit());
        const bool isOfDayBefore = received.secsTo(punched) > 12 * 60 * 60;
        return isOfDayBefore ? punched.addDays(-1) : punched;
    }
    QString Key() const {
        return QStringList{IncidentNumber, PostCode, TransponderNumber, IncidentTimeStamp}.join(
            ' ');
    }
    QString UnreadablePart() const {
        return !ServerZeit().isValid()     ? ServerTimeStamp
               : !IncidentZeit().isValid() ? IncidentTimeStamp
                                           : Key();
    }
};

// --- An answer ---

QJsonArray ParseIncidents(const QString& text) {
    if (text.isEmpty()) return {};
    const QJsonValue incidents =
        FindMemberIgnoringCase(QJsonDocument::fromJson(text.toUtf8()).object(), "Incidents");
    if (!incidents.isArray()) throw EError(MLText("Die Antwort ist nicht lesbar.").toStdString());
    return incidents.toArray();
}

TWebAnswer ReadDazePunches(const QString& text, TWebCfg& cfg, int index) {
    TDazeUnit& unit = cfg.DazeUnits.at(index);
    TWebAnswer answer;
    for (const QJsonValue& element : ParseIncidents(text)) {
        const TIPDazeStempel incident(element.toObject());
        if (incident.MessageType.compare("TagPassMessage", Qt::CaseInsensitive) != 0) continue;
        const QDateTime received = incident.ServerZeit();
        const std::optional<TWebPunch> punch =
            ParseWebPunch(incident.PostCode, incident.TransponderNumber, incident.PunchZeit());
        if (!punch) {
            answer.Unreadable += QString("(%1) %2").arg(unit.UnitId, incident.UnreadablePart());
            continue;
        }
        if (received < cfg.Start || unit.AcceptedIncidents.contains({received, incident.Key()}))
            continue;
        if (cfg.ThisDayOnly && received.date() > cfg.Start.date()) {
            answer.OtherDays.push_back(*punch);
            continue;
        }
        unit.LastZeit = std::max(unit.LastZeit, received);
        unit.AcceptedIncidents.insert({received, incident.Key()});
        answer.Punches.push_back(*punch);
    }
    // LastZeit is the time at which the service received a unit's newest punch. The service sent
    // this answer after the latest of these times. So the answer has all punches that the service
    // received from this unit before then, and later requests needn't ask for them again.
    unit.AskedUpTo = std::ranges::max(cfg.DazeUnits, {}, &TDazeUnit::LastZeit).LastZeit;
    return answer;
}

} // namespace

void DazeAdvanceStart(TWebCfg& cfg) {
    QDateTime start;
    for (const TDazeUnit& unit : cfg.DazeUnits) {
        if (unit.LastZeit == cfg.Start) continue;
        start = start.isValid() ? std::min(start, unit.LastZeit) : unit.LastZeit;
    }
    if (!start.isValid()) return;
    for (const TDazeUnit& unit : cfg.DazeUnits) start = std::min(start, unit.AskedUpTo);
    cfg.Start = start;
    for (TDazeUnit& unit : cfg.DazeUnits) {
        unit.AskedUpTo = unit.LastZeit = std::max(unit.LastZeit, start);
        unit.AcceptedIncidents.removeIf(
            [&](const auto& incident) { return incident.first < start; });
    }
}

const TWebService DazeService{.Caption = "Daze Online Service",
                              .Name = "Daze online service",
                              .Prefix = "Daze",
                              .Section = "Daze_1",
                              .UsualRequest = "/v1/incidents/",
                              .GetPunches = DazeGetPunches,
                              .ReadPunches = ReadDazePunches};
