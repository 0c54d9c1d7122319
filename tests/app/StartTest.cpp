// Tests the delivered program in a separate process.
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "support/app/Program.h"

class DeliveredProgram : public ProgramTest {};

// The test waits for the settings file of a work window, which is written at the end of the start.
TEST_F(DeliveredProgram, StartsWithTheLastCompetitionAndWindow) {
    constexpr int entryWindow = 2010;
    AppCfg().Sprache = German;
    AppCfg().WriteAppCfg();
    IniFile ini(AppCfg().GetIniDateiName());
    ini.WriteString("RecentWindows", "0", "miMldTeilnehmer");
    ini.Save();
    const QFileInfo settings(AppCfg().GetIniDateiName()); // named after the executable
    ASSERT_TRUE(QFile::copy(settings.filePath(), settings.path() + "/Quarvelle.ini"));
    const QString sign = GetFormIniDateiName(entryWindow);
    ASSERT_FALSE(QFile::exists(sign));

    QProcess program;
    program.setProcessChannelMode(QProcess::MergedChannels);
    program.start(ProgramFolder() + "Quarvelle", {});
    ASSERT_TRUE(program.waitForStarted(-1));
    Eventually([&] { return QFile::exists(sign) || program.state() != QProcess::Running; });
    const bool runs = program.state() == QProcess::Running;
    program.kill();
    program.waitForFinished(-1);

    const std::string output = program.readAll().toStdString();
    EXPECT_TRUE(runs) << output;
    EXPECT_TRUE(QFile::exists(sign)) << output;
}
