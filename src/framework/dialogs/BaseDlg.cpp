#include "framework/dialogs/BaseDlg.h"

#include "base/Abort.h"
#include "framework/config/FormPlacement.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/LeaveCheck.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/SaveBatch.h"
#include "platform/files/SilentFolder.h"
#include "platform/system/System.h"

namespace {

constexpr int ContentMargin = 18; // has room for the error hint of the lowest control
constexpr int ContentSpacing = 8;
constexpr int FieldSpacing = 6;
constexpr int ButtonMargin = 5;
constexpr QSize ButtonSize{117, 25};
constexpr int ScreenMargin = 10; // pixels by which a dialog is smaller than the screen
constexpr int BesideOwner = 30;  // pixels below the owner's upper edge

// Detects whether a message box was shown since this object was created.
class TBoxWatch : public QObject {
public:
    TBoxWatch() { qApp->installEventFilter(this); }
    bool HasSeen = false;

private:
    bool eventFilter(QObject* watched, QEvent* e) final {
        if (e->type() == QEvent::Show && dynamic_cast<TZNMessageDlgForm*>(watched)) HasSeen = true;
        return false;
    }
};

} // namespace

// --- Construction ---

TBaseDlgForm::TBaseDlgForm(QWidget* owner, const char* name) : TZNTitleForm(owner, Qt::Dialog) {
    setObjectName(QLatin1String(name));
    miView = AddTitleItem("miView", "Ansicht", "Menues und Panels verbergen/anzeigen", 3);
    miCfg = AddTitleItem("miCfg", "Einstellungen", "Einstellungen", 7);
    for (auto* item : {miView, miCfg}) {
        item->hide();
        item->setEnabled(false);
    }

    content_ = Named("Content", new QWidget(this));
    Items = new QVBoxLayout(content_);
    Items->setContentsMargins(ContentMargin, ContentMargin, ContentMargin, ContentMargin);
    Items->setSpacing(ContentSpacing);
    MainLayout->addWidget(content_, 1);

    BottomPanel = Named("BottomPanel", new TZNMenuPanel(Qt::Horizontal, this));
    BottomPanel->SetFill(Look::BottomPanel);
    BottomPanel->SetFrame(Look::Frame, Qt::TopEdge);
    BottomPanel->setFixedHeight(ButtonSize.height() + 2 * ButtonMargin);
    BottomPanel->Items->setContentsMargins(ButtonMargin, ButtonMargin, ButtonMargin, ButtonMargin);
    BottomPanel->Items->setSpacing(ButtonMargin);
    BottomPanel->Items->addStretch();
    AddDragHandle(BottomPanel);

    btn_OK = AddButton("btn_OK", "OK", 0);
    btn_OK->SetDefaultButton(true);
    btn_OK->OnClick = [this] { btn_OKClick(); };
    btn_Cancel = AddButton("btn_Cancel", "Abbrechen", 2);
    btn_Cancel->ModalResult = mrCancel;
    btn_Cancel->setFocusPolicy(Qt::TabFocus); // otherwise invalid input would block a click on it
}

TZNButton* TBaseDlgForm::AddButton(const char* name, const QString& caption, int image) {
    auto* button = Named(name, new TZNButton(BottomPanel));
    button->setText(caption);
    button->SetImage(&ImageModul().imlDlgButtons, image);
    button->setMinimumSize(ButtonSize);
    BottomPanel->Items->addWidget(button);
    return button;
}

QFormLayout* TBaseDlgForm::AddFormRows(QBoxLayout* parentLayout) {
    auto* fields = new QFormLayout;
    fields->setHorizontalSpacing(ContentSpacing);
    fields->setVerticalSpacing(FieldSpacing);
    fields->setLabelAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    fields->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    parentLayout->addLayout(fields);
    return fields;
}

void TBaseDlgForm::AfterConstruction() {
    const TWaitCursor wait;
    const TBoxWatch boxes;
    SendMsg(Owner(), TCloseSubMenusMsg());
    try {
        InitControls();
        InitForm();
        RestoreSize();
        MLTranslateForm(this);
        TranslateForm();
        InitFormCaption();
        RunQuietly(this, [this] { FormSettings.Read(GetFormIniName()); });
        Creating = false;
        InitData();
        created_ = true;
        FitSizeAndCenter();
    } catch (const EAbort&) {
        if (!boxes.HasSeen) ShowCreationError();
        throw;
    } catch (const ESilentFolder&) {
        throw; // its own message is more precise than ShowCreationError()
    } catch (...) {
        qWarning().noquote() << objectName() << ErrorText(std::current_exception());
        ShowCreationError();
        Abort();
    }
}

void TBaseDlgForm::ShowCreationError() {
    ShowFehler(Owner(), "Diese Funktion kann nicht aufgerufen werden, weil die dafuer benoetigten "
                        "Daten nicht vorhanden oder fehlerhaft sind.");
}

