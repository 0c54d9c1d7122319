// What windows and the main window tell each other. Windows reach it as MainForm():
//     SendMsg(MainForm(), TOpenReportMsg(4010001));
//
// Further messages are in controls/forms/Messages.h: TAfterVisibleMsg, with which the main window
// begins a new work or report window, and TCloseSubMenusMsg.
#pragma once

#include "framework/controls/forms/Messages.h"

// --- To the main window ---

// Opens the protocol or report with that code, such as the check that a work window offers. One
// that is open already closes first where the new one has other contents.
struct TOpenReportMsg : TZNMessageOf<0x405> {
    explicit TOpenReportMsg(int code) : Code(code) {}
    int Code;
};

// Opens the window that e-mails the files which this report has just written, one for each club.
struct TSendMailsMsg : TZNMessageOf<0x409> {
    TSendMailsMsg(int code, QWidget* report) : Code(code), Report(report) {}
    int Code;
    QPointer<QWidget> Report;
};

// Read cards were evaluated again. The main window passes it on to all windows that show them.
struct TCheckUpdateMsg : TZNMessageOf<0x40A> {};

// A window with live results has gone. Post it.
struct TLiveErgGoneMsg : TZNMessageOf<0x416> {};

// --- What the main window wants of windows ---

// Each work and report window is one.
class IFensterForm {
public:
    // The program is about to end: may this window close? It asks the user what it would ask when
    // it is closed. One that agreed isn't asked again by its own closing.
    virtual bool ConfirmClose() = 0;
    // The program goes on: its closing asks again.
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
