#include "reports/window/ListForm.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/ListClub.h"
#include "data/rules/XtraLNr.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/tabledb/DBTables.h"
#include "framework/work/ChosenAgain.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <QScopeGuard>

TListForm::TListForm(QWidget* owner, const char* name, const TListInfo& info)
    : TBaseReportForm(owner, name) {
    SetListInfo(info);
}

void TListForm::SetListInfo(const TListInfo& info) {
    if (!info.Title.isEmpty()) setWindowTitle(info.Title);
    if (info.Size.isValid()) resize(info.Size);
    if (info.ReportId) info_.ReportId = info.ReportId;
    if (info.LabelId) info_.LabelId = info.LabelId;
    if (info.Help) info_.Help = info.Help;
}

void TListForm::HandleMessage(TZNMessage& message) {
    TBaseReportForm::HandleMessage(message);
    if (message.As<TChosenAgainMsg>() && miRefresh->isEnabled()) miRefreshClick();
}

void TListForm::InitForm() {
    TBaseReportForm::InitForm();
    if (info_.Help) HelpContext = info_.Help;
    if (!info_.ReportId) return;
    ReportWriter.SetReportId(info_.ReportId);
    LabelLayout.SetReportId(info_.LabelId ? info_.LabelId : info_.ReportId);
}

// --- Tables ---

TKarteiTable& TListForm::AddTable(const QString& tableName, const QString& indexName) {
    return tables_.emplace_back(tableName, indexName).Table;
}

TUrWKDaten& TListForm::WKOrArchivDaten() {
    return *AktWK();
}

QString TListForm::CurrentWKIdentity() {
    return WKOrArchivDaten().WKIdentity();
}

void TListForm::LinkTables() {
    if (storedAuswahl_) WKOrArchivDaten().LinkDB(*storedAuswahl_);
    for (TListTable& each : tables_) WKOrArchivDaten().LinkDB(each.Table);
}

void TListForm::RefreshReport() {
    const QScopedValueRollback building(purpose_, fpBuild);
    state_.reset();
    TBaseReportForm::RefreshReport();
}

void TListForm::OpenTablesForOutput() {
    purpose_ = fpOutput; // until CloseTables
    OpenTables();
}

void TListForm::OpenTables() {
    if (CopiesTables && purpose_ == fpBuild && !state_) state_ = std::make_unique<TListState>();
    if (state_ && purpose_ != fpSelection && links_.empty()) {
        for (TListTable& listTable : tables_) links_.emplace_back(*state_, listTable.Table);
    }
    const bool isAboutAll = tvReportAuswahl->SelectedCount() == tvReportAuswahl->RecordCount();
    for (auto& [table, indexName] : tables_) {
        if (!table.Active()) {
            table.SetIndexName(indexName);
            table.SetFilter({});
        }
        OpenTable(table);
        if (isAboutAll) table.PrefetchAll();
    }
}

void TListForm::CloseTables() {
    for (TListTable& listTable : tables_) CloseTable(listTable.Table);
    links_.clear();
    if (purpose_ == fpOutput) purpose_ = fpSelection;
}

void TListForm::SetRecordTable(TDataSet& table, const QString& keyField) {
    records_ = {&table, keyField};
}

void TListForm::AddJoin(TDataSet& table, const QString& keyField, TListKey key) {
    joins_.push_back({&table, keyField, std::move(key)});
}

bool TListForm::LocateRecord(int idNr) {
    if (!records_.Table) throw EAbstractError("LocateRecord");
    return records_.Table->Locate(records_.KeyField, idNr) && LocateJoinedRecords();
}

bool TListForm::LocateJoinedRecords() {
    return std::ranges::all_of(joins_, [](const TJoin& join) {
        const QVariant key = join.Key();
        return !key.isNull() && join.Table->Locate(join.KeyField, key);
    });
}

// --- The selection ---

TKarteiTable& TListForm::DefineTableAuswahl(const QString& tableName, const TListAuswahl& auswahl,
                                            const std::vector<TGridColumnDef>& columns) {
    storedAuswahl_ = std::make_unique<TKarteiTable>(QString(), tableName);
    if (!auswahl.Without.isNull()) {
        storedAuswahl_->SetFilter(FilterText(auswahl.Key, auswahl.Without, "<>"));
        storedAuswahl_->SetFiltered(true);
    }
    SetUpAuswahl(*storedAuswahl_, auswahl, columns);
    return *storedAuswahl_;
}

