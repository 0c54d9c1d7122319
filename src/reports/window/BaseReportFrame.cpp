#include "data/competition/QVWKDaten.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/work/WorkColumnChooser.h"
#include "reports/window/BaseReport.h"

namespace {

constexpr QSize FirstSize{950, 650};
constexpr int LayoutNameWidth = 180;
constexpr int ZoomWidth = 90;
constexpr int MaxZoom = 500;
constexpr int ZoomStep = 5;
constexpr int SettingsSpacing = 3;
constexpr int AuswahlHeight = 200;
constexpr int LeastAuswahlHeight = 100;
constexpr char ResetText[] = "Zuruecksetzen auf die Vorgabe";

} // namespace

const TReportLayoutBox::TTexts TBaseReportForm::ReportLayoutTexts{
    .WrongVersion = "Falsche Version des Berichts-Layouts.\\\\nDas Layout wird auf die "
                    "Berichts-Vorgabe zurueckgesetzt.",
    .Damaged = "Das Berichts-Layout ist beschaedigt und wird auf die Berichts-Vorgabe "
               "zurueckgesetzt.\\\\nDie bisherigen Layouts bleiben erhalten in",
    .WrongDefault = "Falsche Version der Berichts-Vorgabe",
    .NoDefault = "Berichts-Vorgabe wurde nicht gefunden.\\\\nBitte installieren Sie die "
                 "Berichts-Vorgaben neu.",
    .AskReset = "Alle Layouts fuer diesen Bericht werden auf die Vorgabe zurueckgesetzt.\\\\nDie "
                "individuellen Anpassungen gehen dabei verloren.",
    .NewLayouts = "Neue Berichtslayouts installiert",
};
const TReportLayoutBox::TTexts TBaseReportForm::LabelLayoutTexts{
    .WrongVersion = "Falsche Version des Etiketten-Layouts.\\\\nDas Layout wird auf die "
                    "Etiketten-Vorgabe zurueckgesetzt.",
    .Damaged = "Das Etiketten-Layout ist beschaedigt und wird auf die Etiketten-Vorgabe "
               "zurueckgesetzt.\\\\nDie bisherigen Layouts bleiben erhalten in",
    .WrongDefault = "Falsche Version der Etiketten-Vorgabe",
    .NoDefault = "Etiketten-Vorgabe wurde nicht gefunden.\\\\nBitte installieren Sie die "
                 "Etiketten-Vorgaben neu.",
    .AskReset = "Alle Etiketten-Layouts fuer diesen Bericht werden auf die Vorgabe "
                "zurueckgesetzt.\\\\nDie individuellen Anpassungen gehen dabei verloren.",
    .NewLayouts = "Neue Etikettenlayouts installiert",
};

TBaseReportForm::TBaseReportForm(QWidget* owner, const char* name)
    : TFensterForm(owner, name),
      fld_LayoutNamen(Named("fld_LayoutNamen", new TZNCombobox)),
      fld_LabelLayoutNamen(Named("fld_LabelLayoutNamen", new TZNCombobox)),
      ReportGrid(Named("ReportGrid", new TZNReportGrid(this))),
      ReportWriter(this, ReportGrid),
      LabelLayout(this),
      reportLayouts_(ReportWriter, *fld_LayoutNamen, ReportLayoutTexts),
      labelLayouts_(LabelLayout, *fld_LabelLayoutNamen, LabelLayoutTexts) {
    if (AktWK()) WKTitel = AktWK()->Bez;
    miAuswahlGridLayout = AddTitleItem("miAuswahlGridLayout", "Layout", "", 5);
    miAuswahlGridColumns =
        AddTitleItem("miAuswahlGridColumns", "Spalten", "Spalten der Auswahltabelle einstellen", 4);
    miAuswahlGridColumns->hide();
    AddTitleMenues();
    BuildReportMenue();
    BuildMailMenue();
    BuildLayoutMenue();
    BuildLabelLayoutMenue();
    BuildWorkArea();
    BuildAuswahlSlider();
    BuildAuswahlGrid();
    ReportStatusLine = AddStatusLine("ReportStatusLine");
    ReportStatusLine->hide();
    BuildAuswahlGridMenues();
    BuildSubMenues();
    gb_ZeitFormat->hide();
    BuildViewMenue();
    resize(FirstSize);
}

// --- The menus below the title ---

