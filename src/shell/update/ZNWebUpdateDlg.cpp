/*
 * Shows the offered updates in a grid, lets the user tick some, and passes these to
 * DownloadAndInstallUpdates. The rows come from the information file, which is deleted once read,
 * so StartWebUpdate must run before each opening. Each grid record is kept beside its update item,
 * and the ticks are read back through these pairs. While an installation runs, the controls are
 * locked and the window refuses to close. The grid layout and the chosen folder are kept in the
 * form's ini file.
 */
#include "shell/update/ZNWebUpdateDlg.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/controls/look/ZNImageContainer.h"
#include "framework/grid/GridLayout.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "shell/update/Updater.h"
#include "shell/update/ZNWebUpdate.h"

namespace {

constexpr char Sel[] = "Sel", Status[] = "Status", DatumLokal[] = "DatumLokal";
constexpr char SetupDirKey[] = "SetupDir";
constexpr QColor HelpRowColor(0xFF, 0xDD, 0xFF), HelpBoxColor(0xFF, 0xDD, 0xDD);
constexpr QSize GridSize(860, 200);
// The two zeros are different pictures: OKImage is drawn from imlDlgButtons, WarningImage from
// imlSonst.
constexpr int OKImage = 0, WarningImage = 0, RestoreImage = 11;

QVariant DateValue(QDate date) {
    // An empty value leaves the cell's text empty, which the column "DatumLokal" shows as dashes.
    return date.isValid() ? QVariant(date) : QVariant();
}

} // namespace

TZNWebUpdateForm::TZNWebUpdateForm(QWidget* owner) : TBaseDlgForm(owner, "ZNWebUpdateForm") {
    setWindowTitle("Verfuegbare Updates");
    btn_OK->setText("Herunterladen");
    btn_OK->setToolTip("Ausgewaehlte Updates herunterladen");
    BuildGrid();
    fld_SetupVerz = AddRow<TZNVerzEdit>(AddFormRows(), "fld_SetupVerz", "Updates speichern in");

    // Reuses the base dialog's item miView, so both names refer to the same object.
    miRestoreGrid = miView;
    miRestoreGrid->setText({});
    miRestoreGrid->setToolTip("Tabellen-Layout zuruecksetzen");
    miRestoreGrid->SetImage(&ImageModul().imlDlgButtons, RestoreImage);
    miRestoreGrid->OnClick = [this] {
        LoadViewLayout(*tvWU, IniFile(GetFormIniName()), tvWU->Name() + OrgLayoutSuffix);
    };
    miRestoreGrid->setEnabled(true);
    miRestoreGrid->show();
}

void TZNWebUpdateForm::BuildGrid() {
    fld_WU = Named("fld_WU", new TZNGrid);
    fld_WU->setMinimumSize(GridSize);
    Items->addWidget(fld_WU, 1);
    tvWU = fld_WU->AddView("tvWU");
    fld_WU->AddLevel("lvWU", {}, tvWU);
    tvWU->NoDataText = "Keine Updates gefunden";
    tvWU->Options.ColumnFiltering = false;
    // The order must match the values that LoadAndDeleteUpdateList passes to AddRecord.
    tvWU->AddColumns({{Sel, "Laden?", 65, cvShown, ftBoolean},
                      {"Name", "Bezeichnung", 230, cvShown, ftString},
                      {Status, "Status", 60, cvShown, ftBoolean},
                      {DatumLokal, "wu_Local", 90, cvShown, ftDate},
                      {"DatumWeb", "wu_Web", 90, cvShown, ftDate},
                      {"Version", "Version", 70, cvShown, ftString},
                      {"Dateiname", "Datei", 150, cvShown, ftString},
                      {"Size", "Groesse", 70, cvShown, ftString}});
    // Leaves only column 0, the tick, open for editing.
    for (int i = 1; i < tvWU->ColumnCount(); ++i) tvWU->Columns(i).Editing = false;
    tvWU->Column(DatumLokal).OnGetDisplayText = [](TGridRecord, QString& text) {
        if (text.isEmpty()) text = "--------";
    };
    tvWU->OnEditing = [this](TZNGridColumn&, bool& allow) {
        // Because the tick is the only editable column, this locks the tick of the row that
        // CheckHelpUpdate has found.
        allow = tvWU->FocusedRecord() != HelpRow;
    };
    tvWU->OnDrawCell = [this](QPainter& canvas, TGridCell& cell) { DrawCell(canvas, cell); };
}

void TZNWebUpdateForm::DrawCell(QPainter& canvas, TGridCell& cell) const {
    const QString& field = cell.Column->FieldName();
    // Set before the early return, so that cells which the grid draws itself get the colour too.
    if (cell.Record == HelpRow) cell.Background = field == Sel ? HelpBoxColor : HelpRowColor;
    const bool isLockedBox = cell.Record == HelpRow && field == Sel;
    if (field != Status && !isLockedBox) return;
    // The picture and the locked box are drawn here in full, background included, and Done tells
    // the grid that the cell is finished.
    canvas.fillRect(cell.Rect, cell.Background);
    if (isLockedBox) {
        cell.Column->Properties().DrawCell(canvas, cell.Rect, tvWU->Value(cell.Record, Sel),
                                           {.TextColor = cell.TextColor, .Enabled = false});
    } else if (tvWU->Value(cell.Record, Status).toBool()) {
        // The status is true if the item is not newer than what is installed.
        ImageModul().imlDlgButtons.Draw(canvas, cell.Rect, OKImage);
    } else {
        ImageModul().imlSonst.Draw(canvas, cell.Rect, WarningImage);
    }
    cell.Done = true;
}

