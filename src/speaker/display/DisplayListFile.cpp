#include "speaker/display/DisplayListFile.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"
#include "platform/files/Files.h"
#include "tables/dataset/AnsiText.h"

#include <QRegularExpression>

// Fields are never quoted, because the boards that read this file expect no quotes.
static QString Line(const QStringList& fields) {
    return fields.join(';') + ";\r\n";
}

QByteArray DisplayListContent(const TDisplayStandings& standings, const TRaceTexts& texts) {
    // Keep these heads if captions on the screen change. A board's library may find the columns by
    // them.
    QStringList header;
    for (const char* name : {"StartnrHead", "Name", "Staffel", "Nat", "Pl", "Zeit", "Diff"}) {
        header += MLText(name);
    }
    QString content = Line(header);
    for (const TDisplayRow& row : standings.Rows) {
        const QString time = standings.Point == StartPoint ? texts.MomentText(standings.Kat.StartZ1)
                                                           : texts.Time(row.Zeit.Wert);
        if (time.isEmpty()) continue;
        content +=
            Line({IntFeldToRptStr(row.Team.StartNr), row.Runner.Name, row.Team.Staffel,
                  row.Team.Nat, IntFeldToRptStr(row.Zeit.Pl), time, texts.Time(row.Zeit.Diff)});
    }
    return QByteArray::fromStdString(ToAnsi(content));
}

QString GetListFileName(const QString& folder, const TDisplayStandings& standings,
                        const QString& pointText, bool withStamp) {
    static const QRegularExpression forbidden(R"([<>:"/\\|?*\x00-\x1F])");
    const QString name =
        standings.Kat.KatKurz + '_' + QString::number(standings.aktLNr) + '_' + pointText;
    if (name.contains(forbidden)) return {};
    return WithSlash(folder) + name + (withStamp ? '_' + GetDateTimeStamp() + ".csv" : QString());
}
