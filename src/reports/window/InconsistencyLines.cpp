#include "reports/window/InconsistencyLines.h"

#include "data/competition/LostRunners.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/Inconsistencies.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/model/ZNReportWriter.h"

void WriteInconsistencies(TZNReportWriter& writer, bool hasOtherFehler) {
    const TMissingRecords lost = FindMissingRecords(AktWK()->aktWKVerz);
    QStringList all = lost.MissingKatAndClubLines();
    for (const QString& line : lost.IncompleteTeamLines()) {
        all += line + " (" + MLText("Reparieren") + ')';
    }
    for (const TInconsistency& each : FindInconsistencies(ReadWKSnapshot(*AktWK()))) {
        all += each.Text();
    }
    if (all.empty() && hasOtherFehler) return;
    writer.WriteLog(RptMark::Bold + MLText("Was nicht zusammenpasst"));
    writer.WriteLeer();
    for (const QString& each : all) writer.WriteLog(each);
    if (all.empty()) writer.WriteLog(MLText("+++ keine Fehler"));
    writer.WriteLeer();
}
