// Tests the user guide, also for dialogs that no walk (support/app/Walk.h) reaches.
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "shell/MainMenu.h"
#include "support/app/Guide.h"
#include "support/app/Program.h"

#include <ranges>

namespace {

QStringList AllOf(const QString& text, const QString& pattern) {
    QStringList found;
    for (const auto& match : QRegularExpression(pattern).globalMatch(text)) {
        found += match.captured(1);
    }
    return found;
}

// Replaces the desktop's browser.
struct TBrowser : QTextBrowser {
    TBrowser() { QDesktopServices::setUrlHandler("file", this, "setSource"); }
    ~TBrowser() override { QDesktopServices::unsetUrlHandler("file"); }
};

// Returns the guide's menu paths: "Entries › Import › Classes", "Start list › Create" …
QSet<QString> MenuPaths() {
    QSet<QString> paths;
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    for (const TMenu& menu : menus) {
        for (const TMenuGroup& group : std::views::join(menu.Columns)) {
            QString section = group.Caption;
            for (const TMenuEntry& entry : group.Entries) {
                if (QString(entry.Name).startsWith("hd_")) {
                    section = entry.Caption;
                    continue;
                }
                const QString first = MLText(menu.Caption), last = MLText(entry.Caption);
                paths += QStringList{first, last}.join(" › ");
                paths += QStringList{first, MLText(section), last}.join(" › ");
            }
        }
    }
    return paths;
}

class Help : public ProgramTest, public testing::WithParamInterface<TLanguage> {};

} // namespace

TEST_P(Help, OpensTheSectionOfTheWindowInTheUsersLanguage) {
    Start(GetParam());
    const QUrl guide = QUrl::fromLocalFile(GetHelpDateiName(GetParam()));
    TBrowser browser;
    Choose("miHilfeInhalt");
    EXPECT_EQ(browser.source(), guide);

    Press(Open("miMldTeilnehmer"), "F1");
    const QString signpost = QString::fromUtf8(ReadWholeFile(browser.source().toLocalFile()));
    EXPECT_EQ(AllOf(signpost, "url=([^\"]*)"),
              QStringList(guide.toString(QUrl::FullyEncoded) + "#h2010"));
}

TEST_P(Help, EveryContextInTheSourcesHasItsSection) {
    int count = 0;
    for (QDirIterator file(QV_SOURCE_DIR "/src", {"*.cpp", "*.h"}, QDir::Files,
                           QDirIterator::Subdirectories);
         file.hasNext();) {
        const QString source = QString::fromUtf8(ReadWholeFile(file.next()));
        for (const QString& value : AllOf(source, R"(Help(?:Context)? = ([^;,}]*))")) {
            for (const QString& context : AllOf(value, R"(\b(\d{4,})\b)")) {
                ++count;
                EXPECT_TRUE(GuideHasSection(GetParam(), context.toInt()))
                    << context.toStdString() << " of " << file.fileName().toStdString();
            }
        }
    }
    EXPECT_GT(count, 50);
}

TEST_P(Help, HasOnlyValidLinksAndExistingCaptions) {
    const QString guide = GuideText(GetParam());
    const QStringList ids = AllOf(guide, " id=\"([^\"]*)");
    EXPECT_EQ(ids, AllOf(GuideText(German), " id=\"([^\"]*)"));
    EXPECT_EQ(QSet<QString>(ids.begin(), ids.end()).size(), ids.size());
    for (const QString& link : AllOf(guide, "href=\"#([^\"]*)")) {
        EXPECT_TRUE(ids.contains(link)) << link.toStdString();
    }

    QSet<QString> captions;
    const QString table = QString::fromLatin1(ReadWholeFile(TMLTranslator::DefaultTableFile()));
    for (const QString& line : table.split('\n'))
        captions += line.split(u'¦').value(GetParam() - 1);
    for (const QString& caption : AllOf(guide, "<b>([^<]*)</b>")) {
        EXPECT_TRUE(captions.contains(caption.simplified())) << caption.toStdString();
    }
    EXPECT_FALSE(guide.contains("<strong>")) << "bold is for captions alone";
}

TEST_P(Help, NamesOnlyExistingMenuPaths) {
    Start(GetParam());
    const QSet<QString> paths = MenuPaths();
    const QStringList named =
        AllOf(GuideText(GetParam()).simplified(), "(<b>[^<]*</b>(?: › <b>[^<]*</b>)+)");
    EXPECT_GT(named.size(), 50);
    for (QString path : named) {
        path.remove("<b>").remove("</b>");
        EXPECT_TRUE(paths.contains(path)) << path.toStdString();
    }
}

INSTANTIATE_TEST_SUITE_P(, Help, testing::Values(German, English));
