// Messages between the main window and the other windows. Windows reach the main window by
// MainForm():
//     SendMsg(MainForm(), TOpenReportMsg(4010001));
#pragma once

#include "framework/controls/forms/Messages.h"

// --- To the main window ---

// Opens the protocol or report with this code. If it is already open, but would have other contents
// now, closes it first.
struct TOpenReportMsg : TZNMessageOf<0x405> {
    explicit TOpenReportMsg(int code) : Code(code) {}
    int Code;
};

// Opens the window that e-mails the files that `report` has just written, one for each club.
struct TSendMailsMsg : TZNMessageOf<0x409> {
    TSendMailsMsg(int code, QWidget* report) : Code(code), Report(report) {}
    int Code;
    QPointer<QWidget> Report;
};

// Read cards were evaluated again. The main window passes this message on to all windows that show
// cards.
struct TCheckUpdateMsg : TZNMessageOf<0x40A> {};

// A window with live results has closed. Send this with PostMsg().
struct TLiveErgGoneMsg : TZNMessageOf<0x416> {};

// --- What the main window wants of windows ---

// The interface of all work and report windows.
class IFensterForm {
public:
    // Called before the program ends. Asks the user the same questions as closing the window, and
    // returns whether the window may close. If so, closing doesn't ask again.
    virtual bool ConfirmClose() = 0;
    // Called if the program doesn't end after all.
    virtual void ResetCloseConfirmation() = 0;

protected:
    ~IFensterForm() = default;
};

// The window that e-mails what a report has written.
class IMailForm {
public:
    virtual void SetQuellReport(const QString& title, QWidget* report, bool isClubReport) = 0;

protected:
    ~IMailForm() = default;
};
