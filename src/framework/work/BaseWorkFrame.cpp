// The frame of work windows: title bar, menus, panels and the grid.
#include "framework/controls/AddControls.h"
#include "framework/work/BaseWork.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/work/WorkColumnChooser.h"

namespace {

constexpr int SearchWidth = 150;
constexpr int EtappeWidth = 110;
constexpr int GeaendertWidth = 70;
constexpr int BottomSliderHeight = 80;
constexpr QSize FirstSize{900, 600};

void SetSearchMargins(QBoxLayout* items) {
    items->setContentsMargins(6, 0, 6, 0);
}

TZNMenuPanel* AddHiddenPanel(TControlPlace to, const char* name) {
    auto* panel = Named(name, new TZNMenuPanel(Qt::Horizontal));
    to.Items->addWidget(panel);
    panel->hide();
    return panel;
}

} // namespace

TBaseWorkForm::TBaseWorkForm(QWidget* owner, const char* name)
    : TZNTitleForm(owner, Qt::Window), WorkSrc(&WorkDB) {
    setObjectName(QLatin1String(name));
    IsMainForm = !FensterListe();
    BuildWorkArea();
    BuildTitle();
    BuildWorkMenue();
    BuildLayoutMenue();
    BuildFormatMenue();
    BuildViewMenue();
    AttachTable(WorkDB);
    AttachView(*tvWorkGridDB);
    tvWorkGridDB->SetDataSet(&WorkDB);
    resize(FirstSize);
}

void TBaseWorkForm::BuildTitle() {
    miWorkGridLayout = AddTitleItem("miWorkGridLayout", "Layout",
                                    "Tabellen-Layout\\\\nOptimieren, Zuruecksetzen", 5);
    miWorkGridColumns =
        AddTitleItem("miWorkGridColumns", "Spalten", "dx_Click here to show/hide/move columns", 4);
    miFormate = AddTitleItem("miFormate", "Formate", "Anzeige-Formate", 6);
    miAnsicht = AddTitleItem("miAnsicht", "Ansicht", "Menues und Panels verbergen/anzeigen", 3);
    btn_MinForm->show();
    btn_MinForm->setToolTip("Minimieren");
    btn_MinForm->OnClick = [this] { btn_MinFormClick(); };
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

    mpSuchen = Named("mpSuchen", new TZNMenuPanel(Qt::Horizontal));
    SetSearchMargins(mpSuchen->Items);
    miSuchen = Named("miSuchen", new TZNTextEdit);
    miSuchen->setToolTip("Suchen");
    miSuchen->setFixedWidth(SearchWidth);
    miSuchen->LeftButton()->SetImage(&ImageModul().imlEditButtons, 0);
    miSuchen->LeftButton()->OnClick = [this] { SearchGrid(miSuchen->text(), false); };
    miSuchen->OnChange = [this] { SearchGrid(miSuchen->text(), true); };
    mpSuchen->Items->addWidget(miSuchen, 0, Qt::AlignVCenter);
    mnWorkMenue->Items->addWidget(mpSuchen);

    fld_MT = Named("fld_MT", new TZNMenuPanel(Qt::Horizontal));
    SetSearchMargins(fld_MT->Items);
    fld_Etappe = Named("fld_Etappe", new TZNSpinEdit);
    fld_Etappe->setToolTip("Aktuelle Etappe");
    fld_Etappe->setFixedWidth(EtappeWidth);
    fld_Etappe->SetPrefix("E_Stage");
    fld_Etappe->SetRange(1, 99);
    fld_Etappe->SetStepOnly(true);
    fld_Etappe->OnEnter = [this] { CloseSubMenus(this); };
    fld_Etappe->OnChange = [this] { fld_EtappeChange(); };
    fld_MT->Items->addWidget(fld_Etappe, 0, Qt::AlignVCenter);
    mnWorkMenue->Items->insertWidget(0, fld_MT);
    fld_MT->hide();
}

// --- Work area ---

