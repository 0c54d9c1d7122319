#include "online/server/SplitLines.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/window/ListFields.h"
#include "reports/window/ReportFelder.h"

QString RunningTimeText(const TListFormats& formats, int teamStart, bool isRestart, int wkZeit) {
    if (isRestart) return "***" + MLText("Neustart");
    return TWKZeit().Init(SubWKZeit(wkZeit, teamStart), formats.Anzeige.WKZeitFormat).RptText();
}

void WriteSenderAndTime(TReportFelder& zeile, QString clientName) {
    // Removes control characters, which could break the line or make it bold.
    clientName.removeIf([](QChar c) { return !c.isPrint(); });
    zeile.WriteFeld(clientName + ' ' + GetTimeText(), Feld::Lesezeit);
}

void WriteIntoEachNameColumn(TReportFelder& zeile, const QString& text) {
    for (const int feld : {Feld::Name, Feld::Nachname}) zeile.WriteFeld(text, feld);
}

void WriteFormerSplitAndBeep(TZNReportWriter& report, const QString& stempel,
                             const QString& runningTime) {
    TReportFelder zeile(report, 1);
    WriteIntoEachNameColumn(zeile, MLText("*** alte Zwischenzeit:"));
    zeile.WriteFeld(stempel, Feld::Stempel);
    zeile.WriteFeld(runningTime, Feld::Zeit);
    zeile.WriteList(TReportZeile::KeinSatz);
    SystemBeep();
}
