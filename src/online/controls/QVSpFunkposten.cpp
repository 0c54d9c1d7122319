#include "online/controls/QVSpFunkposten.h"

#include "chips/punches/OnlineStempel.h"
#include "data/race/OpTyp.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "online/controls/Funkposten.h"
#include "platform/system/System.h"

namespace {

constexpr int WindowCode = 6030;
constexpr int ListCode = 6030001;
constexpr int InsertImage = 1, DeleteImage = 2, ListImage = 7;

TControlImage Image(int index) {
    return {ImageModul().imlWorkButtons, index};
}

QHBoxLayout* AddRowGroup(TControlPlace to, const char* name, const QString& caption) {
    auto* const row = new QHBoxLayout;
    AddGroup(to, name, caption)->Items->addLayout(row);
    return row;
}

} // namespace

TQVSpFunkpostenForm::TQVSpFunkpostenForm(QWidget* owner)
    : TBaseWorkForm(owner, "QVSpFunkpostenForm") {
    setWindowTitle("Funkpostens");
    WorkDB.SetTableName(SpKat::Table);
    tvWorkGridDB->AddColumns(TFunkpostenColumns::Definitions());
    for (TZNGridColumn* column : tvWorkGridDB->ColumnsByPosition()) {
        column->Editing =
            QStringList{SpKat::PNr, SpKat::CodeNr, SpKat::Text}.contains(column->FieldName());
    }
    columns_.Attach(*tvWorkGridDB);
    tvWorkGridDB->Options.Appending = false;
    miInsert->hide();
    miFormate->hide();
    miRptSpFunkposten =
        AddMenuItem(mnWorkMenue, "miRptSpFunkposten", "Bericht", {}, Image(ListImage),
                    [] { SendMsg(MainForm(), TOpenReportMsg(ListCode)); });
    BuildTopPanel();
}

void TQVSpFunkpostenForm::BuildTopPanel() {
    TopPanel->show();
    QHBoxLayout* row = AddRowGroup(TopPanel, "gb_Funkposten", "Funkposten erzeugen/loeschen");
    fld_CodeNr = AddLabeled<TZNIntegerEdit>(row, "fld_CodeNr", "Codenummer");
    fld_CodeNr->setFixedWidth(70);
    fld_CodeNr->MaxLength = 4;
    fld_CodeNr->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e) && !Geaendert();
        if (handled && !e->isAutoRepeat()) btn_CreateFunkpostenClick();
    };
    btn_CreateFunkposten = AddMenuItem(row, "btn_CreateFunkposten", {},
                                       "Funkposten mit dieser Codenr erzeugen/korrigieren",
                                       Image(InsertImage), [this] { btn_CreateFunkpostenClick(); });
    btn_DeleteFunkposten =
        AddMenuItem(row, "btn_DeleteFunkposten", {}, "Funkposten mit dieser Codenr loeschen",
                    Image(DeleteImage), [this] { btn_DeleteFunkpostenClick(); });

    row = AddRowGroup(TopPanel, "gb_FunkSpezial", "Spezialfunktionen");
    fld_OpTyp = AddControl<TZNCombobox>(row, "fld_OpTyp");
    fld_OpTyp->setToolTip("Funktion");
    for (const int opTyp : {OpTyp::Start, OpTyp::Clear, OpTyp::Check, OpTyp::Finish}) {
        fld_OpTyp->addItem(GetOpTypName(opTyp), opTyp);
    }
    fld_OpTyp->setCurrentIndex(fld_OpTyp->findData(OpTyp::Finish));
    btn_CreateopTyp =
        AddMenuItem(row, "btn_CreateopTyp", {}, "Funkposten mit dieser Funktion erzeugen",
                    Image(InsertImage), [this] { btn_CreateopTypClick(); });
    TopPanel->Items->addStretch(1);
}

// --- Hooks ---

void TQVSpFunkpostenForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = WindowCode;
    NameCol = &tvWorkGridDB->Column(SpKat::KatNr);
    VornameCol = &tvWorkGridDB->Column(SpKat::LNr);
    txDeleteConfirm = MLText("Funkposten wirklich loeschen?");
}

void TQVSpFunkpostenForm::OpenTables() {
    columns_.ReadKatAndBahnNames(*AktWK());
    TBaseWorkForm::OpenTables();
}

void TQVSpFunkpostenForm::AfterVisible() {
    if (!tvWorkGridDB->Column(SpKat::PNr).Visible()) RestoreOrgGridLayout();
    // Focuses the first row, so that the stations at the top are visible.
    if (tvWorkGridDB->RowCount() > 0) tvWorkGridDB->FocusRow(0);
    EnableControls();
    CheckPNrFilled();
}

void TQVSpFunkpostenForm::BeforeClose() {
    Guarded([this] { StoreDazeZielCodes(); });
}

