// Builds the frame of work windows: title bar, menus, panels and the grid.
#include "framework/work/BaseWork.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/work/WorkColumnChooser.h"

namespace {

constexpr int SearchWidth = 150;
constexpr int BottomSliderHeight = 80;
constexpr QSize FirstSize{900, 600};

} // namespace

TBaseWorkForm::TBaseWorkForm(QWidget* owner, const char* name)
    : TFensterForm(owner, name), WorkSrc(&WorkDB) {
    BuildWorkArea();
    BuildTitleMenue();
    BuildWorkMenue();
    BuildLayoutMenue();
    BuildSubMenues();
    BuildViewMenue();
    AttachTable(WorkDB);
    AttachView(*tvWorkGridDB);
    tvWorkGridDB->SetDataSet(&WorkDB);
    resize(FirstSize);
}

void TBaseWorkForm::BuildTitleMenue() {
    miWorkGridLayout = AddTitleItem("miWorkGridLayout", "Layout",
                                    "Tabellen-Layout\\\\nOptimieren, Zuruecksetzen", 5);
    miWorkGridColumns =
        AddTitleItem("miWorkGridColumns", "Spalten", "dx_Click here to show/hide/move columns", 4);
    AddTitleMenues();
}

// --- Work menu ---

TZNMenuItem* TBaseWorkForm::AddWorkItem(const char* name, const QString& caption,
                                        const QString& hint, const QString& shortCut, int image) {
    auto* item =
        AddMenuItem(mnWorkMenue, name, caption, hint, {ImageModul().imlWorkButtons, image}, {});
    item->ShortCutText = shortCut;
    return item;
}

void TBaseWorkForm::BuildWorkMenue() {
    AddEtappeField(mnWorkMenue);
    miRefresh = AddWorkItem("miRefresh", "Aktualisieren", "Tabelle aktualisieren", "F5", 0);
    miRefresh->OnClick = [this] { miRefreshClick(); };
    miInsert = AddWorkItem("miInsert", "Neu", "Neueingabe", "key_Ins", 1);
    miInsert->OnClick = [this] { miInsertClick(); };
    miDelete = AddWorkItem("miDelete", "LoeschenDel", "Satz loeschen", "key_Ctrl+key_Del", 2);
    miDelete->OnClick = [this] { miDeleteClick(); };
    miPost = AddWorkItem("miPost", "Speichern", "Eingabe pruefen und speichern", "key_Enter", 3);
    miPost->OnClick = [this] { miPostClick(); };
    miCancel =
        AddWorkItem("miCancel", "Zuruecksetzen", "Alten Inhalt wiederherstellen", "key_Esc", 4);
    miCancel->OnClick = [this] { miCancelClick(); };

    mpSuchen = AddBarPanel(mnWorkMenue, "mpSuchen");
    miSuchen = Named("miSuchen", new TZNTextEdit);
    miSuchen->setToolTip("In der Spalte suchen, nach der sortiert ist");
    miSuchen->setFixedWidth(SearchWidth);
    miSuchen->LeftButton()->SetImage(&ImageModul().imlEditButtons, 0);
    miSuchen->LeftButton()->OnClick = [this] { SearchGrid(miSuchen->text(), false); };
    miSuchen->OnChange = [this] { SearchGrid(miSuchen->text(), true); };
    mpSuchen->Items->addWidget(miSuchen, 0, Qt::AlignVCenter);
}

// --- Work area ---

void TBaseWorkForm::BuildWorkArea() {
    mnWorkMenue = Named("mnWorkMenue", new TZNMenuBar(this));
    MainLayout->addWidget(mnWorkMenue);

    std::tie(spWorkLeft, tbWorkLeft) = AddWorkArea("spWorkLeft", "tbWorkLeft", "Einstellungen");
    WorkTabs = Named("WorkTabs", new TZNWorkTab);
    WorkTabs->hide();
    WorkPanel->Items->addWidget(WorkTabs);

    WorkGrid = Named("WorkGrid", new TZNGrid);
    tvWorkGridDB = WorkGrid->AddView("tvWorkGridDB");
    tvWorkGridDB->Options.AlwaysShowEditor = true;
    tvWorkGridDB->Options.Appending = true;
    tvWorkGridDB->Options.IncSearch = true;
    tvWorkGridDB->Options.ColumnFiltering = false;
    WorkGrid->AddLevel("WorkGridLevel1", {}, tvWorkGridDB);
    EnableLayoutStorage(*WorkGrid);
    WorkPanel->Items->addWidget(WorkGrid, 1);

    spWorkBottom = AddBottomSlider("spWorkBottom", BottomSliderHeight, BottomSliderHeight);
    spWorkBottom->SetIsOpen(false);
    spWorkBottom->OnChangeOpenState = [this] {
        if (!Creating && !spWorkBottom->IsOpen()) FocusWorkGrid();
    };
    WorkPanel->Items->addWidget(BottomPanel);
    WorkStatusLine = AddStatusLine("WorkStatusLine");
}

// --- The sub-menus of the title bar ---

void TBaseWorkForm::BuildLayoutMenue() {
    smWorkGridLayout = Named("smWorkGridLayout", new TZNSubMenu(this));
    auto* group = new TZNGroupbox("Tabellen-Layout");
    smWorkGridLayout->AddColumn()->Items->addWidget(group);
    miOptimizeWorkGrid = AddMenuItem(group, "miOptimizeWorkGrid", "Optimieren",
                                     "Spaltenbreiten optimieren", {}, [this] {
                                         OptimizeWorkGrid();
                                         FocusWorkGrid();
                                     });
    miRestoreWorkGrid =
        AddMenuItem(group, "miRestoreWorkGrid", "Zuruecksetzen", "Tabellen-Layout zuruecksetzen",
                    {}, [this] { miRestoreWorkGridClick(); });

    miGroupBy = Named("miGroupBy", new TZNGroupbox("Gruppieren"));
    fld_GroupBy = Named("fld_GroupBy", new TZNCombobox);
    fld_GroupBy->OnChange = [this] {
        if (Creating) return;
        const TWaitCursor wait;
        GroupByChanged();
        EnableControls();
    };
    miGroupBy->Items->addWidget(fld_GroupBy);
    group->Items->addWidget(miGroupBy);
    miGroupBy->hide();
    miWorkGridLayout->SetSubMenu(smWorkGridLayout);

    smWorkGridColumns = Named("smWorkGridColumns", new TWorkColumnChooser(this));
    miWorkGridColumns->SetSubMenu(smWorkGridColumns);
}

void TBaseWorkForm::BuildViewMenue() {
    fld_ShowWorkMenue = AddPartCheckbox("fld_ShowWorkMenue", "Menueleiste", mnWorkMenue);
    fld_ShowWorkMenue->hide();
    AddPanelCheckboxes("Slider links", "Slider unten");
    fld_ShowLeftSlider->setToolTip("Slider mit den Einstellungen");
    fld_ShowWorkMenueCaptions =
        AddCaptionsCheckbox("fld_ShowWorkMenueCaptions", "Text in Menueleiste", mnWorkMenue);
}
