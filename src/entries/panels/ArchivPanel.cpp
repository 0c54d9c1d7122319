#include "entries/panels/ArchivPanel.h"

#include "data/competition/DamagedData.h"
#include "data/dialogs/GridSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridLayout.h"
#include "framework/grid/GridRoutines.h"
#include "framework/tabledb/DBTables.h"
#include "framework/work/WorkColumnChooser.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/KeyPart.h"

constexpr int SearchWidth = 150;

bool IsPlainEnter(const QKeyEvent& e) {
    return IsEnter(e) && !(e.modifiers() & ~Qt::KeypadModifier);
}

// --- Controls ---

TArchivPanel::TArchivPanel(QWidget* window)
    : TZNMenuPanel(Qt::Vertical),
      ArTeilnDB({}, ArTeiln::Table),
      ArClubDB({}, ArClub::Table),
      ArKatDB({}, ArKat::Table),
      ArAdressDB({}, ArAdress::Table) {
    Items->setSpacing(0);
    Items->setContentsMargins({});
    ArTeilnDB.SetReadOnly(true);
    BuildMenue(window);
    BuildView();
}

// The grid view outlives the tables, so it must release them.
TArchivPanel::~TArchivPanel() {
    Guarded([this] { tvArchiv->SetDataSet(nullptr); });
}

void TArchivPanel::BuildMenue(QWidget* window) {
    const TZNImageList& pictures = ImageModul().imlWorkMld;
    const TZNImageList& buttons = ImageModul().imlWorkButtons;
    mnArchiv = AddControl<TZNMenuBar>(this, "mnArchiv");
    miArchivOeffnen =
        AddMenuItem(mnArchiv, "miArchivOeffnen", "Oeffnen", "Archiv oeffnen", {pictures, 7}, {});
    fld_ArchivSuchen = Named("fld_ArchivSuchen", new TZNTextEdit);
    fld_ArchivSuchen->setToolTip("Schnellsuche im Archiv");
    fld_ArchivSuchen->setFixedWidth(SearchWidth);
    fld_ArchivSuchen->LeftButton()->SetImage(&ImageModul().imlEditButtons, 0);
    fld_ArchivSuchen->LeftButton()->OnClick = [this] { Search(false); };
    fld_ArchivSuchen->OnChange = [this] { Search(true); };
    fld_ArchivSuchen->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        SearchKeyDown(e, handled);
    };
    mnArchiv->Items->addWidget(fld_ArchivSuchen, 0, Qt::AlignVCenter);
    miArchivTeiln = AddMenuItem(mnArchiv, "miArchivTeiln", "Teilnehmer",
                                "Teilnehmer in die Meldung uebernehmen", {pictures, 1}, {});
    miArchivClub = AddMenuItem(mnArchiv, "miArchivClub", "Verein",
                               "Neuen Verein aus dem Archiv einfuegen", {pictures, 3}, {});
    miArchivClub->ShortCutText = "key_Ctrl+key_Enter";
    mnArchiv->Items->addWidget(new TZNMenuSeparator);

    auto* chooser = Named("smArchivColumns", new TWorkColumnChooser(window));
    miArchivColumns = AddMenuItem(mnArchiv, "miArchivColumns", "Spalten",
                                  "dx_Click here to show/hide/move columns", {buttons, 7},
                                  [=, this] { chooser->FillWorkGridColumns(*tvArchiv); });
    miArchivColumns->SetSubMenu(chooser);
    AddMenuItem(mnArchiv, "miOptimizeArchiv", "Optimieren", "Spaltenbreiten optimieren",
                {buttons, 15}, [this] {
                    const TWaitCursor wait;
                    tvArchiv->ApplyBestFit();
                });
    miRestoreArchiv = AddMenuItem(mnArchiv, "miRestoreArchiv", "Zuruecksetzen",
                                  "Tabellen-Layout zuruecksetzen", {buttons, 4}, {});
    mnArchiv->Items->addStretch(1);
}

