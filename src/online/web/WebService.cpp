#include "online/web/WebService.h"

#include "base/Errors.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/FolderCipher.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QRegularExpression>

static const QDate NotSet(2000, 1, 1);
static const QString UnitKey = "UnitId_";

// --- Settings ---

QString TWebService::UsualHost() const {
    return IniFile(ProgramFolder() + "defaults.ini").ReadString("PunchServices", Prefix);
}

TWebCfg TWebService::ReadCfg(const IniFile& ini, const QDateTime& defaultStart) const {
    const QDate date = ParseWebDate(ini.ReadString(Section, "StartDate"));
    const QTime time = ParseWebTime(ini.ReadString(Section, "StartTime"));
    TWebCfg cfg;
    cfg.Start = ZonelessDateTime(date.isValid() && date != NotSet ? date : defaultStart.date(),
                                 time.isValid() ? time : defaultStart.time());
    cfg.URL = ini.ReadString(Section, "URL", UsualHost());
    cfg.Request = ini.ReadString(Section, "Request", UsualRequest);
    if (HasApiKey) cfg.ApiKey = RevealSharedSecret(ini.ReadString(Section, "ApiKey"));
    if (!HasUnits()) {
        cfg.Id = ini.ReadInteger(Section, IdKey, 0);
        cfg.LastId = ini.ReadInteger(Section, "LastId", 0);
        return cfg;
    }
    for (int i = 1;; ++i) {
        const QString id = ini.ReadString(Section, UnitKey + QString::number(i));
        if (id.isEmpty()) return cfg;
        cfg.DazeUnits.push_back({id, cfg.Start, cfg.Start});
    }
}

void TWebService::WriteCfg(IniFile& ini, const TWebCfg& cfg) const {
    ini.WriteString(Section, "StartDate", FormatWebDate(cfg.Start.date()));
    ini.WriteString(Section, "StartTime", FormatWebTime(cfg.Start.time()));
    ini.WriteString(Section, "URL", cfg.URL);
    ini.WriteString(Section, "Request", cfg.Request);
    if (HasApiKey) ini.WriteString(Section, "ApiKey", ProtectSharedSecret(cfg.ApiKey));
    if (!HasUnits()) {
        ini.WriteInteger(Section, IdKey, cfg.Id);
        ini.WriteInteger(Section, "LAstId", cfg.LastId);
        return;
    }
    for (const QString& key : ini.Keys(Section)) {
        if (key.startsWith(UnitKey, Qt::CaseInsensitive)) ini.DeleteKey(Section, key);
    }
    int number = 0;
    for (const TDazeUnit& unit : cfg.DazeUnits) {
        ini.WriteString(Section, UnitKey + QString::number(++number), unit.UnitId);
    }
}

// --- Dates and times ---

QDateTime ZonelessDateTime(QDate date, QTime time) {
    return date.isValid() && time.isValid() ? QDateTime(date, time, Qt::UTC) : QDateTime();
}

QString FormatWebDate(QDate date) {
    return date.toString("yyyy-MM-dd");
}

QString FormatWebTime(QTime time) {
    return time.toString("H:mm:ss");
}

QDate ParseWebDate(const QString& text) {
    static const QRegularExpression form(R"(^(\d{1,4})-(\d\d?)-(\d\d?)$)");
    const QRegularExpressionMatch parts = form.match(text.trimmed());
    if (!parts.hasMatch()) return {};
    return {parts.captured(1).toInt(), parts.captured(2).toInt(), parts.captured(3).toInt()};
}

QTime ParseWebTime(const QString& text) {
    static const QRegularExpression form(R"(^(\d{0,2}):(\d\d?):(\d\d?)$)");
    const QRegularExpressionMatch parts = form.match(text.trimmed());
    if (!parts.hasMatch()) return {};
    return {parts.captured(1).toInt(), parts.captured(2).toInt(), parts.captured(3).toInt()};
}

// --- Answers ---

QStringList SplitAnswerLines(const QString& text, QChar expectedDelimiter) {
    static const QRegularExpression lineEnd("[\r\n]");
    QStringList lines = text.split(lineEnd);
    lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
    const QString first = lines.value(0).trimmed();
    const bool isOther =
        first.startsWith('<') || first.startsWith('{') || !first.contains(expectedDelimiter);
    if (!first.isEmpty() && isOther) {
        throw EError(MLText("Die Antwort ist nicht lesbar.").toStdString());
    }
    return lines;
}

QStringList SplitAnswerFields(const QString& line, QChar delimiter) {
    QStringList fields;
    for (int position = 0; position < line.size();) {
        fields += GetCSVFieldTrim(line, position, delimiter, '"');
    }
    return fields;
}

std::optional<TWebPunch> ParseWebPunch(const QString& code, const QString& card,
                                       const QDateTime& zeit) {
    bool isCode = false, isCard = false;
    const TWebPunch punch{code.toShort(&isCode), card.toInt(&isCard), zeit};
    return isCode && isCard && zeit.isValid() ? std::optional(punch) : std::nullopt;
}
