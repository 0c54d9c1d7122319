#include "archive/clubcopy/QVRptArchivClubKopieren.h"
#include "support/archive/Archive.h"
#include "support/engine/SecondProcess.h"
#include "support/imports/ImportRun.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const TPeerAction lockTable("lockTable", [](const TPeerArguments& arguments) {
    // Keeps the lock until the process ends.
    static auto* const engine = new TKarteiEngine;
    InitDBEngine();
    static auto* const table = new TKarteiTable(arguments[0].c_str(), arguments[1].c_str());
    table->Open();
    table->LockTable();
    return std::string(engine ? "yes" : "no");
});

class ClubCopy : public ImportTest {
protected:
    void OpenCopy() { Open<TQVRptArchivClubKopierenForm>(TImportHandler(IniName(8160001))); }
    void Copy() {
        AnswerNextBox("Ja");
        OpenCopy();
    }
    QStringList Clubs() const { return Records("Club", {"ClubNr", "Ort"}); }
    // Returns the protocol without the line that says how long copying took.
    QStringList Told() const {
        QStringList lines = Protokoll();
        lines.removeIf([](const QString& line) { return line.startsWith("Zeit: "); });
        return lines;
    }

    const Archive Archiv{WK, "Kader"};
    const int Altdorf = Archiv.AddClub("Altdorf", "OLG", {{"ClubNr", 30}, {"Region", "Uri"}});
    const int Former = WK.Add("Club", {{"ClubNr", 7}, {"Ort", "Bern"}});
};

} // namespace

TEST_F(ClubCopy, AddsNewAndCompletesKnownClubs) {
    const auto adresse = [&](const char* name) {
        return Archiv.Add("ArAdress", {{"Name", name}, {"Tel", "041"}});
    };
    Archiv.Set("ArClub", Altdorf, {{"AdressIdNr1", adresse("Meier")}, {"AdressIdNr3", 99}});
    Archiv.AddClub("Cham", "", {{"ClubNr", Former}, {"AdressIdNr2", adresse("Moser")}});
    WK.Set("Club", Former, {{"SG1", 50.0}, {"Region", "BE"}});
    const int known =
        WK.Add("Club", {{"Ort", "Altdorf"},
                        {"Abk", "OLG"},
                        {"Nat", "SUI"},
                        {"SG1", 120.0},
                        {"AdressIdNr1", WK.Add("Adress", {{"Name", "Meier"}, {"EMail", "m@x"}})}});
    for (const int clubNr : {known, Former}) WK.Add("Teiln", {{"ClubNr", clubNr}});

    Copy();
    const QStringList clubs{"7||Bern||BE|50", "8|OLG|Altdorf|SUI|Uri|120", "90001||Cham|||0"};
    const auto stored = [&] {
        return Records("Club", {"ClubNr", "Abk", "Ort", "Nat", "Region", "SG1"});
    };
    EXPECT_EQ(stored().filter("Bern") + stored().filter("Altdorf"), clubs.first(2));
    EXPECT_EQ(stored().size(), 3);
    EXPECT_THAT(Records("Adress", {"Name", "Tel", "EMail"}),
                ElementsAre("Meier|041|m@x", "Moser|041|"));
    EXPECT_EQ(Records("Teiln", {"ClubNr"}), QStringList({"8", "7"}));
    EXPECT_THAT(Told(), testing::IsSupersetOf({"\001Archiv: Kader", "\001Wettkampf: Pokal",
                                               "     Anzahl Vereine vorher: 2", "Anzahl Vereine: 2",
                                               "Vereine|1|1|0"}));

    const QStringList before = Records("Club") + Records("Adress");
    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_EQ(Records("Club") + Records("Adress"), before);
}

// The archive may have an old address.
TEST_F(ClubCopy, NamesTheClubsWhoseAddressChanges) {
    const auto adresse = [](const char* street) -> Competition::TValues {
        return {{"Name", "Meier"}, {"Strasse", street}};
    };
    WK.Set("Club", Former, {{"AdressIdNr1", WK.Add("Adress", adresse("Neugasse 1"))}});
    Archiv.AddClub("Bern", "", {{"AdressIdNr1", Archiv.Add("ArAdress", adresse("Altgasse 9"))}});
    Archiv.Set("ArClub", Altdorf, {{"AdressIdNr1", Archiv.Add("ArAdress", adresse("Dorf 2"))}});
    Copy();
    const QString changed = "Vereins-Adressen: Geaendert";
    EXPECT_THAT(Told(), testing::IsSupersetOf<QString>({changed + "|1||", "     7 Bern"}));
    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_THAT(Told().filter(changed), testing::IsEmpty());
}

TEST_F(ClubCopy, LeavesSpecialClubsUnchanged) {
    WK.Add("Club", {{"ClubNr", VakantClubNr}, {"Ort", "Frei"}});
    Archiv.AddClub("Vereinslos", "", {{"ClubNr", 0}});
    Archiv.AddClub("Zug", "SV", {{"ClubNr", BckClubNr}});
    Copy();
    EXPECT_THAT(Clubs(), ElementsAre("0|Frei", "7|Bern", "30|Altdorf"));
}

TEST_F(ClubCopy, ChangesNothingWhileAnotherPCWritesClubs) {
    TSecondProcess other;
    ASSERT_EQ(other.Call("lockTable", {WK.Verz().toStdString(), Club::Table}), "yes");
    AnswerNextBox("Ja");
    AnswerNextBox("OK");
    OpenCopy();
    EXPECT_FALSE(window);
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), HasSubstr("exclusiver Zugriff"));
    EXPECT_THAT(Clubs(), ElementsAre("7|Bern"));
    other.Kill();
}