TZNMenuItem* TBaseReportForm::AddItem(QBoxLayout* items, const char* name, const QString& caption,
                                      const QString& hint, int image, std::function<void()> click) {
    return AddMenuItem(items, name, caption, hint, {ImageModul().imlReportButtons, image},
                       std::move(click));
}

void TBaseReportForm::BuildReportMenue() {
    mnReportMenue = Named("mnReportMenue", new TZNMenuBar(this));
    MainLayout->addWidget(mnReportMenue);
    QBoxLayout* const items = mnReportMenue->Items;

    AddEtappeField(mnReportMenue);
    miRefresh = AddItem(items, "miRefresh", "Aktualisieren", "Bericht aktualisieren", 0,
                        [this] { miRefreshClick(); });
    miRefresh->ShortCutText = "F5";
    miDrucker = AddItem(items, "miDrucker", "Drucken", "Diesen Bericht ausdrucken", 1,
                        [this] { RebuildAndRun(&TBaseReportForm::DoPrint); });
    miPdf = AddItem(items, "miPdf", "PDF", "Diesen Bericht als PDF ausgeben", 2,
                    [this] { RebuildAndRun(&TBaseReportForm::DoPdf); });
    miLabel = AddItem(items, "miLabel", "Etiketten", "Diesen Bericht auf Etiketten drucken", 3,
                      [this] { miLabelClick(); });
    miLabelPdf = AddItem(items, "miLabelPdf", "Etiketten PDF", "Etiketten als PDF ausgeben", 4,
                         [this] { miLabelPdfClick(); });
    miPublish = AddItem(items, "miPublish", "Publizieren", "Diesen Bericht publizieren (html, txt)",
                        5, [this] { RebuildAndRun(&TBaseReportForm::DoPublish); });
    miExport = AddItem(items, "miExport", "Exportieren", "Diesen Bericht exportieren (csv, xml)", 6,
                       [this] { miExportClick(); });
}

void TBaseReportForm::BuildMailMenue() {
    miSendEMails =
        AddItem(mnReportMenue->Items, "miSendEMails", "EMails", "EMails verschicken", 7, {});
    smSendEMails = Named("smSendEMails", new TZNSubMenu(this));
    QBoxLayout* const mails = smSendEMails->AddColumn()->Items;
    miSendEMailsHTML = AddItem(mails, "miSendEMailsHTML", "HTML", "", 14, {});
    miSendEMailsHTML->hide();
    miSendEMailsPDF = AddItem(mails, "miSendEMailsPDF", "PDF", "", 2, {});
    miSendEMailsLabelsPDF = AddItem(mails, "miSendEMailsLabelsPDF", "Etiketten PDF", "", 4, {});
    miSendEMails->SetSubMenu(smSendEMails);
    miSendEMails->hide();
}

TZNMenuItem* TBaseReportForm::AddLayoutItem(const char* name, const QString& caption,
                                            const QString& hint, int image,
                                            std::function<void()> click) {
    TZNMenuItem* item =
        AddItem(mnReportLayoutMenue->Items, name, caption, hint, image, std::move(click));
    item->SetShowCaption(false);
    return item;
}

TZNMenuPanel* TBaseReportForm::AddLayoutNamenPanel(const char* name, TZNCombobox* namen,
                                                   const QString& hint,
                                                   std::function<void()> change) {
    TZNMenuPanel* panel = AddBarPanel(mnReportLayoutMenue, name);
    namen->setToolTip(hint);
    namen->setFixedWidth(LayoutNameWidth);
    namen->OnChange = std::move(change);
    panel->Items->addWidget(namen, 0, Qt::AlignVCenter);
    return panel;
}

