// The whole program as an organiser has it: the real main window with all windows registered, on a
// notebook's screen of 1366 x 768, with fresh settings and a small competition that was open last.
//
//     class Entries : public ProgramTest {};
//     Start(English);
//     auto* window = Open<TQVMldTeilnehmerForm>("miMldTeilnehmer");
//
// The competition has the classes H21 (3 legs) and D21 (2 legs), the clubs Altdorf, Bern and Cham
// with a team in each class, their runners with SportIdent chips, and times for most of them. A
// test adds to it and changes AppCfg() before Start.
#pragma once

#include "shell/QVMain.h"
#include "support/data/Competition.h"
#include "support/framework/Eventually.h"

enum TLanguage { German = 2, English = 3 }; // the columns of the text table

// Scrolls to the control and clicks it. False, and the test has failed, when the mouse can't reach
// it.
bool ClickLikeAPerson(QWidget* control);

// Clicks the menu that has the entry, then the entry.
void ChooseInMenu(TQVMainForm& main, const QString& entry);

// The name by which tools outside of this tree know it.
inline bool WaitUntil(const std::function<bool()>& isSo) {
    return Eventually(isSo);
}

class ProgramTest : public testing::Test {
public:
    // What the program does once at its start. Tests needn't call it.
    static void SetUpProgram();

    void AddArchive(); // with one class, club and runner, as the one that was open last
    void UseDaze();    // as the competition's chip system

    Competition Wk;
    const QString Verz;
    QPointer<TQVMainForm> Main;

protected:
    ProgramTest();
    ~ProgramTest() override;

    void Start(TLanguage language = German);
    void Stop();

    void Choose(const QString& entry); // in the menu
    // Chooses the entry and returns the work or report window that it opens, or null.
    template <class Form = TZNForm>
    Form* Open(const QString& entry) {
        Choose(entry);
        const auto forms = Main->FindOpenForms();
        return forms.empty() ? nullptr : dynamic_cast<Form*>(forms.back().data());
    }
};
