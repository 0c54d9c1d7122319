#include "reports/editors/files/OLExtrasReports.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

namespace {

enum TBandIndex { bdTick, bdQuelle, bdZiel };

// The columns that exist twice: for the source folder with the prefix "Quell", for the target
// folder with "Ziel".
const struct {
    const char* Name;
    int Line;
    int Width;
    TFieldType Type;
} SideColumns[]{
    {"Titel", 0, 270, ftString},
    {"Datum", 0, 140, ftDateTime},
    {"Datei", 1, 140, ftString},
    {"Layouts", 1, 270, ftString},
};
constexpr int SideWidth = 410;
constexpr int TickWidth = 85;

const QColor NoZiel{0xD2, 0xE9, 0xFF};
const QColor Different = Look::Error;
constexpr int HintRoom = 36; // below the edits, for a hint with two lines
constexpr int ButtonWidth = 117;
constexpr int MostNamed = 8;

// Image indexes in imlReportButtons.
constexpr int LayoutImage = 8, SwapImage = 31;
constexpr int CopyImage = 7; // in imlDlgButtons

QString LayoutVerz() {
    return AppCfg().GetAppSettingsSubVerz("Report");
}

QVariantList GridValuesOf(const TLayoutFile& file) {
    return {MLText(file.Titel.isEmpty() ? "--- Titel fehlt" : file.Titel), file.Datum,
            QFileInfo(file.Datei).fileName(), file.Layouts};
}

} // namespace

TLayoutVerzEdit::TLayoutVerzEdit() {
    LeftButton()->SetImage(&ImageModul().imlReportButtons, LayoutImage);
    LeftButton()->setToolTip("Setze Layout-Ordner des Programms");
    LeftButton()->OnClick = [this] { SetVerz(LayoutVerz()); };
}

void TLayoutVerzEdit::ShowRefused(bool refused) {
    TZNEditOptions usual;
    InitEditOptions(usual);
    Options.Fill = usual.Fill;
    if (refused) Options.Fill.fill(Look::Error);
    update();
}

// --- The window ---

TOLExtrasReportsForm::TOLExtrasReportsForm(QWidget* owner)
    : TBaseWorkForm(owner, "OLExtrasReportsForm"), tvLayouts(tvWorkGridDB) {
    setWindowTitle("Berichts-Layouts verwalten");
    // Hiding the menu items also disables their keys.
    for (QWidget* part : std::initializer_list<QWidget*>{mnWorkMenue, miRefresh, miInsert, miDelete,
                                                         miAnsicht, miFormate, miWorkGridColumns,
                                                         stf_Geaendert, sep_Geaendert}) {
        part->hide();
    }
    BuildTopPanel();
    DefineLayoutColumns();
    BuildBottomPanel();
    resize(950, height());
}

void TOLExtrasReportsForm::BuildTopPanel() {
    auto* grid = new QGridLayout;
    grid->setContentsMargins(8, 6, 8, 0);
    grid->setHorizontalSpacing(8);
    TopPanel->Items->addLayout(grid);
    TopPanel->show();

    fld_QuellVerz = AddVerzEdit(grid, 0, "fld_QuellVerz", "Quelle");
    btn_SwitchVerz = Named("btn_SwitchVerz", new TZNButton);
    btn_SwitchVerz->setToolTip("Quelle und Ziel vertauschen");
    btn_SwitchVerz->SetImage(&ImageModul().imlReportButtons, SwapImage);
    btn_SwitchVerz->OnClick = [this] { SwapQuelleAndZiel(); };
    grid->addWidget(btn_SwitchVerz, 1, 1);
    fld_ZielVerz = AddVerzEdit(grid, 2, "fld_ZielVerz", "Ziel_Dest");
    grid->setRowMinimumHeight(2, HintRoom);

    grid->addWidget(new TZNLabel("Angezeigte Layouts"), 0, 3);
    auto* kinds = new QVBoxLayout;
    grid->addLayout(kinds, 1, 3, 2, 1, Qt::AlignTop);
    rb_Reports = AddRadioButton(kinds, "rb_Reports", "Berichte");
    rb_Labels = AddRadioButton(kinds, "rb_Labels", "Etiketten");
    rb_Reports->setChecked(true);
    Connect(rb_Labels, &QRadioButton::toggled, this, [this] { ListLayouts(); });
}

