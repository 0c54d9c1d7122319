#include "entries/reports/EntryReports.h"
#include "entries/reports/QVRptMldClubAdressen.h"
#include "entries/reports/QVRptMldClubs.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

// Two clubs: Altdorf with a first and a third address, Bern without addresses.
class ReportClubs : public EntryReportTest {
protected:
    const int Anna = WK.Add("Adress", {{"Name", "Meier"},
                                       {"Vorname", "Anna"},
                                       {"PLZ", "8050"},
                                       {"Ort", "Chur"},
                                       {"Strasse", "Seeweg 3; links"}});
    const int Jan = WK.Add("Adress", {{"Name", "Huber"}, {"PLZ", "12345"}, {"Ort", "Zug"}});
    const int Altdorf = WK.Add("Club", {{"Ort", "Altdorf"},
                                        {"Abk", "OLG"},
                                        {"Num1", 0},
                                        {"Text2", "Gast"},
                                        {"AdressIdNr1", Anna},
                                        {"AdressIdNr3", Jan}});
    const int Bern = WK.Add("Club", {{"Ort", "Bern"}, {"AdressIdNr1", 99}});
    const int Zusatzchips = WK.Add("Club", {{"ClubNr", BckClubNr}, {"Ort", "Zusatzchips"}});
};

TEST_F(ReportClubs, ListsClubsWithTheSelectedAddresses) {
    auto* form = Open<TQVRptMldClubsForm>();
    EXPECT_THAT(Column("Ort"), ElementsAre("Altdorf", "Bern"));
    EXPECT_THAT(Lines({6, 57, 58, 40, 44}),
                ElementsAre("1|Altdorf|OLG|0|Gast", "+||||", "2|Bern|||", "+||||"));

    Click(form->fld_ShowAdresse2);
    Press(form, "F5");
    EXPECT_THAT(Lines({59, 145, 8}),
                ElementsAre("||", "+Club_Address1|Anna Meier|Chur", "+Club_Address2||", "||",
                            "+Club_Address1||", "+Club_Address2||"));
    std::vector<int> idNrs;
    for (const TReportZeile& zeile : form->ReportWriter.ZeilenListe) {
        if (zeile.zTyp > ztListe) idNrs.push_back(zeile.IdNr);
    }
    EXPECT_THAT(idNrs, ElementsAre(Altdorf, Anna, 0, Bern, 0, 0));

    Click(form->fld_ShowAdresse1);
    form = Reopen<TQVRptMldClubsForm>();
    EXPECT_FALSE(form->fld_ShowAdresse1->isChecked());
    EXPECT_TRUE(form->fld_ShowAdresse2->isChecked());
    EXPECT_THAT(Lines({59}), ElementsAre("", "+Club_Address2", "", "+Club_Address2"));
}

TEST_F(ReportClubs, EachSelectedAddressGetsALabel) {
    auto* form = Open<TQVRptMldClubsForm>();
    Click(form->fld_ShowAdresse1);
    Click(form->fld_ShowAdresse2);
    Click(form->fld_ShowAdresse3);
    EXPECT_THAT(Label(Altdorf),
                IsSupersetOf({"12=Pokal", "2=OLG Altdorf", "40=0", "44=Gast", "59.1=Club_Address2",
                              "59.2=Club_Address3", "144.2=Huber"}));
    EXPECT_FALSE(Label(Altdorf).contains("144.1="));
}

TEST_F(ReportClubs, ClubsWithoutAnAddressGetNoAddressLabel) {
    struct : TSampleLabel {
        int Count = 0;
        void WriteNewLabel() override { ++Count; }
    } sample;
    WK.Add("Club", {{"ClubNr", VakantClubNr}, {"Ort", "Vakant"}});
    auto* form = Open<TQVRptMldClubsForm>();
    const auto count = [&](int feldId) {
        form->LabelLayout.FeldListe = {{.FeldId = feldId}};
        const QScopedValueRollback<ILabelPrint*> printing(form->LabelPrintout, &sample);
        form->OpenTables();
        form->WriteLabels();
        form->CloseTables();
        return std::exchange(sample.Count, 0);
    };
    EXPECT_EQ(count(Feld::Strasse), 1);
    EXPECT_EQ(count(Feld::Verein), 2); // labels without an address include Bern
}

