// Checks the look of the menus. QV_PICTURES=folder saves their pictures.
#include "MainWindow.h"
#include "base/Text.h"
#include "framework/controls/ZNCheckControls.h"

namespace {

class MenuLook : public MainWindowTest, public testing::WithParamInterface<int> {
protected:
    // Returns all texts of the text table in upper case.
    static QSet<QString> KnownTexts() {
        QSet<QString> texts;
        const QByteArray table = ReadWholeFile(TMLTranslator::DefaultTableFile());
        for (const QByteArray& line : table.split('\n')) {
            const std::string native = line.left(line.indexOf('\xA6')).toStdString();
            texts += QString::fromStdU16String(AnsiToUnicode(native)).trimmed().toUpper();
        }
        return texts;
    }
};

} // namespace

TEST_F(MenuLook, AllTextsAreInTheTextTable) {
    const QSet<QString> known = KnownTexts();
    const auto check = [&](const QString& text) {
        EXPECT_TRUE(text.isEmpty() || known.contains(text.toUpper())) << text.toStdString();
    };
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    for (const TMenu& menu : menus) {
        for (const char* text : {menu.Caption, menu.Hint}) check(text);
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                check(group.Caption);
                for (const TMenuEntry& entry : group.Entries) {
                    for (const char* text : {entry.Caption, entry.Hint}) check(text);
                }
            }
        }
    }
}

TEST_P(MenuLook, MenusFitIntoTheWindow) {
    AppCfg().Sprache = GetParam();
    Start();
    for (const char* portal : {"fld_UseEventor", "fld_UseOris", "fld_UseolEvents"}) {
        FindPart<TZNCheckbox>(Main, portal)->click();
    }
    Picture(Main, QString("main-%1").arg(GetParam()));
    Picture(Main->Fenster, QString("list-%1").arg(GetParam()));
    EXPECT_GE(Main->mnHauptMenue->width(), Main->mnHauptMenue->widget()->sizeHint().width());
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    for (const TMenu& menu : menus) {
        TZNMenuItem* const item = Main->MenuItem(menu.Name);
        if (!item->SubMenu()) continue;
        Click(item);
        ASSERT_TRUE(item->SubMenu()->isVisible()) << menu.Name;
        Picture(Main, QString("%1-%2").arg(menu.Name).arg(GetParam()));
        for (auto* control : item->SubMenu()->findChildren<QWidget*>()) {
            if (!control->isVisible()) continue;
            EXPECT_GE(control->width(), control->minimumSizeHint().width())
                << control->objectName().toStdString();
        }
        EXPECT_TRUE(Main->rect().contains(item->SubMenu()->geometry())) << menu.Name;
    }
}

INSTANTIATE_TEST_SUITE_P(GermanAndEnglish, MenuLook, testing::Values(2, 3));
