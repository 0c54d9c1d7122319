// Starts the real main window with all windows registered, a notebook's screen of 1366 x 768, fresh
// settings and a small competition.
//
//     class Entries : public ProgramTest {};
//     Start(English);
//     auto* window = Open<TQVMldTeilnehmerForm>("miMldTeilnehmer");
//
// The competition has the classes H21 (3 legs) and D21 (2 legs), the clubs Altdorf, Bern and Cham
// with a team in each class, their runners with SportIdent chips, and times for most of them.
// Change the competition and AppCfg before Start().
#pragma once

#include "shell/QVMain.h"
#include "support/data/Competition.h"
#include "support/framework/Eventually.h"

enum TLanguage { German = 2, English = 3 }; // columns of the text table

// Scrolls to the control and clicks it. If the mouse can't reach it, fails the test and returns
// false.
bool ClickLikeAPerson(QWidget* control);

// Opens the menu that has the entry, then clicks the entry.
void ChooseInMenu(TQVMainForm& main, const QString& entry);

// An alias of Eventually() for tools outside of this source tree.
inline bool WaitUntil(const std::function<bool()>& condition) {
    return Eventually(condition);
}

class ProgramTest : public testing::Test {
public:
    // Does what the program does once at its start. Tests needn't call it.
    static void SetUpProgram();

    void AddArchive(); // with a class, club and runner; selects it
    void UseDaze();    // sets the competition's chip system to Daze

    Competition Wk;
    const QString Verz;
    QPointer<TQVMainForm> Main;

protected:
    ProgramTest();
    ~ProgramTest() override;

    void Start(TLanguage language = German);
    void Stop();

    void Choose(const QString& entry); // a menu entry
    // Chooses the menu entry and returns the work or report window that it opens, or nullptr.
    template <class Form = TZNForm>
    Form* Open(const QString& entry) {
        Choose(entry);
        const auto forms = Main->FindOpenForms();
        return forms.empty() ? nullptr : dynamic_cast<Form*>(forms.back().data());
    }
};