void TBaseDlgForm::InitControls() {
    // Adds BottomPanel again, so that Tab reaches its buttons after the dialog's own controls.
    BottomPanel->setParent(nullptr);
    MainLayout->addWidget(BottomPanel);
    InitFormFonts(this);
}

// Sets the title's label again, since MLTranslateForm() may have translated it twice.
void TBaseDlgForm::InitFormCaption() {
    FormCaption = windowTitle();
    FormTitleText->setText(FormCaption);
}

// --- Size and place ---

void TBaseDlgForm::RestoreSize() {
    if (!AllowResize) return;
    if (!testAttribute(Qt::WA_Resized)) resize(MainLayout->totalSizeHint());
    const QRect designed = geometry();
    RunQuietly(this, [this] { ReadFormPlacement(this, GetFormIniName()); });
    if (AllowResizeVerticalOnly) resize(designed.width(), height());
    move(designed.topLeft());
}

QRect TBaseDlgForm::AvailableScreenArea() const {
    return (Owner() && !isVisible() ? Owner() : this)->screen()->availableGeometry();
}

// Makes the dialog as large as its content needs. If the screen is too small, the content scrolls.
void TBaseDlgForm::FitSize() {
    const QSize room = AvailableScreenArea().size() - QSize(ScreenMargin, ScreenMargin);
    if (!scrolls_ && MainLayout->totalMinimumSize().height() > room.height())
        EnableContentScrolling();

    QSize minSize = AllowResize ? MainLayout->totalMinimumSize() : MainLayout->totalSizeHint();
    if (AllowResize && MainLayout->hasHeightForWidth()) {
        minSize.setHeight(
            MainLayout->totalMinimumHeightForWidth(std::max(width(), minSize.width())));
    }
    if (scrolls_ && !AllowResize) minSize.setHeight(room.height());
    minSize = minSize.boundedTo(room);

    QSize maxSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    if (!AllowResize) {
        maxSize = minSize;
    } else if (AllowResizeVerticalOnly) {
        minSize.setWidth(std::max(minSize.width(), std::min(width(), room.width())));
        maxSize.setWidth(minSize.width());
    }
    setMinimumSize(minSize);
    setMaximumSize(maxSize);
    if (!isVisible()) resize(size().boundedTo(room));
}

