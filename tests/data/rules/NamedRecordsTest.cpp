/*
 * Checks how clubs are found by number, abbreviation and name, how a free club number is chosen
 * and how placeholder names are recognised. All the club searches share one open cursor, which is
 * refreshed before clubs added later are looked up.
 */
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/VakantClub.h"
#include "support/data/Competition.h"

TEST(NamedRecords, VacantPlacesAreRecognisedInAllLanguages) {
    for (const char* name : {"Vakant", "Vacant"}) EXPECT_TRUE(IsVakantName(name)) << name;
    EXPECT_FALSE(IsVakantName("Altdorf"));
}

TEST(NamedRecords, ClubsAreComparedByNumberAndNameOrByName) {
    const Competition wk = Competition::With();
    wk.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    wk.Add("Club", {{"ClubNr", 1}, {"Ort", "Altdorf"}, {"Abk", "OLG"}});
    wk.Add("Club", {{"ClubNr", 2}, {"Ort", "Bern"}});
    wk.Add("Club", {{"ClubNr", 3}, {"Ort", "Bern"}, {"Abk", "OLV"}});
    wk.Add("Club", {{"ClubNr", 4}, {"Ort", "Orientierungslaufgruppe Oberes"}}); // gets cut
    wk.Add("Club", {{"ClubNr", 5}, {"Ort", "Orientierungslaufgruppe Unten"}, {"Abk", "OLG"}});
    wk.Add("Club", {{"ClubNr", 6}, {"Ort", "Grünwald"}, {"Abk", "SV"}});
    wk.Add("Club", {{"ClubNr", 7}, {"Ort", "SK Neuenkirchen Süd"}});
    TKarteiTable clubDB = wk.Table("Club");
    clubDB.Open();
    // A number decides only if the name fits: 1 with Bern finds club 2, but 3 with Bern finds the
    // second Bern. The abbreviation may be part of the name, and a wrong one, such as TSV for SV,
    // finds nothing. Club 4 holds only the first 30 characters of the name searched for.
    const struct {
        int Nr;
        const char *Abk, *Ort;
        std::optional<int> Club;
    } cases[]{
        {1, "OLG", "Altdorf", 1},
        {1, "", "olg altdorf", 1},
        {1, "", "Altdorf", 1},
        {1, "", "", 1},
        {9, "", "", {}},
        {-1, "", "", {}},
        {1, "", "Bern", 2},
        {3, "", "Bern", 3},
        {2, "", "OLV Bern", 3},
        {-1, "OLG", "Altdorf", 1},
        {1, "", "Super Fast Orienteers", {}},
        {0, "", "Cham", {}},
        {9, "", "Orientierungslaufgruppe Oberes Reusstal", 4},
        {5, "", "OLG Orientierungslaufgruppe Unten", 5},
        {-1, "", "OLG Orientierungslaufgruppe Unten", 5},
        {6, "", "SV Gruenwald", 6},
        {-1, "", "SV Gruenwald", 6},
        {-1, "SV", "GRUENWALD", 6},
        {-1, "TSV", "Gruenwald", {}},
        {-1, "SK", "Neuenkirchen Sued", 7},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(LocateNamedClub(clubDB, c.Nr, c.Abk, c.Ort), c.Club) << c.Nr << c.Abk << c.Ort;
    }
    // 9 is free and is kept. 1 is taken, so the number after the highest, 7, is used. In the last
    // call the list excludes 8, which leaves 9.
    EXPECT_EQ(UnusedClubNr(clubDB, 9), 9);
    EXPECT_EQ(UnusedClubNr(clubDB, 1), 8);
    EXPECT_EQ(UnusedClubNr(clubDB, -1, {7, 8}), 9);
    wk.Add("Club", {{"ClubNr", 8}, {"Ort", "TuS Gießen"}});
    wk.Add("Club", {{"ClubNr", 9}, {"Ort", "Meissen"}});
    clubDB.Refresh();
    EXPECT_EQ(LocateNamedClub(clubDB, -1, "", "TuS Giessen"), 8);
    EXPECT_EQ(LocateNamedClub(clubDB, -1, "", "Meißen"), 9);
}
