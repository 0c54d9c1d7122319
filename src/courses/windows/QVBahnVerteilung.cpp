#include "courses/windows/QVBahnVerteilung.h"

#include "base/Abort.h"
#include "courses/import/Varianten.h"
#include "courses/rules/Kombis.h"
#include "courses/rules/Verteilung.h"
#include "courses/windows/QVKombiAuto.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/QVTables.h"
#include "framework/basics/Wertung.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridEditors.h"
#include "framework/grid/GridRoutines.h"
#include "framework/work/ConfirmVerluste.h"
#include "framework/work/SpaltenCheck.h"
#include "platform/system/System.h"
#include "tables/dataset/FilterText.h"

static constexpr int PruefenReportId = 3080002;
static constexpr int TipHeight = 120;
static constexpr int MinTipHeight = 100;

// --- Controls ---

TQVBahnVerteilungForm::TQVBahnVerteilungForm(QWidget* owner)
    : TBahnWorkForm(owner, "QVBahnVerteilungForm", "Bahnverteilung", 3080, Teiln::Table) {
    DisableInsertAndDelete();
    WorkDB.SetFilter(FilterText(Teiln::KatNr, ReserveKatNr, "<>"));
    WorkDB.SetFiltered(true);
    // Shows what another PC has stored meanwhile, so that the user doesn't overwrite it unseen.
    WorkDB.AfterEdit = [this](TDataSet&) { LoadFocusedKombis(); };
    WorkDB.OnStore = [this](const std::function<void()>& store) { StoreTeamWithKombis(store); };
    BuildMenu();
    BuildTeamView();
    BuildExampleGrid();
}

void TQVBahnVerteilungForm::BuildMenu() {
    auto* bar = new QHBoxLayout;
    bar->setSpacing(0);
    mnWorkMenue->Items->insertLayout(mnWorkMenue->Items->indexOf(mpSuchen), bar);
    miKombiAuto = AddMenuItem(bar, "miKombiAuto", "Kombinationen verteilen",
                              "Kombinationen automatisch verteilen",
                              {ImageModul().imlWorkBahnen, 2}, [this] { miKombiAutoClick(); });
    miBahnVerteilungPruefen =
        AddMenuItem(bar, "miBahnVerteilungPruefen", "Pruefen", "Bahnverteilung pruefen",
                    {ImageModul().imlWorkButtons, 11},
                    [] { SendMsg(MainForm(), TOpenReportMsg(PruefenReportId)); });
}

void TQVBahnVerteilungForm::BuildTeamView() {
    TZNGridView& view = *tvWorkGridDB;
    view.NoDataText = "Keine Staffeln gefunden";
    view.AddColumns({
        {Teiln::IdNr, "Eingabereihenfolge", 130},
        {Teiln::StartNr, "Startnr", 65},
        {Teiln::KatNr, "Kategorie", 85},
        {Teiln::ClubNr, "Staffel", 200},
        {Teiln::StBez, "", 60, cvInternal},
    });
    for (TZNGridColumn* column : view.VisibleColumns()) column->Editing = column->Focusing = false;
    view.Column(Teiln::StartNr).SetSortOrder(soAscending);
    // Refuses edits if the bib number has changed: after a draw, another team may have it.
    view.Column(Teiln::StartNr).IdentifiesRecord = true;
    TZNGridColumn& kat = view.Column(Teiln::KatNr);
    kat.Alignment = Qt::AlignLeft;
    kat.OnGetDisplayText = [this, &view](TGridRecord row, QString& text) {
        text = KatDB.Active() ? GetKatKurz(view.Value(row, Teiln::KatNr), KatDB) : QString();
    };
    TZNGridColumn& staffel = view.Column(Teiln::ClubNr);
    staffel.Alignment = Qt::AlignLeft;
    staffel.OnGetDisplayText = [this, &view](TGridRecord row, QString& text) {
        if (!ClubDB.Active()) return;
        text = (GetClubText(view.Value(row, Teiln::ClubNr), ClubDB, true) + ' ' +
                view.Value(row, Teiln::StBez).toString())
                   .trimmed();
    };
    for (int leg = 1; leg <= MaxLegs; ++leg) AddLegColumn(leg);
    BlockCellsWithoutLeg([this](TGridRecord row) { return KatOf(row).AnzL(); });
    view.OnFocusedRecordChanged = [this] { ShowExampleKombis(); };
}