TMemTable& TListForm::DefineMemAuswahl(const std::vector<TFieldDef>& fields,
                                       const TListAuswahl& auswahl,
                                       const std::vector<TGridColumnDef>& columns) {
    memAuswahl_ = std::make_unique<TMemTable>("AuswMem", fields);
    SetUpAuswahl(*memAuswahl_, auswahl, columns);
    return *memAuswahl_;
}

void TListForm::SetUpAuswahl(TDataSet& table, const TListAuswahl& auswahl,
                             const std::vector<TGridColumnDef>& columns) {
    TZNAuswahlView& view = *tvReportAuswahl;
    view.AddColumns(columns);
    if (!view.FindColumn(auswahl.Key)) view.AddColumn({auswahl.Key, "", 60, cvInternal});
    for (const QString& field : auswahl.SortBy) view.Column(field).SetSortOrder(soAscending);
    if (!auswahl.Name.isEmpty()) {
        NameCol = &view.Column(auswahl.Name);
        VornameCol = &view.Column(auswahl.Vorname);
    }
    view.SetDataSet(&table);
    AuswahlKey = auswahl.Key;
}

void TListForm::ShowColumnAsLeg(const QString& column) {
    tvReportAuswahl->Column(column).OnGetDisplayText = [this, column](TGridRecord row,
                                                                      QString& text) {
        text = LegText(tvReportAuswahl->Value(row, column).toInt());
    };
}

void TListForm::FillAuswahl() {
    if (storedAuswahl_ && !memAuswahl_) return OpenTable(*storedAuswahl_);
    if (!memAuswahl_) return TBaseReportForm::FillAuswahl();
    const TGridUpdate gridUpdate(*tvReportAuswahl);
    const auto close = qScopeGuard([this] {
        if (storedAuswahl_) CloseTable(*storedAuswahl_);
        CloseTables();
    });
    // Opens the tables before the rows are deleted: if that fails, the selection keeps its rows.
    if (storedAuswahl_) {
        OpenTable(*storedAuswahl_);
    } else {
        OpenTables();
    }
    memAuswahl_->EmptyTable();
    memAuswahl_->Open();
    // If reading fails, deletes the rows, since an incomplete selection would look complete.
    auto clearOnError = qScopeGuard([this] {
        memAuswahl_->Close();
        memAuswahl_->EmptyTable();
    });
    storedAuswahl_ ? AppendClubRows() : FillMemAuswahl();
    clearOnError.dismiss();
}

void TListForm::DefineOhneVereinRow() {
    memAuswahl_ =
        std::make_unique<TMemTable>("AuswMem", std::vector<TFieldDef>{{Club::ClubNr, ftInteger},
                                                                      {Club::Abk, ftString},
                                                                      {Club::Ort, ftString},
                                                                      {Club::Nat, ftString},
                                                                      {Club::ClubOrt, ftString},
                                                                      {Club::Region, ftString}});
    tvReportAuswahl->SetDataSet(memAuswahl_.get());
    tvReportAuswahl->Column(Club::ClubNr).OnGetDisplayText = [this](TGridRecord row,
                                                                    QString& text) {
        if (tvReportAuswahl->Value(row, Club::ClubNr) == NoClubGroupNr) text.clear();
    };
}

void TListForm::AppendClubRows() {
    QSet<int> known{VakantClubNr, BckClubNr}; // clubs that need no row
    TKarteiTable& clubs = *storedAuswahl_;
    for (clubs.First(); !clubs.Eof(); clubs.Next()) {
        known += clubs.FieldByName(Club::ClubNr).AsInteger();
        AppendAuswahlRow({&clubs}, {});
    }
    TKarteiTable teams = WKOrArchivDaten().CreateWKTable(Teiln::Table);
    OpenTable(teams);
    for (TRecordReader team(teams); team.Next();) {
        const bool hasClub =
            !team[Teiln::ClubNr].isNull() && known.contains(team[Teiln::ClubNr].toInt());
        if (hasClub || team[Teiln::KatNr] == ReserveKatNr) continue;
        return AppendAuswahlRow(
            {}, {{Club::ClubNr, NoClubGroupNr}, {Club::Ort, MLText(NoClubGroupText)}});
    }
}