void TBaseWorkForm::BuildWorkArea() {
    mnWorkMenue = Named("mnWorkMenue", new TZNMenuBar(this));
    Whole->addWidget(mnWorkMenue);

    auto* middle = new QHBoxLayout;
    middle->setSpacing(0);
    Whole->addLayout(middle, 1);
    spWorkLeft = NewSettingsPanel("spWorkLeft", this);
    tbWorkLeft = Named("tbWorkLeft", new TZNToolBar(Qt::Vertical));
    spWorkLeft->Items->addWidget(tbWorkLeft);
    gb_Settings = Named("gb_Settings", new TZNGroupbox("Einstellungen"));
    tbWorkLeft->Items->addWidget(gb_Settings);
    middle->addWidget(spWorkLeft);

    WorkPanel = Named("WorkPanel", new TZNMenuPanel(Qt::Vertical, this));
    WorkPanel->Items->setSpacing(0);
    middle->addWidget(WorkPanel, 1);
    TopPanel = AddHiddenPanel(WorkPanel, "TopPanel");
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
    WorkPanel->Items->addWidget(WorkGrid, 1);

    spWorkBottom = Named("spWorkBottom", new TZNSlidePanel(Qt::BottomEdge));
    spWorkBottom->SetHeaderHeight(SlideHeaderHeight);
    spWorkBottom->SetOpenedLimits(BottomSliderHeight, QWIDGETSIZE_MAX);
    spWorkBottom->SetOpenedSize(BottomSliderHeight);
    spWorkBottom->SetIsOpen(false);
    spWorkBottom->OnChangeOpenState = [this] {
        if (!Creating && !spWorkBottom->IsOpen()) FocusWorkGrid();
    };
    WorkPanel->Items->addWidget(spWorkBottom);
    BottomPanel = AddHiddenPanel(WorkPanel, "BottomPanel");

    WorkStatusLine = Named("WorkStatusLine", new TZNStatusLine(this));
    stf_Geaendert = Named("stf_Geaendert", new TZNTextPanel(WorkStatusLine));
    stf_Geaendert->setFixedWidth(GeaendertWidth);
    sep_Geaendert = Named("sep_Geaendert", new TZNMenuSeparator(Qt::Horizontal, WorkStatusLine));
    stf_Hint = Named("stf_Hint", new TZNTextPanel(WorkStatusLine));
    for (auto* field : {stf_Geaendert, stf_Hint}) field->SetFrame(Look::Frame, {});
    stf_Hint->SetCaptionAlignment(Qt::AlignLeft);
    Whole->addWidget(WorkStatusLine);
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

void TBaseWorkForm::BuildFormatMenue() {
    smFormate = Named("smFormate", new TZNSubMenu(this));
    TZNMenuPanel* column = smFormate->AddColumn();
    gb_Namen = AddGroup(column, "gb_Namen", "Namen");
    fld_NameLayout = Named("fld_NameLayout", new TZNNAmeLayoutCombo);
    gb_Namen->Items->addWidget(fld_NameLayout);

    gb_Zeitformat = AddGroup(column, "gb_Zeitformat", "Zeitformat");
    fld_ZeitFormat = Named("fld_ZeitFormat", new TZNWKZeitFormatCombo);
    fld_ZeitAbs = Named("fld_ZeitAbs", new TZNWKZeitAbsCombo);
    for (TZNSettingCombo* combo : {static_cast<TZNSettingCombo*>(fld_ZeitFormat),
                                   static_cast<TZNSettingCombo*>(fld_ZeitAbs)}) {
        combo->OnChange = [this] {
            if (fld_ZeitAbs->WKZeitAbs()) fld_ZeitFormat->CheckAbsolutFormat();
            if (!Creating) UpdateZeitColumn();
        };
        gb_Zeitformat->Items->addWidget(combo);
    }
    miFormate->SetSubMenu(smFormate);
}

void TBaseWorkForm::BuildViewMenue() {
    smAnsicht = Named("smAnsicht", new TZNSubMenu(this));
    TZNGroupbox* const group = AddGroup(smAnsicht->AddColumn(), "", "Ansicht");
    const auto slider = [](TZNSlidePanel*& panel) {
        return [&panel](bool show) {
            panel->setVisible(show);
            if (show) panel->SetIsOpen(true);
        };
    };
    fld_ShowWorkMenue = AddViewCheckbox(group, "fld_ShowWorkMenue", "Menueleiste", true,
                                        [this](bool show) { mnWorkMenue->setVisible(show); });
    fld_ShowWorkMenue->hide();
    fld_ShowLeftSlider =
        AddViewCheckbox(group, "fld_ShowLeftSlider", "Slider links", true, slider(spWorkLeft));
    fld_ShowLeftSlider->setToolTip("Slider mit den Einstellungen");
    fld_ShowStatusbar = AddViewCheckbox(group, "fld_ShowStatusbar", "Statuszeile", true,
                                        [this](bool show) { WorkStatusLine->setVisible(show); });
    fld_ShowBottomSlider =
        AddViewCheckbox(group, "fld_ShowBottomSlider", "Slider unten", true, slider(spWorkBottom));
    fld_ShowWorkMenueCaptions = AddViewCheckbox(
        group, "fld_ShowWorkMenueCaptions", "Text in Menueleiste", true, [this](bool show) {
            for (QWidget* item : mnWorkMenue->findChildren<QWidget*>()) {
                if (auto* menuItem = dynamic_cast<TZNMenuItem*>(item)) {
                    menuItem->SetShowCaption(show);
                }
            }
        });
    miAnsicht->SetSubMenu(smAnsicht);
}