void TZNWebUpdateForm::InitForm() {
    HelpContext = 10330;
    AllowResize = true;
    NewGridRelDate = "20210601";
}

void TZNWebUpdateForm::InitData() {
    // Must come before ReadGridLayout in AfterShow, so that it stores the layout made by BuildGrid
    // and not the one the user last saved. The restore button loads this stored layout.
    StoreOrgGridLayout(*fld_WU);
    const QString verz = IniFile(GetFormIniName()).ReadString(objectName(), SetupDirKey);
    fld_SetupVerz->SetVerz(verz.isEmpty() ? AppCfg().GetAppSettingsSubVerz("Backup") : verz);
}

void TZNWebUpdateForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    ReadGridLayout(*fld_WU);
    LoadAndDeleteUpdateList();
    btn_OK->setEnabled(!rows_.empty());
    if (rows_.empty()) return btn_Cancel->setFocus();
    tvWU->setFocus();
}

void TZNWebUpdateForm::LoadAndDeleteUpdateList() {
    const TGridUpdate still(*tvWU);
    for (const TUpdateItem& item : ReadUpdateList(GetUpdateInfoFileName())) {
        // Ticks only newer items, and help files and handbooks only in the program's language. If
        // Sprache is 3, items with HelpIndex 2 are wanted.
        const bool isWanted = item.Kind == wuSetup || item.HelpIndex == AppCfg().Sprache - 1;
        const TGridRecord row = tvWU->AddRecord(
            {item.IsNewer() && isWanted, item.Name(), !item.IsNewer(), DateValue(item.LocalDate),
             DateValue(item.WebDate), item.Version, item.FileName(), item.Size});
        rows_.emplace_back(row, item);
        // The test for wuHelp is needed: the setup has HelpIndex -1, which is also the value if no
        // newer help file was found.
        if (item.Kind == wuHelp && item.HelpIndex == WebUpdate().HelpIndex) HelpRow = row;
    }
    QFile::remove(GetUpdateInfoFileName());
}

std::vector<TUpdateItem> TZNWebUpdateForm::SelectedItems() const {
    std::vector<TUpdateItem> items;
    for (const auto& [row, item] : rows_) {
        // Asks for the tick by record, so the match doesn't depend on the row's place in the view.
        if (tvWU->Value(row, Sel).toBool()) items.push_back(item);
    }
    return items;
}

void TZNWebUpdateForm::ValidateData() {
    if (SelectedItems().empty()) ShowFehlerAbort(this, "Keine Updates ausgewaehlt");
    // Reports a missing folder before IsVerzFree tests it further down.
    if (!fld_SetupVerz->Exists())
        SetFehler(fld_SetupVerz, MissingFolderText(fld_SetupVerz->Verz()));
    CheckFehler();
    // Checked before the download, because without the updater nothing could be installed.
    if (!QFileInfo(GetUpdaterExeFile()).isFile()) {
        ShowFehlerAbort(this,
                        MLText("Datei nicht gefunden") + '\n' + ToSystemPath(GetUpdaterExeFile()));
    }
    if (!IsVerzFree(fld_SetupVerz->Verz())) SetFehler(fld_SetupVerz, NoWriteAccessText);
}

void TZNWebUpdateForm::SaveData() {
    const std::vector<TUpdateItem> items = SelectedItems();
    const bool doSetup = std::ranges::count(items, wuSetup, &TUpdateItem::Kind) > 0;
    // The window may be destroyed during the installation. The items and the folder are therefore
    // local copies, and setInstalling does nothing once `self` is null.
    const QPointer<TZNWebUpdateForm> self = this;
    const auto setInstalling = [&self](bool is) {
        if (!self) return;
        self->isInstalling_ = is;
        self->BottomPanel->setEnabled(!is);
        self->fld_WU->setEnabled(!is);
    };
    const QString folder = fld_SetupVerz->Verz();
    setInstalling(true);
    // Unlocks the window on every way out, also if the installation aborts.
    const auto end = qScopeGuard([&] { setInstalling(false); });
    // No message follows if a setup was among the chosen items, even when all went well.
    if (DownloadAndInstallUpdates(this, items, folder) && !doSetup)
        ShowMeldung(self, "Updates herunterladen", "Fertig!");
}

void TZNWebUpdateForm::FormCloseQuery(bool& canClose) {
    if (isInstalling_) canClose = false;
}

void TZNWebUpdateForm::FreeObjects() {
    WriteGridLayout(*fld_WU);
    // Opened after WriteGridLayout, because layouts are kept in this file too, and saving contents
    // read earlier could overwrite the new layout.
    IniFile ini(GetFormIniName());
    ini.WriteString(objectName(), SetupDirKey, fld_SetupVerz->Verz());
    ini.Save();
}
