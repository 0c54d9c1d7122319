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
constexpr std::chrono::milliseconds UsualTime = 1s; // in which a printer accepts a sheet
constexpr std::chrono::milliseconds Patience = 10s; // how long closing the window waits

const QString Caption = "Schnellwertung";
const QString AutoCaption = "Automatisch";

bool HasPaperPrinter() {
    const QStringList names = ReadPrinterNames();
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
    settings.Bind(fld_SchnellwModus, "PrintMode", int(TTicketMode::None), "Modes");

    form.miLabel->setText(Caption);
    form.miLabel->setToolTip("Schnellwertungs-Abschnitte drucken");
    form.miLabel->setEnabled(false);
    form.fld_LabelLayoutNamen->OnChange = [this, choose = form.fld_LabelLayoutNamen->OnChange] {
        choose();
        fld_SchnellwModusClick();
    };
    retryTimer_.setSingleShot(true);
    Connect(&retryTimer_, &QTimer::timeout, &retryTimer_, [this] { StartSendingSheet(); });
}

TTicketMode TTicketQueue::Mode() const {
    return static_cast<TTicketMode>(fld_SchnellwModus->currentIndex());
}

// --- The queue ---

void TTicketQueue::Add(int idNr, const TPersonKey& laeufer) {
    if (Mode() == TTicketMode::None) return;
    AddSchnellwertung({idNr, laeufer});
    ShowCount();
}

void TTicketQueue::AddSchnellwertung(const TTicket& ticket) {
    if (!SchnellwListe.contains(ticket)) SchnellwListe.append(ticket);
}