void TBaseDlgForm::EnableContentScrolling() {
    scrolls_ = true;
    auto* box = Named("ContentBox", new TZNScrollbox);
    box->setFrameShape(QFrame::NoFrame);
    box->setWidgetResizable(true);
    box->setMinimumWidth(content_->minimumSizeHint().width() +
                         style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    delete MainLayout->replaceWidget(content_, box);
    box->setWidget(content_);
}

void TBaseDlgForm::FitSizeAndCenter() {
    UpdateLayouts(this);
    FitSize();
    CenterDlgForm(this);
    MoveOntoScreen();
}

void TBaseDlgForm::MoveOntoScreen() {
    const QRect screen = AvailableScreenArea();
    QRect place(pos(), size());
    place.moveBottom(std::min(place.bottom(), screen.bottom()));
    place.moveRight(std::min(place.right(), screen.right()));
    place.moveTop(std::max(place.top(), screen.top()));
    place.moveLeft(std::max(place.left(), screen.left()));
    move(place.topLeft());
}

void TBaseDlgForm::AlignWindow() {
    if (AlignedOK || !Owner()) return;
    AlignedOK = true;
    FitSizeAndCenter(); // only for the size
    move(Owner()->pos() + QPoint(Owner()->width() / 2, BesideOwner));
    MoveOntoScreen();
}

Qt::Edges TBaseDlgForm::ResizeEdges() const {
    if (!AllowResize) return {};
    const Qt::Edges vertical = Qt::TopEdge | Qt::BottomEdge;
    return AllowResizeVerticalOnly ? vertical : vertical | Qt::LeftEdge | Qt::RightEdge;
}

void TBaseDlgForm::ScreenChanged() {
    const TWaitCursor wait;
    const int dpi = logicalDpiX();
    if (!std::exchange(FOrgSaved, true)) SaveOrgSizes();
    BeforeRescale();
    RescaleControls(dpi, dpi);
    AdjustLayout();
    RealignControls();
}

QString TBaseDlgForm::GetFormIniName() const {
    return GetFormIniDateiName(HelpContext);
}

// --- Showing and closing ---

int TBaseDlgForm::ShowModal() {
    Layer = CreateDarkLayer(Owner(), IsDarkLayer);
    if (!std::exchange(AlignedOK, true)) FitSizeAndCenter();
    return TZNForm::ShowModal();
}

void TBaseDlgForm::ShowEvent(QShowEvent* e) {
    // Delivers posted messages first, because they may set the dialog's icon.
    QCoreApplication::sendPostedEvents(this, TZNMessage::EventType());
    CopyOwnerIcon();
    TZNTitleForm::ShowEvent(e);
    AfterShow();
    if (!focusWidget()) focusNextPrevChild(true);
    // Selects the edit's text, as Tab does, so that typing replaces it.
    if (auto* edit = qobject_cast<QLineEdit*>(focusWidget())) edit->selectAll();
}

void TBaseDlgForm::AfterShow() {
    AdjustLayout();
    RealignControls();
}

void TBaseDlgForm::CopyOwnerIcon() {
    if (IsIconLocked || Owner() == MainForm()) return;
    if (auto* icon = FindPart<TZNFormIcon>(Owner(), "FormIcon")) FormIcon->CopyPicture(*icon);
}

void TBaseDlgForm::FormClose(TCloseAction&) {
    RunQuietly(this, [this] { DoClose(); });
    Layer.reset();
}

void TBaseDlgForm::BeforeDestruction() {
    const TSaveBatch settings;
    RunQuietly(this, [this] {
        FreeObjects();
        if (created_) WriteFormPlacement(this, GetFormIniName());
    });
    Layer.reset();
}

// --- OK ---

void TBaseDlgForm::btn_OKClick() {
    const TWaitCursor wait;
    SetModalResult(mrNone);
    // The steps may process events, which may delete the dialog.
    const QPointer<QWidget> self = this;
    const QPointer<QWidget> typedIn = focusWidget();
    try {
        for (const auto step :
             {&TBaseDlgForm::ResetFehler, &TBaseDlgForm::AcceptFocusedInputOrAbort,
              &TBaseDlgForm::CheckControls, &TBaseDlgForm::ValidateData, &TBaseDlgForm::CheckFehler,
              &TBaseDlgForm::WriteFormSettings, &TBaseDlgForm::SaveData, &TBaseDlgForm::CloseOK}) {
            (this->*step)();
            if (!self) Abort();
        }
    } catch (...) {
        if (self && typedIn && focusWidget() == btn_OK) typedIn->setFocus();
        throw;
    }
}

void TBaseDlgForm::AcceptFocusedInputOrAbort() {
    auto* edit = dynamic_cast<ILeaveCheck*>(focusWidget());
    if (edit && !edit->AcceptInput()) Abort();
    btn_OK->setFocus();
}

// If the settings can't be written, shows a message, but the OK button still closes the dialog.
void TBaseDlgForm::WriteFormSettings() {
    Guarded([this] { FormSettings.Write(GetFormIniName()); });
}

void TBaseDlgForm::CloseOK() {
    if (IsModalLoop()) SetModalResult(mrOk);
}

void TBaseDlgForm::ResetFehler() {
    DlgFehlerAnz = 0;
    FirstFehlerFeld = nullptr;
    for (QWidget* control : findChildren<QWidget*>()) HideEditFehler(control);
}

void TBaseDlgForm::CheckControls() {
    AbortOnUnreadableInput(this);
}

void TBaseDlgForm::CheckEingabe(QWidget* control) {
    if (IsEditLeer(control)) SetFehler(control, "Eingabe fehlt");
}

void TBaseDlgForm::SetFehler(QWidget* control, const QString& text) {
    if (!ShowEditFehler(control, text)) return;
    ++DlgFehlerAnz;
    if (!FirstFehlerFeld) FirstFehlerFeld = control;
}

void TBaseDlgForm::CheckFehler() {
    if (DlgFehlerAnz == 0) return;
    if (FirstFehlerFeld) RevealAndFocus(FirstFehlerFeld);
    SystemBeep(Beep::Error);
    Abort();
}

// --- Events ---

void TBaseDlgForm::HandleMessage(TZNMessage& message) {
    if (message.As<TIconLockedMsg>()) IsIconLocked = true;
    TZNTitleForm::HandleMessage(message);
}

bool TBaseDlgForm::Event(QEvent* e) {
    const bool handled = TZNTitleForm::Event(e);
    const bool affectsSize = e->type() == QEvent::LayoutRequest || e->type() == QEvent::Resize;
    if (affectsSize && isVisible()) FitSize();
    return handled;
}

bool TBaseDlgForm::FormKeyDown(QKeyEvent* e) {
    const bool enter = IsEnter(*e);
    auto* button = enter ? dynamic_cast<TZNGraphicButton*>(focusWidget()) : nullptr;
    if (e->key() == Qt::Key_Escape && btn_Cancel->isVisible()) button = btn_Cancel;
    // Ignores repeated keys, since the key that opened the dialog may still be held down.
    if (button && !e->isAutoRepeat()) button->Click();
    return button || e->key() == Qt::Key_Escape;
}

// Enter clicks OK if the focused control doesn't use it.
void TBaseDlgForm::KeyPressEvent(QKeyEvent* e) {
    const bool enter = IsEnter(*e);
    if (!enter) {
        TZNTitleForm::KeyPressEvent(e);
    } else if (btn_OK->isVisible() && btn_OK->DefaultButton() && !e->isAutoRepeat()) {
        btn_OK->Click();
    }
}