void TQVBahnVerteilungForm::AddLegColumn(int leg) {
    TZNGridColumn& column =
        tvWorkGridDB->AddColumn({KombiField(leg), QString::number(leg), 95, cvShown, ftString});
    column.Tag = leg;
    column.HeaderAlignment = Qt::AlignHCenter;
    column.SetProperties<TGridTextProperties>().UpperCase = true;
    column.OnGetDisplayText = [this, leg](TGridRecord row, QString& text) {
        if (!text.startsWith('#')) return;
        const QString name = teilNamen_.Of(KatOf(row).BahnNr(leg), text.mid(1).toInt());
        if (!name.isEmpty()) text += ' ' + name;
    };
}

void TQVBahnVerteilungForm::BuildExampleGrid() {
    auto* grid = AddControl<TZNGrid>(spWorkBottom, "TipGrid");
    tvTip = grid->AddView("tvTip");
    grid->AddLevel("TipLevel", {}, tvTip);
    EnableLayoutStorage(*grid);
    tvTip->Options = {.Editing = false, .ColumnSorting = false, .ColumnFiltering = false};
    tvTip->AddColumns({{"LNr", "Nr", 45, cvShown, IntegerCells(2)},
                       {"Bahn", "Bahn", 240},
                       {"Beispiel", "Beispiel", 140}});
    spWorkBottom->SetCaption("Beispiel fuer diese Staffel");
    spWorkBottom->SetOpenedLimits(MinTipHeight, QWIDGETSIZE_MAX);
    spWorkBottom->SetOpenedSize(TipHeight);
    spWorkBottom->SetIsOpen(true);
}

void TQVBahnVerteilungForm::EnableOwnControls() {
    for (TZNMenuItem* item : {miKombiAuto, miBahnVerteilungPruefen}) item->setEnabled(!Geaendert());
}

TZNGridColumn& TQVBahnVerteilungForm::LegColumn(int leg) const {
    return tvWorkGridDB->Column(KombiField(leg));
}

TKatBahnen TQVBahnVerteilungForm::KatOf(TGridRecord row) const {
    const QVariant katNr = tvWorkGridDB->Value(row, Teiln::KatNr);
    return katNr.isNull() ? TKatBahnen() : kats_.value(katNr.toInt());
}

// Searches numbers among the bib numbers, even if the rows are sorted by class first.
void TQVBahnVerteilungForm::SearchGrid(const QString& text, bool fromStart) {
    TZNGridView& view = *tvWorkGridDB;
    const std::vector<TZNGridColumn*> sorted = view.SortingColumns();
    const auto startNr = std::ranges::find(sorted, &view.Column(Teiln::StartNr));
    if (text.toInt() < 1 || startNr == sorted.end()) {
        return TBahnWorkForm::SearchGrid(text, fromStart);
    }
    const auto sortPosition = static_cast<int>(startNr - sorted.begin());
    if (!GridIncrementalSearch(view, text, sortPosition, fromStart)) SystemBeep();
}

// --- Reading ---

void TQVBahnVerteilungForm::OpenTables() {
    TBahnWorkForm::OpenTables();
    RefreshBahnen();
    LoadKombis();
}

void TQVBahnVerteilungForm::AfterVisible() {
    if (!tvWorkGridDB->FocusedColumn()) tvWorkGridDB->FocusColumn(&LegColumn(1));
    tvWorkGridDB->FocusRow(0); // users type a plan row by row, beginning at the top
    ShowExampleKombis();
}

void TQVBahnVerteilungForm::RefreshData() {
    TBahnWorkForm::RefreshData();
    if (Geaendert() || !WorkDB.Active()) return;
    RefreshBahnen();
    LoadKombis();
}

void TQVBahnVerteilungForm::RefreshBahnen() {
    for (TKarteiTable* table : {&KatDB, &BahnenDB, &BahnTeilDB}) table->Refresh();
    kats_ = ReadKatBahnen(KatDB);
    bahnen_ = ReadBahnDefs(BahnenDB);
    ComputeUnforkedTeile(bahnen_, BahnTeilDB);
    teilNamen_.Read(BahnTeilDB);
    ShowExampleKombis();
}

