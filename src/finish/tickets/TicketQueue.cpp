#include "finish/tickets/TicketQueue.h"

#include "data/rules/XtraWertung.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/devices/Printers.h"
#include "platform/files/Files.h"
#include "platform/network/Worker.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/labels/ZNLabelPrintout.h"
#include "reports/output/OutputRun.h"
#include "reports/print/PrinterSurface.h"

#include <QScopedValueRollback>

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds RetryInterval = 5s;
constexpr std::chrono::milliseconds UsualTime = 1s; // in which a printer takes a sheet
constexpr std::chrono::milliseconds Patience = 10s; // of somebody who closes the window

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
    retryTimer_.setSingleShot(true);
    Connect(&retryTimer_, &QTimer::timeout, &retryTimer_, [this] { HandOver(); });
}

TTicketMode TTicketQueue::Mode() const {
    return static_cast<TTicketMode>(fld_SchnellwModus->currentIndex());
}

// --- The queue ---

void TTicketQueue::Add(int idNr, const TLaeufer& laeufer) {
    if (Mode() == TTicketMode::Keine) return;
    AddSchnellwertung({idNr, laeufer});
    ShowCount();
}

void TTicketQueue::AddSchnellwertung(const TTicket& ticket) {
    if (!SchnellwListe.contains(ticket)) SchnellwListe.append(ticket);
}

// Nobody is left in the reserve team of an unknown chip when that was given to its runner. Whose
// name or number was corrected is still in his record.
void TTicketQueue::FindRunners() {
    TKarteiTable& runners = TeilnStDB();
    QList<TTicket> found;
    for (const TTicket& ticket : std::as_const(SchnellwListe)) {
        const int idNr = FollowRunner(ticket.Laeufer, ticket.IdNr, runners);
        if (idNr < 0) continue;
        const TTicket now{idNr, TLaeufer(runners)};
        if (!found.contains(now)) found.append(now);
    }
    SchnellwListe = found;
}

int TTicketQueue::Count() const {
    qsizetype count = SchnellwListe.size();
    for (const TSheet& sheet : sheets_) count += sheet.Tickets.size();
    return static_cast<int>(count);
}

void TTicketQueue::ShowCount() {
    form_.miLabel->setText(WithCount(Caption, Count()));
    form_.miLabel->setEnabled(Count() > 0);
}

bool TTicketQueue::AskClose() {
    AwaitPrinter(UsualTime);
    if (Count() == 0) return true;
    if (!FrageJaNein(&form_, form_.FormCaption,
                     "Es sind noch Schnellwertungs-Abschnitte zu drucken.\\\\nJetzt drucken?")) {
        TakeBack(true);
        return true;
    }
    refusal_.clear();
    form_.miLabelClick();
    AwaitPrinter(Patience);
    if (!sheets_.empty()) {
        const QString silent = PrinterErrorText(form_.LabelLayout.Drucker);
        ShowOutputFehler(form_, refusal_.isEmpty() ? silent : refusal_);
    }
    return Count() == 0;
}

// --- The mode ---

void TTicketQueue::Start() {
    // The mode may come from the time when there was a printer, or from nobody's choice.
    const QString& printer = form_.LabelLayout.Drucker;
    if (Mode() == TTicketMode::Automatisch && printer != PdfPrinterName && !HasPrinter()) {
        const bool mayComeBack = !printer.isEmpty() && !DoesPrintServiceAnswer();
        fld_SchnellwModus->setCurrentIndex(
            int(mayComeBack ? TTicketMode::Warteschlange : TTicketMode::Keine));
        if (mayComeBack) Refuse(PrinterErrorText(printer));
    }
    isStarted_ = true;
    ShowCount();
    if (Mode() == TTicketMode::Automatisch) fld_SchnellwModusClick();
}

void TTicketQueue::fld_SchnellwModusClick() {
    if (!isStarted_) return;
    form_.ShowLabelPrintDialog = true;
    isSheetTried_ = hasFailed_ = false;
    TakeBack(false);
    const bool isAuto = Mode() == TTicketMode::Automatisch;
    if (isAuto) RunReportOutput(form_, nullptr, [this] { SetupSchnellwAuto(); });
    SetSchnellwAutoText(isAuto);
    OnSetUp();
}

