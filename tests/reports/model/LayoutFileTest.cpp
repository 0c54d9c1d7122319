/*
 * Checks how TZNReportWriter reads, saves, resets and extends the layout file of report 7. A test
 * puts a user's file, and where needed a shipped one, into the folders of the fixture, calls the
 * writer and looks at the result through the writer, a second writer or the bytes of the file. In
 * the generated files the only column of a layout has the name of that layout, so a text such as
 * "L3 Own0: Own0" shows that name and contents were moved together.
 */
#include "reports/model/ZNReportWriter.h"
#include "support/reports/LayoutFolders.h"

#include <gtest/gtest.h>

namespace {

const char File[] = "L000000007.znrpt";

// Creates a layout file. Each layout has one column with its name.
void MakeFile(const QString& fileName, const QString& relDate,
              const std::vector<std::pair<QString, QString>>& namesAndDates) {
    IniFile ini(fileName);
    ini.WriteString("General", "Ver", "V120");
    ini.WriteString("General", "RelDate", relDate);
    int id = 0;
    for (const auto& [name, date] : namesAndDates) {
        // The ids follow the order of the list, so the first pair becomes L0, the standard layout.
        const QString key = QString("L%1").arg(id++);
        ini.WriteString("LayoutNames", key, name);
        ini.WriteString("LayoutDates", key, date);
        // The section _Line1 is read into RptLabelListe[1], where Layouts() looks for the name.
        ini.WriteString(key + "_Line1", "Column0", '"' + name + "\",\"\",5,1,0,100,0,");
        ini.WriteString(key + "_Printer", "Copies", "2");
    }
    ini.Save();
}

class LayoutFile : public testing::Test {
protected:
    LayoutFile() { writer.SetReportId(7); }

    void UserHas(const QString& relDate, int count) {
        std::vector<std::pair<QString, QString>> layouts;
        for (int i = 0; i < count; ++i) layouts.emplace_back(QString("Own%1").arg(i), "20200101");
        MakeFile(folders.User(File), relDate, layouts);
        // The id -1 reads the layout that the file names as selected. With true as the last
        // argument, the first layout is taken if that one is missing.
        EXPECT_TRUE(writer.ReadFromFile({}, -1, true));
    }
    // Returns the user's layouts with their column: "name: column".
    QStringList Layouts() {
        QStringList layouts;
        for (const TLayoutName& name : writer.ReadLayoutNamen()) {
            // A second writer reads the layouts, so the one selected in writer stays as the test
            // left it.
            TZNReportWriter other(nullptr, nullptr);
            other.SetReportId(7);
            // With false a listed layout that can't be read is an error and is not replaced by the
            // first one.
            EXPECT_TRUE(other.ReadFromFile({}, name.Id, false));
            // The two texts are inserted in one call, so a percent sign in a layout name can't be
            // taken for a place marker.
            layouts += QString("L%1 %2: %3")
                           .arg(name.Id)
                           .arg(name.Name, other.RptLabelListe[1][0].OrgText);
        }
        return layouts;
    }

    LayoutFolders folders;
    TZNReportWriter writer{nullptr, nullptr};
};

} // namespace

TEST_F(LayoutFile, AllSettingsAreReadAsTheyWereSaved) {
    UserHas("20200101", 1);
    const TZNFont small{.Name = "Verdana", .Size = 7, .Italic = true};
    // The comma in the caption, like those in the picture's file name and the semicolon in the PDF
    // folder below, also separates values in stored records. It must not split the text.
    writer.WriteHeaderLabel("Kategorie, lang", true, 0, 900, 0, 3, &small);
    writer.WriteLabel(2, "Posten 1", false, -1, 100, 1, 23);
    // Field 23 is declared as a series, so the reader has to derive SerienIndex 1 from the caption
    // "Posten 1".
    writer.RptLabelListe[2].SerienSpalten = "23,";
    writer.RptLabelListe[2].HeaderAusgeben = true;
    writer.GrafikListe = {{"C:/Bilder/a,b.jpg", 10, 20, 30, false}};
    writer.DefaultFont.Size = 9;
    writer.LRand = 150;
    writer.PdfHost = {"host", "dir;1", "hans", "geheim", true};
    writer.PdfToWeb = true;
    writer.ExportTyp = TExportTyp::XML3;
    writer.XMLFilename = "/out/list.xml";
    writer.EMailtext = {"Hallo", "", "Grüsse"};
    // Each call stores its own group of settings. The chain stops at the first one that fails.
    EXPECT_TRUE(writer.SaveLayoutSettings() && writer.SavePrinterSettings() &&
                writer.SavePdfSettings() && writer.SaveExportSettings() &&
                writer.SavePublishSettings() && writer.SaveEMailSettings());

    TZNReportWriter read(nullptr, nullptr);
    read.SetReportId(7);
    ASSERT_TRUE(read.ReadFromFile({}, -1, true));
    EXPECT_EQ(read.HeaderLabelListe[0].OrgText, "Kategorie, lang");
    EXPECT_EQ(read.HeaderLabelListe[0].Font, small);
    EXPECT_EQ(read.RptLabelListe[2][0].SerienIndex, 1);
    EXPECT_TRUE(read.RptLabelListe[2].HeaderAusgeben);
    EXPECT_EQ(read.GrafikListe, writer.GrafikListe);
    EXPECT_EQ(read.DefaultFont, writer.DefaultFont);
    EXPECT_EQ(read.LRand, 150);
    EXPECT_EQ(read.PdfHost, writer.PdfHost);
    EXPECT_EQ(read.ExportTyp, TExportTyp::XML3);
    EXPECT_EQ(read.XMLFilename, "/out/list.xml");
    // Without a stored file name each export type falls back to a folder of its own.
    EXPECT_EQ(read.CSVFilename, "/exports/"); // not stored yet
    EXPECT_EQ(read.TXTFilename, "/lists/");
    EXPECT_EQ(read.EMailtext, writer.EMailtext);
}

