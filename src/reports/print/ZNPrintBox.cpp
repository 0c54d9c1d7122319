#include "reports/print/ZNPrintBox.h"

#include "base/Abort.h"
#include "framework/controls/ZNButtons.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/devices/Printers.h"
#include "reports/print/PrinterSurface.h"

namespace {
constexpr int LineWidth = 320;
constexpr QSize ButtonSize{117, 25};
constexpr int CancelImage = 2;
} // namespace

TZNPrintBox::TZNPrintBox(QWidget* owner, const QString& titel)
    : TWartebox(owner, "Ausdruck laeuft ...", "Drucke"), titel_(titel) {
    setObjectName("ZNPrintBox");
    // Takes the focus, so that Esc cancels the printing.
    setWindowFlag(Qt::WindowDoesNotAcceptFocus, false);
    setAttribute(Qt::WA_ShowWithoutActivating, false);
    fld_Label->setMinimumHeight(0);
    pb_Status->hide();

    fld_Titel = Named("fld_Titel", new TZNLabel(titel));
    fld_DruckerName =
        Named("fld_DruckerName", new TZNLabel(MLText("auf") + ' ' + MLText(CurrentPrinterName())));
    for (TZNLabel* line : {fld_Titel, fld_DruckerName}) {
        line->setFixedWidth(LineWidth);
        line->setWordWrap(true);
        Items->addWidget(line);
    }
    btn_Cancel = Named("btn_Cancel", new TZNButton);
    btn_Cancel->setText(MLText("Abbruch"));
    btn_Cancel->SetImage(&ImageModul().imlDlgButtons, CancelImage);
    btn_Cancel->setMinimumSize(ButtonSize);
    // Without the focus, the button can't be pressed by the key that started the printing.
    btn_Cancel->setFocusPolicy(Qt::NoFocus);
    btn_Cancel->OnClick = [this] { btn_CancelClick(); };
    Items->addWidget(btn_Cancel, 0, Qt::AlignRight);
}

void TZNPrintBox::ShowCopyNumber(int kopie, int kopien) {
    fld_Titel->setText(titel_ + QString(" (%1/%2)").arg(kopie).arg(kopien));
}

void TZNPrintBox::ProcessEventsOrAbort() {
    const QPointer<TZNPrintBox> self = this;
    ProcessMessages();
    if (!self || IsAborted) Abort();
}

bool TZNPrintBox::FormKeyDown(QKeyEvent* e) {
    if (e->key() != Qt::Key_Escape) return false;
    btn_CancelClick();
    return true;
}

void TZNPrintBox::btn_CancelClick() {
    if (std::exchange(IsAborted, true)) return;
    hide();
    const TWaitCursor usual(false);
    ShowMeldung(Owner(), titel_, "Ausdruck abgebrochen");
}

TFormPtr<TZNPrintBox> ActivatePrinterAndShowBox(const TReportLayouts& layout,
                                                const QString& titel) {
    ActivateLayoutPrinter(layout);
    TFormPtr box(CreateForm<TZNPrintBox>(layout.ReportForm, titel));
    box->Show();
    return box;
}