void TQVBahnVerteilungForm::LoadKombis() {
    RefTeilnStDB.Refresh();
    const QHash<int, TLaeuferKombis> laeufer = ReadKombisByTeam(RefTeilnStDB);
    TZNGridView& view = *tvWorkGridDB;
    const TGridUpdate update(view);
    for (int row = 0; row < view.RowCount(); ++row) {
        const TGridRecord record = view.RecordAt(row);
        ShowKombis(record, laeufer.value(view.Value(record, Teiln::IdNr).toInt()));
    }
}

void TQVBahnVerteilungForm::LoadFocusedKombis() {
    if (!TeilnStDB.Active() || WorkDB.IsEmpty()) return;
    ShowKombis(tvWorkGridDB->FocusedRecord(),
               FilterTeamAndReadKombis(TeilnStDB, WorkDB.FieldByName(Teiln::IdNr).AsInteger()));
}

void TQVBahnVerteilungForm::ShowKombis(TGridRecord row, const TLaeuferKombis& laeufer) {
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        tvWorkGridDB->SetValue(row, LegColumn(leg),
                               FormatKombi(FirstRunnerOfLeg(laeufer, leg).Kombi));
    }
}

void TQVBahnVerteilungForm::ShowExampleKombis() {
    const QList<TBahnDef> legs = KatOf(tvWorkGridDB->FocusedRecord()).Bahnen(bahnen_);
    const TGridUpdate update(*tvTip);
    tvTip->ClearRecords();
    for (int leg = 1; leg <= legs.size(); ++leg) {
        tvTip->AddRecord({leg, legs[leg - 1].Bez, GetBeispielKombi(legs, leg)});
    }
}

// --- Saving ---

QStringList TQVBahnVerteilungForm::TypedKombis(int legs) const {
    QStringList texts;
    for (int leg = 1; leg <= legs; ++leg) {
        texts += tvWorkGridDB->FocusedValue(KombiField(leg)).toString();
    }
    return texts;
}

// In simple mode, converts a variant's number or the name on its map to a text such as "#3".
// Returns an ambiguous text unchanged. CheckAndConfirmKombis() then rejects it, and the user must
// type "#3" if he means variant 3. "3" is ambiguous in two cases:
// - The maps of several variants show "3".
// - No map shows "3", and the map of variant 3 shows another number.
QString TQVBahnVerteilungForm::NormalizeTypedKombi(const QString& text, const TBahnDef& bahn) {
    if (!bahn.SimpleModus || text.isEmpty() || text.startsWith('#')) {
        return NormalizeKombi(text, bahn);
    }
    const QList<int> named = TVarianten(BahnTeilDB).FindTbNrsByName(bahn.BahnNr, text);
    if (named.size() == 1) return NormalizeKombi(QString::number(named.first()), bahn);
    const bool hasOtherNumber = teilNamen_.Of(bahn.BahnNr, text.toInt()).toInt() > 0;
    return named.isEmpty() && !hasOtherNumber ? NormalizeKombi(text, bahn) : text;
}

void TQVBahnVerteilungForm::ValidateRecord() {
    RefreshBahnen(); // another window may have changed the courses
    const TGridRecord row = tvWorkGridDB->FocusedRecord();
    if (KatOf(row).AnzL() == 0) {
        ShowDBFehler(this, "Datenbank inkonsistent", KatDB.TableName());
        Abort();
    }
    const QList<TBahnDef> legs = KatOf(row).Bahnen(bahnen_);
    QStringList texts = TypedKombis(KatOf(row).AnzL());
    const bool hasAny = !texts.join("").trimmed().isEmpty();
    for (int i = 0; i < texts.size(); ++i) {
        texts[i] = NormalizeTypedKombi(texts[i].trimmed(), legs[i]);
        const bool isClear = hasAny && texts[i].isEmpty() && legs[i].HasSingleKombi();
        if (isClear) texts[i] = FormatKombi({}, legs[i]);
        LegColumn(i + 1).SetVisible(true);
        tvWorkGridDB->SetValue(row, LegColumn(i + 1), texts[i]);
    }
    TSpaltenCheck check(*this, *tvWorkGridDB);
    CheckAndConfirmKombis(check, texts, legs);
}

