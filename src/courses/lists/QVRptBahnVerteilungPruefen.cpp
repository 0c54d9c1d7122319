#include "courses/lists/QVRptBahnVerteilungPruefen.h"

#include "courses/rules/TeileWithoutPosten.h"
#include "data/schema/OLTables.h"
#include "reports/window/InconsistencyLines.h"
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
    laeufer_ = ReadKombisByTeam(TeilnStDB);
    teilNamen_.Read(BahnTeilDB);
    ComputeUnforkedTeile(bahnen_, BahnTeilDB);
    ComputeKombiStatusByTeam();
    WriteWrongTeams();
    WriteTeileWithoutPosten();
}

void TQVRptBahnVerteilungPruefenForm::ComputeKombiStatusByTeam() {
    kombiStatus_.clear();
    for (TRecordReader team(TeilnDB); team.Next();) {
        if (team[Teiln::KatNr] == ReserveKatNr) continue;
        const auto kat = kats_.constFind(team[Teiln::KatNr].toInt());
        const int idNr = team[Teiln::IdNr].toInt();
        kombiStatus_[idNr] =
            PruefeTeam(laeufer_.value(idNr), kat == kats_.constEnd() ? nullptr : &*kat, bahnen_);
    }
}

// Lists wrong forkings first, so that they aren't overlooked.
void TQVRptBahnVerteilungPruefenForm::WriteWrongTeams() {
    std::multimap<int, int> falsche; // by bib number
    for (TRecordReader team(TeilnDB); team.Next();) {
        const int idNr = team[Teiln::IdNr].toInt();
        const bool isFalsch =
            kombiStatus_.value(idNr) == ksWrong ||
            HasAvoidableDuplicateVarianten(laeufer_.value(idNr),
                                           kats_.value(team[Teiln::KatNr].toInt()), bahnen_);
        if (isFalsch) falsche.emplace(team[Teiln::StartNr].toInt(), idNr);
    }
    for (const auto& [startNr, idNr] : falsche) {
        if (!LocateRecord(idNr)) continue;
        ReportWriter.WriteLog(GetKombiStatusText(ksWrong) + ": " + QString::number(startNr) + "  " +
                              GetStaffelText());
    }
    if (!falsche.empty()) ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::WriteTeileWithoutPosten() {
    TTeileWithoutPosten leer(bahnen_, BahnTeilDB);
    for (TRecordReader team(TeilnDB); team.Next();) {
        leer.Add(kats_.value(team[Teiln::KatNr].toInt()),
                 laeufer_.value(team[Teiln::IdNr].toInt()));
    }
    const QStringList namen = leer.Names();
    if (namen.isEmpty()) return;
    ReportWriter.WriteLog("!!! " + MLText(TTeileWithoutPosten::WarningText) + ':');
    for (const QString& name : namen) ReportWriter.WriteLog("     " + name);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::WriteRecord(int idNr, TGridRecord) {
    if (!LocateRecord(idNr)) return;
    const TLaeuferKombis laeufer = laeufer_.value(idNr);
    ReportWriter.WriteCondFF(2);
    TReportFelder zeile = BuildLine(1);
    zeile.WriteFeld(GetKombiStatusText(kombiStatus_.value(idNr, ksInconsistent)), Feld::Text);
    zeile.WriteList(idNr);
    WriteLegLine(laeufer);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungPruefenForm::AfterWrite() {
    TVerteilungListForm::AfterWrite();
    WriteInconsistencies(ReportWriter, std::ranges::any_of(kombiStatus_, [](TKombiStatus urteil) {
                             return urteil > ksSimple;
                         }));
}

void TQVRptBahnVerteilungPruefenForm::WriteLegLine(const TLaeuferKombis& laeufer) {
    TReportFelder zeile(ReportWriter, LegLine);
    QMap<int, QStringList> legs; // a leg with extra runners may have several maps
    for (const TLaeuferKombi& runner : laeufer) {
        if (runner.MapNr < 1) continue;
        const TBahnDef bahn = bahnen_.value(AktBahnNr(runner.Leg()));
        QString text = FormatKombi(runner.Kombi, bahn);
        if (bahn.SimpleModus) {
            const QString name = teilNamen_.Of(bahn.BahnNr, runner.Kombi.TbNr);
            const bool isNumber = !name.isEmpty() && name.front().isDigit();
            // Puts a blank before a numeric name: "#6 3", since "#63" is another variant.
            text += (isNumber ? " " : "") + name;
        }
        if (text.isEmpty() && runner.MapNr == 1) text = KombiPlaceholder;
        QStringList& karten = legs[runner.Leg()];
        if (!text.isEmpty() && !karten.contains(text)) karten += text;
    }
    for (const auto& [leg, karten] : legs.asKeyValueRange()) {
        zeile.WriteFeld(karten.join(", "), Feld::Kombi, leg);
    }
    zeile.WriteList(TReportZeile::KeinSatz);
}