void TArchivPanel::BuildView() {
    ArchivGrid = Named("ArchivGrid", new TZNGrid);
    Items->addWidget(ArchivGrid, 1);
    tvArchiv = ArchivGrid->AddView("tvArchiv");
    ArchivGrid->AddLevel("ArchivLevel", {}, tvArchiv);
    TZNGridView& view = *tvArchiv;
    view.Options.Editing = false;
    view.Options.IncSearch = true;
    view.AddColumns({
        {ArTeiln::IdNr, "Eingabereihenfolge", 130},
        {ArTeiln::ClubNr, "Verein", 170},
        {ArTeiln::KatNr, "Kategorie", 80},
        {ArTeiln::ChipNr, "Chipnr SI", 80},
        {ArTeiln::ChipNrDaze, "Chipnr Daze", 95},
        {ArTeiln::Name, "Nachname", 130},
        {ArTeiln::Vorname, "", 100},
        {ArTeiln::Jgg, "", 50},
        {ArTeiln::Maennlich, "Geschlecht", 80, cvShown,
         ChoiceCells({{true, "M_Male"}, {false, "W_Female"}})},
        {ArTeiln::DBIdNr, "DB Id", 80},
        {ArTeiln::IOFIdNr, "IOF Id", 80},
        {ArTeiln::AdressIdNr, "Adresse", 200},
        {ArTeiln::Rang, "", 60},
        {ArTeiln::RangPunkte, "Ranglistenpunkte", 120},
        {ArTeiln::Num1, "", 70},
        {ArTeiln::Num2, "", 70},
        {ArTeiln::Num3, "", 70},
        {ArTeiln::Text1, "", 100},
        {ArTeiln::Text2, "", 100},
        {ArTeiln::Text3, "", 100},
        {ArTeiln::MietChip, "Gemietet", 70},
    });
    view.Column(ArTeiln::Name).SetSortOrder(soAscending);
    view.Column(ArTeiln::Vorname).SetSortOrder(soAscending);
    ShowAsText(ArTeiln::ClubNr, [this](auto& nr) { return GetClubText(nr, ArClubDB, false); });
    ShowAsText(ArTeiln::KatNr, [this](auto& nr) { return GetKatKurz(nr, ArKatDB); });
    ShowAsText(ArTeiln::AdressIdNr,
               [this](auto& nr) { return GetAdressText(nr, ArAdressDB, false); });

    view.OnHeaderClick = [this](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                bool& handled) { SortByClickedColumn(column, modifiers, handled); };
    view.OnKeyDown = [this](QKeyEvent* e, bool& handled) { GridKeyDown(e, handled); };
    view.OnCellDblClick = [this](const TGridHit&) { ClickOrBeep(miArchivTeiln); };
}

void TArchivPanel::ShowAsText(const char* field, std::function<QString(const QVariant&)> textOf) {
    TZNGridColumn& column = tvArchiv->Column(field);
    column.Alignment = Qt::AlignLeft;
    column.OnGetDisplayText = [=, this, &column](TGridRecord record, QString& text) {
        const QVariant nr = tvArchiv->Value(record, column);
        if (nr.isNull() || !IsOpen()) return text.clear();
        const std::pair key(field, nr.toInt());
        if (!texts_.contains(key)) texts_.insert(key, textOf(nr));
        text = texts_[key];
    };
}

void TArchivPanel::EnableControls(bool canOpen, bool canTakeRunner) {
    miArchivOeffnen->setEnabled(HasArchiv() && !IsOpen() && canOpen);
    miArchivTeiln->setEnabled(IsOpen() && canTakeRunner);
    for (QWidget* control :
         std::initializer_list<QWidget*>{miArchivClub, fld_ArchivSuchen, miArchivColumns}) {
        control->setEnabled(IsOpen());
    }
    if (HasArchiv() && !IsOpen()) {
        tvArchiv->NoDataText = "Bitte oeffnen Sie das Archiv mit dem Schalter links oben!";
    } else if (aktArchivClubNr) {
        tvArchiv->NoDataText = "Keine Teilnehmer dieses Vereins gefunden\\\\nDer Verein muss im "
                               "Archiv gleich heissen.";
    } else {
        tvArchiv->NoDataText = "Keine Teilnehmer gefunden";
    }
    tvArchiv->update();
}

