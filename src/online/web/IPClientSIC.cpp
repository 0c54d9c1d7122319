#include "online/web/IPClientSIC.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/web/ZNHttpNeu.h"

static THttpCall SICGetPunches(const TWebCfg& cfg, int) {
    QString path = cfg.Request;
    path.replace(SICEventPlaceholder, QString::number(cfg.Id), Qt::CaseInsensitive);
    return {.UserAgent = SICService.Name,
            .rqKind = rqSICenter,
            .Host = cfg.URL,
            .Path = path + AddUrlParam({}, "afterId=" + QString::number(cfg.LastId)),
            .Password = cfg.ApiKey};
}

static QDateTime ParseMilliseconds(const QString& milliseconds) {
    constexpr qint64 EndOf9999 = 253402300800;
    bool isNumber = false;
    const qint64 seconds = milliseconds.toLongLong(&isNumber) / 1000;
    if (!isNumber || seconds < 0 || seconds >= EndOf9999) return {};
    return QDateTime::fromSecsSinceEpoch(seconds, Qt::UTC);
}

static TWebAnswer ReadSICPunches(const QString& text, TWebCfg& cfg, int) {
    const int lastId = cfg.LastId;
    TWebAnswer answer;
    for (const QString& line : SplitAnswerLines(text, ',').mid(1)) {
        const QStringList fields = SplitAnswerFields(line, ',');
        const std::optional<TWebPunch> punch =
            ParseWebPunch(fields.value(1), fields.value(2), ParseMilliseconds(fields.value(3)));
        if (!punch) {
            answer.Unreadable += line;
            continue;
        }
        const int id = StrToIntVal(fields[0], false);
        if (id > 0 && id <= lastId) continue;
        if (punch->Zeit < cfg.Start || (cfg.ThisDayOnly && punch->Zeit.date() > cfg.Start.date())) {
            answer.OtherDays.push_back(*punch);
            continue;
        }
        cfg.LastId = std::max(cfg.LastId, id);
        answer.Punches.push_back(*punch);
    }
    return answer;
}

const TWebService SICService{.Caption = "SportIdent Center",
                             .Name = "SportIdent Center",
                             .Prefix = "SIC",
                             .Section = "SICenter_1",
                             .UsualRequest = "/api/rest/v1/public/events/<#EventId>/punches",
                             .IdKey = "EventId",
                             .HasApiKey = true,
                             .GetPunches = SICGetPunches,
                             .ReadPunches = ReadSICPunches};