TEST_F(ReportClubs, ExportsThreeAddresses) {
    Open<TQVRptMldClubsForm>();
    const auto lines = Export({Altdorf});
    EXPECT_EQ(lines[0][0], "QV0004");
    EXPECT_EQ(lines[0].size(), lines[1].size());
    const auto column = [&](const QString& head) { return lines[1][lines[0].indexOf(head)]; };
    EXPECT_EQ(column("Strasse1"), "Seeweg 3; links");
    EXPECT_EQ(column("Adr. Nachname2"), "");
    EXPECT_EQ(column("Adr. Nachname3"), "Huber");
}

// --- One address for each line ---

TEST_F(ReportClubs, ListsAddresses) {
    Open<TQVRptMldClubAdressenForm>();
    EXPECT_THAT(Row(0), ElementsAre("1", "Altdorf", "OLG", "", "Club_Address1", "Meier", "Anna",
                                    "      8050", "Seeweg 3; links", "Chur", "", ""));
    EXPECT_THAT(Column("PLZ"), ElementsAre("      8050", "     12345"));
    EXPECT_THAT(Lines({2, 59, 145, 19, 8}),
                ElementsAre("OLG Altdorf|Club_Address1|Anna Meier|8050|Chur",
                            "OLG Altdorf|Club_Address3|Huber|12345|Zug"));
    EXPECT_THAT(Label(Jan), IsSupersetOf({"12=Pokal", "59=Club_Address3", "144=Huber", "6=1"}));
    EXPECT_THAT(Label(99), ElementsAre());
}

TEST_F(ReportClubs, AddressesAreSelectedByType) {
    auto* form = Open<TQVRptMldClubAdressenForm>();
    const auto choose = [&](int index) {
        form->fld_SelectAdressTyp->setFocus();
        Press(form->fld_SelectAdressTyp, "Down");
        QAbstractItemView* const list = form->fld_SelectAdressTyp->view();
        ClickAt(list->viewport(), list->visualRect(list->model()->index(index, 0)).center());
        Press(list, "Esc");
        Press(form, "F5");
    };
    choose(3);
    EXPECT_EQ(form->fld_Anz->Caption(), "1/2");
    EXPECT_THAT(Lines({144}), ElementsAre("Huber"));
    choose(0);
    EXPECT_THAT(Lines({144}), ElementsAre("Meier", "Huber"));
}

TEST_F(ReportClubs, AddressesAreSortedLikeTheClubs) {
    WK.Set("Club", Bern, {{"AdressIdNr1", WK.Add("Adress", {{"Name", "Moser"}})}});
    auto* form = Open<TQVRptMldClubAdressenForm>();
    ClickHead("Club");
    EXPECT_THAT(Column("Name"), ElementsAre("Meier", "Huber", "Moser"));
    ClickHead("Club");
    EXPECT_EQ(Column("Name")[0], "Moser");
    EXPECT_EQ(form->tvReportAuswahl->Column("Abk").SortOrder(), soDescending);
    ClickHead("Name");
    EXPECT_THAT(Column("Name"), ElementsAre("Huber", "Meier", "Moser"));

    WK.Set("Club", Altdorf, {{"AdressIdNr3", {}}});
    const auto lines = Export({Anna, Jan});
    EXPECT_EQ(lines[0].mid(0, 3).join('|'), "QV0005|Adr. Bezeichnung|Adr. Nachname");
    EXPECT_EQ(lines[1].mid(0, 3).join('|'), "|Club_Address1|Meier");
    Click(form->btn_RefreshAuswahl);
    EXPECT_THAT(Column("Name"), ElementsAre("Meier", "Moser"));
    const QStringList gone = Export({Jan})[1];
    EXPECT_EQ(gone.mid(0, 3).join('|'), "||Huber");
    EXPECT_EQ(gone.size(), lines[0].size());
    EXPECT_EQ(gone[lines[0].indexOf("Ort")], "");
}