TLayoutVerzEdit* TOLExtrasReportsForm::AddVerzEdit(QGridLayout* grid, int column, const char* name,
                                                   const QString& caption) {
    auto* edit = Named(name, new TLayoutVerzEdit);
    edit->OnChange = [this] { ListLayouts(); };
    grid->addWidget(new TZNLabel(caption), 0, column);
    grid->addWidget(edit, 1, column);
    grid->setColumnStretch(column, 1);
    return edit;
}

void TOLExtrasReportsForm::DefineLayoutColumns() {
    TZNGridView& view = *tvLayouts;
    view.SetDataSet(nullptr);
    view.Options.Appending = view.Options.AlwaysShowEditor = view.Options.IncSearch = false;
    view.NoDataText = "Keine passenden Layouts im Quell-Ordner gefunden";
    view.AddBand({}, TickWidth);
    view.AddColumn({"DoUpdate", "Ausgewaehlt", TickWidth, cvShown, ftBoolean});
    view.AddColumn({"RecId", {}, 60, cvInternal, ftInteger});
    AddQuellOrZielColumns("Quell", "Quelle");
    AddQuellOrZielColumns("Ziel", "Ziel_Dest");
    view.Column("QuellDatei").SetSortOrder(soAscending);
    view.OnEditValueChanged = [this](TZNGridColumn&) { UpdateCounts(); };
    view.OnColumnsChanged = [this] { SyncBands(); };
    view.OnDrawCell = [this](QPainter&, TGridCell& cell) { StyleCell(cell); };
}

void TOLExtrasReportsForm::AddQuellOrZielColumns(const QString& side, const QString& caption) {
    const int band = tvLayouts->AddBand(caption, SideWidth);
    for (const auto& def : SideColumns) {
        TZNGridColumn& column =
            tvLayouts->AddColumn({side + def.Name, def.Name, def.Width, cvShown, def.Type});
        column.SetBandPosition(band, def.Line);
        column.Editing = false;
        column.Sizing = band == bdQuelle;
    }
}

void TOLExtrasReportsForm::BuildBottomPanel() {
    BottomPanel->SetFill(Look::BottomPanel);
    BottomPanel->SetFrame(Look::Frame, Qt::TopEdge);
    BottomPanel->Items->setContentsMargins(5, 5, 5, 5);
    BottomPanel->show();
    btn_SelectAll = AddPushButton(BottomPanel, "btn_SelectAll", "Alle", "Alle auswaehlen",
                                  [this] { SetAllTicked(true); });
    btn_SelectNone = AddPushButton(BottomPanel, "btn_SelectNone", "Keine", "Keins auswaehlen",
                                   [this] { SetAllTicked(false); });
    BottomPanel->Items->addStretch();
    btn_Start = AddPushButton(BottomPanel, "btn_Start", "Kopieren", "Ausgewaehlte Layouts kopieren",
                              [this] { btn_StartClick(); });
    btn_Start->SetImage(&ImageModul().imlDlgButtons, CopyImage);
    for (TZNButton* button : {btn_SelectAll, btn_SelectNone, btn_Start}) {
        button->setMinimumWidth(ButtonWidth);
    }
}

// --- Settings ---

QString TOLExtrasReportsForm::ReadVerzOrWarn(const char* key) {
    const QString verz = IniFile(GetFormIniName()).ReadString(objectName(), key);
    if (verz.isEmpty() || IsFolder(verz)) return verz;
    const TWaitCursor usual(false);
    ShowMeldung(this, "Warnung", MLText(MissingFolderText(verz)) + ":\n" + ToSystemPath(verz));
    return {};
}