void TArchivPanel::RestoreDefaultLayout(const QString& iniFile) {
    LoadViewLayout(*tvArchiv, IniFile(iniFile), tvArchiv->Name() + OrgLayoutSuffix);
    if (IsOpen() && tvArchiv->Options.GridMode) SortGridByIndexOrName(*tvArchiv, ArTeilnDB);
}

// --- The archive ---

std::unique_ptr<TArchivDaten> OpenAktArchivOrForgetAndAbort() {
    try {
        auto daten = std::make_unique<TArchivDaten>();
        daten->Create(AppCfg().LastArchivVerz);
        return daten;
    } catch (const EDamagedData&) {
        throw;
    } catch (...) {
        AppCfg().LastArchivVerz.clear();
        throw;
    }
}

void TArchivPanel::LinkArchivTablesOrForget() {
    try {
        ArchivDaten = OpenAktArchivOrForgetAndAbort();
        for (TKarteiTable* table : Tables()) ArchivDaten->LinkDB(*table);
    } catch (...) {
        // Ignores the error, since users can enter teams without an archive.
    }
    mnArchiv->setVisible(HasArchiv());
}

QString TArchivPanel::Caption() const {
    if (!HasArchiv()) return "- " + MLText("Kein Archiv ausgewaehlt") + " -";
    return ArchivDaten->Bez + "  " +
           ArchivDaten->NzDatum.date().toString(GetUserLocale().ShortDateFormat) + "  <" +
           ToSystemPath(ArchivDaten->aktWKVerz) + '>';
}

void TArchivPanel::OpenTables() {
    Close();
    auto failed = qScopeGuard([this] { Close(); });
    for (TKarteiTable* table : Tables()) OpenTable(*table);
    failed.dismiss();
}

void TArchivPanel::ShowRunners(bool readsVisibleOnly) {
    auto failed = qScopeGuard([this] { Close(); });
    tvArchiv->Options.GridMode = readsVisibleOnly;
    tvArchiv->Options.ColumnFiltering = !readsVisibleOnly;
    tvArchiv->ApplyOptions();
    if (readsVisibleOnly) SortGridByIndexOrName(*tvArchiv, ArTeilnDB);
    tvArchiv->SetDataSet(&ArTeilnDB);
    if (tvArchiv->RowCount() > 0) tvArchiv->FocusRow(0);
    // Focuses the sorted column, since typing in the grid searches the focused one.
    const std::vector<TZNGridColumn*> sorted = tvArchiv->SortingColumns();
    if (!sorted.empty() && sorted.front()->Visible()) tvArchiv->FocusColumn(sorted.front());
    failed.dismiss();
}

void TArchivPanel::Close() {
    tvArchiv->SetDataSet(nullptr);
    tvArchiv->ClearRecords();
    for (TKarteiTable* table : Tables()) CloseTable(*table);
    ArTeilnDB.SetFiltered(false);
    ArTeilnDB.SetIndexName({});
    aktArchivClubNr.reset();
    texts_.clear();
}

void TArchivPanel::Refresh() {
    if (!IsOpen()) return;
    texts_.clear();
    for (TKarteiTable* table : Tables()) table->Refresh();
}

void TArchivPanel::SetClubFilter(std::optional<int> clubNr) {
    if (!IsOpen() || clubNr == aktArchivClubNr) return;
    {
        const TGridUpdate update(*tvArchiv);
        if (clubNr) ArTeilnDB.SetFilter(FilterText(ArTeiln::ClubNr, *clubNr));
        ArTeilnDB.SetFiltered(clubNr.has_value());
        aktArchivClubNr = clubNr;
    }
    if (tvArchiv->RowCount() > 0) tvArchiv->FocusRow(0);
}