void TQVBahnVerteilungForm::StoreTeamWithKombis(const std::function<void()>& storeTeam) {
    TTableCursor teams(WorkDB), runners(TeilnStDB);
    const int team = WorkDB.FieldByName(Teiln::IdNr).AsInteger();
    TTableTransaction transaction({&teams, &runners});
    WriteLegKombis(runners, WorkDB, TypedKombis(MaxLegs),
                   KatOf(tvWorkGridDB->FocusedRecord()).Bahnen(bahnen_));
    storeTeam();
    transaction.Commit();
    RecheckTeamCardsAfterCommit(*WorkDB.Database(), {team});
}

void TQVBahnVerteilungForm::WorkDBAfterPost(TDataSet& table) {
    TBahnWorkForm::WorkDBAfterPost(table);
    if (!WorkDB.Active()) return;
    // Loads all forkings if the refresh has added teams that another PC has entered.
    const TZNGridView& view = *tvWorkGridDB;
    const TZNGridColumn& firstLeg = LegColumn(1);
    for (int row = 0; row < view.RowCount(); ++row) {
        if (!view.Value(view.RecordAt(row), firstLeg).isValid()) return LoadKombis();
    }
    LoadFocusedKombis();
}

void TQVBahnVerteilungForm::WorkDBAfterCancel(TDataSet& table) {
    TBahnWorkForm::WorkDBAfterCancel(table);
    LoadFocusedKombis();
}

// --- From templates ---

void TQVBahnVerteilungForm::miKombiAutoClick() {
    FocusWorkGrid();
    if (WorkDB.IsEmpty()) return;
    {
        const TGridUpdate update(*tvWorkGridDB);
        tvWorkGridDB->ClearSorting();
        for (const char* field : {Teiln::KatNr, Teiln::StartNr}) {
            tvWorkGridDB->Column(field).SetSortOrder(soAscending);
        }
    }
    const int katNr = WorkDB.FieldByName(Teiln::KatNr).AsInteger();
    const int vorlagen = CountTemplateTeams(TeilnStDB, ReadKatStaffeln(WorkDB, katNr).IdNrs);
    if (vorlagen == 0) {
        return ShowFehler(this, "Die erste Staffel dieser Kategorie hat noch keine Kombinationen. "
                                "Geben Sie diese zuerst ein!");
    }
    TFormPtr dialog(CreateForm<TQVKombiAutoForm>(this));
    dialog->fld_Kat->setText(GetKatKurz(katNr, KatDB));
    dialog->fld_Anz->SetValue(vorlagen);
    if (dialog->ShowModal() != mrOk) return;
    const int anzVorlagen = dialog->fld_Anz->Value().toInt();
    dialog.reset();

    const TKatStaffeln staffeln = ReadKatStaffeln(WorkDB, katNr);
    if (anzVorlagen >= staffeln.IdNrs.size()) {
        return ShowFehler(this, "Keine Staffeln mehr zu bearbeiten");
    }
    const QList<TBahnDef> legs = kats_.value(katNr).Bahnen(bahnen_);
    const QString verluste =
        CountOverwrittenKombis(TeilnStDB, staffeln.IdNrs, anzVorlagen, legs).Text();
    const char* const question =
        staffeln.HasZielzeit
            ? "Einige Staffeln haben bereits Zielzeiten.\\\\nTrotzdem weitermachen?"
            : "Einige Laeufer haben bereits andere Kombinationen.\\\\nTrotzdem "
              "weitermachen?";
    if ((staffeln.HasZielzeit || !verluste.isEmpty()) &&
        !FrageNein(this, "Kombinationen verteilen", VerlusteQuestionText(question, verluste))) {
        return;
    }
    RunOrAbort([&] { StoreKombisFromTemplates(TeilnStDB, staffeln.IdNrs, anzVorlagen, legs); });
    RecheckTeamCardsAfterCommit(*WorkDB.Database(), {staffeln.IdNrs.begin(), staffeln.IdNrs.end()});
    RefreshData();
}
