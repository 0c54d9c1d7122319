#include "courses/lists/VerteilungListForm.h"

#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/OLTables.h"
#include "framework/grid/GridCells.h"
#include "tables/dataset/RecordReader.h"

namespace {

// Columns of the table in which users select teams.
constexpr auto VereinField = "Verein";
constexpr auto KatField = "Kategorie";
constexpr auto StartField = "Start";
constexpr int TextSize = 100;

} // namespace

TVerteilungListForm::TVerteilungListForm(QWidget* owner, const char* name, const QString& title,
                                         int reportId)
    : TListForm(owner, name, {.Title = title, .ReportId = reportId, .Help = 3080}) {
    gb_ZeitFormat->show();
    HasPlannedTimes = true;
    DefineMemAuswahl({{Teiln::IdNr, ftInteger},
                      {Teiln::StartNr, ftInteger},
                      {VereinField, ftString, TextSize},
                      {Teiln::StBez, ftString, TextSize},
                      {KatField, ftString, TextSize},
                      {StartField, ftInteger}},
                     {.Key = Teiln::IdNr, .SortBy = {VereinField}},
                     {{Teiln::IdNr, "Eingabereihenfolge", 130},
                      {Teiln::StartNr, "Startnr", 65},
                      {VereinField, "Verein", 220},
                      {Teiln::StBez, "Bez", 120},
                      {KatField, "Kategorie", 100},
                      {StartField, "Start", 80, cvShown, ZeitCells()}});
    SetRecordTable(TeilnDB, Teiln::IdNr);

    const TListKey katNr = KeyReaderForField(TeilnDB, Teiln::KatNr);
    const TListKey clubNr = KeyReaderForField(TeilnDB, Teiln::ClubNr);
    Line(1).Add({
        ClubFelder(ClubDB, clubNr),
        {Feld::Verein, [=, this] { return GetClubText(clubNr(), ClubDB, true); }},
        {Feld::Staffel, [this] { return GetStaffelText(); }},
        {Feld::KatLang, [=, this] { return GetKatLang(katNr(), KatDB); }},
        {Feld::KatKurz, [=, this] { return GetKatKurz(katNr(), KatDB); }},
        {Feld::Startzeit,
         [=, this](const TListFormats& formats) { return formats.ZeitText(GetStartZ1(katNr())); }},
        {Feld::StartNr, PositiveNumber(TeilnDB, Teiln::StartNr)},
        {Feld::Text1, Text(TeilnDB, Teiln::Text1)},
        {Feld::Text2, Text(TeilnDB, Teiln::Text2)},
        {Feld::Text3, Text(TeilnDB, Teiln::Text3)},
        {Feld::Num1, Number(TeilnDB, Teiln::Num1)},
        {Feld::Num2, Number(TeilnDB, Teiln::Num2)},
        {Feld::Num3, Number(TeilnDB, Teiln::Num3)},
    });
}

void TVerteilungListForm::OpenTables() {
    TListForm::OpenTables();
    kats_ = ReadKatBahnen(KatDB);
    bahnen_ = ReadBahnDefs(BahnenDB);
}

void TVerteilungListForm::BeforeWrite() {
    ReportWriter.HTMLColorZeile[1] = true;
}

// --- The selection ---

void TVerteilungListForm::FillMemAuswahl() {
    for (TRecordReader team(TeilnDB); team.Next();) {
        const QVariant katNr = team[Teiln::KatNr];
        if (katNr == ReserveKatNr) continue;
        AppendAuswahlRow({}, {{Teiln::IdNr, team[Teiln::IdNr]},
                              {Teiln::StartNr, team[Teiln::StartNr]},
                              {VereinField, GetClubText(team[Teiln::ClubNr], ClubDB, false)},
                              {Teiln::StBez, team[Teiln::StBez]},
                              {KatField, GetKatKurz(katNr, KatDB)},
                              {StartField, GetStartZ1(katNr)}});
    }
}

TZNGridColumn* TVerteilungListForm::GetZeitColumn() {
    return &tvReportAuswahl->Column(StartField);
}

// --- The team ---

int TVerteilungListForm::GetStartZ1(const QVariant& katNr) {
    const QVariant start = KatDB.Lookup(Kat::KatNr, katNr, Kat::StartZ1);
    return start.isNull() ? Zeit::Keine : start.toInt();
}

QString TVerteilungListForm::GetStaffelText() {
    const bool isAK = TeilnDB.FieldByName(Teiln::AKKen).AsBoolean();
    return (isAK ? MLText("AK_notclass") + ' ' : QString()) + GetTeamBezText(TeilnDB, ClubDB);
}

const TKatBahnen* TVerteilungListForm::AktKat() const {
    const auto kat = kats_.find(TeilnDB.FieldByName(Teiln::KatNr).AsInteger());
    return kat == kats_.end() ? nullptr : &*kat;
}

int TVerteilungListForm::AktBahnNr(int leg) const {
    const TKatBahnen* kat = AktKat();
    return kat ? kat->BahnNr(leg) : KeineBahn;
}
