#include "reports/editors/LayoutEditorForm.h"

#include "framework/config/FormPlacement.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/MenuToggle.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "reports/editors/ZNFontDlg.h"
#include "reports/editors/ZNLayoutTextDlg.h"
#include "reports/model/ReportLayouts.h"
#include "reports/print/PrinterDlgBase.h"

namespace {

constexpr QSize FirstSize{960, 600};
constexpr QSize LeastSize{420, 320};
constexpr int NameWidth = 180;
constexpr int GeaendertWidth = 70;

} // namespace

// --- The window ---

TLayoutEditorForm::TLayoutEditorForm(QWidget* owner, const char* name, int helpContext,
                                     TReportLayouts& layouts)
    : TZNTitleForm(owner, Qt::Dialog), layouts_(layouts) {
    setObjectName(QLatin1String(name));
    HelpContext = helpContext;
    BuildMenu();
    LayoutScroller = Named("LayoutScroller", new TZNLayoutScroller(this));
    HorzRuler = Named("HorzRuler", LayoutScroller->CreateRuler(Qt::Horizontal));
    MainLayout->addWidget(HorzRuler);
    WorkArea = new QHBoxLayout;
    WorkArea->setSpacing(0);
    WorkArea->addWidget(LayoutScroller, 1);
    MainLayout->addLayout(WorkArea, 1);
    BuildStatusLine();
    setMinimumSize(LeastSize);
    resize(FirstSize);
}

void TLayoutEditorForm::BuildMenu() {
    mnBearbeiten = Named("mnBearbeiten", new TZNMenuBar(this));
    MainLayout->addWidget(mnBearbeiten);
    mpLayoutname = Named("mpLayoutname", new TZNMenuPanel(Qt::Horizontal));
    mpLayoutname->Items->setContentsMargins(6, 0, 6, 0);
    mpLayoutname->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    mnBearbeiten->Items->addWidget(mpLayoutname);
    fld_LayoutName = Named("fld_LayoutName", new TZNTextEdit);
    fld_LayoutName->setToolTip("Bezeichnung");
    fld_LayoutName->setFixedWidth(NameWidth);
    fld_LayoutName->OnChange = [this] { SetGeaendert(); };
    mpLayoutname->Items->addWidget(fld_LayoutName, 0, Qt::AlignVCenter);

    miPost = AddItem(mnBearbeiten, "miPost", "Speichern", "Layout speichern", eiSave,
                     [this] { miPostClick(); });
    miCancel = AddItem(mnBearbeiten, "miCancel", "Zuruecksetzen", "Aenderungen zuruecksetzen",
                       eiUndo, [this] { miCancelClick(); });
    miClose = AddItem(mnBearbeiten, "miClose", "Schliessen", "Editor schliessen", eiClose,
                      [this] { Close(); });
}

void TLayoutEditorForm::BuildStatusLine() {
    auto* line = Named("StatusLine", new TZNStatusLine(this));
    stf_Geaendert = Named("stf_Geaendert", new TZNTextPanel(line));
    stf_Geaendert->setFixedWidth(GeaendertWidth);
    stf_Hint = Named("stf_Hint", new TZNTextPanel(line));
    stf_Hint->SetCaptionAlignment(Qt::AlignLeft);
    for (auto* field : {stf_Geaendert, stf_Hint}) field->SetFrame(Look::Frame, {});
    line->InitLayout({stf_Geaendert, Named("sep_Geaendert", new TZNMenuSeparator), stf_Hint});
    MainLayout->addWidget(line);
}

TZNMenuItem* TLayoutEditorForm::AddItem(TControlPlace to, const char* name, const QString& caption,
                                        const QString& hint, TEditorImage image,
                                        std::function<void()> click) {
    const auto run = [this, click] {
        const QPointer<QWidget> self = this;
        Guarded(click);
        if (!self) return;
        UpdateMenuState();
        FocusLayout();
    };
    TZNMenuItem* item =
        AddMenuItem(to, name, caption, hint, {ImageModul().imlReportButtons, image}, run);
    item->SetWordWrap(false);
    return item;
}