void TListForm::FillMemAuswahl() {
    throw EAbstractError("FillMemAuswahl");
}

void TListForm::AppendAuswahlRow(std::initializer_list<TDataSet*> sources,
                                 const TAuswahlValues& values) {
    memAuswahl_->Append();
    for (TDataSet* source : sources) CopyRecordFields(*source, *memAuswahl_);
    for (const auto& [field, value] : values) memAuswahl_->FieldByName(field).SetValue(value);
    memAuswahl_->Post();
}

void TListForm::CloseAuswahl() {
    if (storedAuswahl_) CloseTable(*storedAuswahl_);
    if (memAuswahl_) memAuswahl_->Close();
}

TZNCheckCombobox* TListForm::AddSchnellauswahl(const char* name, const QString& hint,
                                               const QStringList& entries,
                                               std::function<int(TGridRecord row)> entryNrOf) {
    auto* box = Named(name, new TZNCheckCombobox);
    box->setToolTip(hint);
    box->OnCloseUp = [this, box, entryNrOf = std::move(entryNrOf), count = entries.size()] {
        if (Creating) return;
        const TWaitCursor wait;
        SelectRows([&](TGridRecord row) {
            const int entry = entryNrOf(row);
            return box->IsChecked(0) || (entry >= 1 && entry <= count && box->IsChecked(entry));
        });
        tvReportAuswahl->setFocus();
    };
    auto* panel = new TZNMenuPanel(Qt::Horizontal);
    panel->Items->setContentsMargins(6, 0, 6, 0);
    panel->Items->addWidget(new TZNLabel("Schnellauswahl"), 0, Qt::AlignVCenter);
    panel->Items->addWidget(box, 0, Qt::AlignVCenter);
    AuswahlMenu->Items->addWidget(panel);
    schnellauswahl_.push_back({box, entries});
    return box;
}

void TListForm::ReadSettings() {
    TBaseReportForm::ReadSettings();
    for (const auto& [box, entries] : schnellauswahl_) {
        box->ClearCheckItems();
        for (const QString& entry : entries) box->AddCheckItem(MLText(entry), false);
    }
}

// --- Lines ---

void TListForm::Fields(const std::vector<TListField>& fields) {
    Line(1).Add(fields);
    Label().Add(fields);
}

TListFormats TListForm::Formats() const {
    return {.NameLayout = fld_NameLayout->NameLayout(),
            .Anzeige = TWKZeit().Init(Zeit::Keine, fld_ZeitFormat->WKZeitFormat(),
                                      AktWK() ? AktWK()->NullZeit : 0, fld_ZeitAbs->WKZeitAbs())};
}

TReportFelder TListForm::BuildLine(int layout) {
    TReportFelder zeile(ReportWriter, layout);
    Line(layout).Write(zeile, Formats());
    return zeile;
}

void TListForm::WriteLine(int layout, int idNr) {
    BuildLine(layout).WriteList(idNr);
}

void TListForm::WriteHeader(int idNr) {
    WriteLine(TReportFelder::Header, idNr);
}

void TListForm::WriteRecord(int idNr, TGridRecord) {
    if (LocateRecord(idNr)) WriteLine(1, idNr);
}

void TListForm::WriteAll() {
    if (!records_.Table) return TBaseReportForm::WriteAll();
    TDataSet& table = *records_.Table;
    const TField& key = table.FieldByName(records_.KeyField);
    // Reads all keys first, since fields may move the table to other records.
    std::vector<int> idNrs;
    for (table.First(); !table.Eof(); table.Next()) idNrs.push_back(key.AsInteger());
    for (const int idNr : idNrs) WriteRecord(idNr, TGridRecord::None);
}

// --- Labels ---

void TListForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    Label().InsertFeldDefsInto(LabelLayout);
}

void TListForm::WriteOnLabel(const TListFields& fields, int occurrence) {
    TListFormats formats = Formats();
    formats.IsLabel = true;
    fields.Write(*LabelPrintout, formats, occurrence);
}

void TListForm::WriteLabelFields(int idNr) {
    LabelPrintout->WriteFeld(WKTitel, Feld::Wettkampf);
    if (LocateRecord(idNr)) WriteOnLabel(Label());
}