TEST_F(LayoutFile, ReportsWhyItCannotBeRead) {
    EXPECT_FALSE(writer.ReadFromFile({}, -1, true));
    EXPECT_FALSE(writer.FileOK);

    MakeFile(folders.User(File), "20200101", {{"Own", "20200101"}});
    IniFile ini(folders.User(File));
    // The version is compared with upper and lower case. FileOK tells a file that was found from a
    // missing one, and CheckVersion tells whether its version fits.
    ini.WriteString("General", "Ver", "v120");
    ini.Save();
    EXPECT_FALSE(writer.ReadFromFile({}, -1, true));
    EXPECT_TRUE(writer.FileOK);
    EXPECT_FALSE(writer.CheckVersion());
}

TEST_F(LayoutFile, AnInvalidZoomIsReplacedByTheDefault) {
    UserHas("20200101", 1);
    // 150 is kept, while 0 and INT_MAX lie outside the accepted range and become 75.
    for (const auto& [stored, zoom] : {std::pair(150, 150), {0, 75}, {INT_MAX, 75}}) {
        IniFile ini(folders.User(File));
        ini.WriteInteger("General", "Zoom", stored);
        ini.Save();
        EXPECT_TRUE(writer.ReadFromFile({}, -1, true));
        EXPECT_EQ(writer.ZoomFaktor, zoom);
    }
}

TEST_F(LayoutFile, ADamagedColumnLosesNoLayout) {
    UserHas("20200101", 3);
    MakeFile(folders.Shipped(File), "20200101", {{"Shipped", "20200101"}});

    // The other columns are read, but the damage is reported.
    IniFile ini(folders.User(File));
    // The fifth value has to be a number, but here it is x. Column0 is still valid, so one column
    // remains although reading returns false.
    ini.WriteString("L0_Line1", "Column1", "\"Name\",\"\",1,1,x,100,0,");
    ini.Save();
    const QByteArray broken = ReadWholeFile(folders.User(File));
    EXPECT_FALSE(writer.ReadFromFile({}, -1, true));
    EXPECT_EQ(writer.RptLabelListe[1].Count(), 1);

    EXPECT_TRUE(writer.ResetToDefault());
    EXPECT_EQ(Layouts(), QStringList({"L0 Shipped: Shipped"}));
    // The user's file is now the shipped one. A second backup would overwrite the only copy of the
    // three own layouts.
    EXPECT_TRUE(writer.ResetToDefault()); // the first backup is kept
    EXPECT_EQ(ReadWholeFile(folders.User(File) + ".bak"), broken);
}

TEST_F(LayoutFile, IsNotReplacedByAnUnreadableDefault) {
    UserHas("20200101", 2);
    const QByteArray before = ReadWholeFile(folders.User(File));
    // The version V121 is not accepted. The reset must notice this before it touches the user's
    // file.
    ReplaceFile(folders.Shipped(File), "[General]\nVer=V121\n[LayoutNames]\nL0=New\n");
    EXPECT_FALSE(writer.ResetToDefault());
    // The flags now describe the shipped file, which was found but has the wrong version. The
    // user's own file still has V120.
    EXPECT_TRUE(writer.FileOK);
    EXPECT_FALSE(writer.CheckVersion());
    EXPECT_EQ(ReadWholeFile(folders.User(File)), before);
}