TZNMenuItem* TLayoutEditorForm::AddEditItem(TControlPlace to, const char* name,
                                            const QString& caption, const QString& hint,
                                            TEditorImage image, std::function<void()> edit) {
    return AddItem(to, name, caption, hint, image, [this, edit] {
        edit();
        SetGeaendert();
    });
}

TZNMenuItem* TLayoutEditorForm::AddBarItem(const char* name, const QString& caption,
                                           const QString& hint, TEditorImage image,
                                           std::function<void()> click) {
    TZNMenuItem* item = AddItem(mnBearbeiten, name, caption, hint, image, std::move(click));
    QBoxLayout* const items = mnBearbeiten->Items;
    items->removeWidget(item);
    items->insertWidget(items->indexOf(miPost), item);
    return item;
}

TZNMenuPanel* TLayoutEditorForm::AddItemColumn(TZNSubMenu* menu) {
    TZNMenuPanel* column = menu->AddColumn();
    column->SetFill(Look::BottomPanel); // so that the item under the mouse stands out
    column->Items->setContentsMargins(3, 3, 3, 3);
    return column;
}

void TLayoutEditorForm::AddAlignmentItems(TControlPlace to, std::function<void(int)> setFormat) {
    static const std::tuple<const char*, const char*, TEditorImage> formats[]{
        {"midtLeft", "Links", eiLeft},
        {"midtCenter", "Zentriert", eiCenter},
        {"midtRight", "Rechts", eiRight},
    };
    auto* line = new QHBoxLayout;
    line->setContentsMargins(5, 0, 0, 0);
    to.Items->addLayout(line);
    line->addWidget(lbl_Format = new TZNLabel("Ausrichtung"), 1);
    for (const auto& [name, caption, image] : formats) {
        const auto click = [=, this, format = int(formatItems_.size())] {
            setFormat(format);
            SetGeaendert();
            FocusLayout();
        };
        auto* item = AddMenuItem<TMenuToggle>(line, name, caption, caption,
                                              {ImageModul().imlReportButtons, image}, click);
        item->SetShowCaption(false);
        formatItems_.push_back(item);
    }
}

void TLayoutEditorForm::ShowAlignment(int format, bool enabled) {
    if (format < 0 || format >= std::ssize(formatItems_)) format = 0;
    lbl_Format->setEnabled(enabled);
    for (TZNMenuItem* item : formatItems_) {
        item->setChecked(item == formatItems_[format]);
        item->setEnabled(enabled);
    }
}

// --- Opening and closing ---

void TLayoutEditorForm::AfterConstruction() {
    const TWaitCursor wait;
    InitFormFonts(this);
    RunQuietly(this, [this] { RestoreWindowPlacement(); });
    MLTranslateForm(this);
    const bool showsBoth = ShowsOwnerCaption && Owner();
    if (showsBoth) setWindowTitle(windowTitle() + " - " + Owner()->windowTitle());
    FormTitleText->setText(windowTitle()); // already translated
    Load();
}

void TLayoutEditorForm::RestoreWindowPlacement() {
    CenterDlgForm(this);
    const QString file = GetFormIniDateiName(HelpContext);
    if (IniFile(file).SectionHasKeys(objectName())) ReadFormPlacement(this, file);
}

int TLayoutEditorForm::ShowModal() {
    Layer = CreateDarkLayer(Owner(), false);
    return TZNTitleForm::ShowModal();
}

void TLayoutEditorForm::ShowEvent(QShowEvent* e) {
    // Delivers posted messages first: one of them sets the window's icon.
    QCoreApplication::sendPostedEvents(this, TZNMessage::EventType());
    TZNTitleForm::ShowEvent(e);
    if (std::exchange(shown_, true)) return;
    FocusLayout();
    PostCall(this, [this] { AfterLoadAndSave(); });
}

