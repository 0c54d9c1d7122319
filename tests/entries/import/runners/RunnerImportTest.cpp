// Imports names, cards and addresses of existing teams.
#include "entries/import/RoundTrip.h"
#include "entries/import/runners/QVMldImportChipnr.h"
#include "entries/import/runners/QVRptMldImportChipnr.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

// --- Names ---

class NameImport : public RoundTripTest {
protected:
    void Import(const QString& file, const QString& ident = "StartNr") {
        TImportHandler settings = Settings(2150001, file, "QV0018_V12");
        settings.ImportIdentField = ident;
        Run<TQVRptMldImportStreckenForm>(settings);
    }
    QString Lines(const QByteArrayList& lines) const {
        return CSV("QV0018_V12;\n" + lines.join('\n'));
    }
    static QByteArray Line(const QByteArray& team, const QByteArray& leg, const QByteArray& name,
                           const QByteArray& chip = {}, const QByteArray& place = {}) {
        return ';' + team + ";;;" + leg + ';' + name + ";;;;;;;;" + chip + ";;;;;;;;;" + place;
    }
};

TEST_F(NameImport, TheLegExportCanBeImported) {
    const QString file = ExportLegs();
    const QByteArray before = ReadWholeFile(file);
    Empty({"TeilnSt", "Adress"});
    Import(file, "EntryIdNr");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Laeufers|1|6|0", "Teilnehmer-Adressen|1|0|0"}));
    EXPECT_EQ(ReadWholeFile(ExportLegs()), before);
}

TEST_F(NameImport, ReadsAnEntryList) {
    const QString file = ExportTeams(TExportTyp::XML3);
    WK.Set("TeilnSt", 4, {{"Name", "Alt"}, {"ChipNr", 9}, {"MietChip", false}});
    Import(file, "EntryIdNr");
    EXPECT_EQ(Records("TeilnSt", {"Name", "ChipNr"})[3], "Roth|502");
}

// The XML list that the program exports has no bib numbers. Teams entered at the desk have no entry
// id either.
TEST_F(NameImport, FindsTeamsByTheirOtherData) {
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    const QString file = ExportTeams(TExportTyp::XML3);
    const QStringList before = Records("TeilnSt");
    WK.Set("TeilnSt", 3, {{"Name", "Alt"}});
    for (const char* ident : {"EntryIdNr", "StartNr"}) {
        Import(file, ident);
        EXPECT_THAT(Reasons(), testing::IsEmpty());
        EXPECT_EQ(Records("TeilnSt"), before);
    }
}

// The list is sent to the clubs. Numbers are drawn before it returns with names.
TEST_F(NameImport, FindsTeamsAfterADraw) {
    for (int runner = 1; runner <= WK.Count("TeilnSt"); ++runner) {
        WK.Set("TeilnSt", runner, {{"Name", "N.N."}, {"ChipNr", QVariant()}, {"MietChip", false}});
    }
    for (const int team : {1, 2, 3}) WK.Set("Teiln", team, {{"EntryIdNr", QVariant()}});
    const QString file = ExportLegs();
    for (const int team : {1, 2, 3}) {
        WK.Set("Teiln", team, {{"StartNr", std::array{21, 11, 12}[team - 1]}});
    }
    QByteArrayList lines = ReadWholeFile(file).split('\n');
    for (int i = 1; i < lines.size() - 1; ++i) { // gives the runner the club's name
        const QByteArray club = lines[i].contains("Bern") ? "Bern" : "Altdorf";
        lines[i].replace(lines[i].indexOf("N.N."), 4, club);
    }
    Import(CSV(lines.join('\n')));
    EXPECT_THAT(Reasons(), testing::IsEmpty());
    EXPECT_THAT(Records("TeilnSt", {"StIdNr", "Name"}),
                IsSupersetOf({"1|Altdorf", "2|Altdorf", "3|Bern"}));
    EXPECT_THAT(Protokoll(), Contains("     12 Bern 1 / 1: N.N. -> Bern"));

    // An older list names the teams only by their bib numbers. After the draw, the number 12
    // belongs to another team, so the protocol must name this team.
    WK.Set("Teiln", 3, {{"StBez", ""}});
    Import(Lines({Line("99", "1;", "Frei"), Line("12", "1;", "Graf")}));
    EXPECT_THAT(Protokoll(), Contains("     12 Bern / 1: Bern -> Graf"));
}

