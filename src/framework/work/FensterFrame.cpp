// Builds the parts of the frame that work and report windows share.
#include "framework/work/FensterForm.h"

TFensterForm::TFensterForm(QWidget* owner, const char* name) : TZNTitleForm(owner, Qt::Window) {
    setObjectName(QLatin1String(name));
    IsMainForm = !FensterListe();
}

// --- Title bar and menu bar ---

void TFensterForm::AddTitleMenues() {
    miFormate = AddTitleItem("miFormate", "Formate", "Anzeige-Formate", 6);
    miAnsicht = AddTitleItem("miAnsicht", "Ansicht", "Menues und Panels verbergen/anzeigen", 3);
    btn_MinForm->show();
    btn_MinForm->setToolTip("Minimieren");
    btn_MinForm->OnClick = [this] { btn_MinFormClick(); };
}

TZNMenuPanel* TFensterForm::AddBarPanel(TZNMenuBar* bar, const char* name) {
    auto* panel = Named(name, new TZNMenuPanel(Qt::Horizontal));
    panel->Items->setContentsMargins(6, 0, 6, 0);
    bar->Items->addWidget(panel);
    return panel;
}

void TFensterForm::AddEtappeField(TZNMenuBar* bar) {
    constexpr int width = 110;
    fld_MT = AddBarPanel(bar, "fld_MT");
    fld_MT->hide();
    fld_Etappe = Named("fld_Etappe", new TZNSpinEdit);
    fld_Etappe->setToolTip("Aktuelle Etappe");
    fld_Etappe->setFixedWidth(width);
    fld_Etappe->SetWordBesideNumber("E_Stage");
    fld_Etappe->SetRange(1, 99);
    fld_Etappe->SetStepOnly(true);
    fld_Etappe->OnEnter = [this] { HideSubMenusEverywhere(this); };
    fld_Etappe->OnChange = [this] { fld_EtappeChange(); };
    fld_MT->Items->addWidget(fld_Etappe, 0, Qt::AlignVCenter);
}

// --- Work area ---

std::pair<TZNSlidePanel*, TZNToolBar*>
TFensterForm::AddWorkArea(const char* leftSlider, const char* toolBar, const QString& settings) {
    auto* middle = new QHBoxLayout;
    middle->setSpacing(0);
    MainLayout->addLayout(middle, 1);
    leftSlider_ = CreateSettingsPanel(leftSlider, this);
    auto* const tools = Named(toolBar, new TZNToolBar(Qt::Vertical));
    leftSlider_->Items->addWidget(tools);
    gb_Settings = Named("gb_Settings", new TZNGroupbox(settings));
    tools->Items->addWidget(gb_Settings);
    middle->addWidget(leftSlider_);

    WorkPanel = Named("WorkPanel", new TZNMenuPanel(Qt::Vertical, this));
    WorkPanel->Items->setSpacing(0);
    middle->addWidget(WorkPanel, 1);
    TopPanel = Named("TopPanel", new TZNMenuPanel(Qt::Horizontal));
    BottomPanel = Named("BottomPanel", new TZNMenuPanel(Qt::Horizontal));
    WorkPanel->Items->addWidget(TopPanel);
    for (TZNMenuPanel* panel : {TopPanel, BottomPanel}) panel->hide();
    return {leftSlider_, tools};
}

TZNSlidePanel* TFensterForm::AddBottomSlider(const char* name, int minHeight, int height) {
    bottomSlider_ = Named(name, new TZNSlidePanel(Qt::BottomEdge));
    bottomSlider_->SetHeaderHeight(SlideHeaderHeight);
    bottomSlider_->SetOpenedLimits(minHeight, QWIDGETSIZE_MAX);
    bottomSlider_->SetOpenedSize(height);
    WorkPanel->Items->addWidget(bottomSlider_);
    return bottomSlider_;
}

TZNStatusLine* TFensterForm::AddStatusLine(const char* name) {
    constexpr int geaendertWidth = 120;
    statusLine_ = Named(name, new TZNStatusLine(this));
    stf_Geaendert = Named("stf_Geaendert", new TZNTextPanel(statusLine_));
    stf_Geaendert->setFixedWidth(geaendertWidth);
    sep_Geaendert = Named("sep_Geaendert", new TZNMenuSeparator(Qt::Horizontal, statusLine_));
    stf_Hint = Named("stf_Hint", new TZNTextPanel(statusLine_));
    stf_Hint->SetCaptionAlignment(Qt::AlignLeft);
    for (auto* field : {stf_Geaendert, stf_Hint}) field->SetFrame(Look::Frame, {});
    MainLayout->addWidget(statusLine_);
    return statusLine_;
}

// --- The sub-menus of the title bar ---

void TFensterForm::BuildSubMenues() {
    smFormate = Named("smFormate", new TZNSubMenu(this));
    TZNMenuPanel* const column = smFormate->AddColumn();
    gb_NameLayout = AddGroup(column, "gb_NameLayout", "Namen");
    fld_NameLayout = AddControl<TZNNameLayoutCombo>(gb_NameLayout, "fld_NameLayout");
    gb_ZeitFormat = AddGroup(column, "gb_ZeitFormat", "Zeitformat");
    fld_ZeitFormat = AddControl<TZNWKZeitFormatCombo>(gb_ZeitFormat, "fld_ZeitFormat");
    fld_ZeitAbs = AddControl<TZNWKZeitAbsCombo>(gb_ZeitFormat, "fld_ZeitAbs");
    for (TZNCombobox* combo : std::initializer_list<TZNCombobox*>{fld_ZeitFormat, fld_ZeitAbs}) {
        combo->OnChange = [this] {
            if (fld_ZeitAbs->WKZeitAbs()) fld_ZeitFormat->CheckAbsolutFormat();
            if (!Creating) ZeitFormatChanged();
        };
    }
    miFormate->SetSubMenu(smFormate);

    smAnsicht = Named("smAnsicht", new TZNSubMenu(this));
    ansicht_ = AddGroup(smAnsicht->AddColumn(), "", "Ansicht");
    miAnsicht->SetSubMenu(smAnsicht);
}

TZNCheckbox* TFensterForm::AddPartCheckbox(const char* name, const QString& caption,
                                           QWidget* part) {
    return AddVisibilityCheckbox(ansicht_, name, caption, true,
                                 [part](bool show) { part->setVisible(show); });
}

void TFensterForm::AddPanelCheckboxes(const QString& leftCaption, const QString& bottomCaption) {
    const auto offer = [this](const char* name, const QString& caption, TZNSlidePanel* panel) {
        return AddVisibilityCheckbox(ansicht_, name, caption, true, [panel](bool show) {
            panel->setVisible(show);
            if (show) panel->SetIsOpen(true);
        });
    };
    fld_ShowLeftSlider = offer("fld_ShowLeftSlider", leftCaption, leftSlider_);
    fld_ShowStatusbar = AddPartCheckbox("fld_ShowStatusbar", "Statuszeile", statusLine_);
    fld_ShowBottomSlider = offer("fld_ShowBottomSlider", bottomCaption, bottomSlider_);
}

TZNCheckbox* TFensterForm::AddCaptionsCheckbox(const char* name, const QString& caption,
                                               TZNMenuBar* bar, bool shown) {
    return AddVisibilityCheckbox(ansicht_, name, caption, shown, [bar](bool show) {
        for (QWidget* item : bar->findChildren<QWidget*>()) {
            if (auto* menuItem = dynamic_cast<TZNMenuItem*>(item)) menuItem->SetShowCaption(show);
        }
    });
}