void TLayoutEditorForm::MousePressEvent(QMouseEvent* e) {
    const QPointer<QWidget> self = this;
    TZNTitleForm::MousePressEvent(e);
    if (self) FocusLayout();
}

void TLayoutEditorForm::FormCloseQuery(bool&) {
    AskSaveChanges();
}

void TLayoutEditorForm::FormClose(TCloseAction&) {
    RunQuietly(this, [this] { WriteFormPlacement(this, GetFormIniDateiName(HelpContext)); });
    Layer.reset();
}

void TLayoutEditorForm::BeforeDestruction() {
    Layer.reset();
}

// --- Loading and saving ---

void TLayoutEditorForm::Load() {
    Creating = true;
    const auto done = qScopeGuard([this] {
        Creating = false;
        SetGeaendert(false);
    });
    fld_LayoutName->setText(layouts_.aktLayoutName);
    LoadLayout();
}

void TLayoutEditorForm::RereadLayoutFile() {
    layouts_.ReadFromFile({}, layouts_.aktLayoutId, false);
    if (layouts_.FileOK) return;
    ShowFehlerAbort(this, MLText("Datei konnte nicht geoeffnet werden") + ":\n" +
                              ToSystemPath(layouts_.GetLayoutFileName()));
}

void TLayoutEditorForm::miCancelClick() {
    RereadLayoutFile();
    Load();
    AfterLoadAndSave();
}

void TLayoutEditorForm::miPostClick() {
    const QString name = fld_LayoutName->text().trimmed();
    if (name.isEmpty()) ShowFehlerAbort(this, "Bitte geben Sie eine Bezeichnung ein!");
    QScopedValueRollback named(layouts_.aktLayoutName, name);
    if (!SaveLayout()) {
        ShowFehlerAbort(this, MLText("Datei konnte nicht gespeichert werden") + ":\n" +
                                  ToSystemPath(layouts_.GetLayoutFileName()));
    }
    named.commit();
    SetGeaendert(false);
    AfterLoadAndSave();
}

void TLayoutEditorForm::AskSaveChanges() {
    if (FGeaendert && FrageJaNein(this, windowTitle(), "Aenderungen speichern?")) miPostClick();
}

void TLayoutEditorForm::SetGeaendert(bool geaendert) {
    if (Creating) return;
    FGeaendert = geaendert;
    stf_Geaendert->SetCaption(geaendert ? MLText("Geaendert") : QString());
    UpdateMenuState();
}

void TLayoutEditorForm::UpdateMenuState() {
    miPost->setEnabled(FGeaendert);
    miCancel->setEnabled(FGeaendert);
}

// --- Dialogs ---

std::optional<TZNFont> TLayoutEditorForm::AskFont(const TZNMenuItem& item, const TZNFont& font) {
    const auto mouse = RestoreMouseAtExit();
    const TFormPtr dialog(CreateForm<TZNFontForm>(this, font));
    CopyFormIcon(&item, dialog.get());
    if (dialog->ShowModal() != mrOk) return {};
    return dialog->Font;
}

std::optional<QString> TLayoutEditorForm::AskText(const TZNMenuItem& item, const QString& caption,
                                                  const QString& text) {
    const auto mouse = RestoreMouseAtExit();
    const TFormPtr dialog(CreateForm<TZNLayoutTextForm>(this, caption, text));
    CopyFormIcon(&item, dialog.get());
    if (dialog->ShowModal() != mrOk) return {};
    return dialog->Fixedtext;
}

bool TLayoutEditorForm::AskPrinterSettings(const TZNMenuItem& item, TPrinterDlgBase& dialog) {
    dialog.setWindowTitle(item.toolTip());
    dialog.btn_OK->setText(MLText("OK"));
    CopyFormIcon(&item, &dialog);
    return dialog.ShowModal() == mrOk;
}