TEST_F(LayoutFile, NewDefaultLayoutsAreAddedToTheUsersLayouts) {
    // The user's file is dated 20220101, and only shipped layouts with a later date are new. In
    // the first case this is New3 alone, which is appended as L3. In the second case New0 is new
    // too and takes the place of L0, so Own0 moves to L3 and New3 becomes L4.
    struct {
        const char* DateOfStandard;
        QStringList Layouts;
    } const cases[] = {
        {"20210101", {"L0 Own0: Own0", "L1 Own1: Own1", "L2 Own2: Own2", "L3 *Neu* New3: New3"}},
        {"20230101",
         {"L0 *Neu* New0: New0", "L1 Own1: Own1", "L2 Own2: Own2", "L3 Own0: Own0",
          "L4 *Neu* New3: New3"}},
    };
    for (const auto& c : cases) {
        // MakeFile changes only the keys it writes, so layouts of the first case would remain in
        // the files of the second.
        QFile::remove(folders.User(File));
        QFile::remove(folders.Shipped(File));
        UserHas("20220101", 3);
        MakeFile(folders.Shipped(File), "20230201",
                 {{"New0", c.DateOfStandard},
                  {"New1", "20210101"},
                  {"New2", "20210101"},
                  {"New3", "20230101"}});
        EXPECT_FALSE(writer.CheckRelDatum());
        // The user starts with three layouts, so the rest of the expected list is the number
        // inserted: 1, then 2.
        EXPECT_EQ(writer.InsertNewShippedLayouts(), c.Layouts.size() - 3);
        EXPECT_EQ(Layouts(), c.Layouts);
        // Inserting also brings the date of the user's file up to date. Otherwise the same layouts
        // would be offered again.
        EXPECT_TRUE(writer.ReadFromFile({}, -1, true));
        EXPECT_TRUE(writer.CheckRelDatum());
    }
}

TEST_F(LayoutFile, TheFormerStandardLayoutKeepsItsLogoAndPaper) {
    UserHas("20220101", 1);
    IniFile ini(folders.User(File));
    ini.WriteString("L0_Pictures", "Pic0", "logo.jpg,1,2,3,0,");
    ini.WriteInteger("L0_PDF", "Orientation", 1);
    ini.Save();
    MakeFile(folders.Shipped(File), "20230201", {{"New0", "20230101"}});
    EXPECT_EQ(writer.InsertNewShippedLayouts(), 1);
    // New0 is now layout 0 and Own0 is layout 1. The shipped file has neither picture nor
    // orientation, so layout 0 can only have taken them from the user's former standard.
    for (const int layout : {0, 1}) {
        EXPECT_TRUE(writer.ReadFromFile({}, layout, false));
        EXPECT_EQ(writer.GrafikListe.size(), 1u);
        EXPECT_EQ(writer.PdfOrientation, poLandscape);
    }
}

TEST_F(LayoutFile, LayoutsCanBeAddedSelectedAndDeleted) {
    UserHas("20200101", 2);
    // The new layout is a copy of the selected one, which is why its column is still Own0.
    EXPECT_TRUE(writer.AddNewLayout());
    EXPECT_EQ(Layouts(),
              QStringList({"L0 Own0: Own0", "L1 Own1: Own1", "L2 Neues Layout 2: Own0"}));
    EXPECT_TRUE(writer.SwitchLayout(1));
    EXPECT_EQ(writer.aktLayoutName, "Own1");
    EXPECT_FALSE(writer.SwitchLayout(9));
    // Layout 1 is selected again, so that the deletion below does not depend on what the failed
    // switch left behind.
    EXPECT_TRUE(writer.SwitchLayout(1));

    // The standard layout can't be deleted. Without an argument the selected layout is deleted and
    // layout 0 becomes the selected one. The others keep their ids, which leaves a gap at L1.
    EXPECT_FALSE(writer.DeleteLayout(0));
    EXPECT_TRUE(writer.DeleteLayout());
    EXPECT_EQ(writer.aktLayoutId, 0);
    EXPECT_EQ(Layouts(), QStringList({"L0 Own0: Own0", "L2 Neues Layout 2: Own0"}));
}

TEST_F(LayoutFile, ADeletedLayoutIsReplacedByTheFirst) {
    UserHas("20200101", 2);
    writer.SwitchLayout(1);
    // This stores layout 1 as the selected one, so the id -1 leads to the entry that is deleted
    // next.
    writer.SaveGeneralSettings();
    IniFile ini(folders.User(File));
    ini.DeleteKey("LayoutNames", "L1");
    ini.Save();
    EXPECT_FALSE(writer.ReadFromFile({}, -1, false));
    EXPECT_TRUE(writer.ReadFromFile({}, -1, true));
    EXPECT_EQ(writer.aktLayoutName, "Own0");
}

TEST_F(LayoutFile, ReportsIfItCannotBeStored) {
    UserHas("20200101", 1);
    QDir(folders.User("")).removeRecursively();
    EXPECT_FALSE(writer.SaveLayoutSettings());
    EXPECT_FALSE(writer.AddNewLayout());
    // After the failed attempt the writer must still show the old layout and not the name of one
    // that was never stored.
    EXPECT_EQ(writer.aktLayoutName, "Own0");
}
