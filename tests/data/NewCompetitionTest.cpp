#include "base/Abort.h"
#include "data/backup/RepairSchema.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

namespace {

struct TExpectedTable {
    const char* Name;
    // Field and type: s smallint, i integer, + autoinc, b Boolean, f float, c currency, d date and
    // time, a number is a text of that length. "(1-3 Num# i)" stands for Num1 to Num3.
    const char* Fields;
    // Name=fields; the primary index has no name. Then u for unique, i for case-insensitive, - for
    // uncompressed.
    const char* Indexes;
};

const char* const Punches = "ChipStartP s ChipStartTag s ChipStart i "
                            "ChipLastPostenP s ChipLastPostenTag s ChipLastPosten i "
                            "ChipZielP s ChipZielTag s ChipZiel i "
                            "ChipClearP s ChipClearTag s ChipClear i "
                            "ChipCheckP s ChipCheckTag s ChipCheck i "
                            "(1-64 ChipStempelP# s ChipStempelTag# s ChipStempel# i)";
const QByteArray Chip =
    QByteArray("IdNr i TbNr s ChipVersion s ProdDatum d DazeProdWeek s "
               "DazeProdYear s ChipNr i ChipLesezeit d ChipManzeit d ChipCnt s ") +
    Punches;

const TExpectedTable Tables[]{
    {"WKCfg",
     "WKApp 10 WKDBVersion 10 WKBez 60 WKRptZus1 60 WKRptZus2 60 WKRptPrintExtraLine b WKNzDatum d "
     "WKNullzeit i WKChipSystem s WKDauerSI s WKPunchZielzeit b WKZielPostenTyp s "
     "WKCalcZeitFormat s (1-3 WKDazeZielCodeNr# s) WKChipOptionsOK b WKMietChipPreis c "
     "(1-5 WKSondergeldName# 60 WKSondergeldPreis# c) WKStlDefVakant s WKStlDefVakantUnit s "
     "WKStlStartNr1 i WKStlVakant s WKStlStartNrKat b WKInsCodeList 80 WKLastInsCode s WKStgAdd c "
     "WKStgAddUnit s WKMldLateDatum d WKNotstartAmEnde b",
     "=RecordID u-"}, // created by the engine for tables without an index
    {"Teiln",
     "IdNr i EntryIdNr i StartNr i ClubNr i KatNr i StBez 24 AKKen b StBlock s "
     "(1-10 NCKen# s Start# i Ziel# i) GutZeit i StrafZeit i NCKommentar 60 (1-3 Num# i) "
     "(1-3 Text# 20) Bezahlt b IstStartgeld c",
     "=IdNr u, KatNr=KatNr, StartNr=StartNr, ClubNr=ClubNr, EntryIdNr=EntryIdNr"},
    {"TeilnSt",
     "IdNr i StIdNr i LNr s Name 24 Vorname 16 Jgg s Maennlich b DBIdNr 10 IOFIdNr 10 Var 10 TbNr "
     "i "
     "Xtra b Start i Ziel i Zeit i NCKen s Gesagt 10 MergeText 60 ArchivIdNr i AdressIdNr i ChipNr "
     "i "
     "ChipNrBck i MietChip b Num1 i Num2 i Text1 20 Text2 20",
     "=IdNr u, Name=Name;Vorname i, StLNr=StIdNr;LNr, ChipNr=ChipNr"},
    {"Adress",
     "IdNr i PLZ 10 Ort 30 Name 24 Vorname 16 Strasse 24 Zus 24 Tel 20 Mobil 20 Fax 20 EMail 40",
     "=IdNr u, PLZOrt=PLZ;Ort i, Name=Name;Vorname i"},
    {"Club",
     "ClubNr i Ort 30 Abk 16 Nat 3 ClubOrt 30 Region 30 (1-5 SGAnz# s) (1-5 SG# c) ArchivIdNr i "
     "(1-3 AdressIdNr# i) Num1 i Num2 i Text1 30 Text2 30 (1-6 StBlock# s)",
     "=ClubNr u, OrtAbk=Ort;Abk ui"},
    {"Kat",
     "KatNr i KatKurz 12 KatLang 20 KatTx 80 SortIdNr i StartNr1 i StartZ1 i Vakant s AnzL s "
     "Startgeld c Startgeld2 c StartgeldXtra c KatTyp1 s (1-3 Num# i) (1-10 BahnNr# i) "
     "(1-10 Xtra# b) (1-10 NotStartZ1# i) (1-10 RestartZ# i RestartL# i) "
     "(1-10 ErgDr# i ErgDrOW# i)",
     "=KatNr u, KatKurz=KatKurz ui"},
    {"KatTyp", "IdNr i Name 60", "=IdNr u"},
    {"Chip", Chip, "=IdNr;TbNr u, ChipNr=ChipNr"},
    {"SIStation",
     "IdNr i Boardnumber i SILesezeit d MCnumber i BoardVersion s HWFunction i SoftVersion 10 "
     "ProdDate d StationStatus s SCA s BattKap i BattVerbrauch i BattDatum d CfgValid b BMS s "
     "Cfg0 s Cfg1 s ActiveOn b RSPower b ExtTimer b RFModule b RTClock b SC s SCTraining s ModeId "
     "s "
     "CodeNr s CPCAutosend b WeckZeit d EndeZeit d",
     "=IdNr u"},
    {"SIPunch",
     "IdNr i Boardnumber i ChipStempelP s ChipStempelTag s ChipStempel i WKZeit i ChipNr i ModeId "
     "s",
     "=IdNr u, ChipNr=ChipNr;ChipStempel;Boardnumber;ChipStempelP i, Boardnumber=Boardnumber;IdNr "
     "i"},
    {"Bahnen",
     "BahnNr i Bez 30 ZielStr s ZielTyp s StartCodeNr s SimpleModus b AnzTb s AnzVar s AnzKombi i",
     "=BahnNr u, Bez=Bez ui"},
    {"BahnTeil", "IdNr i BahnNr i TbNr s Var 1 ImportVar 10 BahnKm f BahnHm s (1-64 CodeNr# s)",
     "=IdNr u, TbNrVar=BahnNr;TbNr;Var i"},
    {"PosBes",
     "CodeNr s PTyp s PBes 24 IOFSymWert 10 IOFSymC 1 IOFSymD 1 IOFSymE 1 IOFSymF 1 "
     "IOFSymG 1 IOFSymH 1",
     "=CodeNr u"},
    {"PosReserv", "IdNr i CodeNr s ReserveCodeNr s", "=IdNr u"},
    {"SpKat", "IdNr i KatNr i LNr s PNr s CodeNr s Show b Text 30",
     "=IdNr u, KatNr=KatNr;LNr;PNr;CodeNr i"},
    {"SpPunch", "IdNr + StIdNr i LNr s TransOK b opTyp s CodeNr s WKZeit i ChipNr i",
     "=IdNr u-, StLNr=StIdNr;LNr;opTyp;CodeNr i"},
    {"FinishLog",
     "IdNr + ChipLesezeit d ChipManzeit d ChipCnt s ZTyp s CodeNr s Zeit i StartNr i LNr s FCode s "
     "ChipNr i ChipStempelTag s ChipStempel i",
     "=IdNr u, CodeNr=ZTyp;CodeNr;Zeit -, Zeit=Zeit -"},
};

// Expands "(1-3 Num# i)" to "Num1 i Num2 i Num3 i".
QString Expand(QString text) {
    static const QRegularExpression run("\\(1-(\\d+) ([^)]*)\\)");
    for (auto match = run.match(text); match.hasMatch(); match = run.match(text)) {
        QStringList parts;
        for (int i = 1; i <= match.captured(1).toInt(); ++i) {
            parts << match.captured(2).replace('#', QString::number(i));
        }
        text.replace(match.capturedStart(), match.capturedLength(), parts.join(' '));
    }
    return text;
}

QString FieldsOf(TKarteiTable& table) {
    static const QHash<TFieldType, QString> types{
        {ftSmallint, "s"}, {ftInteger, "i"},  {ftAutoInc, "+"},  {ftBoolean, "b"},
        {ftFloat, "f"},    {ftCurrency, "c"}, {ftDateTime, "d"},
    };
    QStringList fields;
    for (const TKarteiFieldDef& field : table.FieldDefs()) {
        const QString size = QString::number(field.Size());
        fields << field.Name << (field.DataType() == ftString ? size : types[field.DataType()]);
    }
    return fields.join(' ');
}

QString IndexesOf(TKarteiTable& table) {
    QStringList indexes;
    for (const TKarteiIndexDef& index : table.IndexDefs()) {
        QString marks;
        if (index.Options() & ixUnique) marks += 'u';
        if (index.Options() & ixCaseInsensitive) marks += 'i';
        if (index.Compression != icFull) marks += '-';
        indexes << (index.Name + "=" + index.Fields + " " + marks).trimmed();
    }
    return indexes.join(", ");
}

TEST(NewCompetition, HasItsTables) {
    const Competition wk = Competition::With();
    for (const TExpectedTable& expected : Tables) {
        TKarteiTable table = wk.Table(expected.Name);
        table.FieldDefs().Update();
        table.IndexDefs().Update();
        EXPECT_EQ(FieldsOf(table), Expand(expected.Fields))
            << expected.Name << "; raise OLDBVersion: docs/adding.md, A table field";
        EXPECT_EQ(IndexesOf(table), expected.Indexes) << expected.Name;
        EXPECT_EQ(table.UserMajorVersion(), 12) << expected.Name;
        EXPECT_EQ(table.Encrypted(), QString(expected.Name) == "WKCfg") << expected.Name;
    }
    EXPECT_EQ(QDir(wk.Verz()).entryList({"*.dat"}).size(), std::size(Tables));
}

// The repair would lose tables that it doesn't know.
TEST(NewCompetition, AllItsTablesCanBeRepaired) {
    const Competition wk = Competition::With();
    for (const TRepairSchema& art : {RepairSchemaOfWK(), RepairSchemaOfArchiv()}) {
        const QString folder = wk.Verz() + '/' + art.WKApp;
        art.CreateNew(folder);
        QStringList tables = QDir(folder).entryList({"*.dat"});
        tables.replaceInStrings(".dat", "");
        EXPECT_THAT(art.Tables, testing::UnorderedElementsAreArray(tables)) << "RepairSchema.cpp";
    }
}

// Settings that aren't listed are null.
TEST(NewCompetition, HasItsSettings) {
    const Competition wk = Competition::With();
    CreateNeuenWK(wk.Verz());
    const QHash<QString, QString> defaults{
        {"WKApp", "QV"},
        {"WKDBVersion", OLDBVersion},
        {"WKRptPrintExtraLine", "False"},
        {"WKDauerSI", "0"},
        {"WKPunchZielzeit", "True"},
        {"WKZielPostenTyp", "0"},
        {"WKCalcZeitFormat", "1"},
        {"WKChipOptionsOK", "False"},
        {"WKMietChipPreis", "0"},
        {"WKSondergeldName1", "Gebuehr Nr. 1"},
        {"WKSondergeldPreis1", "0"},
        {"WKSondergeldName5", "Gebuehr Nr. 5"},
        {"WKSondergeldPreis5", "0"},
        {"WKStlDefVakant", "10"},
        {"WKStlDefVakantUnit", "0"},
        {"WKStlVakant", "2"},
        {"WKStlStartNrKat", "True"},
        {"WKStgAdd", "50"},
        {"WKStgAddUnit", "0"},
        {"WKNotstartAmEnde", "False"},
    };
    TKarteiTable wkCfg = wk.Table("WKCfg");
    wkCfg.Open();
    EXPECT_EQ(wkCfg.RecordCount(), 1);
    for (int i = 0; i < wkCfg.FieldCount(); ++i) {
        const QString name = wkCfg.Fields(i).FieldName();
        if (name.startsWith("WKSondergeld") && !defaults.contains(name)) continue;
        EXPECT_EQ(wkCfg.Fields(i).AsString(), defaults.value(name)) << name.toStdString();
    }
}

TEST(NewCompetition, AFolderThatCannotBeCreatedIsReported) {
    const Competition wk = Competition::With();
    AnswerNextBox("Enter");
    EXPECT_THROW(CreateNeuenWK(wk.Verz() + "/WKCfg.dat/Neu"), EAbort);
    EXPECT_EQ(ShownBoxes(), QStringList("Ordner kann nicht erstellt werden"));
}

TEST(NewCompetition, NewRecordsHaveDefaultValues) {
    const Competition wk = Competition::With("H21 3 legs");
    const int teiln = wk.AddTeam("H21", "Altdorf", {"Meier"});
    EXPECT_EQ(wk.Value("Teiln", teiln, "Start10"), Zeit::Keine);
    EXPECT_EQ(wk.Value("Teiln", teiln, "NCKen1"), 0);
    EXPECT_EQ(wk.Value("Kat", 1, "NotStartZ110"), Zeit::Keine);
    EXPECT_EQ(wk.Value("Kat", 1, "KatTyp1"), 0);
    wk.Add("TeilnSt", {});
    EXPECT_EQ(wk.Value("TeilnSt", 2, "Name"), "N.N.");
    EXPECT_EQ(wk.Value("TeilnSt", 2, "Maennlich"), true);
    EXPECT_EQ(wk.Value("BahnTeil", wk.Add("BahnTeil", {}), "Var"), "A");
    EXPECT_EQ(wk.Value("Club", wk.Add("Club", {{"Ort", "Altdorf"}}), "SG5"), 0.0);
}

TEST(NewCompetition, MissingClassTypesAreShownAsMissing) {
    const Competition wk = Competition::With();
    TKarteiTable katTypDB = wk.Table("KatTyp");
    katTypDB.Open();
    InitKatTypDB(katTypDB);
    EXPECT_EQ(katTypDB.RecordCount(), 10);
    for (const int gone : {3, 4, 6, 7, 8, 9, 10}) {
        katTypDB.Locate("IdNr", gone);
        katTypDB.Delete();
    }
    EXPECT_EQ(wk.Daten().GetKatTypList(),
              QStringList({"Cat_type_1", "Cat_type_2", "???", "???", "Cat_type_5"}));
}

} // namespace
