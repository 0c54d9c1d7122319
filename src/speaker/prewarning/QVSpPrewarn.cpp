/*
 * Runs the prewarning window: Rebuild() reads controls, classes and race data and makes list_
 * anew, while Update() refreshes the same Race and list_. Both show the rows through ShowRows()
 * and then the quick ranking of the focused row. The choice of control and classes lives in the
 * widgets, so these must be filled before Rules() and ChosenCodeNr() can answer for the current
 * race. While the board is active, AfterUpdate() sends it the rows it has not had yet.
 * RefreshData() switches the board off first, so it has to be activated again after a change of
 * control or settings.
 */
#include "speaker/prewarning/QVSpPrewarn.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/names/StaffelTexte.h"
#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"
#include "platform/files/IniFile.h"

namespace {

constexpr int WindowCode = 6020;
constexpr char Section[] = "Prewarn";
constexpr char ErgCaption[] = "Schnell-Rangliste";
// A punch must appear within five seconds, and storing takes up to one.
constexpr int UsualInterval = 4 * Zeit::Sekunde;
constexpr int UsualQuickPlaces = 10;
constexpr int MaxStoredKats = 10; // if more are selected, the next start selects all

QString GetPostenText(int codeNr) {
    return codeNr == ZielCodeNr ? MLText("Ziel") : GetZielstempelText(-1, codeNr);
}

} // namespace

TQVSpPrewarnForm::TQVSpPrewarnForm(QWidget* owner)
    : TRaceForm(owner, "QVSpPrewarnForm", "tvPrewarn") {
    setWindowTitle("Vorwarnung");
    resize(1000, 700);
    AddMarkerAndZoomItems([this] {
        for (TPrewarnRow& row : list_.Rows) row.Marker = {};
        grid_.Show(list_.Rows);
    });
    MoveLayoutItemsToWorkMenu();
    BuildTopPanel();
    // The view has to exist before BuildQuickResultGrid() attaches its columns to it.
    tvQR = AddBottomView("tvQR", ErgCaption);
    BuildSettings();
    BuildKatChoice();
    BuildGrid();
    BuildQuickResultGrid();
    fld_NameLayout->OnChange = [this] {
        if (Creating) return;
        UpdateOrRebuild(); // RefreshData() would switch the board off
        BuildQuickResult();
    };
    tvPrewarn->OnFocusedRecordChanged = [this] {
        const TPrewarnRow* const row = grid_.Focused();
        // Showing the list again can move the focus without changing the runner. The ranking is
        // made anew only for another runner, or emptied when no row is focused.
        if (!row || row->Runner.IdNr != aktQRTeilnStIdNr) BuildQuickResult();
    };
    tvPrewarn->OnCellDblClick = [this](const TGridHit& hit) {
        const TPrewarnRow* const row = grid_.RowOf(hit.Record);
        if (!row) return;
        // The grid gives out const rows, so the marker is changed in list_ and the grid is shown
        // again. A second double click removes the marker.
        list_.FindPrewarnRow(row->IdNr)->Marker.Toggle(CurrentWKZeit());
        grid_.Show(list_.Rows);
    };
}

// --- Hooks ---

void TQVSpPrewarnForm::InitForm() {
    TRaceForm::InitForm();
    HelpContext = WindowCode;
    StopAndSetUpdateInterval(UsualInterval);
}

void TQVSpPrewarnForm::ReadSettings() {
    TRaceForm::ReadSettings();
    const IniFile ini(FormIniDateiName);
    fld_UpdateIntervall->SetWert(ini.ReadInteger(Section, "UpdateInt", UsualInterval));
    fld_WatchTime->SetWert(ini.ReadInteger(Section, "WatchTime", aktWatchTime));
    fld_AutoScroll->setChecked(ini.ReadBool(Section, "Scroll", true));
    ReadHighlightSettings(ini, Section);
    StopAndApplyIntervals();
    // The default of -1 matches no entry, so FillPrewarnPosten() then falls back to the finish.
    storedCodeNr_ = ini.ReadInteger(objectName(), "PrewarnControl", -1);
    // Class numbers mean something only within their own competition, so a selection saved for
    // another one is ignored and all classes get selected.
    if (ini.ReadString(objectName(), "SelectionsOf") == AktWK()->WKIdentity()) {
        storedSelections_ = ini.ReadString(objectName(), "Selections");
    }
    fld_maxQuickResult->SetValue(ini.ReadInteger(objectName(), "MaxQR", UsualQuickPlaces));
}

