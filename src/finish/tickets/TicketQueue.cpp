#include "finish/tickets/TicketQueue.h"

#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/Files.h"
#include "platform/Printers.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/labels/ZNLabelPrintout.h"
#include "reports/output/OutputRun.h"
#include "reports/print/PrinterSurface.h"

#include <QScopedValueRollback>

namespace {

const QString Caption = "Schnellwertung";
const QString AutoCaption = "Automatisch";

bool HasPrinter() {
    const QStringList names = PrinterNames();
    return std::ranges::any_of(names, [](const QString& name) { return name != PdfPrinterName; });
}

QString WithCount(const QString& caption, int count) {
    return QString("%1 [%2]").arg(MLText(caption)).arg(count);
}

} // namespace

TTicketQueue::TTicketQueue(TBaseReportForm& form, TBoundSettings& settings) : form_(form) {
    gb_Schnellwertung = AddGroup(form.tbReportLeft, "gb_Schnellwertung", Caption);
    fld_SchnellwModus = AddControl<TZNCombobox>(gb_Schnellwertung, "fld_SchnellwModus");
    fld_SchnellwModus->addItems({MLText("Keine"), MLText("Warteschlange"), MLText(AutoCaption)});
    fld_SchnellwModus->OnChange = [this] { fld_SchnellwModusClick(); };
    settings.Bind(fld_SchnellwModus, "PrintMode", int(TTicketMode::Keine), "Modes");

    form.miLabel->setText(Caption);
    form.miLabel->setToolTip("Schnellwertungs-Abschnitte drucken");
    form.miLabel->setEnabled(false);
    form.fld_LabelLayoutNamen->OnChange = [this, choose = form.fld_LabelLayoutNamen->OnChange] {
        choose();
        fld_SchnellwModusClick();
    };
}

TTicketMode TTicketQueue::Mode() const {
    return static_cast<TTicketMode>(fld_SchnellwModus->currentIndex());
}

// --- The queue ---

void TTicketQueue::Add(int idNr) {
    if (Mode() == TTicketMode::Keine) return;
    AddSchnellwertung(idNr);
    ShowCount();
}

void TTicketQueue::AddSchnellwertung(int idNr) {
    if (!SchnellwListe.contains(idNr)) SchnellwListe.append(idNr);
}

void TTicketQueue::ShowCount() {
    form_.miLabel->setText(WithCount(Caption, Count()));
    form_.miLabel->setEnabled(Count() > 0);
}

bool TTicketQueue::AskClose() {
    if (SchnellwListe.isEmpty()) return true;
    if (FrageJaNein(&form_, form_.FormCaption,
                    "Es sind noch Schnellwertungs-Abschnitte zu drucken.\\\\nJetzt drucken?")) {
        form_.miLabelClick();
    } else {
        SchnellwListe.clear();
        ShowCount();
    }
    return SchnellwListe.isEmpty();
}

// --- The mode ---

void TTicketQueue::Start() {
    // The mode may come from the time when there was a printer, or from nobody's choice.
    const bool canPrint = HasPrinter() || form_.LabelLayout.Drucker == PdfPrinterName;
    if (Mode() == TTicketMode::Automatisch && !canPrint) {
        fld_SchnellwModus->setCurrentIndex(int(TTicketMode::Keine));
    }
    isStarted_ = true;
    ShowCount();
    if (Mode() == TTicketMode::Automatisch) fld_SchnellwModusClick();
}

void TTicketQueue::fld_SchnellwModusClick() {
    if (!isStarted_) return;
    form_.ShowLabelPrintDialog = true;
    isSheetTried_ = hasFailed_ = false;
    const bool isAuto = Mode() == TTicketMode::Automatisch;
    if (isAuto) RunReportOutput(form_, nullptr, [this] { SetupSchnellwAuto(); });
    SetSchnellwAutoText(isAuto);
    OnSetUp();
}

// The output reads the layout from its file.
bool TTicketQueue::ConfirmSheet(const QString& button) {
    TZNLabelLayout& layout = form_.LabelLayout;
    form_.LAstLabelOK = form_.ShowLabelPrintDialog = false;
    const TFormPtr dialog(CreateForm<TZNLabelPrintDlgForm>(&form_, layout));
    dialog->btn_OK->setText(MLText(button));
    if (!ConfirmOutput(*dialog.get(), form_.miLabel, true)) return false;
    if (!layout.SavePrinterSettings()) {
        throw EFileError("Datei konnte nicht gespeichert werden", layout.GetLayoutFileName());
    }
    return form_.LAstLabelOK = true;
}

void TTicketQueue::SetupSchnellwAuto() {
    if (ConfirmSheet("OK")) AnzSchnellwAuto = SheetSize();
}

void TTicketQueue::SetSchnellwAutoText(bool isSetUp) {
    fld_SchnellwModus->setItemText(int(TTicketMode::Automatisch),
                                   isSetUp ? WithCount(AutoCaption, AnzSchnellwAuto)
                                           : MLText(AutoCaption));
}

// --- Printing ---

int TTicketQueue::SheetSize() const {
    return std::max(1, form_.LabelLayout.AnzReihen * form_.LabelLayout.AnzSpalten);
}

bool TTicketQueue::IsDue() const {
    return Mode() == TTicketMode::Automatisch && Count() >= std::max(1, AnzSchnellwAuto);
}

TOutcome TTicketQueue::PrintDue() {
    if (!IsDue()) return {};
    if (hasFailed_) return PrintDueUnattended();
    TOutcome outcome;
    outcome.Ok = PrintSheets(true);
    return outcome;
}

TOutcome TTicketQueue::PrintDueUnattended() {
    if (!IsDue()) return {};
    bool isPrinted = false;
    TOutcome outcome = RunUnattended(LockWait, [&] { isPrinted = PrintSheets(true); });
    outcome.Ok = isPrinted;
    return outcome;
}

void TTicketQueue::Print() {
    PrintSheets(false);
}

bool TTicketQueue::PrintSheets(bool onlyDue) {
    if (isPrinting_) return true; // the running one takes them along
    const QScopedValueRollback printing(isPrinting_, true);
    const QScopedValueRollback doing(form_.IsDoingLabels, true);
    const bool withDialog = !onlyDue && form_.ShowLabelPrintDialog;
    std::optional<TAutomaticPrintFiles> files;
    if (onlyDue) files.emplace();
    hasFailed_ = !RunReportOutput(form_, nullptr, [&] {
        if (withDialog && !ConfirmSheet("Drucken")) return;
        form_.OpenTables();
        if (IsThere) SchnellwListe.removeIf([&](int idNr) { return !IsThere(idNr); });
        while (onlyDue ? IsDue() : Count() > 0) PrintSheet();
    });
    ShowCount();
    return !hasFailed_;
}

// Boxes let events through. A runner whose result changes meanwhile gets another ticket.
void TTicketQueue::PrintSheet() {
    const QList<int> sheet = SchnellwListe.mid(0, SheetSize());
    SchnellwListe.remove(0, sheet.size());
    try {
        TZNLabelPrintout labels(form_.ReportWriter.ListTitel, form_.LabelLayout);
        labels.ShowBox = false;
        labels.KeepQuiet = IsUnattended() || std::exchange(isSheetTried_, true);
        const QScopedValueRollback<ILabelPrint*> running(form_.LabelPrintout, &labels);
        for (const int idNr : sheet) {
            labels.WriteNewLabel();
            form_.WriteLabelFields(idNr);
        }
        labels.Print();
    } catch (...) {
        for (const int idNr : std::exchange(SchnellwListe, sheet)) AddSchnellwertung(idNr);
        throw;
    }
}
