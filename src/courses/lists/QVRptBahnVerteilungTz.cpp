#include "courses/lists/QVRptBahnVerteilungTz.h"

#include "data/rules/courses/BahnKombi.h"
#include "framework/formats/ReportValues.h"

TQVRptBahnVerteilungTzForm::TQVRptBahnVerteilungTzForm(QWidget* owner)
    : TBahnListForm(owner, "QVRptBahnVerteilungTzForm", "Teilnehmerzahlen pro Bahn/Kombination",
                    3080003) {
    DefineBahnAuswahl();
}

void TQVRptBahnVerteilungTzForm::BeforeWrite() {
    bahnen_ = ReadBahnDefs(BahnenDB);
    zahlen_.emplace(KatDB, TeilnDB, TeilnStDB);
}

void TQVRptBahnVerteilungTzForm::WriteRecord(int bahnNr, TGridRecord) {
    constexpr int MostTogether = 10;
    if (!bahnen_.contains(bahnNr)) return;
    const TBahnDef bahn = bahnen_.value(bahnNr);
    const QList<TKombiAnz> counts = zahlen_->CountRunnersByKombi(bahn);
    if (counts.isEmpty()) return;
    ReportWriter.WriteCondFF(std::min(static_cast<int>(counts.size()), MostTogether) + 2);
    WriteBahnHeader(bahn);
    ReportWriter.WriteLeer();
    for (const TKombiAnz& count : counts) WriteKombiLine(bahnNr, count);
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungTzForm::WriteBahnHeader(const TBahnDef& bahn) {
    TReportFelder zeile(ReportWriter, TReportFelder::Header);
    zeile.WriteFeld(IntFeldToRptStr(bahn.BahnNr), Feld::BahnNr);
    zeile.WriteFeld(bahn.Bez, Feld::BahnBez);
    if (bahn.SimpleModus) zeile.WriteFeld(MLText("QV_SimpleMode"), Feld::SimpleModus);
    zeile.WriteFeld(QString::number(bahn.AnzVar) + ' ' + MLText("Varianten"), Feld::AnzVar);
    zeile.WriteFeld(QString::number(bahn.AnzTb) + ' ' + MLText("Teile"), Feld::AnzTb);
    zeile.WriteList(bahn.BahnNr);
}

void TQVRptBahnVerteilungTzForm::WriteKombiLine(int bahnNr, const TKombiAnz& count) {
    const TKombiLaenge laenge =
        CalcKombiLaenge(bahnNr, BahnTeilDB, count.Kombi.Var, count.Kombi.TbNr);
    TReportFelder zeile(ReportWriter, 1);
    if (count.Kombi.Var.isEmpty()) {
        zeile.WriteFeld(MLText("- ohne Kombination -"), Feld::Kombi);
    } else {
        zeile.WriteFeld(laenge.Kombi, Feld::Kombi);
        zeile.WriteFeld(GetBahnLaengeStr(laenge.Km, laenge.Hm), Feld::BahnLaenge);
    }
    QStringList cells;
    int total = 0;
    for (const auto& [anz, xtra] : count.Legs) {
        cells += QString::number(anz) + (xtra > 0 ? QString("+%1*").arg(xtra) : QString());
        total += anz + xtra;
    }
    WriteColumnSeries(zeile, cells, Feld::Anzahl);
    zeile.WriteFeld(QString::number(total), Feld::Summe);
    zeile.WriteList(TReportZeile::KeinSatz);
}
