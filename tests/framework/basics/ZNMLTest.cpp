#include "framework/basics/ZNML.h"

#include "base/Text.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QAction>
#include <QDialog>
#include <QDir>
#include <QDirIterator>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class ZNML : public testing::Test {
protected:
    // Writes a text table and returns its name.
    QString Table(const QString& text) {
        const QString name = folder.filePath("Texts.MLF");
        ReplaceFile(name, QByteArray::fromStdString(UnicodeToAnsi(text.toStdU16String())));
        return name;
    }
    QString Small() {
        return Table(
            "Native¦Deutsch¦English¦\r\n"
            "Laeufer¦Läufer¦Runner¦\r\n"
            " Wirklich loeschen?\\\\nJa? ¦Wirklich löschen?\\\\nJa?¦ Delete?\\\\nYes? ¦\r\n"
            "Datei¦Datei¦File¦\r\n"
            "Ziel¦Ziel¦\r\n"
            "LAEUFER¦zwei¦two¦\r\n"
            "Text1¦Text1¦Extra text 1¦\r\n");
    }

    QTemporaryDir folder;
};

} // namespace

TEST_F(ZNML, TranslatesByTheTable) {
    EXPECT_EQ(MLText(" Laeufer "), " Laeufer "); // no translator yet
    TMLTranslator translator(nullptr, {}, Small());
    EXPECT_THAT(translator.LanguageList(), ElementsAre("Native", "Deutsch", "English"));

    const struct {
        const char* Text;
        const char* InLanguage[3];
    } rows[] = {
        {"Laeufer", {"Laeufer", "Läufer", "Runner"}},
        {" laeufeR ", {"laeufeR", "Läufer", "Runner"}},
        {"Wirklich loeschen?\\\\nJa?",
         {"Wirklich loeschen?\nJa?", "Wirklich löschen?\nJa?", "Delete?\nYes?"}},
        {"Ziel", {"Ziel", "Ziel", "Ziel"}},
        {" eins\\\\nzwei ", {"eins\nzwei", "eins\nzwei", "eins\nzwei"}},
    };
    for (int language = 1; language <= 3; language++) {
        translator.SetLanguage(language);
        EXPECT_EQ(translator.IsGerman(), language < 3);
        for (const auto& row : rows) EXPECT_EQ(MLText(row.Text), row.InLanguage[language - 1]);
    }
    EXPECT_EQ(MLTextDetail("Laeufer", "Datei"), "Runner (File)");
    EXPECT_EQ(MLTextDetail("Laeufer", ""), "Runner");
}

TEST_F(ZNML, MissingTableIsAnError) {
    TMLTranslator translator(nullptr, {}, folder.filePath("none.MLF"));
    EXPECT_THAT(translator.LanguageList(), ElementsAre("Native", "Deutsch", "English"));
    EXPECT_EQ(translator.Language(), 3);
    EXPECT_THROW(translator.SetLanguage(2), EFileError);
    EXPECT_NO_THROW(translator.SetLanguage(1));
}

TEST_F(ZNML, HeadsWithOneOrSeventeenLanguagesAreRejected) {
    for (const QString& head : {QString("Native¦"), QString("L¦").repeated(17)}) {
        TMLTranslator translator(nullptr, {}, Table(head));
        EXPECT_EQ(translator.LanguageList().size(), 3);
        EXPECT_EQ(translator.Language(), 3);
    }
}

TEST_F(ZNML, OverridesReplaceTheTable) {
    const QString overrides = folder.filePath("MLTranslator.ini");
    TMLTranslatorCfg cfg;
    cfg.Open(overrides);
    cfg.SaveTranslation("Text1", "Lizenz");
    cfg.SaveTranslation("Datei", "Akte");
    cfg.SaveTranslation("Datei", "");
    cfg.Close();
    EXPECT_EQ(IniFile(overrides).Keys("Overrides"), QStringList("Text1"));

    TMLTranslator translator(nullptr, overrides, Small());
    translator.SetLanguage(3);
    EXPECT_EQ(MLText("text1"), "Lizenz");
    EXPECT_EQ(MLText("Datei"), "File");
    translator.SetAllowOverrides(false);
    translator.SetLanguage(3);
    EXPECT_EQ(MLText("Text1"), "Extra text 1");
}

namespace {

class PaintedHead : public QWidget, public IMLTexts {
public:
    using QWidget::QWidget;
    std::vector<Text> MLTexts() override {
        return {{"Caption", [this] { return Caption; }, [this](auto& text) { Caption = text; }}};
    }
    QString Caption = "Laeufer";
};

} // namespace

