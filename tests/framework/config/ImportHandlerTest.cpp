#include "framework/config/ImportHandler.h"

#include "platform/files/Files.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(ImportHandler, SharesItsSettingsThroughTheFile) {
    QTemporaryDir folder;
    const QString name = folder.path() + "/Report000007012.ini";
    TImportHandler dialog(name);
    EXPECT_FALSE(dialog.ReadFromIni());
    EXPECT_EQ(dialog.ImportAction, iaAddUpdate); // the default doesn't delete
    dialog.ImportTyp = TExportTyp::XML3;
    dialog.CSVFilename = "/a b/Meldungen.csv";
    dialog.ImportAction = 2;
    dialog.ImportIdentField = "StartNr";
    dialog.ImportOptions = {"a", "b", "c"};
    dialog.WriteToIni();
    dialog.ImportOptions = {"Vereine neu anlegen", "", "x=y"};
    dialog.WriteToIni();

    TImportHandler run(name);
    EXPECT_TRUE(run.ReadFromIni());
    EXPECT_EQ(run.ImportTyp, TExportTyp::XML3);
    EXPECT_EQ(run.CSVFilename, "/a b/Meldungen.csv");
    EXPECT_EQ(run.ImportAction, 2);
    EXPECT_EQ(run.ImportIdentField, "StartNr");
    EXPECT_EQ(run.ImportOptions, (QStringList{"Vereine neu anlegen", "x=y"}));

    ReplaceFile(name, "[Import]\nImportType=5\n");
    EXPECT_TRUE(run.ReadFromIni());
    EXPECT_EQ(run.ImportTyp, TExportTyp::CSV);
    EXPECT_TRUE(run.ImportOptions.isEmpty());
}