void TQVSpPrewarnForm::WriteSettings() {
    TRaceForm::WriteSettings();
    IniFile ini(FormIniDateiName);
    ini.WriteInteger(objectName(), "PrewarnControl", ChosenCodeNr());
    ini.WriteInteger(objectName(), "MaxQR", QuickResultPlaceCount());
    // With an empty class grid nothing is written, so closing the window before the classes were
    // read keeps the selection saved earlier.
    if (tvAuswKat->RecordCount() > 0) {
        const std::set<int> kats = KatListe();
        QString selections;
        // An empty text stands for all classes. With 3 of 20 classes selected the text is like
        // "4;7;12;", but with 20 of 20 or 12 of 20 it stays empty.
        if (std::ssize(kats) != tvAuswKat->RecordCount() && kats.size() <= MaxStoredKats) {
            for (const int katNr : kats) selections += QString::number(katNr) + ';';
        }
        ini.WriteString(objectName(), "Selections", selections);
        ini.WriteString(objectName(), "SelectionsOf", AktWK()->WKIdentity());
    }
    ini.Save();
}

void TQVSpPrewarnForm::AfterVisible() {
    ShowBottomPanel(fld_ShowQuickResult->isChecked());
    TRaceForm::AfterVisible();
}

void TQVSpPrewarnForm::FreeObjects() {
    // With the flag dropped first, a loop in SendPrewarnToBoard() that is still under way stops at
    // its next row.
    BoardActive = false;
    board_.Release();
    TRaceForm::FreeObjects();
}

void TQVSpPrewarnForm::RefreshData() {
    DeactivateBoard();
    TRaceForm::RefreshData();
}

// --- Settings ---

void TQVSpPrewarnForm::StopAndApplyIntervals() {
    // Rules() reads aktWatchTime and not the field, so a period being typed has no effect on
    // running updates until it is applied here.
    aktWatchTime = fld_WatchTime->Wert();
    StopAndSetUpdateInterval(fld_UpdateIntervall->Wert());
}

void TQVSpPrewarnForm::btn_OKViewClick() {
    ClearFehler();
    for (QWidget* field : {fld_UpdateIntervall, fld_WatchTime, fld_ClearHighlight}) {
        CheckEingabe(field);
    }
    CheckFehler();
    aktmaxHighlight = fld_maxHighlight->IsNull() ? -1 : fld_maxHighlight->Value().toInt();
    StopAndApplyIntervals();
    Guarded([this] {
        IniFile ini(FormIniDateiName);
        ini.WriteInteger(Section, "UpdateInt", fld_UpdateIntervall->Wert());
        ini.WriteInteger(Section, "WatchTime", aktWatchTime);
        ini.WriteBool(Section, "Scroll", fld_AutoScroll->isChecked());
        WriteHighlightSettings(ini, Section);
        ini.Save();
    });
    RefreshData();
}

// --- Choice of control and classes ---

int TQVSpPrewarnForm::ChosenCodeNr() const {
    // Until the list is filled the stored code stands in, so WriteSettings() does not lose it if
    // the window closes early.
    return fld_Posten->count() > 0 ? fld_Posten->currentData().toInt() : storedCodeNr_;
}

void TQVSpPrewarnForm::FillPrewarnPosten(const std::vector<TRaceControl>& controls) {
    // Must be read before clear(), because an empty list would make ChosenCodeNr() return the
    // stored code instead of the current choice.
    const int chosen = ChosenCodeNr();
    std::map<QString, int> points;
    for (const TRaceControl& control : controls) {
        if (control.CodeNr <= 0 || control.CodeNr == ZielCodeNr) continue;
        // The map sorts the controls by their text. If two codes share a text, one entry remains,
        // with the code that came last.
        points[GetPostenText(control.CodeNr)] = control.CodeNr;
    }
    fld_Posten->clear();
    fld_Posten->addItem(GetPostenText(ZielCodeNr), ZielCodeNr);
    for (const auto& [text, codeNr] : points) fld_Posten->addItem(text, codeNr);
    // findData() returns -1 if the control no longer exists. The maximum turns this into index 0,
    // which is the finish.
    fld_Posten->setCurrentIndex(std::max(fld_Posten->findData(chosen), 0));
}

