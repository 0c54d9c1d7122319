/*
 * Tells the user that the network connection is broken, and offers to stay in the program or to
 * end it. The constructor adds the explanation line by line to the message form's text column;
 * icon, fonts and sizes are adjusted after the base class has done its own layout.
 * CheckWKVerzLost() tests the folder and shows the message if necessary.
 */
#include "framework/dialogs/ZNNetzwerkFehlerDlg.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNSimpleControls.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

namespace {

constexpr int ExitCode = 4;
constexpr int ErrorIcon = 2; // of imlMsgDlg
constexpr int HeadingSpace = 8;

QFont Bold(QFont font) {
    font.setBold(true);
    return font;
}

} // namespace

TZNNetzwerkFehlerForm::TZNNetzwerkFehlerForm(QWidget* owner) : TZNMessageDlgForm(owner) {
    setObjectName("ZNNetzwerkFehlerForm");
    MsgDlgTyp = mdtFrageIstOK;
    SetTexts("Netzwerk-Verbindung unterbrochen", "Die Netzwerk-Verbindung ist unterbrochen.");
    btn_OK->setText("Im Programm bleiben");
    btn_Cancel->setText("Programm abbrechen");
    // Ends the program directly from the click, so ShowModal() doesn't have to report which button
    // was chosen.
    btn_Cancel->OnClick = [] { ExitWithoutCleanup(ExitCode); };

    AddLine("Zur Fehlerbehebung haben Sie zwei Moeglichkeiten:");
    AddHeading("Programm abbrechen");
    AddLine("Das Programm wird abgebrochen.");
    AddLine("Beheben Sie den Fehler im Netzwerk.");
    AddLine("Starten Sie dann das Programm wieder.");
    AddLine("Falls noetig, koennen Sie im lokalen Modus weiter arbeiten.");
    AddHeading("Im Programm bleiben", "(empfohlen)");
    AddLine("Es wird weiterhin versucht, ueber das Netzwerk auf die Daten zuzugreifen.");
    AddLine("Sobald der Ordner wieder antwortet, gehen alle Fenster von selbst weiter.");
}

void TZNNetzwerkFehlerForm::AddLine(const QString& text) {
    TextColumn->addWidget(new TZNLabel(text));
}

void TZNNetzwerkFehlerForm::AddHeading(const QString& text, const QString& behind) {
    TextColumn->addSpacing(HeadingSpace);
    auto* line = new QHBoxLayout;
    // Without a second text, the second label is just empty.
    for (const QString& part : {text, behind}) {
        auto* label = new TZNLabel(part);
        label->setFont(Bold(GetStdFont()));
        line->addWidget(label);
    }
    line->addStretch();
    TextColumn->addLayout(line);
}

void TZNNetzwerkFehlerForm::ApplyMsgDlgTyp() {
    TZNMessageDlgForm::ApplyMsgDlgTyp();
    const TZNImageList& icons = ImageModul().imlMsgDlg;
    // Set after the base class has run, so that this icon is the one that remains.
    imgIcon->setPixmap(icons.Icon(ErrorIcon).pixmap(icons.Size, devicePixelRatioF()));
}

void TZNNetzwerkFehlerForm::AdjustLayout() {
    TZNMessageDlgForm::AdjustLayout();
    for (auto* button : {btn_OK, btn_Cancel}) {
        button->setFont(Bold(button->font()));
        // Bold text needs more room. The button grows if necessary, but never becomes narrower
        // than the base class made it.
        button->setFixedWidth(std::max(button->width(), button->sizeHint().width()));
    }
    // Discards the sizes the layout has cached, so that the fixed size below takes the wider
    // buttons into account.
    layout()->invalidate();
    setFixedSize(layout()->totalMinimumSize());
}

int TZNNetzwerkFehlerForm::ShowModal() {
    SystemBeep(Beep::Error);
    TZNMessageDlgForm::ShowModal();
    // The result is the same for each way of closing the box, so callers can't tell anything from
    // it.
    return 0;
}

void ShowNetzwerkFehlerDlg() {
    const TFormPtr box(CreateForm<TZNNetzwerkFehlerForm>(MainForm()));
    box->ShowModal();
}

bool CheckWKVerzLost() {
    const QString& folder = AppCfg().LastWKVerz;
    // No competition is open. This counts as "lost" without a message.
    if (folder.isEmpty()) return true;
    {
        const TWaitCursor wait; // if the network is down, IsFolder() may take long
        // This block ends before the message appears, so the wait cursor is gone by the time the
        // user has to click.
        if (IsFolder(folder)) return false;
    }
    ShowNetzwerkFehlerDlg();
    // Also returned if the user stays in the program, so the caller still doesn't open its window.
    return true;
}