void TOLExtrasReportsForm::ReadSettings() {
    const QString quelle = ReadVerzOrWarn("SourceDir");
    fld_QuellVerz->SetVerz(quelle.isEmpty() ? LayoutVerz() : quelle);
    fld_ZielVerz->SetVerz(ReadVerzOrWarn("DestDir"));
}

void TOLExtrasReportsForm::WriteSettings() {
    IniFile ini(GetFormIniName());
    ini.WriteString(objectName(), "SourceDir", ToSystemPath(fld_QuellVerz->Verz()));
    ini.WriteString(objectName(), "DestDir", ToSystemPath(fld_ZielVerz->Verz()));
    ini.Save();
}

// --- The list ---

void TOLExtrasReportsForm::ListLayouts() {
    if (Creating) return;
    const auto verz = [](const TZNVerzEdit* edit) { return edit->Exists() ? edit->Verz() : ""; };
    {
        const TGridUpdate update(*tvLayouts);
        tvLayouts->ClearRecords();
        folders_ =
            ReadLayoutFolders(verz(fld_QuellVerz), verz(fld_ZielVerz),
                              rb_Labels->isChecked() ? "*.znlbl" : "*.znrpt", AppCfg().AppId);
        int index = 0;
        for (const auto& [quelle, ziel] : folders_.Pairs) {
            tvLayouts->AddRecord(QVariantList{false, index++} + GridValuesOf(quelle) +
                                 (ziel ? GridValuesOf(*ziel) : QVariantList()));
        }
    }
    UpdateCounts();
    UpdateFehlerAndStartButton();
}

void TOLExtrasReportsForm::UpdateFehlerAndStartButton() {
    ClearFehler();
    const TLayoutCheck worst = std::max(folders_.QuelleCheck, folders_.ZielCheck);
    btn_Start->setEnabled(worst == lcOK);
    if (worst != lcOK) SystemBeep(Beep::Warning);
    for (const auto& [edit, check] : {std::pair(fld_QuellVerz, folders_.QuelleCheck),
                                      std::pair(fld_ZielVerz, folders_.ZielCheck)}) {
        edit->ShowRefused(check != lcOK);
        if (check == lcOK || check != worst) continue;
        SetFehler(edit, check == lcWrongProgram
                            ? "Falsches Programm.\\\\nDiese Layouts koennen hier nicht bearbeitet "
                              "werden."
                            : "Falsche Layout-Version.\\\\nDiese Layouts koennen hier nicht "
                              "bearbeitet werden.");
    }
}

const TLayoutFolders::TPair& TOLExtrasReportsForm::FilePairOf(TGridRecord record) const {
    return folders_.Pairs.at(tvLayouts->Value(record, "RecId").toInt());
}

std::vector<TGridRecord> TOLExtrasReportsForm::AllLayoutRecords() const {
    std::vector<TGridRecord> records;
    for (int row = 0; row < tvLayouts->RowCount(); ++row) {
        records.push_back(tvLayouts->RecordAt(row));
    }
    return records;
}

bool TOLExtrasReportsForm::IsTicked(TGridRecord record) const {
    return tvLayouts->Value(record, "DoUpdate").toBool();
}

void TOLExtrasReportsForm::UpdateCounts() {
    const auto setCaption = [this](int index, const QString& caption) {
        tvLayouts->SetBand(index, {caption, tvLayouts->Band(index).Width});
    };
    const auto inZiel = std::ranges::count_if(
        folders_.Pairs, [](const auto& pair) { return pair.Ziel.has_value(); });
    const auto ticked = std::ranges::count_if(
        AllLayoutRecords(), [this](TGridRecord record) { return IsTicked(record); });
    setCaption(bdQuelle, MLText("Quelle") + QString(" (%1)").arg(folders_.Pairs.size()));
    setCaption(bdZiel,
               MLText("Ziel_Dest") + QString(" (%1/%2)").arg(inZiel).arg(folders_.AnzZielGesamt));
    WriteHint(MLText("Ausgewaehlt") + ":  " + QString::number(ticked));
}