// The output reads the layout from its file.
bool TTicketQueue::ConfirmSheet(const QString& button) {
    TZNLabelLayout& layout = form_.LabelLayout;
    form_.LastLabelOK = form_.ShowLabelPrintDialog = false;
    const TFormPtr dialog(CreateForm<TZNLabelPrintDlgForm>(&form_, layout));
    dialog->btn_OK->setText(MLText(button));
    if (!ConfirmOutput(*dialog.get(), form_.miLabel, true)) return false;
    if (!layout.SavePrinterSettings()) {
        throw EFileError("Datei konnte nicht gespeichert werden", layout.GetLayoutFileName());
    }
    return form_.LastLabelOK = true;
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
    return Mode() == TTicketMode::Automatisch &&
           SchnellwListe.size() >= std::max(1, AnzSchnellwAuto);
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
    TakeBack(false);
    if (!SchnellwListe.isEmpty()) PrintSheets(false);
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
        FindRunners();
        while (onlyDue ? IsDue() : !SchnellwListe.isEmpty()) PrintSheet();
    });
    if (!retryTimer_.isActive()) HandOver();
    ShowCount();
    return !hasFailed_;
}

// Boxes let events through. A runner whose result changes meanwhile gets another ticket.
void TTicketQueue::PrintSheet() {
    TZNLabelPrintout labels(form_.ReportWriter.ListTitel, form_.LabelLayout);
    const bool isFile = CurrentPrinterName() == PdfPrinterName; // one for all: each asks for a name
    const QList<TTicket> sheet = SchnellwListe.mid(0, isFile ? -1 : SheetSize());
    SchnellwListe.remove(0, sheet.size());
    try {
        const QString& printer = form_.LabelLayout.Drucker;
        // The file that takes the place of a silent printer would never reach the runner.
        if (isFile && printer != PdfPrinterName && !DoesPrintServiceAnswer())
            throw EPrinterError(PrinterErrorText(printer).toStdString());
        labels.ShowBox = false;
        labels.KeepQuiet = IsUnattended() || isSheetTried_;
        const QScopedValueRollback<ILabelPrint*> running(form_.LabelPrintout, &labels);
        for (const TTicket& ticket : sheet) {
            labels.WriteNewLabel();
            form_.WriteLabelFields(ticket.IdNr);
        }
        if (isFile) {
            labels.Print();
        } else {
            sheets_.push_back({sheet, labels.TakeJob()});
        }
        if (!labels.KeepQuiet) isSheetTried_ = true;
    } catch (...) {
        for (const TTicket& ticket : std::exchange(SchnellwListe, sheet)) AddSchnellwertung(ticket);
        throw;
    }
}

// --- Handing over ---

void TTicketQueue::HandOver() {
    if (isHandingOver_ || sheets_.empty()) return;
    isHandingOver_ = true;
    auto* const worker = new TLooseWorker(sheets_.front().Job);
    Connect(worker, &QThread::finished, &retryTimer_,
            [this, error = worker->Error] { HandedOver(*error); });
    worker->start();
}

void TTicketQueue::HandedOver(const std::exception_ptr& error) {
    isHandingOver_ = false;
    const bool isDropped = sheets_.front().Tickets.isEmpty();
    if (error && !isDropped) {
        retryTimer_.start(RetryInterval);
        QString text = ErrorText(error);
        try {
            std::rethrow_exception(error);
        } catch (const EPrinterError& printerError) {
            text = PrinterErrorText(printerError.what());
        } catch (...) {
        }
        return Refuse(text);
    }
    refusal_.clear();
    sheets_.pop_front();
    ShowCount();
    HandOver();
}

void TTicketQueue::Refuse(const QString& text) {
    if (std::exchange(refusal_, text) == text) return;
    OnRefused(MLText("Schnellwertung nicht gedruckt:") + ' ' + text.simplified());
}

// Until all are taken, one is refused or the time is over.
void TTicketQueue::AwaitPrinter(std::chrono::milliseconds limit) {
    if (!isHandingOver_) return;
    const TWaitCursor busy(true);
    const QDeadlineTimer deadline(limit);
    QTimer tick;
    tick.start(50ms);
    while (isHandingOver_ && !deadline.hasExpired()) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::WaitForMoreEvents);
    }
}

// Composed sheets become waiting tickets again, for another printer or layout; or all are dropped.
// One that the printer is being asked to take can't be called back.
void TTicketQueue::TakeBack(bool drop) {
    QList<TTicket> tickets;
    while (sheets_.size() > (isHandingOver_ ? 1 : 0)) {
        tickets = sheets_.back().Tickets + tickets;
        sheets_.pop_back();
    }
    for (const TTicket& ticket : std::exchange(SchnellwListe, tickets)) AddSchnellwertung(ticket);
    if (drop) SchnellwListe.clear();
    if (drop && !sheets_.empty()) sheets_.front().Tickets.clear();
    retryTimer_.stop();
    ShowCount();
}