void TQVSpPrewarnForm::FillKatChoice(const TRaceKats& kats) {
    const bool isFirst = tvAuswKat->RecordCount() == 0;
    // Has to be taken before the new rows are shown. If all classes were selected, a class added
    // later is selected too, while a partial choice is left as it is.
    const bool hadAll = tvAuswKat->SelectedCount() == tvAuswKat->RecordCount();
    std::vector<TKatRow> rows;
    for (const TRaceKat& kat : kats) rows.push_back({kat.KatNr, kat.KatKurz});
    katGrid_.Show(rows);
    if (isFirst) {
        tvAuswKat->ClearSelection();
        for (const QString& katNr : storedSelections_.split(';', Qt::SkipEmptyParts)) {
            const TGridRecord record = katGrid_.RecordOf(katNr.toInt());
            if (record != TGridRecord::None) tvAuswKat->SetSelected(record, true);
        }
    }
    // On the first filling, stored classes that no longer exist leave nothing selected, and then
    // all are taken.
    if (isFirst ? tvAuswKat->SelectedCount() == 0 : hadAll) tvAuswKat->SelectAll();
    ShowSelectedKatCount();
}

std::set<int> TQVSpPrewarnForm::KatListe() const {
    std::set<int> kats;
    for (const TGridRecord record : tvAuswKat->SelectedRecords()) {
        // Relies on each selected record having a row in katGrid_, since the result of RowOf() is
        // used without a check.
        kats.insert(katGrid_.RowOf(record)->KatNr);
    }
    return kats;
}

void TQVSpPrewarnForm::ShowSelectedKatCount() {
    gb_Kategorien->SetCaption(
        MLText("Kategorien") +
        QString("  %1/%2").arg(tvAuswKat->SelectedCount()).arg(tvAuswKat->RecordCount()));
}

// --- The list ---

TPrewarnRules TQVSpPrewarnForm::Rules() const {
    return {MarkerRules(CurrentWKZeit()), aktWatchTime, KatListe(), AktWK()->NotstartAmEnde};
}

TRaceScope TQVSpPrewarnForm::ScopeToRead(int codeNr) const {
    return {.WithCards = codeNr == ZielCodeNr,
            .IsProvisional = true,
            .NameLayout = fld_NameLayout->NameLayout()};
}

void TQVSpPrewarnForm::Rebuild() {
    FillPrewarnPosten(Tables.ReadControls());
    FillKatChoice(Tables.ReadKats());
    // Rules() reads the selected classes from the grid, so it must come after FillKatChoice(). In
    // the same way ChosenCodeNr() needs the filled list of controls.
    const TPrewarnRules rules = Rules();
    Race = Tables.Read(ScopeToRead(ChosenCodeNr()));
    list_ = {Race, ChosenCodeNr(), rules};
    ShowRows();
    BuildQuickResult();
    SetTitle(fld_Posten->currentText());
}

// If the focused row has left the list, focuses the newest row. If automatic scrolling is off,
// focuses the row at the same position instead.
void TQVSpPrewarnForm::ShowRows() {
    // Position and runner are noted before Show() replaces the rows. If row 7 was focused and has
    // gone, and 5 rows remain, the focus goes to min(7, 4) = 4.
    const int focusedRow = tvPrewarn->FocusedRow();
    const int focusedIdNr = grid_.Focused() ? grid_.Focused()->IdNr : -1;
    grid_.Show(list_.Rows);
    if (grid_.RecordOf(focusedIdNr) != TGridRecord::None) return;
    const int last = tvPrewarn->RowCount() - 1;
    const bool isNewest = focusedRow < 0 || fld_AutoScroll->isChecked();
    tvPrewarn->FocusRow(isNewest ? last : std::min(focusedRow, last));
}