void TQVSpFunkpostenForm::RefreshData() {
    Guarded([this] { columns_.ReadKatAndBahnNames(*AktWK()); });
    TBaseWorkForm::RefreshData();
    EnableControls();
}

void TQVSpFunkpostenForm::EnableOwnControls() {
    miDelete->setEnabled(!Geaendert() && WorkDB.Active() && !WorkDB.IsEmpty());
    for (QWidget* button :
         {btn_CreateFunkposten, btn_DeleteFunkposten, btn_CreateopTyp, miRptSpFunkposten}) {
        button->setEnabled(!Geaendert());
    }
}

void TQVSpFunkpostenForm::ValidateRecord() {
    CheckSpalteEingabe(tvWorkGridDB->Column(SpKat::PNr));
    CheckSpalteEingabe(tvWorkGridDB->Column(SpKat::CodeNr));
    CheckFehler();
    if (const auto fault = TFunkposten(*AktWK()).FindFault(WorkDB)) {
        constexpr const char* columns[]{SpKat::KatNr, TFunkpostenColumns::Bahn, SpKat::CodeNr};
        SetSpalteFehler(tvWorkGridDB->Column(columns[fault->Column]), fault->Text);
    }
}

// --- Commands ---

int TQVSpFunkpostenForm::TypedCodeNrOrAbort(bool allowFinish) {
    ClearFehler();
    const int codeNr = fld_CodeNr->Value().toInt();
    if (fld_CodeNr->IsNull()) {
        SetFehler(fld_CodeNr, "Geben Sie eine Codenummer ein!");
    } else if (!(allowFinish && codeNr == ZielCodeNr) &&
               !TFunkposten(*AktWK()).IsPostenOfWK(codeNr)) {
        SetFehler(fld_CodeNr, "Code-Nr. unbekannt");
    }
    CheckFehler();
    return codeNr;
}

void TQVSpFunkpostenForm::RunWithFunkpostenAndRefresh(
    const std::function<void(TFunkposten&)>& change) {
    const TWaitCursor wait;
    const auto refresh = qScopeGuard([this] {
        RefreshData();
        Guarded([this] { tvWorkGridDB->ReapplyOrder(); });
    });
    TFunkposten funkposten(*AktWK());
    change(funkposten);
}

void TQVSpFunkpostenForm::btn_CreateFunkpostenClick() {
    const int codeNr = TypedCodeNrOrAbort(false);
    RunWithFunkpostenAndRefresh(
        [codeNr](TFunkposten& funkposten) { funkposten.RecreateControlRows(codeNr); });
    WorkDB.Locate(SpKat::CodeNr, codeNr);
    fld_CodeNr->selectAll();
    CheckPNrFilled();
}

void TQVSpFunkpostenForm::btn_DeleteFunkpostenClick() {
    const int codeNr = TypedCodeNrOrAbort(true);
    if (!FrageNein(this, FormCaption, "Alle Funkposten mit dieser Codenummer werden geloescht.")) {
        return;
    }
    RunWithFunkpostenAndRefresh(
        [codeNr](TFunkposten& funkposten) { funkposten.DeleteCodeNr(codeNr); });
}

void TQVSpFunkpostenForm::btn_CreateopTypClick() {
    ClearFehler();
    TFunkposten::TNewRow row{};
    RunWithFunkpostenAndRefresh(
        [&](TFunkposten& f) { row = f.CreateStation(fld_OpTyp->currentData().toInt()); });
    if (!WorkDB.Locate(SpKat::IdNr, row.IdNr) || !row.IsDuplicate) return;
    SystemBeep(Beep::Warning);
    TZNGridColumn& code = tvWorkGridDB->Column(SpKat::CodeNr);
    FocusWorkGrid();
    tvWorkGridDB->FocusColumn(&code);
    WorkDB.Edit();
    SetSpalteFehler(code, "Code-Nr. schon vorhanden");
}

void TQVSpFunkpostenForm::CheckPNrFilled() {
    if (!TFunkposten(*AktWK()).HasRowWithoutPNr()) return;
    ShowMeldung(this, FormCaption,
                "Bitte ergaenzen Sie die Posten-Nummern, um die Reihenfolge der Funkposten "
                "festzulegen!");
}

// Stores the codes of the finish stations, by which the card check recognises Daze finish punches.
void TQVSpFunkpostenForm::StoreDazeZielCodes() {
    TQVWKDaten& wk = *AktWK();
    if (wk.ChipSystem == TChipSystem::SportIdent || !IsRadioFinishOfficial(wk.ChipOptions)) return;
    wk.ChipOptions.DazeZielCodeNr = TFunkposten(wk).FinishStationCodes();
    wk.WriteWKCfg(WindowCode);
}