TEST_F(ZNML, WindowsCanChangeTheirLanguage) {
    QWidget window;
    window.setWindowTitle("Datei");
    auto* box = new QWidget(&window);
    auto* label = new QLabel("\tLaeufer", box);
    auto* head = new PaintedHead(box);
    auto* edit = new QLineEdit("Laeufer", box); // typed by the user
    edit->setPlaceholderText("Text1");
    auto* menu = new QMenu("Datei", &window);
    auto* action = menu->addAction("Laeufer");
    auto* line = menu->addAction("-");
    auto* dialog = new QDialog(&window);
    dialog->setWindowTitle("Datei");

    TMLTranslator translator(&window, {}, Small());
    translator.SaveOwnerNative();
    translator.SetLanguage(3);
    EXPECT_EQ(window.windowTitle(), "File");
    EXPECT_EQ(label->text(), "Runner");
    EXPECT_EQ(head->Caption, "Runner");
    EXPECT_EQ(edit->text(), "Laeufer");
    EXPECT_EQ(edit->placeholderText(), "Extra text 1");
    EXPECT_EQ(menu->title(), "File");
    EXPECT_EQ(action->text(), "Runner");
    EXPECT_EQ(line->text(), "-");
    EXPECT_EQ(dialog->windowTitle(), "Datei");
    action->setText("Start");
    EXPECT_EQ(action->toolTip(), "Start"); // still follows the text

    delete head;
    translator.SetLanguage(2);
    EXPECT_EQ(label->text(), "Läufer");
    EXPECT_EQ(action->text(), "Läufer");
    EXPECT_EQ(translator.FindOwnerNative(label, "text"), "\tLaeufer");

    MLTranslateForm(dialog);
    EXPECT_EQ(dialog->windowTitle(), "Datei");
}

TEST(ShippedTexts, EveryLineIsCompleteAndNoTextIsDuplicate) {
    const QByteArray file = ReadWholeFile(TMLTranslator::DefaultTableFile());
    const QString table = QString::fromStdU16String(AnsiToUnicode(file.toStdString(), 1252));
    QSet<QString> natives;
    for (const QString& line : table.split('\n', Qt::SkipEmptyParts)) {
        const QStringList columns = line.split(u'¦');
        EXPECT_EQ(columns.size(), 4) << line.toStdString();
        EXPECT_FALSE(columns.mid(0, 3).contains("")) << line.toStdString();
        EXPECT_FALSE(natives.contains(columns[0].toUpper())) << line.toStdString();
        natives.insert(columns[0].toUpper());
    }
    EXPECT_GT(natives.size(), 100);
}

// If folders translate the same text differently, one translation gets lost.
TEST(ShippedTexts, OneTextHasOneTranslation) {
    const QDir folder(QV_SOURCE_DIR "/resources/texts");
    QHash<QString, std::pair<QString, QString>> seen; // native text → translations, place
    for (const QString& name : folder.entryList({"*.txt"})) {
        const QString text = QString::fromUtf8(ReadWholeFile(folder.filePath(name)));
        for (const QString& line : text.split('\n', Qt::SkipEmptyParts)) {
            QStringList columns = line.split(u'¦');
            if (line.startsWith('#') || columns.size() < 2) continue;
            for (QString& column : columns) column = column.trimmed();
            const QString key = columns[0].toUpper();
            if (columns.size() == 2) columns.insert(1, columns[0]);
            const QString translations = columns.mid(1).join(" ¦ ");
            if (!seen.contains(key)) seen[key] = {translations, name};
            EXPECT_EQ(seen[key].first, translations)
                << columns[0].toStdString() << " in " << seen[key].second.toStdString() << " and "
                << name.toStdString();
        }
    }
}

// Without a translation, English users would read German. Texts of `engine` and `tables` need none,
// because only developers read them.
TEST(ShippedTexts, GermanTextsInTheSourcesHaveATranslation) {
    static const QRegularExpression comment(R"((^|\s)//.*)", QRegularExpression::MultilineOption);
    // The quotes between the parts of a long text.
    static const QRegularExpression joint(R"re((?<!\\)"\s*")re");
    static const QRegularExpression literal(R"re("((?:[^"\\\n]|\\.)*)")re");
    // Finds German texts. Skips those that begin with a space or mark, since they are only parts of
    // a text.
    static const QRegularExpression german(
        R"(^[^ :,'].*\b(ist|sind|nicht|keine?|wird|werden|wurden?|der|die|das|den|ein|eine|und|oder)"
        R"(|von|vom|mit|auf|aus|bei|nach|fuer|als|Sie)\b)",
        QRegularExpression::CaseInsensitiveOption);
    const QByteArray file = ReadWholeFile(TMLTranslator::DefaultTableFile());
    QStringList natives;
    for (const QString& line : QString::fromLatin1(file).split('\n')) {
        natives += line.section(u'¦', 0, 0).toUpper();
    }
    const QSet<QString> known(natives.begin(), natives.end());
    int count = 0;
    for (QDirIterator sources(QV_SOURCE_DIR "/src", {"*.cpp", "*.h"}, QDir::Files,
                              QDirIterator::Subdirectories);
         sources.hasNext();) {
        const QString name = sources.next();
        if (name.contains("/src/engine/") || name.contains("/src/tables/")) continue;
        QString source = QString::fromUtf8(ReadWholeFile(name));
        source.remove(comment).remove(joint);
        for (const QRegularExpressionMatch& match : literal.globalMatch(source)) {
            QString text = match.captured(1).replace("\\\"", "\"").replace("\\\\", "\\");
            if (!text.contains(' ') || !german.match(text).hasMatch()) continue;
            ++count;
            text = text.trimmed().toUpper();
            if (known.contains(text)) continue;
            // The name of a service may be inserted before the translation.
            const QString filled = QRegularExpression::escape(text).replace("\\%1", ".+");
            const QRegularExpression native(QRegularExpression::anchoredPattern(filled));
            EXPECT_FALSE(natives.filter(native).isEmpty())
                << match.captured(1).toStdString() << " in " << name.toStdString();
        }
    }
    EXPECT_GT(count, 500);
}
