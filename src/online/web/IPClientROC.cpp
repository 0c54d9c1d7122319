#include "online/web/IPClientROC.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/web/ZNHttpNeu.h"

#include <QUrl>

static THttpCall ROCGetPunches(const TWebCfg& cfg, int) {
    QString query = AddUrlParam({}, "unitId=" + QString::number(cfg.Id));
    query = AddUrlParam(query, "lastId=" + QString::number(cfg.LastId));
    query = AddUrlParam(query, "date=" + FormatWebDate(cfg.Start.date()));
    query = AddUrlParam(query, "time=" + QUrl::toPercentEncoding(FormatWebTime(cfg.Start.time())));
    return {.UserAgent = ROCService.Name,
            .Secure = false,
            .Host = cfg.URL,
            .Path = cfg.Request + query,
            .Username = " ",
            .Password = " "};
}

// Recognises new punches by their ids. Doesn't move cfg.Start to the newest punch: if this punch is
// dated in the future, later punches would be ignored.
static TWebAnswer ReadROCPunches(const QString& text, TWebCfg& cfg, int) {
    const QDate startDate = cfg.Start.date();
    const int lastId = cfg.LastId;
    TWebAnswer answer;
    for (const QString& line : SplitAnswerLines(text, ';')) {
        const QStringList fields = SplitAnswerFields(line, ';');
        const QString stamp = fields.value(3);
        const std::optional<TWebPunch> punch =
            ParseWebPunch(fields.value(1), fields.value(2),
                          ZonelessDateTime(ParseWebDate(stamp.section(' ', 0, 0)),
                                           ParseWebTime(stamp.section(' ', 1))));
        if (!punch) {
            answer.Unreadable += line;
            continue;
        }
        const int id = StrToIntVal(fields[0], false);
        const QDate date = punch->Zeit.date();
        if (id <= lastId) continue;
        if (date < startDate || (cfg.ThisDayOnly && date > startDate)) {
            answer.OtherDays.push_back(*punch);
            continue;
        }
        cfg.LastId = std::max(cfg.LastId, id);
        answer.Punches.push_back(*punch);
    }
    return answer;
}

const TWebService ROCService{.Caption = "ROC olresultat",
                             .Name = "ROC olresultat",
                             .Prefix = "ROC",
                             .Section = "ROC_1",
                             .UsualRequest = "/getpunches.php",
                             .IdKey = "CompetitionId",
                             .GetPunches = ROCGetPunches,
                             .ReadPunches = ReadROCPunches};