void TBaseReportForm::BuildLayoutMenue() {
    mnReportLayoutMenue = Named("mnReportLayoutMenue", new TZNMenuBar(this));
    MainLayout->addWidget(mnReportLayoutMenue);
    mpReportLayout = AddLayoutNamenPanel("mpReportLayout", fld_LayoutNamen,
                                         "Ausgewaehltes Berichtslayout", [this] {
                                             reportLayouts_.SwitchToChosenLayout();
                                             HandleLayoutChange();
                                         });
    fld_ZoomFaktor = Named("fld_ZoomFaktor", new TZNSpinEdit);
    fld_ZoomFaktor->setToolTip("Zoom in %");
    fld_ZoomFaktor->setFixedWidth(ZoomWidth);
    fld_ZoomFaktor->SetWordBesideNumber("%", true);
    fld_ZoomFaktor->SetRange(0, MaxZoom, ZoomStep);
    fld_ZoomFaktor->OnChange = [this] { fld_ZoomFaktorChange(); };
    mpReportLayout->Items->addWidget(fld_ZoomFaktor, 0, Qt::AlignVCenter);

    miLayout = AddLayoutItem("miLayout", "Bearbeiten", "Berichtslayout anpassen", 9, [this] {
        reportLayouts_.RefreshOrUseFirstLayout(); // another window may have changed the same layout
        if (!RunOutputOrShowUnimplemented(roEditLayout, *miLayout)) return;
        reportLayouts_.RefreshOrUseFirstLayout();
        HandleLayoutChange();
    });
    miAddLayout = AddLayoutItem("miAddLayout", "Neu", "Berichtslayout hinzufuegen", 10,
                                [this] { reportLayouts_.AddNewLayout(); });
    miDeleteLayout =
        AddLayoutItem("miDeleteLayout", "LoeschenDel", "Berichtslayout loeschen", 11, [this] {
            reportLayouts_.Delete();
            HandleLayoutChange();
        });
    miResetToDefault = AddLayoutItem("miResetToDefault", ResetText, ResetText, 12, [this] {
        reportLayouts_.Reset();
        HandleLayoutChange();
    });
}

// Adds the items for label layouts, in the reverse order of those for report layouts.
void TBaseReportForm::BuildLabelLayoutMenue() {
    mnReportLayoutMenue->Items->addStretch(1);
    sepReportLayout = Named("sepReportLayout", new TZNMenuSeparator);
    mnReportLayoutMenue->Items->addWidget(sepReportLayout);
    miResetLabelToDefault = AddLayoutItem("miResetLabelToDefault", ResetText, ResetText, 12,
                                          [this] { labelLayouts_.Reset(); });
    miDeleteLabelLayout =
        AddLayoutItem("miDeleteLabelLayout", "LoeschenDel", "Etikettenlayout loeschen", 11,
                      [this] { labelLayouts_.Delete(); });
    miAddLabelLayout = AddLayoutItem("miAddLabelLayout", "Neu", "Etikettenlayout hinzufuegen", 10,
                                     [this] { labelLayouts_.AddNewLayout(); });
    miLabelLayout =
        AddLayoutItem("miLabelLayout", "Bearbeiten", "Etikettenlayout anpassen", 9, [this] {
            labelLayouts_.RefreshOrUseFirstLayout();
            if (RunOutputOrShowUnimplemented(roEditLabelLayout, *miLabelLayout))
                labelLayouts_.RefreshOrUseFirstLayout();
        });
    mpLabelLayout =
        AddLayoutNamenPanel("mpLabelLayout", fld_LabelLayoutNamen, "Ausgewaehltes Etikettenlayout",
                            [this] { labelLayouts_.SwitchToChosenLayout(); });
}

// --- Work area ---

void TBaseReportForm::BuildWorkArea() {
    std::tie(spReportLeft, tbReportLeft) = AddWorkArea("spReportLeft", "tbReportLeft", "Bericht");
    gb_Settings->Items->setSpacing(SettingsSpacing);
    pnSettingsTop = Named("pnSettingsTop", new TZNMenuPanel(Qt::Vertical));
    gb_Settings->Items->addWidget(pnSettingsTop);
    gb_RptSubIndex = AddGroup(gb_Settings, "gb_RptSubIndex", "Teilnehmer sortiert nach");
    fld_RptSubIndex = AddControl<TZNCombobox>(gb_RptSubIndex, "fld_RptSubIndex");
    gb_RptSubIndex->hide();

    ReportGrid->fld_Text->setText("Aktualisiere...");
    WorkPanel->Items->addWidget(ReportGrid, 1);
    WorkPanel->Items->addWidget(BottomPanel);
}