// Gives the target's columns the same widths as the source's.
void TOLExtrasReportsForm::SyncBands() {
    TZNGridView& view = *tvLayouts;
    view.SetBand(bdZiel, {view.Band(bdZiel).Caption, view.Band(bdQuelle).Width});
    for (const auto& def : SideColumns) {
        const QString name = def.Name;
        view.Column("Ziel" + name).SetWidth(view.Column("Quell" + name).Width());
    }
}

void TOLExtrasReportsForm::OptimizeWorkGrid() {
    TBaseWorkForm::OptimizeWorkGrid();
    SyncBands();
}

void TOLExtrasReportsForm::StyleCell(TGridCell& cell) const {
    const QString& name = cell.Column->FieldName();
    cell.Font.setBold(name.endsWith("Titel"));
    if (cell.Column->BandIndex() != bdZiel) return;
    const auto& [quelle, ziel] = FilePairOf(cell.Record);
    if (!ziel) {
        cell.Background = NoZiel;
    } else if ((name == "ZielDatum" && ziel->Datum != quelle.Datum) ||
               (name == "ZielLayouts" &&
                ziel->Layouts.compare(quelle.Layouts, Qt::CaseInsensitive) != 0)) {
        cell.Background = Different;
    }
}

// --- Commands ---

void TOLExtrasReportsForm::SetAllTicked(bool ticked) {
    const std::vector<TGridRecord> records = AllLayoutRecords();
    {
        const TGridUpdate update(*tvLayouts);
        const TZNGridColumn& column = tvLayouts->Column("DoUpdate");
        for (const TGridRecord record : records) tvLayouts->SetValue(record, column, ticked);
    }
    UpdateCounts();
}

void TOLExtrasReportsForm::SwapQuelleAndZiel() {
    {
        const QScopedValueRollback quiet(Creating, true);
        const QString quelle = fld_QuellVerz->text();
        fld_QuellVerz->setText(fld_ZielVerz->text());
        fld_ZielVerz->setText(quelle);
    }
    ListLayouts();
}

void TOLExtrasReportsForm::btn_StartClick() {
    ClearFehler();
    for (TZNVerzEdit* edit : {fld_QuellVerz, fld_ZielVerz}) CheckEingabe(edit);
    CheckFehler();
    for (TZNVerzEdit* edit : {fld_QuellVerz, fld_ZielVerz}) {
        if (!edit->Exists()) SetFehler(edit, MissingFolderText(edit->Verz()));
    }
    CheckFehler();
    const QString zielVerz = fld_ZielVerz->Verz();
    if (IsSameFolder(fld_QuellVerz->Verz(), zielVerz)) {
        SetFehler(fld_ZielVerz, "Die beiden Ordner muessen unterschiedlich sein.");
    }
    CheckFehler();

    QStringList files, lost;
    for (const TGridRecord record : AllLayoutRecords()) {
        if (!IsTicked(record)) continue;
        const auto& pair = FilePairOf(record);
        files += pair.Quelle.Datei;
        const QStringList layouts = LayoutsLostByCopying(pair);
        if (!layouts.isEmpty()) lost += '\n' + MLText(pair.Ziel->Titel) + ": " + layouts.join(", ");
    }
    if (lost.size() > MostNamed) lost = lost.mid(0, MostNamed) << "\n...";
    if (!ConfirmVerluste(this, windowTitle(), "Ausgewaehlte Layouts kopieren?",
                         lost.join(QString())))
        return;
    const auto list = qScopeGuard([this] { Guarded([this] { ListLayouts(); }); });
    const TWaitCursor wait;
    for (const QString& file : files) CopyFileSafely(file, zielVerz + QFileInfo(file).fileName());
}
