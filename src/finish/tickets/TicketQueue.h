// The tickets ("Schnellwertung") that a report window has yet to print: one label for each runner,
// printed when the user asks, or by themselves as soon as they fill a sheet.
//
// It is a member of the window. It brings the group with the mode into the settings, has the mode
// remembered, and takes the label item of the menu over. The window fills a ticket in its
// WriteLabelFields (TicketFields.h), and calls:
//
//     TTicketQueue Tickets{*this, FormSettings};
//     void AfterVisible() override { Tickets.Start(); }
//     void DoLabels() override { Tickets.Print(); }
//     void CloseQuery(bool& canClose) override { canClose = Tickets.ConfirmClose(); }
//     … Tickets.Add(idNr, laeufer); Tickets.PrintFullSheets();   // after each result
//
// They are for persons: on a leg with extra runners somebody else may have the record when they are
// printed.
//
// Each sheet is a job of its own, and its tickets leave the queue only when the printer has taken
// it. Sheets are composed here and handed over beside the main thread, in their order: a print
// service that doesn't answer holds up nothing else. Only a PDF file is written at once.
#pragma once

#include "data/rules/Strecken.h"
#include "reports/window/BaseReport.h"

#include <deque>

enum class TTicketMode { None, Queue, Automatic };

class TTicketQueue {
public:
    TTicketQueue(TBaseReportForm& form, TBoundSettings& settings); // the window and its own
    TTicketQueue(const TTicketQueue&) = delete;

    TZNGroupbox* gb_Schnellwertung;
    TZNCombobox* fld_SchnellwModus;
    TEvent<> OnSetUp; // the user is done with mode, layout and dialog: the focus can go back

    // The printer has refused a sheet, which is offered to it again every few seconds. The text is
    // for people, and told once until a sheet gets through.
    TEvent<const QString&> OnPrintError;

    // The form's own, which is open while tickets are written.
    std::function<TKarteiTable&()> TeilnStDB;

    TTicketMode Mode() const;
    int Count() const; // with those that the printer hasn't taken yet

    // The automatic mode that was chosen before asks for printer and sheet. Without a printer there
    // are no tickets until somebody chooses a mode; where the print service doesn't answer they
    // wait.
    void Start();

    // Of a runner and the record that he has now, unless he has one waiting or the mode is without
    // tickets. Prints nothing and lets no events through.
    void Add(int idNr, const TPersonKey& laeufer);

    // The full sheets of the automatic mode; never raises. A failure to compose them is told in a
    // box. After that it is tried again without one each time, and the outcome says whether it
    // still fails.
    TOutcome PrintFullSheets();
    TOutcome PrintFullSheetsUnattended(); // never a box

    // All of them, with the dialog the first time after a change of mode or layout. Tells what goes
    // wrong, and never raises.
    void Print();

    // Offers to print those that wait. False when the user wants them and they weren't printed.
    bool ConfirmClose();

private:
    struct TTicket {
        int IdNr;
        TPersonKey Laeufer;
        bool operator==(const TTicket&) const = default;
    };
    void AddSchnellwertung(const TTicket& ticket);
    void UpdateTicketRunners();
    void ShowCount();
    void fld_SchnellwModusClick();
    bool ConfirmSheet(const QString& button);
    void SetupSchnellwAuto();
    void SetSchnellwAutoText(bool isSetUp);
    int TicketsPerSheet() const;
    bool HasFullSheet() const;
    bool PrintSheets(bool onlyDue);
    void ComposeSheet();
    void SendSheetToPrinter();
    void HandleSheetSent(const std::exception_ptr& error);
    void ReportPrintError(const QString& text);
    void AwaitPrinter(std::chrono::milliseconds limit);
    void RequeueSheets(bool drop);

    TBaseReportForm& form_;
    // Composed, and not taken yet by the printer, which is being asked to take the first one.
    struct TSheet {
        QList<TTicket> Tickets;
        std::function<void()> Job;
    };

    QList<TTicket> SchnellwListe;
    std::deque<TSheet> sheets_;
    bool isSendingSheet_ = false;
    QTimer retryTimer_;
    int AnzSchnellwAuto = 0; // so many are printed by themselves; 0: each at once
    bool isStarted_ = false;
    bool isPrinting_ = false;
    bool isOverflowAccepted_ = false; // that fields don't fit on it has been agreed to
    bool hasFailed_ = false;    // the last printing
    QString reportedError_;     // told already
};
