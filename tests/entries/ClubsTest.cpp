#include "support/entries/EntryWindow.h"

namespace {

class Clubs : public EntryTest {
protected:
    Clubs() {
        AddKat("H21", 3);
        wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
        Altdorf = AddClub("Altdorf", "OLG");
        Bern = AddClub("Bern");
        wk.Set("Teiln", wk.AddTeam("H21", "Altdorf"), {{"ClubNr", Altdorf}});
    }
    void OpenClubs() {
        Open();
        GoTo(TQVMldTeilnehmerForm::vwClub);
    }
    QString Club() { return Stored("Club", "ClubNr;Ort;Abk"); }
    int Altdorf, Bern;
};

} // namespace

TEST_F(Clubs, GetTheNextNumber) {
    wk.Add("Club", {{"ClubNr", BckClubNr}, {"Ort", "Additional Chip"}});
    OpenClubs();
    Press(window, "Ins", "Tab", "Cham", "Enter", "Tab", "Dorf");
    wk.Add("Club", {{"ClubNr", 4}, {"Ort", "Erlen"}}); // on another PC
    Press(window, "Enter", "Esc");
    EXPECT_EQ(Club(), "0 Vakant , 1 Altdorf OLG, 2 Bern , 3 Cham , 4 Erlen , 5 Dorf , "
                      "1000000 Additional Chip ");
}

TEST_F(Clubs, InvalidClubsAreNotSaved) {
    const QString before = Club();
    struct TCase {
        int Club;
        const char* Column;
        const char* Text;
        const char* Mark;
    };
    const TCase cases[] = {
        {1, "ClubNr", "Del", "Eingabe fehlt"},
        {1, "Ort", "Del", "Eingabe fehlt"},
        {1, "ClubNr", "2", "Club-Nr. schon vorhanden"},
        {1, "ClubNr", "9", "Verein wird noch verwendet"},
        {2, "Ort", "OLG Altdorf", "Verein schon vorhanden"},
        {0, "ClubNr", "9", "Die Nummer des Vakant-Vereins darf nicht veraendert werden."},
    };
    OpenClubs();
    for (const TCase& c : cases) {
        SCOPED_TRACE(QString("%1 %2").arg(c.Column, c.Text).toStdString());
        View().FocusRecord(View().FindRecord("ClubNr", c.Club));
        Type(c.Column, c.Text, "Enter");
        EXPECT_EQ(Marks(), QStringList(c.Mark));
        EXPECT_EQ(Focused(), c.Column);
        EXPECT_EQ(Club(), before);
        Press(window, "Esc");
    }
    View().FocusRecord(View().FindRecord("ClubNr", Bern));
    Type("ClubNr", "9", "Enter"); // an unused club
    EXPECT_EQ(wk.Value("Club", 9, "Ort"), "Bern");
}

TEST_F(Clubs, VacantClubIsRenamedOnlyAfterAQuestion) {
    OpenClubs();
    View().FocusRecord(View().FindRecord("ClubNr", 0));
    AnswerNextBox("Nein");
    Type("Ort", "Frei", "Enter");
    EXPECT_EQ(wk.Value("Club", 0, "Ort"), "Vakant");
    AnswerNextBox("Ja");
    Press(window, "Enter");
    EXPECT_EQ(wk.Value("Club", 0, "Ort"), "Frei");
    AnswerNextBox("Ja");
    AnswerNextBox("Enter");
    Press(window, "Ctrl+Del");
    EXPECT_EQ(ShownBoxes().last(), "Der Vakant-Verein darf nicht geloescht werden.");
}

TEST_F(Clubs, AreDeletedWithTheirAddresses) {
    wk.Set("Club", Altdorf, {{"AdressIdNr1", wk.Add("Adress", {{"Ort", "Altdorf"}})}});
    wk.Set("Club", Bern,
           {{"AdressIdNr2", wk.Add("Adress", {{"Ort", "Bern"}})}, {"SG1", 68.4}, {"SGAnz2", 3}});
    OpenClubs();
    for (const int club : {Altdorf, Bern}) {
        View().FocusRecord(View().FindRecord("ClubNr", club));
        AnswerNextBox("Ja");
        if (club == Altdorf) AnswerNextBox("Enter"); // a team belongs to this club
        Press(window, "Ctrl+Del");
    }
    EXPECT_TRUE(ShownBoxes().last().endsWith("1 Zahlung (68,40 €), 3 Sondergebuehren"));
    EXPECT_EQ(Club(), "0 Vakant , 1 Altdorf OLG");
    EXPECT_EQ(Stored("Adress", "Ort"), "Altdorf");
}
