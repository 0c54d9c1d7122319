#include "courses/lists/QVRptBahnPosten.h"

#include "data/rules/courses/BahnPosten.h"
#include "framework/basics/TextOrder.h"
#include "framework/formats/ReportValues.h"

static constexpr int BahnLine = 2;
static constexpr int KatLine = 3;

// --- The controls ---

TQVRptBahnPostenForm::TQVRptBahnPostenForm(QWidget* owner)
    : TQVRptBahnPostenForm(owner, "QVRptBahnPostenForm", "Postens", 3020002) {}

TQVRptBahnPostenForm::TQVRptBahnPostenForm(QWidget* owner, const char* name, const QString& title,
                                           int reportId)
    : TBahnListForm(owner, name, title, reportId) {
    FilterOrdinaryPosten(
        DefineTableAuswahl(PosBes::Table, {.Key = PosBes::CodeNr, .SortBy = {PosBes::CodeNr}},
                           {{PosBes::CodeNr, "Nr", 60}, {PosBes::PBes, "Beschreibung", 240}}));
    SetRecordTable(PosbesDB, PosBes::CodeNr);
    Line(1).Add({{Feld::LfdNr, PositiveNumber(PosbesDB, PosBes::CodeNr)},
                 {Feld::PBes, Text(PosbesDB, PosBes::PBes)}});
}

void TQVRptBahnPostenForm::OpenTables() {
    TBahnListForm::OpenTables();
    FilterOrdinaryPosten(PosbesDB);
}

void TQVRptBahnPostenForm::BeforeWrite() {
    Anz = 0;
}

void TQVRptBahnPostenForm::WriteRecord(int codeNr, TGridRecord) {
    if (!LocateRecord(codeNr)) return;
    ++Anz;
    WritePosten(codeNr);
}

void TQVRptBahnPostenForm::WritePosten(int codeNr) {
    WriteLine(1, codeNr);
}

void TQVRptBahnPostenForm::AfterWrite() {
    int all = 0; // counted, since the record count of a filtered table may be an estimate
    for (PosbesDB.First(); !PosbesDB.Eof(); PosbesDB.Next()) ++all;
    WriteTotal("Anzahl Posten gesamt:", QString("%1/%2").arg(Anz).arg(all));
}

// --- With their visits ---

TQVRptBahnPostenTzForm::TQVRptBahnPostenTzForm(QWidget* owner)
    : TQVRptBahnPostenForm(owner, "QVRptBahnPostenTzForm", "Teilnehmer pro Posten", 3020008) {}

void TQVRptBahnPostenTzForm::BeforeWrite() {
    TQVRptBahnPostenForm::BeforeWrite();
    counts_ = TBahnCounts(KatDB, TeilnDB, TeilnStDB).CountRunnersByPosten(BahnteilDB);
}

void TQVRptBahnPostenTzForm::WritePosten(int codeNr) {
    const TPostenAnz count = counts_.value(codeNr);
    TReportFelder zeile = BuildLine(1);
    zeile.WriteFeld(QString::number(count.Visits), Feld::Anzahl);
    zeile.WriteFeld(QString::number(count.AsFirstPosten), Feld::AnzL);
    zeile.WriteList(codeNr);
}

// --- With courses and classes ---

TQVRptBahnPostenKatForm::TQVRptBahnPostenKatForm(QWidget* owner)
    : TQVRptBahnPostenForm(owner, "QVRptBahnPostenKatForm", "Bahnen/Kategorien pro Posten",
                           3020003) {}

void TQVRptBahnPostenKatForm::BeforeWrite() {
    TQVRptBahnPostenForm::BeforeWrite();
    ReportWriter.HTMLColorZeile[1] = true;
    bahnen_ = ReadBahnDefs(BahnenDB);
    kats_ = ReadKatBahnen(KatDB);
    posten_.clear();
    for (BahnteilDB.First(); !BahnteilDB.Eof(); BahnteilDB.Next()) {
        QSet<int>& posten = posten_[BahnteilDB.FieldByName(BahnTeil::BahnNr).AsInteger()];
        for (const int codeNr : ReadQVBahnPostenFromDB(BahnteilDB)) posten += codeNr;
    }
}

void TQVRptBahnPostenKatForm::WritePosten(int codeNr) {
    constexpr int LinesTogether = 10;
    ReportWriter.WriteCondFF(LinesTogether);
    WriteLine(1, codeNr);
    for (const TBahnDef& bahn : std::as_const(bahnen_)) {
        if (posten_.value(bahn.BahnNr).contains(codeNr)) WriteBahnAndKats(bahn);
    }
    ReportWriter.WriteLeer();
}

void TQVRptBahnPostenKatForm::WriteBahnAndKats(const TBahnDef& bahn) {
    TReportFelder zeile(ReportWriter, BahnLine);
    zeile.WriteFeld(IntFeldToRptStr(bahn.BahnNr), Feld::BahnNr);
    zeile.WriteFeld(bahn.Bez, Feld::BahnBez);
    zeile.WriteList(TReportZeile::KeinSatz);

    QStringList names;
    for (const TKatBahnen& kat : std::as_const(kats_)) {
        if (kat.BahnNrs.contains(bahn.BahnNr) &&
            !names.contains(kat.KatLang, Qt::CaseInsensitive)) {
            names += kat.KatLang;
        }
    }
    std::ranges::stable_sort(names, IsTextBefore);
    const int columns = ReportWriter.GetAnzReihenFelder(KatLine, Feld::KatLang);
    for (qsizetype next = 0; columns > 0 && next < names.size(); next += columns) {
        TReportFelder kats(ReportWriter, KatLine);
        WriteColumnSeries(kats, names.mid(next, columns), Feld::KatLang);
        kats.WriteList(TReportZeile::KeinSatz);
    }
}
