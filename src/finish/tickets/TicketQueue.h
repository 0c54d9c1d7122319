// The tickets ("Schnellwertung") that a report window still has to print, one label for each
// runner. They are printed when the user asks, or automatically as soon as they fill a sheet.
//
// The queue adds the choice of a TTicketMode to the window's settings, and uses the menu item for
// labels to print tickets. The window fills a ticket in its WriteLabelFields (TicketFields.h), and
// calls:
//
//     TTicketQueue Tickets{*this, FormSettings};
//     void AfterVisible() override { Tickets.Start(); }
//     void DoLabels() override { Tickets.Print(); }
//     void CloseQuery(bool& canClose) override { Tickets.AskAndPrintOrDiscard(canClose); }
//     … Tickets.Add(idNr, laeufer); Tickets.PrintDueSheets();   // after each result
//
// A ticket belongs to a person, not to a table record: on a leg with extra runners, the record may
// contain another runner by the time the ticket is printed.
//
// Each sheet is a print job. Its tickets leave the queue when the printer has accepted the sheet.
// Another thread sends the sheets, so that the window stays usable if the print service doesn't
// answer. PDF files are written without this thread.
#pragma once

#include "data/rules/Strecken.h"
#include "reports/window/BaseReport.h"

#include <deque>

enum class TTicketMode { None, Queue, Automatic };

class TTicketQueue {
public:
    TTicketQueue(TBaseReportForm& form, TBoundSettings& settings);
    TTicketQueue(const TTicketQueue&) = delete;

    TZNGroupbox* gb_Schnellwertung;
    TZNCombobox* fld_SchnellwModus;
    TEvent<> OnSetUp; // the user has set up the printing, so the focus can go back

    // Called if the printer has refused a sheet. The sheet is sent again every few seconds, but the
    // same error is only reported again after a sheet has succeeded.
    TEvent<const QString&> OnPrintError;

    // Returns the window's own table, which is open while tickets are written.
    std::function<TKarteiTable&()> TeilnStDB;

    TTicketMode Mode() const;
    int Count() const; // includes tickets that the printer hasn't accepted yet

    // In the automatic mode, asks the user to confirm printer and sheet. If there is no printer,
    // sets the mode None. If the print service doesn't answer, sets the mode Queue.
    void Start();

    // Adds a ticket for this runner, unless he has a waiting one or the mode is None.
    void Add(int idNr, const TPersonKey& laeufer);

    // In the automatic mode, prints the full sheets. Shows a message only when composing a sheet
    // fails for the first time. Never throws.
    TOutcome PrintDueSheets();
    TOutcome PrintDueSheetsUnattended(); // never shows a message

    // Prints all tickets. Shows the print dialog the first time after the mode or layout has
    // changed. Shows a message if it fails, and never throws.
    void Print();

    // Prints or discards the waiting tickets, as the user decides. Sets `canClose` to false if
    // printing fails.
    void AskAndPrintOrDiscard(bool& canClose);

private:
    struct TTicket {
        int IdNr;
        TPersonKey Laeufer;
        bool operator==(const TTicket&) const = default;
    };
    void AddSchnellwertung(const TTicket& ticket);
    void RefreshTickets();
    void ShowCount();
    void fld_SchnellwModusClick();
    bool ConfirmAndSavePrinterSettings(const QString& okText);
    void SetupSchnellwAuto();
    void SetSchnellwAutoText(bool isSetUp);
    int TicketsPerSheet() const;
    bool IsAutomaticSheetDue() const;
    bool PrintSheets(bool isAutomatic);
    void PrintPdfOrQueueSheet();
    void StartSendingSheet();
    void HandleSheetSent(const std::exception_ptr& error);
    void ReportPrintError(const QString& text);
    void AwaitPrinter(std::chrono::milliseconds limit);
    void RequeueSheetsOrDiscardAll(bool discards);

    TBaseReportForm& form_;
    // A sheet of tickets that the printer hasn't accepted yet. The first sheet in sheets_ is being
    // sent.
    struct TSheet {
        QList<TTicket> Tickets;
        std::function<void()> Job;
    };

    QList<TTicket> SchnellwListe;
    std::deque<TSheet> sheets_;
    bool isSendingSheet_ = false;
    QTimer retryTimer_;
    int AnzSchnellwAuto = 0; // tickets for one automatic print; 0: each at once
    bool isStarted_ = false;
    bool isPrinting_ = false;
    bool isOverflowAccepted_ = false; // the user has accepted that fields don't fit on the label
    bool hasFailed_ = false;          // the last sheet couldn't be composed
    QString reportedError_;
};
