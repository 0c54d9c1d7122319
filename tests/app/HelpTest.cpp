// The guide. That each window's help context has its section is checked on every walk through a
// window too (support/app/Walk.h); here are the dialogs that no walk reaches.
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "support/app/Guide.h"
#include "support/app/Program.h"

namespace {

QStringList AllOf(const QString& text, const QString& pattern) {
    QStringList found;
    for (const auto& match : QRegularExpression(pattern).globalMatch(text)) {
        found += match.captured(1);
    }
    return found;
}

// In place of the desktop's.
struct TBrowser : QTextBrowser {
    TBrowser() { QDesktopServices::setUrlHandler("file", this, "setSource"); }
    ~TBrowser() override { QDesktopServices::unsetUrlHandler("file"); }
};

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

TEST_P(Help, NamesOnlyCaptionsAndPlacesThatExist) {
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
}

INSTANTIATE_TEST_SUITE_P(, Help, testing::Values(German, English));
