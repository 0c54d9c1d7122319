#include "startlists/board/BoardForm.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridLayout.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/IniFile.h"

namespace {
constexpr auto BoxWidthKey = "BoxWidth";
constexpr int MinListWidth = 80;
} // namespace

// --- The frame ---

TBoardForm::TBoardForm(QWidget* owner, const char* name, const TBoardInfo& info)
    : TBaseWorkForm(owner, name),
      tvOrg(CreateBoardView()),
      Board(*tvOrg, info.BoxWidth),
      info_(info),
      listWidth_(info.ListWidth) {
    setWindowTitle(info.Title);
    HasPlannedTimes = true;
    WorkDB.SetTableName(Kat::Table);
    AddTable(KatDB, Kat::Table);
    for (QWidget* unused :
         std::initializer_list<QWidget*>{miInsert, miDelete, miPost, miCancel, miWorkGridColumns,
                                         miWorkGridLayout, gb_NameLayout}) {
        unused->hide();
    }
    Board.OnGetCaption = [this](TBoardColumn& column) { UpdateColumnHeader(column); };

    ListGrid = Named(info.ListGrid, new TZNGrid);
    ListGrid->setMinimumWidth(MinListWidth);
    ListView = ListGrid->AddView(info.ListView);
    ListView->Options = {.Editing = false,
                         .ColumnMoving = false,
                         .ColumnFiltering = false,
                         .CellSelect = false,
                         .Indicator = false,
                         .ColumnAutoWidth = true};
    ListGrid->AddLevel(QString(info.ListGrid) + "Level", {}, ListView);
    AttachView(*ListView);

    splitter_ = new TZNSplitter(Qt::Horizontal);
    WorkPanel->Items->insertWidget(WorkPanel->Items->indexOf(WorkGrid), splitter_, 1);
    splitter_->addWidget(WorkGrid);
    splitter_->addWidget(ListGrid);
    splitter_->setChildrenCollapsible(false);
    splitter_->setStretchFactor(0, 1);
    Connect(splitter_, &QSplitter::splitterMoved, this, [this] { listWidth_ = ListGrid->width(); });

    gb_Kat = AddGroup(BottomPanel, "gb_Kat", "Kategorie");
    gb_Kat->SetUserCanFold(false);
    BottomPanel->Items->setStretchFactor(gb_Kat, 1);
    BottomPanel->show();
}

TZNGridView* TBoardForm::CreateBoardView() {
    tvWorkGridDB->SetDataSet(nullptr);
    TZNGridView* const view = WorkGrid->AddView("tvOrg");
    AttachView(*view);
    WorkGrid->Levels(0) = {"lvOrg", "Uebersicht", view};
    // Suppresses OnActiveViewChanged, since the constructor isn't finished yet.
    const auto changed = std::exchange(WorkGrid->OnActiveViewChanged, {});
    WorkGrid->CommitAndActivateLevel(0);
    WorkGrid->OnActiveViewChanged = changed;
    return view;
}

QHBoxLayout* TBoardForm::AddPanelRow() {
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    row->addStretch(1);
    gb_Kat->Items->addLayout(row);
    return row;
}

void TBoardForm::InsertPanelField(QHBoxLayout* row, TZNCustomEdit* edit, const QString& caption,
                                  int width, bool readOnly) {
    edit->setFixedWidth(width);
    edit->setReadOnly(readOnly);
    if (readOnly) edit->setFocusPolicy(Qt::NoFocus);
    auto* field = new QVBoxLayout;
    field->setSpacing(2);
    field->addWidget(Named(qPrintable("lbl_" + edit->objectName().mid(4)), new TZNLabel(caption)));
    field->addWidget(edit);
    row->insertLayout(row->count() - 1, field);
}

TZNMenuItem* TBoardForm::AddWorkCommand(const char* name, const QString& caption,
                                        const QString& hint, int image,
                                        std::function<void()> click) {
    TZNMenuItem* const item = AddMenuItem(mnWorkMenue, name, caption, hint,
                                          {ImageModul().imlWorkStl, image}, std::move(click));
    mnWorkMenue->Items->removeWidget(mpSuchen); // keeps the search field at the end
    mnWorkMenue->Items->addWidget(mpSuchen);
    return item;
}

TZNMenuItem* TBoardForm::AddReportCommand(const char* name, const QString& caption,
                                          const QString& hint, int image, int code) {
    return reportItems_.emplace_back(AddWorkCommand(name, caption, hint, image, [this, code] {
        StoreWKSettings();
        SendMsg(MainForm(), TOpenReportMsg(code));
    }));
}