TEST_F(NameImport, RejectsRunnersWithoutAValidTeamOrLeg) {
    WK.Set("Teiln", WK.AddTeam("H21", "doppelt"), {{"StartNr", 11}});
    WK.Set("Teiln", WK.AddTeam("H21", "ohne"), {{"StartNr", 30}, {"KatNr", 77}});
    const QStringList before = Records("TeilnSt");
    Import(Lines({Line("", "1;", "A"), Line("99", "1;", "A"), Line("11", "1;", "A"),
                  Line("30", "1;", "A"), Line("12", "3;", "A"), Line("12", "1;2", "A")}));
    EXPECT_THAT(Reasons(),
                ElementsAre("Startnummer fehlt", "Startnummer unbekannt",
                            "Startnummer nicht eindeutig", "Kategorie unbekannt",
                            "Strecke des Laeufers fehlt oder ist falsch", "Fehler Xtra-Laeufer"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Laeufers|0|0|6", "Staffeln: doppelte Startnummern|1||"}));
    EXPECT_EQ(Records("TeilnSt"), before);
}

TEST_F(NameImport, AddressesAndReadCardsAreUpdatedWithTheRunner) {
    WK.Add("Chip", {{"IdNr", 1}, {"TbNr", 1}, {"ChipNr", 501}});
    WK.Set("TeilnSt", 1, {{"MietChip", false}});
    Import(Lines({Line("12", "1;", "", "502", "Chur"), Line("21", "2;", "Roth", "502", "Thun"),
                  Line("21", "2;", "Roth", "502"), Line("11", "2;4", "Spät")}));
    EXPECT_THAT(Records("Adress", {"IdNr", "Ort"}), ElementsAre("1|Altdorf", "2|Thun", "3|Chur"));
    EXPECT_THAT(Records("TeilnSt", {"StIdNr", "LNr", "Name", "AdressIdNr"}),
                IsSupersetOf({"1|1|Meier|3", "2|2|Roth|2", "3|202|N.N.|", "3|203|Spät|"}));
    EXPECT_THAT(Records("Chip", {"ChipNr"}), ElementsAre("502"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Laeufers|1|3|0", "Teilnehmer-Adressen|1|1|0",
                                           "Doppelte Chipnummern|1||"}));
}

TEST_F(NameImport, ANewRunnerGetsNoDataOfTheFormerOne) {
    WK.Set("TeilnSt", 4, {{"DBIdNr", "77"}, {"IOFIdNr", "88"}, {"MietChip", false}});
    const auto runner = [this] {
        return Records("TeilnSt", {"Name", "DBIdNr", "IOFIdNr", "ChipNr", "AdressIdNr"})[3];
    };
    Import(Lines({";21;;;2;;Roth;Rita"})); // without other data
    EXPECT_EQ(runner(), "Roth|77|88|502|2");
    Import(Lines({";21;;;2;;Neu;Nina"}));
    EXPECT_TRUE(ShownBoxes().last().contains("1 Laeufername, 1 Chipnummer"))
        << ShownBoxes().last().toStdString();
    EXPECT_EQ(runner(), "Neu||||");
    EXPECT_THAT(Records("Adress", {"Ort"}), ElementsAre("Altdorf"));
    EXPECT_THAT(Protokoll(), Contains("     Roth Rita"));
}

// --- Chips ---

class ChipImport : public RoundTripTest {
protected:
    // The first runners of the three teams. Only the first team's runner has a card.
    ChipImport() {
        for (const int runner : {1, 3, 5}) {
            WK.Set("TeilnSt", runner,
                   {{"IOFIdNr", "AB12"}, {"DBIdNr", QString("d'%1").arg(runner)}});
        }
    }
    void Import(const QByteArray& lines, bool overwrite, const QString& ident = {}) {
        IniFile ini(IniName(Code));
        ini.WriteBool("Import", "OverwriteChipnr", overwrite);
        ini.Save();
        TImportHandler settings = Settings(Code, CSV("KJ0031_V12;\n" + lines), "KJ0031_V12");
        settings.ImportIdentField = ident;
        Run<TQVRptMldImportChipnrForm>(settings);
    }
    QStringList Chips() const {
        const QStringList all = Records("TeilnSt", {"ChipNr", "ChipNrBck"});
        return {all[0], all[2], all[4]};
    }
    static constexpr int Code = 2220001;
};

TEST_F(ChipImport, OverwritesOnlyIfTheOptionIsSet) {
    Import(";AB12;;;;7;8\n", false);
    EXPECT_THAT(Chips(), ElementsAre("501|8", "7|8", "7|8"));
    EXPECT_THAT(Reasons(), ElementsAre("Mehrfache IOF-Id: 3"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Teilnehmers|0|3|0", "Chips|2|0|0", "Zusatz-Chips|3|0|0"}));

    Import(";;d'1;;;;9\n;;d'3;;;12a;\n;AB12;;;;1;1\n", true, "DBIdNr");
    EXPECT_THAT(Chips(), ElementsAre("501|9", "7|8", "7|8"));
    EXPECT_THAT(Reasons(), ElementsAre("Kein Zusatz-Chip angegeben", "* Datenbank Id fehlt"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Teilnehmers|0|2|1", "Chips|0|0|0", "Zusatz-Chips|0|1|0",
                                           "     Import_Zeile 3: 12a"}));
}

TEST_F(ChipImport, ARentedCardIsKept) {
    WK.Set("TeilnSt", 1, {{"MietChip", true}, {"ChipNr", 900}});
    Import(";;d'1;;;7;8\n", true, "DBIdNr");
    EXPECT_EQ(Chips()[0], "900|8");
    EXPECT_THAT(Reasons(),
                ElementsAre("Gemieteter Chip steht noch hier, die Datei hat einen anderen"));
}

TEST_F(ChipImport, AReadCardIsKept) {
    WK.Add("Chip", {{"IdNr", 1}, {"TbNr", 1}, {"ChipNr", 501}});
    WK.Set("TeilnSt", 1, {{"MietChip", false}});
    Import(";;d'1;;;7;8\n", true, "DBIdNr");
    EXPECT_EQ(Chips()[0], "501|8");
    EXPECT_THAT(Reasons(), ElementsAre("Gelesener Chip bleibt, die Datei hat einen anderen"));
}

TEST_F(ChipImport, IdsAreComparedExactly) {
    const QStringList before = Records("TeilnSt");
    Import(";x' or '1'='1;;;;7;8\n;ab12;;;;7;8\n;AB*;;;;7;8\n", true);
    EXPECT_EQ(Records("TeilnSt"), before);
    EXPECT_THAT(Protokoll(), Contains("Teilnehmers|0|0|0"));
}

TEST_F(ChipImport, DialogRejectsAnotherFormat) {
    Settings(Code, CSV("QV0031_V12;\n")).WriteToIni();
    const TFormPtr dialog(CreateForm<TQVMldImportChipnrForm>(&Main, IniName(Code)));
    InNextDialog([&](TZNForm*) {
        AnswerNextBox("OK");
        Click(dialog->btn_OK);
        EXPECT_TRUE(ShownBoxes().last().startsWith("Falsches Format der Import-Datei"));
        CSV("KJ0031_V12;\n");
        Click(dialog->fld_OverwriteChipnr);
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);
    const IniFile ini(IniName(Code));
    EXPECT_FALSE(ini.ReadBool("Import", "OverwriteChipnr", true));
    EXPECT_EQ(ini.ReadString("Import", "IdentField"), "IOFIdNr");
}
