// The shell names windows by text, so the compiler doesn't notice a missing one.
#include "framework/work/WindowRegistry.h"
#include "platform/files/Files.h"
#include "reports/window/ReportOutputs.h"
#include "shell/FollowUps.h"
#include "shell/MainMenu.h"
#include "support/app/Program.h"

class MenuWindows : public ProgramTest {};

// Finds all names of windows in the shell's sources, such as "TOLInfoForm".
TEST_F(MenuWindows, AllWindowsNamedInTheShellAreRegistered) {
    const QRegularExpression windowClass("\"(T[A-Z]\\w*Form)\"");
    QSet<QString> named;
    for (QDirIterator file(QV_SOURCE_DIR "/src/shell", {"*.cpp"}, QDir::Files); file.hasNext();) {
        const QString source = QString::fromUtf8(ReadWholeFile(file.next()));
        for (const auto& match : windowClass.globalMatch(source)) named += match.captured(1);
    }
    EXPECT_TRUE(named.contains("TOLInfoForm")) << "the sources weren't read";
    for (const QString& window : named) {
        EXPECT_TRUE(IsWindowRegistered(window)) << window.toStdString();
    }
}

TEST_F(MenuWindows, EveryEntryDoesSomething) {
    Start();
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    for (const TMenu& menu : menus) {
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                for (const TMenuEntry& entry : group.Entries) {
                    const TMenuAction& action = entry.Action;
                    if (QString(entry.Name).startsWith("hd_") || action.Opens == TOpens::Portal)
                        continue;
                    SCOPED_TRACE(entry.Name);
                    EXPECT_TRUE(Main->MenuItem(entry.Name)->OnClick);
                    EXPECT_TRUE(action.Opens == TOpens::Nothing ||
                                IsWindowRegistered(action.Window));
                    EXPECT_TRUE(action.Opens != TOpens::Import || FindFollowUpWindow(action.Code));
                }
            }
        }
    }
}

TEST_F(MenuWindows, EveryFollowUpWindowIsRegisteredAndHasAMenuItem) {
    Start();
    for (const TFollowUp& followUp : AllFollowUpWindows()) {
        EXPECT_TRUE(IsWindowRegistered(followUp.Window)) << followUp.Window;
        EXPECT_TRUE(Main->MenuItem(followUp.MenuItem)) << followUp.MenuItem;
    }
}

TEST_F(MenuWindows, EveryReportOutputIsRegistered) {
    for (int output = roPrint; output <= roEditLabelLayout; ++output) {
        EXPECT_TRUE(GetReportOutput(static_cast<TReportOutput>(output))) << output;
    }
}
