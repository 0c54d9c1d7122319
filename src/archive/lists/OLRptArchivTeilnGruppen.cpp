/*
 * Prints runners in groups, in two steps. BeforeWrite reads the runners of all selected groups and
 * stores their finished lines in zeilen_, then WriteRecord prints one group with its header.
 * AuswahlKey names the group's number in the selection, in the runners' table and in the group
 * table, which ties the steps together. A derived constructor must call SetGruppenTable, since
 * WriteRecord uses that table to find the group.
 */
#include "archive/lists/OLRptArchivTeilnGruppen.h"

#include "data/rules/names/LookupTexts.h"
#include "reports/window/AuswahlColumns.h"

#include <QScopeGuard>

void TOLRptArchivTeilnGruppenForm::OpenTables() {
    TOLRptArchivTeilnBaseForm::OpenTables();
    // Needs the open table. The index chosen here also sets the order within a group, because
    // BeforeWrite appends the lines as it reads them.
    SetSubIndex(TeilnDB);
}

// Reads the runners of all groups in one pass, since the index may not be sorted by group.
void TOLRptArchivTeilnGruppenForm::BeforeWrite() {
    QStringList selected;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) {
        selected += QString::number(tvReportAuswahl->Value(row, AuswahlKey).toInt());
    }
    // An empty selection would give the filter "IN ()", which is no valid condition.
    if (selected.isEmpty()) return;

    // Created before the filter is set, so the filter is removed on every way out, also after an
    // exception. Guarded is needed because an exception that leaves the guard's destructor would
    // end the program.
    const auto unfiltered =
        qScopeGuard([this] { Guarded([this] { TeilnDB.SetFiltered(false); }); });
    // Groups 3 and 12 give a filter that ends in "IN (3,12)". The numbers went through toInt, so
    // the list contains nothing but integers.
    TeilnDB.SetFilter(AuswahlKey + " IN (" + selected.join(',') + ')');
    TeilnDB.SetFiltered(true);
    const TField& idNr = TeilnDB.FieldByName(ArTeiln::IdNr);
    const TField& gruppe = TeilnDB.FieldByName(AuswahlKey);
    for (TeilnDB.First(); !TeilnDB.Eof(); TeilnDB.Next()) {
        // BuildLine reads TeilnDB's current runner, so the line must be built before Next. The
        // running number is still missing and is added in WriteRecord.
        zeilen_[gruppe.AsInteger()].push_back({idNr.AsInteger(), BuildLine(1)});
    }
}

void TOLRptArchivTeilnGruppenForm::WriteRecord(int nr, TGridRecord) {
    constexpr int MostTogether = 5, LinesOfHeader = 2;
    std::vector<TZeile>& zeilen = zeilen_[nr];
    // A group without runners gets no header. For the others, Locate also moves the group table to
    // the record from which the header fields are read.
    if (zeilen.empty() || !gruppenDB_->Locate(AuswahlKey, nr)) return;

    // A small group stays on one page.
    count_ = static_cast<int>(zeilen.size());
    // Asks for 5 lines for 3 runners (3 + 2), 7 lines for 5 runners, but only 5 for 20 runners, so
    // a large group may run over to the next page.
    ReportWriter.WriteCondFF(count_ > MostTogether ? MostTogether : count_ + LinesOfHeader);
    WriteHeader(nr);
    ReportWriter.WriteLeer();
    // Counts from 1 again in each group.
    int lfdNr = 0;
    for (auto& [idNr, felder] : zeilen) {
        felder.WriteFeld(QString::number(++lfdNr), Feld::LfdNr);
        felder.WriteList(idNr);
    }
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

QString TOLRptArchivTeilnGruppenForm::WithCount(const QString& name) const {
    return name + "  (" + QString::number(count_) + ')';
}

// --- By club ---

TOLRptArchivTeilnClubsForm::TOLRptArchivTeilnClubsForm(QWidget* owner)
    : TOLRptArchivTeilnGruppenForm(owner, "OLRptArchivTeilnClubsForm",
                                   "Archiv - Teilnehmer nach Vereinen", 8010003) {
    DefineTableAuswahl(
        ArClub::Table,
        {.Key = Club::ClubNr, .SortBy = {Club::ClubNr}, .Name = Club::Ort, .Vorname = Club::Abk},
        ClubColumns());
    // The first entry has no index and leaves the order of entry. Sorting by club isn't offered,
    // since the runners are already grouped by club.
    InitSubIndexes({{"Eingabereihenfolge", {}},
                    {"Name", ArTeiln::ByName},
                    {"Kategorie", ArTeiln::ByKatNr},
                    {"Chipnr", ArTeiln::ByChipNr}});
    ReportWriter.TeilnReportTyp = trtClub;
    SetGruppenTable(ClubDB);
    // Reads the number from ClubDB's current record, which WriteRecord has set. The lambda below
    // copies this reader because it runs after the constructor has ended.
    const TListKey clubNr = KeyReaderForField(ClubDB, Club::ClubNr);
    Header().Add({
        ClubFelder(ClubDB, clubNr),
        {Feld::Verein, [this, clubNr] { return WithCount(GetClubText(clubNr(), ClubDB, true)); }},
    });
}

// --- By class ---

static constexpr auto KatTypName = "KatTypName"; // a field of the selection

TOLRptArchivTeilnKategorienForm::TOLRptArchivTeilnKategorienForm(QWidget* owner)
    : TOLRptArchivTeilnGruppenForm(owner, "OLRptArchivTeilnKategorienForm",
                                   "Archiv - Teilnehmer nach Kategorien", 8010004) {
    std::vector<TGridColumnDef> columns = KatColumns();
    columns.push_back({KatTypName, "Cat_type", 140});
    // The name of the type is not a field of the class table, so the selection is built in memory
    // and filled by FillMemAuswahl.
    DefineMemAuswahl({{ArKat::KatNr, ftInteger},
                      {ArKat::KatKurz, ftString},
                      {ArKat::KatLang, ftString},
                      {KatTypName, ftString}},
                     {.Key = ArKat::KatNr, .SortBy = {ArKat::KatNr}}, columns);
    InitSubIndexes({{"Eingabereihenfolge", {}},
                    {"Name", ArTeiln::ByName},
                    {"Verein", ArTeiln::ByClubNr},
                    {"Chipnr", ArTeiln::ByChipNr}});
    ReportWriter.TeilnReportTyp = trtKategorie;
    SetGruppenTable(KatDB);
    const auto withCount = [this](const QVariant& name) { return WithCount(name.toString()); };
    Header().Add({
        {Feld::KatNr, Number(KatDB, ArKat::KatNr)},
        {Feld::KatLang, FormattedField(KatDB, ArKat::KatLang, withCount)},
        {Feld::KatKurz, FormattedField(KatDB, ArKat::KatKurz, withCount)},
    });
}

void TOLRptArchivTeilnKategorienForm::FillMemAuswahl() {
    for (KatDB.First(); !KatDB.Eof(); KatDB.Next()) {
        const QVariant typ = KatDB.FieldByName(ArKat::KatTyp1).Value();
        // Adds the looked-up type name to the values of KatDB's current class.
        AppendAuswahlRow({&KatDB}, {{KatTypName, GetKatTypName(typ, KatTypDB)}});
    }
}