void TBaseReportForm::BuildAuswahlSlider() {
    spAuswahl = AddBottomSlider("spAuswahl", LeastAuswahlHeight, AuswahlHeight);
    spAuswahl->SetCaption("Auswahl");

    AuswahlMenu = Named("AuswahlMenu", new TZNMenuBar);
    spAuswahl->Items->addWidget(AuswahlMenu);
    QBoxLayout* const items = AuswahlMenu->Items;
    btn_RefreshAuswahl = Named("btn_RefreshAuswahl", new TZNButton);
    btn_RefreshAuswahl->setText("Refresh");
    btn_RefreshAuswahl->setToolTip("Tabelle aktualisieren");
    btn_RefreshAuswahl->SetImage(&ImageModul().imlReportButtons, 0);
    btn_RefreshAuswahl->SetShowCaption(false);
    btn_RefreshAuswahl->OnClick = [this] { btn_RefreshAuswahlClick(); };
    btn_Alles = Named("btn_Alles", new TZNButton);
    btn_Alles->setText("Alles markieren/loeschen");
    btn_Alles->OnClick = [this] { btn_AllesClick(); };
    fld_Anz = Named("fld_Anz", new TZNTextPanel);
    for (QWidget* part : std::initializer_list<QWidget*>{btn_RefreshAuswahl, btn_Alles, fld_Anz}) {
        items->addWidget(part, 0, Qt::AlignVCenter);
    }

    mp_KatTyp = AddBarPanel(AuswahlMenu, "mp_KatTyp");
    mp_KatTyp->Items->addWidget(new TZNLabel("Schnellauswahl"), 0, Qt::AlignVCenter);
    fld_KatTyp = Named("fld_KatTyp", new TZNCheckCombobox);
    fld_KatTyp->setToolTip("Schnellauswahl mit Kategorientypen");
    fld_KatTyp->OnCloseUp = [this] { fld_KatTypCloseUp(); };
    mp_KatTyp->Items->addWidget(fld_KatTyp, 0, Qt::AlignVCenter);
    mp_KatTyp->hide();
}

void TBaseReportForm::BuildAuswahlGrid() {
    ReportAuswahlGrid = Named("ReportAuswahlGrid", new TZNAuswahlGrid);
    tvReportAuswahl = static_cast<TZNAuswahlView*>(ReportAuswahlGrid->AddView("tvReportAuswahl"));
    ReportAuswahlGrid->AddLevel("lvReportAuswahl", {}, tvReportAuswahl);
    tvReportAuswahl->OnSelectionChanged = [this] {
        if (!Creating && !isSelectingRows_) ShowAuswahlCount(true);
    };
    ConnectNameSorting(*tvReportAuswahl);
    spAuswahl->Items->addWidget(ReportAuswahlGrid, 1);
    spAuswahl->setFocusProxy(tvReportAuswahl); // a click beside the buttons focuses the grid
}

// --- The sub-menus of the title bar ---

void TBaseReportForm::BuildAuswahlGridMenues() {
    smAuswahlGridLayout = Named("smAuswahlGridLayout", new TZNSubMenu(this));
    auto* group = new TZNGroupbox("Auswahl-Layout");
    smAuswahlGridLayout->AddColumn()->Items->addWidget(group);
    miOptimizeAuswahlGrid =
        AddItem(group->Items, "miOptimizeAuswahlGrid", "Optimieren", "Spaltenbreiten optimieren",
                -1, [this] { OptimizeAuswahlGrid(); });
    miRestoreAuswahlGrid =
        AddItem(group->Items, "miRestoreAuswahlGrid", "Zuruecksetzen",
                "Auswahl-Layout zuruecksetzen", -1, [this] { miRestoreAuswahlGridClick(); });
    miAuswahlGridLayout->SetSubMenu(smAuswahlGridLayout);

    smAuswahlGridColumns = Named("smAuswahlGridColumns", new TWorkColumnChooser(this));
    smAuswahlGridColumns->fld_WorkGridColumns->setObjectName("fld_AuswahlGridColumns");
    miAuswahlGridColumns->SetSubMenu(smAuswahlGridColumns);
    miAuswahlGridColumns->OnClick = [this] {
        smAuswahlGridColumns->FillWorkGridColumns(*tvReportAuswahl);
    };
}

void TBaseReportForm::BuildViewMenue() {
    fld_ShowReportMenue = AddPartCheckbox("fld_ShowReportMenue", "Menueleiste", mnReportMenue);
    fld_ShowReportMenue->setEnabled(false);
    AddPanelCheckboxes("Einstellungen links", "Auswahl unten");
    fld_ShowStatusbar->hide();
    fld_ShowReportMenueCaptions =
        AddCaptionsCheckbox("fld_ShowReportMenueCaptions", "Text in Menueleiste", mnReportMenue);
    fld_ShowLayoutMenue =
        AddPartCheckbox("fld_ShowLayoutMenue", "Layout-Menue", mnReportLayoutMenue);
    fld_ShowLayoutMenueCaptions = AddCaptionsCheckbox(
        "fld_ShowLayoutMenueCaptions", "Text in Layout-Menue", mnReportLayoutMenue, false);
}