void TBoardForm::EnableOwnControls() {
    for (TZNMenuItem* item : reportItems_) item->setEnabled(miRefresh->isEnabled());
}

// --- Life cycle ---

void TBoardForm::InitForm() {
    HelpContext = info_.Help;
}

void TBoardForm::StoreOrgGridLayout() {
    TBaseWorkForm::StoreOrgGridLayout();
    ::StoreOrgGridLayout(*ListGrid, FormIniDateiName);
}

void TBoardForm::ReadGridLayout() {
    TBaseWorkForm::ReadGridLayout();
    const IniFile ini(FormIniDateiName);
    LoadViewLayout(*ListView, ini, ListGrid->objectName());
    if (const int box = ini.ReadInteger(objectName(), BoxWidthKey, 0); box > 0) {
        Board.Box1Width = box;
    }
    if (const int stored = ini.ReadInteger(objectName(), ListWidthKey(), 0); stored > 0) {
        listWidth_ = stored;
    }
    if (SettingsVisible) spWorkLeft->SetIsOpen(true);
    layout()->activate();
    splitter_->setSizes(
        {std::max(1, splitter_->width() - splitter_->handleWidth() - listWidth_), listWidth_});
}

void TBoardForm::SaveGridLayout() {
    TBaseWorkForm::SaveGridLayout();
    IniFile ini(FormIniDateiName);
    WriteViewLayout(*ListView, ini, ListGrid->objectName());
    ini.WriteInteger(objectName(), BoxWidthKey, Board.Box1Width);
    ini.WriteInteger(objectName(), ListWidthKey(), listWidth_);
    ini.Save();
}

void TBoardForm::AfterVisible() {
    RefreshData();
    FocusWorkGrid();
}

void TBoardForm::BeforeClose() {
    StoreWKSettings();
}

// --- Tables ---

void TBoardForm::AddTable(TKarteiTable& table, const QString& tableName) {
    table.SetTableName(tableName);
    tables_.push_back(&table);
}

void TBoardForm::LinkTables() {
    TBaseWorkForm::LinkTables();
    for (TKarteiTable* table : tables_) AktWK()->LinkDB(*table);
}

void TBoardForm::OpenTables() {
    for (TKarteiTable* table : tables_) OpenTable(*table);
    TBaseWorkForm::OpenTables();
}

void TBoardForm::CloseTables() {
    for (TKarteiTable* table : tables_) CloseTable(*table);
    TBaseWorkForm::CloseTables();
}

void TBoardForm::RunOrAbort(const std::function<void()>& change, const QString& tableName) {
    try {
        change();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(this, error, tableName);
        Abort();
    }
}

// --- Building ---

void TBoardForm::RefreshData() {
    const TWaitCursor wait;
    try {
        RunOrAbort([this] {
            AktWK()->ReadWKCfg();
            for (TKarteiTable* table : tables_) table->Refresh();
            BeforeRefresh();
        });
        Rebuild();
    } catch (...) {
        // The error was already shown. The window keeps its old content.
    }
}

void TBoardForm::Rebuild() {
    RunOrAbort([this] {
        const QScopedValueRollback refreshing(Refreshing, true);
        ShownSettings.MarkAsShown();
        ApplyZeitFormat();
        for (TKarteiTable* table : tables_) OpenTable(*table);
        RefreshViews();
    });
    isBuilt_ = true;
    AfterRebuild();
}

// --- Times ---

void TBoardForm::UpdateZeitColumn() {
    ApplyZeitFormat();
    if (isBuilt_ && !Refreshing) Rebuild();
}

void TBoardForm::UpdateColumnHeader(TBoardColumn& column) {
    column.Caption = ZeitText(column.Zeit);
}

QString TBoardForm::ZeitText(int zeit) const {
    if (zeit >= Zeit::Keine) return {};
    return TWKZeit()
        .Init(zeit, fld_ZeitFormat->WKZeitFormat(), AktWK()->NullZeit, fld_ZeitAbs->WKZeitAbs())
        .RptText();
}

void TBoardForm::SetUpZeitEdit(TZNWKZeitEdit* edit) const {
    edit->NegativErlaubt = false;
    edit->SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    edit->SetWKZeitAbs(fld_ZeitAbs->WKZeitAbs());
    edit->SetWKNullzeit(AktWK()->NullZeit);
}
