#include "courses/lists/QVRptBahnBahnen.h"

#include "courses/lists/BahnExport.h"
#include "courses/rules/PostenZeilen.h"
#include "data/rules/courses/BahnKombi.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/TextOrder.h"
#include "framework/controls/AddControls.h"

static constexpr int TeilLine = 2;
static constexpr int KatLine = 2;

// --- What both share ---

TBahnenListForm::TBahnenListForm(QWidget* owner, const char* name, const QString& title,
                                 int reportId)
    : TBahnListForm(owner, name, title, reportId) {
    DefineBahnAuswahl();
    SetRecordTable(BahnenDB, Bahnen::BahnNr);
    Line(1).Add({{Feld::BahnNr, PositiveNumber(BahnenDB, Bahnen::BahnNr)},
                 {Feld::BahnBez, Text(BahnenDB, Bahnen::Bez)}});
}

void TBahnenListForm::BeforeWrite() {
    ReportWriter.HTMLColorZeile[1] = true;
    Anz = 0;
}

void TBahnenListForm::WriteRecord(int bahnNr, TGridRecord) {
    if (!LocateRecord(bahnNr)) return;
    ++Anz;
    WriteAktBahn(bahnNr);
}

void TBahnenListForm::AfterWrite() {
    WriteTotal("Anzahl Bahnen gesamt:", QString("%1/%2").arg(Anz).arg(BahnenDB.RecordCount()));
}

// --- With parts and controls ---

TQVRptBahnBahnenForm::TQVRptBahnBahnenForm(QWidget* owner)
    : TBahnenListForm(owner, "QVRptBahnBahnenForm", "Bahnen", 3020001) {
    CopiesTables = true;
    Line(1).Add({
        {Feld::SimpleModus, CrossIfTrue(BahnenDB, Bahnen::SimpleModus)},
        {Feld::AnzVar, Number(BahnenDB, Bahnen::AnzVar)},
        {Feld::AnzTb, Number(BahnenDB, Bahnen::AnzTb)},
        {Feld::Anzahl, [this] { return QString::number(RechneKombiDB(BahnenDB)); }},
    });
    const auto label = [this] {
        return GetTeilText(BahnteilDB, BahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean());
    };
    Line(TeilLine).Add({
        {Feld::LfdNr, label},
        {Feld::ImportVar, Text(BahnteilDB, BahnTeil::ImportVar)},
        {Feld::BahnLaenge, [this] { return GetTeilBahnLaengeStr(BahnteilDB); }},
    });
    miExport->show();
    DefineCSVExport(GetBahnCSVHeader, [this](int bahnNr) {
        return GetBahnCSVRecord(bahnNr, BahnenDB, BahnteilDB, KatDB);
    });
}

void TQVRptBahnBahnenForm::AdjustColumnHeaders() {
    ClearPostenHeadersUnlessCustom(ReportWriter, TeilLine);
}

void TQVRptBahnBahnenForm::WriteAktBahn(int bahnNr) {
    // If fewer than this many lines of a forked course fit on the page, it begins on a new one.
    constexpr int MostTogether = 6;
    const bool simpleModus = BahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean();
    const int anzVar = BahnenDB.FieldByName(Bahnen::AnzVar).AsInteger();
    ReportWriter.WriteCondFF(!simpleModus && anzVar > MostTogether ? MostTogether : 2 + anzVar);
    WriteLine(1, bahnNr);
    FilterBahnTeile(BahnteilDB, bahnNr);
    for (BahnteilDB.First(); !BahnteilDB.Eof(); BahnteilDB.Next()) {
        WriteTeil(simpleModus, BahnenDB.FieldByName(Bahnen::AnzTb).AsInteger());
    }
    ReportWriter.WriteLeer();
}

void TQVRptBahnBahnenForm::WriteTeil(bool simpleModus, int anzTb) {
    const int tbNr = BahnteilDB.FieldByName(BahnTeil::TbNr).AsInteger();
    const QStringList entries = GetPostenTexts(
        ReadQVBahnPostenFromDB(BahnteilDB), simpleModus || tbNr == 1, simpleModus || tbNr == anzTb);
    const QList<QStringList> lines =
        WrapPosten(entries, ReportWriter.GetAnzReihenFelder(TeilLine, Feld::Posten));
    for (qsizetype i = 0; i < lines.size(); ++i) {
        TReportFelder zeile = i == 0 ? BuildLine(TeilLine) : TReportFelder(ReportWriter, TeilLine);
        WriteColumnSeries(zeile, lines[i], Feld::Posten);
        zeile.WriteList(BahnteilDB.FieldByName(BahnTeil::IdNr).AsInteger());
    }
}

// --- With counts ---

TQVRptBahnBahnenTzForm::TQVRptBahnBahnenTzForm(QWidget* owner)
    : TBahnenListForm(owner, "QVRptBahnBahnenTzForm", "Teilnehmerzahlen pro Bahn", 3020007) {
    TZNGroupbox* bericht = AddGroup(tbReportLeft, "gb_SettingsExtra", "Bericht");
    fld_MitKat =
        AddCheckbox(AddGroup(bericht, "gb_Layout", "Layout"), "fld_MitKat", "Kategorien einzeln");
    fld_MitKat->setChecked(true);
}

void TQVRptBahnBahnenTzForm::BeforeWrite() {
    TBahnenListForm::BeforeWrite();
    zahlen_.emplace(KatDB, TeilnDB, TeilnStDB);
}

void TQVRptBahnBahnenTzForm::WriteAktBahn(int bahnNr) {
    QList<TKatAnz> kats = zahlen_->CountTeilnehmerByKat(bahnNr);
    TKatAnz total;
    for (const TKatAnz& kat : kats) {
        total.Anz += kat.Anz;
        total.AnzT += kat.AnzT;
    }
    if (!fld_MitKat->isChecked()) return WriteCounts(1, total, bahnNr);

    std::ranges::stable_sort(kats, IsTextBefore, &TKatAnz::KatLang);
    ReportWriter.WriteCondFF(static_cast<int>(kats.size()) + 1);
    WriteCounts(1, total, bahnNr);
    for (const TKatAnz& kat : kats) WriteCounts(KatLine, kat, TReportZeile::KeinSatz);
    ReportWriter.WriteLeer();
}

void TQVRptBahnBahnenTzForm::WriteCounts(int layout, const TKatAnz& count, int bahnNr) {
    TReportFelder zeile = BuildLine(layout);
    zeile.WriteFeld(count.KatLang, Feld::KatLang);
    zeile.WriteFeld(QString::number(count.Anz), Feld::Anzahl);
    zeile.WriteFeld(QString::number(count.AnzT), Feld::AnzL);
    zeile.WriteList(bahnNr);
}