// Updates the IdNr in each ticket, since a runner may have moved to another record. Drops tickets
// whose record is gone, e.g. of a reserve team whose card was assigned.
void TTicketQueue::RefreshTickets() {
    TKarteiTable& runners = TeilnStDB();
    QList<TTicket> found;
    for (const TTicket& ticket : std::as_const(SchnellwListe)) {
        const int idNr = LocateRunnerAndGetCurrentIdNr(ticket.Laeufer, ticket.IdNr, runners);
        if (idNr < 0) continue;
        const TTicket currentTicket{idNr, TPersonKey(runners)};
        if (!found.contains(currentTicket)) found.append(currentTicket);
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

void TTicketQueue::AskAndPrintOrDiscard(bool& canClose) {
    AwaitPrinter(UsualTime);
    if (Count() == 0) return;
    if (!FrageJaNein(&form_, form_.FormCaption,
                     "Es sind noch Schnellwertungs-Abschnitte zu drucken.\\\\nJetzt drucken?")) {
        RequeueSheetsOrDiscardAll(true);
        return;
    }
    reportedError_.clear();
    form_.miLabelClick();
    AwaitPrinter(Patience);
    if (!sheets_.empty()) {
        const QString silent = PrinterErrorText(form_.LabelLayout.Drucker);
        ShowOutputFehler(form_, reportedError_.isEmpty() ? silent : reportedError_);
    }
    if (Count() > 0) canClose = false;
}

// --- The mode ---

void TTicketQueue::Start() {
    const QString& printer = form_.LabelLayout.Drucker;
    if (Mode() == TTicketMode::Automatic && printer != PdfPrinterName && !HasPaperPrinter()) {
        const bool mayComeBack = !printer.isEmpty() && !DoesPrintServiceAnswer();
        fld_SchnellwModus->setCurrentIndex(
            int(mayComeBack ? TTicketMode::Queue : TTicketMode::None));
        if (mayComeBack) ReportPrintError(PrinterErrorText(printer));
    }
    isStarted_ = true;
    ShowCount();
    if (Mode() == TTicketMode::Automatic) fld_SchnellwModusClick();
}

void TTicketQueue::fld_SchnellwModusClick() {
    if (!isStarted_) return;
    form_.ShowLabelPrintDialog = true;
    isOverflowAccepted_ = hasFailed_ = false;
    RequeueSheetsOrDiscardAll(false);
    const bool isAuto = Mode() == TTicketMode::Automatic;
    if (isAuto) RunReportOutput(form_, nullptr, [this] { SetupSchnellwAuto(); });
    SetSchnellwAutoText(isAuto);
    OnSetUp();
}

// Lets the user confirm printer and sheet, and saves them in the layout's file.
bool TTicketQueue::ConfirmAndSavePrinterSettings(const QString& okText) {
    TZNLabelLayout& layout = form_.LabelLayout;
    form_.LastLabelOK = form_.ShowLabelPrintDialog = false;
    const TFormPtr dialog(CreateForm<TZNLabelPrintDlgForm>(&form_, layout));
    dialog->btn_OK->setText(MLText(okText));
    if (!ConfirmOutput(*dialog.get(), form_.miLabel, true)) return false;
    if (!layout.SavePrinterSettings()) {
        throw EFileError("Datei konnte nicht gespeichert werden", layout.GetLayoutFileName());
    }
    return form_.LastLabelOK = true;
}

void TTicketQueue::SetupSchnellwAuto() {
    if (ConfirmAndSavePrinterSettings("OK")) AnzSchnellwAuto = TicketsPerSheet();
}

void TTicketQueue::SetSchnellwAutoText(bool isSetUp) {
    fld_SchnellwModus->setItemText(int(TTicketMode::Automatic),
                                   isSetUp ? WithCount(AutoCaption, AnzSchnellwAuto)
                                           : MLText(AutoCaption));
}

// --- Printing ---

int TTicketQueue::TicketsPerSheet() const {
    return std::max(1, form_.LabelLayout.AnzReihen * form_.LabelLayout.AnzSpalten);
}

bool TTicketQueue::IsAutomaticSheetDue() const {
    return Mode() == TTicketMode::Automatic && SchnellwListe.size() >= std::max(1, AnzSchnellwAuto);
}

TOutcome TTicketQueue::PrintDueSheets() {
    if (!IsAutomaticSheetDue()) return {};
    if (hasFailed_) return PrintDueSheetsUnattended();
    TOutcome outcome;
    outcome.Ok = PrintSheets(true);
    return outcome;
}

TOutcome TTicketQueue::PrintDueSheetsUnattended() {
    if (!IsAutomaticSheetDue()) return {};
    bool isPrinted = false;
    TOutcome outcome = RunUnattended(LockWait, [&] { isPrinted = PrintSheets(true); });
    outcome.Ok = isPrinted;
    return outcome;
}

void TTicketQueue::Print() {
    RequeueSheetsOrDiscardAll(false);
    if (!SchnellwListe.isEmpty()) PrintSheets(false);
}

bool TTicketQueue::PrintSheets(bool isAutomatic) {
    if (isPrinting_) return true; // the running call prints these tickets too
    const QScopedValueRollback printing(isPrinting_, true);
    const QScopedValueRollback doing(form_.IsDoingLabels, true);
    const bool withDialog = !isAutomatic && form_.ShowLabelPrintDialog;
    std::optional<TAutomaticPrintFiles> files;
    if (isAutomatic) files.emplace();
    hasFailed_ = !RunReportOutput(form_, nullptr, [&] {
        if (withDialog && !ConfirmAndSavePrinterSettings("Drucken")) return;
        form_.OpenTables();
        RefreshTickets();
        while (isAutomatic ? IsAutomaticSheetDue() : !SchnellwListe.isEmpty())
            PrintPdfOrQueueSheet();
    });
    if (!retryTimer_.isActive()) StartSendingSheet();
    ShowCount();
    return !hasFailed_;
}

// Removes the tickets from the list before printing them. So if a runner's result changes while a
// message box is open, he gets another ticket.
void TTicketQueue::PrintPdfOrQueueSheet() {
    TZNLabelPrintout labels(form_.ReportWriter.ListTitel, form_.LabelLayout);
    // The PDF printer asks for a name for each file, so all tickets go into one file.
    const bool isFile = CurrentPrinterName() == PdfPrinterName;
    const QList<TTicket> sheet = SchnellwListe.mid(0, isFile ? -1 : TicketsPerSheet());
    SchnellwListe.remove(0, sheet.size());
    try {
        const QString& printer = form_.LabelLayout.Drucker;
        // Without the print service, tickets would go to a PDF file that nobody prints.
        if (isFile && printer != PdfPrinterName && !DoesPrintServiceAnswer())
            throw EPrinterError(PrinterErrorText(printer).toStdString());
        labels.ShowBox = false;
        labels.KeepQuiet = IsUnattended() || isOverflowAccepted_;
        const QScopedValueRollback<ILabelPrint*> running(form_.LabelPrintout, &labels);
        for (const TTicket& ticket : sheet) {
            labels.WriteNewLabel();
            form_.WriteLabelFields(ticket.IdNr);
        }
        if (isFile) {
            labels.Print();
        } else {
            sheets_.push_back({sheet, labels.CreateJob()});
        }
        if (!labels.KeepQuiet) isOverflowAccepted_ = true;
    } catch (...) {
        for (const TTicket& ticket : std::exchange(SchnellwListe, sheet)) AddSchnellwertung(ticket);
        throw;
    }
}

// --- Handing over ---

void TTicketQueue::StartSendingSheet() {
    if (isSendingSheet_ || sheets_.empty()) return;
    isSendingSheet_ = true;
    auto* const worker = new TDetachedWorker(sheets_.front().Job);
    Connect(worker, &QThread::finished, &retryTimer_,
            [this, error = worker->Error] { HandleSheetSent(*error); });
    worker->start();
}

void TTicketQueue::HandleSheetSent(const std::exception_ptr& error) {
    isSendingSheet_ = false;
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
        return ReportPrintError(text);
    }
    reportedError_.clear();
    sheets_.pop_front();
    ShowCount();
    StartSendingSheet();
}

void TTicketQueue::ReportPrintError(const QString& text) {
    if (std::exchange(reportedError_, text) == text) return;
    OnPrintError(MLText("Schnellwertung nicht gedruckt:") + ' ' + text.simplified());
}

// Waits until all sheets are accepted, one is refused, or the time is over.
void TTicketQueue::AwaitPrinter(std::chrono::milliseconds limit) {
    if (!isSendingSheet_) return;
    const TWaitCursor busy(true);
    const QDeadlineTimer deadline(limit);
    QTimer tick;
    tick.start(50ms);
    while (isSendingSheet_ && !deadline.hasExpired()) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::WaitForMoreEvents);
    }
}

// Turns the composed sheets into waiting tickets again, for another printer or layout. If
// `discards` is true, discards all tickets instead. Keeps a sheet that is being sent.
void TTicketQueue::RequeueSheetsOrDiscardAll(bool discards) {
    QList<TTicket> tickets;
    while (sheets_.size() > (isSendingSheet_ ? 1 : 0)) {
        tickets = sheets_.back().Tickets + tickets;
        sheets_.pop_back();
    }
    for (const TTicket& ticket : std::exchange(SchnellwListe, tickets)) AddSchnellwertung(ticket);
    if (discards) SchnellwListe.clear();
    if (discards && !sheets_.empty()) sheets_.front().Tickets.clear();
    retryTimer_.stop();
    ShowCount();
}