// --- Order ---

void TArchivPanel::SortByClickedColumn(TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                       bool& handled) {
    const bool isGridMode = IsOpen() && tvArchiv->Options.GridMode;
    handled = isGridMode || column.FieldName() == ArTeiln::Name;
    if (isGridMode) {
        SortGridByColumn(column, ArTeilnDB);
    } else if (handled) {
        ToggleSortByBoth(column, tvArchiv->Column(ArTeiln::Vorname), modifiers);
    }
}

// --- Searching ---

void TArchivPanel::Search(bool fromStart) {
    if (!IsOpen()) return;
    const QString text = fld_ArchivSuchen->text();
    if (!tvArchiv->Options.GridMode) {
        if (!GridIncrementalSearch(*tvArchiv, text, 0, fromStart)) SystemBeep();
        return;
    }
    LocateByIndexText(text, ArTeilnDB, ArKatDB, ArClubDB);
    tvArchiv->SetTopRow(tvArchiv->FocusedRow() - tvArchiv->FittingRowCount() / 2);
}

// Compares as the archive's indexes do: "larchner" matches Lärchner, and "sorensen" matches
// Sørensen.
bool TArchivPanel::IsSearchMatchFocused() {
    const auto textOf = [](const QString& text) { return TKeyPart::Of(ftString, text); };
    const TKeyPart typed = textOf(fld_ArchivSuchen->text().trimmed());
    const std::vector<TZNGridColumn*> sorted = tvArchiv->SortingColumns();
    if (typed.Text.empty() || sorted.empty()) return false;
    return Compare(textOf(tvArchiv->DisplayText(tvArchiv->FocusedRecord(), *sorted.front())), typed,
                   {ArTeilnDB.LocaleID(), true, static_cast<int>(typed.Text.size())}) == 0;
}

void TArchivPanel::ShowNotFound() {
    QString text = MLText("Keine Teilnehmer gefunden");
    const std::vector<TZNGridColumn*> sorted = tvArchiv->SortingColumns();
    if (!sorted.empty()) {
        text += ". " + MLText("Gesucht wird in der Spalte %1.").arg(sorted.front()->Caption());
    }
    ShowEditFehler(fld_ArchivSuchen, text);
}

void TArchivPanel::SearchKeyDown(QKeyEvent* e, bool& handled) {
    if (IsEnter(*e) && IsOpen() && !IsSearchMatchFocused()) {
        handled = true;
        SystemBeep();
        ShowNotFound();
    } else if (HandleEnterKey(*e)) {
        handled = true;
    } else if (QList{Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Up, Qt::Key_Down}.contains(
                   e->key())) {
        handled = true;
        tvArchiv->setFocus();
    }
}

void TArchivPanel::GridKeyDown(QKeyEvent* e, bool& handled) {
    const bool isLetter = !e->text().isEmpty() && e->text().front().isLetterOrNumber();
    if (HandleEnterKey(*e)) {
        handled = true;
    } else if (isLetter && IsOpen()) {
        // Moves the typing to the search box, which uses the index. The grid's own search would
        // read one record after the other.
        handled = true;
        fld_ArchivSuchen->setFocus();
        fld_ArchivSuchen->setText(e->text());
        fld_ArchivSuchen->end(false);
    }
}

bool TArchivPanel::HandleEnterKey(const QKeyEvent& e) {
    const bool isClubKey =
        IsEnter(e) && (e.modifiers() & ~Qt::KeypadModifier) == Qt::ControlModifier;
    if (!isClubKey && !IsPlainEnter(e)) return false;
    if (!e.isAutoRepeat()) ClickOrBeep(isClubKey ? miArchivClub : miArchivTeiln);
    return true;
}

void TArchivPanel::ClickOrBeep(TZNMenuItem* item) {
    if (!item->isEnabled()) return SystemBeep();
    item->OnClick();
}