void TQVSpPrewarnForm::Update() {
    const TPrewarnRules rules = Rules();
    // Uses the control for which list_ was made, so that Race and list_ stay about the same point.
    Tables.Update(Race, ScopeToRead(list_.aktCodeNr));
    const std::optional<int> added = list_.Update(Race, rules);
    ShowRows();
    // The user may have scrolled the ranking, so a periodic update leaves its position alone.
    BuildQuickResult(false);
    if (!added) return;
    const TGridRecord record = grid_.RecordOf(*added);
    if (fld_ShowQuickResult->isChecked() && fld_AutoQuickResult->isChecked()) {
        // Moving the focus calls OnFocusedRecordChanged, which makes the ranking for the new
        // runner and scrolls to him.
        tvPrewarn->FocusRecord(record);
    } else if (fld_AutoScroll->isChecked()) {
        tvPrewarn->ScrollToRow(tvPrewarn->RowOf(record));
    }
}

int TQVSpPrewarnForm::QuickResultPlaceCount() const {
    const int places = fld_maxQuickResult->Value().toInt();
    // An empty field, zero or a negative number gives the usual 10 places.
    return places > 0 ? places : UsualQuickPlaces;
}

void TQVSpPrewarnForm::BuildQuickResult(bool scrolls) {
    // While the panel is hidden nothing is computed. The click on its checkbox calls this method
    // again, so the ranking is current once it shows.
    if (!fld_ShowQuickResult->isChecked()) return;
    const TPrewarnRow* const row = grid_.Focused();
    aktQRTeilnStIdNr = row ? row->Runner.IdNr : -1;
    QString caption = MLText(ErgCaption);
    std::vector<TQuickRow> rows;
    if (row) {
        caption +=
            " - " + row->KatKurz + ' ' + MLText("QV_Strecke") + ' ' + QString::number(row->LNr);
        rows = list_.BuildQuickResult(Race, *row, QuickResultPlaceCount());
    }
    quickGrid_.Show(rows);
    const auto own = std::ranges::find_if(rows, &TQuickRow::Sel);
    if (scrolls && own != rows.end())
        tvQR->ScrollToRow(tvQR->RowOf(quickGrid_.RecordOf(own->Key())));
    spWorkBottom->SetCaption(caption);
    tvQR->Column("ZwZeit").SetCaption(row ? GetPostenText(list_.aktCodeNr) : "Zeit");
}

// --- The display board ---

void TQVSpPrewarnForm::ActivateBoard() {
    DeactivateBoard();
    if (!LoadDisplayDriver(this, ReadDisplayDLLName(AppCfg().GetIniDateiName()))) return;
    board_.Acquire();
    BoardActive = true;
    // Makes the next sending treat the driver as changed, so that the board gets the whole list
    // and not just new rows.
    sentGeneration_ = -1;
    SetBoardLed(true);
    UpdateOrRebuild();
}

void TQVSpPrewarnForm::DeactivateBoard() {
    SetBoardLed(false);
    // The exchange clears the display only if the board was active, so repeated calls do no more
    // than set the LED.
    if (std::exchange(BoardActive, false)) DisplayClearDisplay(PrewarnMode);
}

void TQVSpPrewarnForm::SendPrewarnToBoard() {
    if (!BoardActive) return;
    // Stores the current count and compares the previous one with it. After activation -1 differs
    // from a count of 0 and all rows go out; next time 0 equals 0 and only unsent rows do.
    const bool sendsAll =
        std::exchange(sentGeneration_, DisplayDriverChangeCount()) != DisplayDriverChangeCount();
    if (sendsAll) DisplayDrawDisplay(PrewarnMode);
    // Holds copies, because events processed during sending could change list_ while the loop
    // runs.
    std::vector<TPrewarnRow> rows;
    for (TPrewarnRow& row : list_.Rows) {
        // The exchange must stay on the left of the operator. Behind sendsAll it would be skipped,
        // and the rows would count as unsent and go out again next time.
        if (!std::exchange(row.Sent, true) || sendsAll) rows.push_back(row);
    }
    // Sends the oldest punch first. Rows with equal times keep their order from the list.
    std::ranges::stable_sort(rows, {}, &TPrewarnRow::Ziel);
    for (const TPrewarnRow& row : rows) {
        if (!BoardActive) return; // the library may process events, which can switch the board off
        DisplayShowRunnerPrewarning(IntFeldToRptStr(row.Team.StartNr), IntFeldToRptStr(row.LNr),
                                    TimeFormatter().MomentText(row.Ziel), row.Runner.Name,
                                    row.Team.Staffel);
    }
}
