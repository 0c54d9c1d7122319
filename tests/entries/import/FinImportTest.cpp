#include "data/schema/ArchivTables.h"
#include "entries/import/QVMldImportFin.h"
#include "entries/import/QVRptMldImportFin.h"
#include "entries/import/RoundTrip.h"

using testing::ElementsAre;
using testing::IsSupersetOf;

class FinImport : public RoundTripTest {
protected:
    FinImport() {
        AppCfg().LastArchivVerz = WK.Verz() + "/../Archiv";
        CreateNeuesArchiv(AppCfg().LastArchivVerz);
        WK.Set("Kat", 2, {{"Startgeld", 25}});
    }
    void Import(const QByteArray& content, int action) {
        IniFile ini(IniName(Code));
        ini.WriteBool("Import", "ClubNew", action == iaNeu);
        ini.Save();
        TImportHandler settings = Settings(Code, CSV(content));
        settings.ImportAction = action;
        Run<TQVRptMldImportFinForm>(settings);
    }
    QStringList Teams() const {
        return Records("Teiln", {"StartNr", "KatNr", "ClubNr", "StBez", "IstStartgeld"});
    }
    QStringList Runners() const {
        return Records("TeilnSt", {"LNr", "Vorname", "Name", "ChipNr", "MietChip"});
    }
    static constexpr int Code = 2180001;
};

TEST_F(FinImport, ReadsEachBlockOfLinesAsATeamWithItsRunners) {
    Import("Sarja,Nro,Seura,Joukkue\n====\n"
           "d21,0,H\xe4meen Rasti; OK,1,,,\nAnna Maria Virtanen,77\nM\xe4kel\xe4; J,0\nLiika "
           "Juoksija,5\n"
           "H99,5,Vehka,1,,,\nA B,1\n"
           "D21,6,\"Vehka, V\",2,,,45.50\n\nC D,2\n"
           "====\nH21,7,Loppu,1,,,\n",
           iaNeu);
    EXPECT_THAT(Teams(), ElementsAre("|2|90001|1|25", "6|2|90002|2|45.5"));
    EXPECT_THAT(Records("Club", {"Ort"}), ElementsAre("Vakant", "Hämeen Rasti; OK", "Vehka, V"));
    EXPECT_THAT(Runners(), ElementsAre("1|Anna|Maria Virtanen|77|false", "2|Mäkelä;|J||true",
                                       "1||N.N.||false", "2|C|D|2|false"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"H99,5,Vehka,1,,,;A B,1|Kategorie unbekannt",
                                           "Staffeln|2|0|1", "Anzahl Import-Zeilen: 3"}));
}

TEST_F(FinImport, ChangesOnlyFieldsInTheFile) {
    WK.Set("TeilnSt", 2, {{"ChipNr", 600}});
    const QByteArray file = "=\nH21,12,OLG Altdorf,1,,,10\nMaier,88\n\n";
    const QStringList before = Records("TeilnSt");
    Import(file, iaAdd);
    EXPECT_EQ(Records("TeilnSt"), before);
    Import(file, iaAddUpdate);
    EXPECT_EQ(Teams()[0], "12|1|1|1|30.1");
    EXPECT_THAT(Runners().mid(0, 2), ElementsAre("1|Jan|Maier|501|true", "2||Huber|600|false"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Jgg"), 2005);
}

TEST_F(FinImport, AFileWithoutTeamsDeletesNothing) {
    Import("Sarja,Nro,Seura,Joukkue\n====\n\n", iaNeu);
    Import("====\nH99,5,Vehka,1,,,\nA B,1\n", iaNeu);
    EXPECT_THAT(Reasons(), ElementsAre("Kategorie unbekannt"));
    EXPECT_EQ(WK.Count("Teiln"), 3);
    EXPECT_EQ(WK.Count("Club"), 3);
}

TEST_F(FinImport, DialogRejectsAFileWithWrongFirstLines) {
    Settings(Code, CSV("1\n2\n3\n4\n5\n===\n")).WriteToIni();
    const TFormPtr dialog(CreateForm<TQVMldImportFinForm>(&Main, IniName(Code)));
    InNextDialog([&](TZNForm*) {
        AnswerNextBox("OK");
        Click(dialog->btn_OK);
        EXPECT_EQ(ShownBoxes().last(), "Falsches Format der Import-Datei");
        CSV("Sarja\n===\nH21,40,Vehka,1,,,\n");
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);
    TImportHandler stored(IniName(Code));
    stored.ReadFromIni();
    Run<TQVRptMldImportFinForm>(stored);
    EXPECT_EQ(Teams().last(), "40|1|90001|1|0");
}
