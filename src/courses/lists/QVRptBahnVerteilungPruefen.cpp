#include "courses/lists/QVRptBahnVerteilungPruefen.h"

#include "courses/rules/LeereTeile.h"
#include "data/schema/OLTables.h"
#include "reports/window/UnstimmigLines.h"
#include "reports/window/WithoutLabels.h"
#include "tables/dataset/RecordReader.h"

TQVRptBahnVerteilungPruefenForm::TQVRptBahnVerteilungPruefenForm(QWidget* owner)
    : TVerteilungListForm(owner, "QVRptBahnVerteilungPruefenForm", "Bahnverteilung pruefen",
                          3080002) {
    HideLabels(*this);
    miExport->hide();
    gb_NameLayout->hide();
}

void TQVRptBahnVerteilungPruefenForm::BeforeWrite() {
    TVerteilungListForm::BeforeWrite();
    laeufer_ = ReadLaeuferKombis(TeilnStDB);
    teilNamen_.Read(BahnTeilDB);
    FindGemeinsameTeile(bahnen_, BahnTeilDB);
    PruefeTeams();
    WriteFalsche();
    WriteLeereTeile();
}

void TQVRptBahnVerteilungPruefenForm::PruefeTeams() {
    urteile_.clear();
    TRecordReader team(TeilnDB, QStringList{Teiln::IdNr, Teiln::KatNr});
    while (team.Next()) {
        if (team.Value(1) == ReserveKatNr) continue;
        const auto kat = kats_.constFind(team.Value(1).toInt());
        const int idNr = team.Value(0).toInt();
        urteile_[idNr] =
            PruefeTeam(laeufer_.value(idNr), kat == kats_.constEnd() ? nullptr : &*kat, bahnen_);
    }
}

// A single one is overlooked among hundreds that are OK. What others lack stands at the end.
void TQVRptBahnVerteilungPruefenForm::WriteFalsche() {
    std::multimap<int, int> falsche; // by start number
    TRecordReader team(TeilnDB, QStringList{Teiln::IdNr, Teiln::StartNr, Teiln::KatNr});
    while (team.Next()) {
        const int idNr = team.Value(0).toInt();
        const bool isFalsch =
            urteile_.value(idNr) == kuFalsch ||
            HasDoppelte(laeufer_.value(idNr), kats_.value(team.Value(2).toInt()), bahnen_);
        if (isFalsch) falsche.emplace(team.Value(1).toInt(), idNr);
    }
    for (const auto& [startNr, idNr] : falsche) {
        if (!FindRecord(idNr)) continue;
        ReportWriter.WriteLog(GetUrteilText(kuFalsch) + ": " + QString::number(startNr) + "  " +
                              GetStaffelText());
    }
    if (!falsche.empty()) ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::WriteLeereTeile() {
    TLeereTeile leer(bahnen_, BahnTeilDB);
    TRecordReader team(TeilnDB, QStringList{Teiln::IdNr, Teiln::KatNr});
    while (team.Next()) {
        leer.Add(kats_.value(team.Value(1).toInt()), laeufer_.value(team.Value(0).toInt()));
    }
    const QStringList namen = leer.Namen();
    if (namen.isEmpty()) return;
    ReportWriter.WriteLog("!!! " + MLText(TLeereTeile::Warnung) + ':');
    for (const QString& name : namen) ReportWriter.WriteLog("     " + name);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::WriteRecord(int idNr, TGridRecord) {
    if (!FindRecord(idNr)) return;
    const TLaeuferKombis laeufer = laeufer_.value(idNr);
    ReportWriter.WriteCondFF(2);
    TReportFelder zeile = MakeLine(1);
    zeile.WriteFeld(GetUrteilText(urteile_.value(idNr, kuInkonsistent)), Feld::Text);
    zeile.WriteList(idNr);
    WriteLegLine(laeufer);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::AfterWrite() {
    TVerteilungListForm::AfterWrite();
    WriteUnstimmigkeiten(ReportWriter, std::ranges::any_of(urteile_, [](TKombiUrteil urteil) {
                             return urteil > kuSimple;
                         }));
}

void TQVRptBahnVerteilungPruefenForm::WriteLegLine(const TLaeuferKombis& laeufer) {
    TReportFelder zeile(ReportWriter, LegLine);
    QMap<int, QStringList> legs; // several run one, and may have maps of their own
    for (const TLaeuferKombi& runner : laeufer) {
        if (runner.Karte < 1) continue;
        const TBahnDef bahn = bahnen_.value(AktBahnNr(runner.Leg()));
        QString text = KombiToText(runner.Kombi, bahn);
        if (bahn.SimpleModus) {
            const QString name = teilNamen_.Of(bahn.BahnNr, runner.Kombi.TbNr);
            const bool isNumber = !name.isEmpty() && name.front().isDigit();
            text += (isNumber ? " " : "") + name; // "#63" would be another variant
        }
        if (text.isEmpty() && runner.Karte == 1) text = KeineKombi;
        QStringList& karten = legs[runner.Leg()];
        if (!text.isEmpty() && !karten.contains(text)) karten += text;
    }
    for (const auto& [leg, karten] : legs.asKeyValueRange()) {
        zeile.WriteFeld(karten.join(", "), Feld::Kombi, leg);
    }
    zeile.WriteList(TReportZeile::KeinSatz);
}
