/*
 * Checks what the controls are built on: colours, fonts, drawing functions, image lists and the
 * basic button. Drawing goes to a white sheet of real pixels at several scales, and the tests
 * measure which pixels have changed. Image lists are compared by address, because the very same
 * list must come back when no other size is needed. The last test compares nothing itself but
 * draws icons, states and styled Qt widgets for pictures.
 */
#include "framework/basics/ZNML.h"
#include "framework/controls/GraphicButton.h"
#include "framework/controls/look/StyledPanel.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "support/framework/Windows.h"

namespace {

// A white canvas with the pixels of a scaled screen.
class Sheet {
public:
    // The size is in layout units: 40 by 40 at a scale of 1.25 makes 50 by 50 pixels. The pixel
    // ratio lets a painter keep using layout units, while checks on pixels use real ones.
    explicit Sheet(QSize size, double scale = 1)
        : pixels((QSizeF(size) * scale).toSize(), QImage::Format_RGB32) {
        pixels.setDevicePixelRatio(scale);
        pixels.fill(Qt::white);
    }
    // Returns the smallest rectangle that contains all drawn pixels.
    QRect Drawn() const {
        // An empty rectangle united with a pixel gives just that pixel. On a blank sheet it stays
        // empty, with a width of 0.
        QRect drawn;
        for (int y = 0; y < pixels.height(); ++y) {
            for (int x = 0; x < pixels.width(); ++x) {
                if (pixels.pixelColor(x, y) != QColor(Qt::white)) drawn |= QRect(x, y, 1, 1);
            }
        }
        return drawn;
    }
    QImage pixels;
};

} // namespace

TEST(Look, EachButtonStateHasItsColours) {
    EXPECT_EQ(DarkenColor(Look::Glyph, 25), QColor(0x34, 0x49, 0x58));
    EXPECT_EQ(LightenColor(GetButtonStateColor(csNormal), 25), QColor(0xDF, 0xEC, 0xF6));
    // An amount beyond the full range must stop at black and not wrap around.
    EXPECT_EQ(DarkenColor(Qt::white, 200), QColor(Qt::black));

    TZNButtonOptions options;
    InitButtonOptions(options, true);
    EXPECT_EQ(options.Fill[csDisabled], QColor(0xD5, 0xD5, 0xDE, 120));
    InitFlatButtonOptions(options);
    // A flat button shows no fill until the mouse is over it.
    EXPECT_EQ(options.Fill[csNormal].alpha(), 0);
    EXPECT_EQ(options.Fill[csHot], QColor(0xFF, 0xE4, 0x83));
}

TEST(Look, FontOfTheWindowAppliesToAllControls) {
    QWidget form;
    auto* plain = new QLabel(&form);
    auto* bold = new QLabel(&form);
    auto* big = new QLabel(&form);
    // The plain label has no font of its own and inherits the form's. The other two have their
    // own, which don't follow the form, so InitFormFonts() must reach them separately.
    QFont font = GetStdFont();
    form.setFont(font);
    font.setBold(true);
    bold->setFont(font);
    font.setPixelSize(20);
    big->setFont(font);

    InitFormFonts(&form);
    EXPECT_EQ(plain->font().pixelSize(), 11);
    EXPECT_EQ(bold->font().family(), "Tahoma");
    SetUseWindowsFont(true);
    InitFormFonts(&form);
    // The standard size goes from 11 to 12 pixels. The bold label follows and stays bold, while
    // the big one changes its family but keeps its own 20 pixels.
    EXPECT_EQ(plain->font().pixelSize(), 12);
    EXPECT_EQ(bold->font().pixelSize(), 12);
    EXPECT_TRUE(bold->font().bold());
    EXPECT_EQ(big->font().pixelSize(), 20);
    EXPECT_NE(big->font().family(), "Tahoma");
    // The switch is global and would otherwise change the fonts in later tests.
    SetUseWindowsFont(false);
}

TEST(Draw, ArrowsKeepTheirSize) {
    Sheet sheet({20, 14});
    {
        // The block ends the painter before the pixels are read.
        QPainter canvas(&sheet.pixels);
        DrawArrow(canvas, QRect(0, 0, 20, 14), true, SmallArrowSize, adDown);
    }
    EXPECT_LE(sheet.Drawn().width(), 12); // including antialiased edges
    EXPECT_GE(sheet.Drawn().width(), 9);
    EXPECT_NEAR(sheet.Drawn().center().x(), 10, 1);
    EXPECT_NEAR(sheet.Drawn().center().y(), 7, 1);
}

TEST(Draw, FramesAreOneRealPixelAtEveryScale) {
    for (const double scale : {1.0, 1.25, 1.5, 2.0}) {
        Sheet sheet({40, 40}, scale);
        {
            QPainter canvas(&sheet.pixels);
            DrawFrame(canvas, QRect(0, 0, 40, 40), Qt::black);
        }
        const int middle = sheet.pixels.width() / 2, last = sheet.pixels.width() - 1;
        int black = 0;
        // Walks along the middle row, which crosses the frame on the left and on the right. A
        // count of 2 means one real pixel for each side, even at 1.25, where a line one unit wide
        // would cover more than a pixel.
        for (int x = 0; x <= last; ++x) black += sheet.pixels.pixelColor(x, middle) == Qt::black;
        EXPECT_EQ(black, 2) << scale;
        // The right side must lie in the very last column, without a gap from rounding the scaled
        // size.
        EXPECT_EQ(sheet.pixels.pixelColor(last, middle), QColor(Qt::black)) << scale;
    }
}

TEST(Images, LargeImagesAreUsedAboveAScaleOf140Percent) {
    const TZNImageModul& lists = ImageModul();
    const TZNImageList* normal = &lists.imlWorkButtons;
    // The limit itself still belongs to the normal list.
    EXPECT_EQ(TZNImageModul::SwitchImageList(1.4, normal), normal);
    const TZNImageList* large = TZNImageModul::SwitchImageList(1.5, normal);
    EXPECT_EQ(large->Name, "imlWorkButtonsLarge");
    // Any list of a pair may be passed in: a large one stays at a high scale and turns back into
    // the normal one at a low scale.
    EXPECT_EQ(TZNImageModul::SwitchImageList(1.5, large), large);
    EXPECT_EQ(TZNImageModul::SwitchImageList(1.0, large), normal);
    // This list comes back unchanged at every size asked for here, and null is passed through.
    EXPECT_EQ(TZNImageModul::SwitchImageList(2.0, &lists.imlLEDsGP), &lists.imlLEDsGP);
    EXPECT_EQ(TZNImageModul::SwitchImageList(2.0, nullptr), nullptr);
}

TEST(Images, EveryListedIconExists) {
    const IniFile lists(ProgramFolder() + "icons/lists.ini");
    const QByteArrayList drawn = ReadWholeFile(ProgramFolder() + "icons/names.txt").split('\n');
    // Without the file there would be no sections, and the loops below would pass without checking
    // anything.
    ASSERT_TRUE(lists.Existed());
    for (const QString& list : lists.Sections()) {
        for (const QString& index : lists.Keys(list)) {
            const QString name = lists.ReadString(list, index);
            EXPECT_TRUE(drawn.contains(name.toUtf8()))
                << list.toStdString() << ' ' << name.toStdString();
        }
    }
}

TEST(Images, AreScaledAndMissingOnesGetAPlaceholder) {
    const TZNImageList& list = ImageModul().imlWorkButtons;
    // Index 999 is not in the list, so its placeholder is held to the same limits as a real image.
    for (const int index : {0, 999}) {
        for (const double scale : {1.0, 1.5, 2.0}) {
            Sheet sheet({30, 30}, scale);
            {
                QPainter canvas(&sheet.pixels);
                list.Draw(canvas, QRect(0, 0, 30, 30), index);
            }
            // Drawn() counts real pixels, so the limits grow with the scale: at 2.0 the width must
            // be above 28 and at most 41.
            EXPECT_GT(sheet.Drawn().width(), 14 * scale) << index;
            EXPECT_LE(sheet.Drawn().width(), 20 * scale + 1) << index;
        }
    }
    EXPECT_TRUE(list.HasImage(0));
    EXPECT_FALSE(list.HasImage(999));
    EXPECT_FALSE(list.Icon(0).pixmap(20).isNull());
}

TEST(GraphicButton, ClicksByMouseSpaceAndProgram) {
    QWidget window;
    auto* button = new TZNGraphicButton(&window);
    int clicks = 0;
    button->OnClick = [&] { ++clicks; };
    button->resize(100, 25);
    window.show();
    Click(button);
    button->setFocus();
    Press(&window, "Space");
    button->Click();
    EXPECT_EQ(clicks, 3);
    // Being disabled must block the call by the program as well as the mouse.
    button->setEnabled(false);
    Click(button);
    button->Click();
    EXPECT_EQ(clicks, 3);
}

TEST(Look, MenusOfQtUseTheUsersLanguage) {
    InstallZNStyle();
    TMLTranslator translator(nullptr);
    QLineEdit edit;
    // The part after the tab is the shortcut, whose key names are translated too.
    const std::pair<int, QString> languages[] = {{2, "&Rückgängig\tStrg+Z"}, {3, "&Undo\tCtrl+Z"}};
    for (const auto& [language, undo] : languages) {
        translator.SetLanguage(language);
        // A menu gets its texts when it is created, so each language needs a new one. The caller
        // owns it.
        const std::unique_ptr<QMenu> menu(edit.createStandardContextMenu());
        EXPECT_EQ(menu->actions().front()->text(), undo);
    }
}

TEST(Look, Pictures) {
    InstallZNStyle();
    const IniFile lists(ProgramFolder() + "icons/lists.ini");
    const TZNImageModul& modul = ImageModul();
    const TZNImageList* shown[] = {
        &modul.imlMsgDlg,        &modul.imlDlgButtons, &modul.imlNCButtons,
        &modul.imlEditButtons,   &modul.imlMenuMain,   &modul.imlMenuWK,
        &modul.imlMenuMld,       &modul.imlMenuBahnen, &modul.imlMenuStl,
        &modul.imlMenuZiel,      &modul.imlMenuErg,    &modul.imlMenuSpeaker,
        &modul.imlMenuWeb,       &modul.imlMenuArchiv, &modul.imlWorkButtons,
        &modul.imlReportButtons, &modul.imlWorkMld,    &modul.imlWorkBahnen,
        &modul.imlWorkStl,       &modul.imlWorkZiel,   &modul.imlWorkSpeaker,
        &modul.imlFensterItems,  &modul.imlLEDs,       &modul.imlEventor,
        &modul.imlSonst,
    };
    for (const double scale : {1.0, 1.5}) {
        Sheet icons({900, 36 * int(std::size(shown))}, scale);
        QPainter canvas(&icons.pixels);
        canvas.setFont(GetStdFont());
        int y = 0;
        for (const TZNImageList* list : shown) {
            canvas.drawText(QRect(4, y, 110, 36), Qt::AlignVCenter, list->Name);
            const int count = static_cast<int>(lists.Keys(list->Name).size());
            // Runs one step past the number of listed icons, so with icons counted from 0 each row
            // ends with a placeholder. The second icon is drawn as if disabled.
            for (int i = 0; i <= count; ++i) {
                list->Draw(canvas, QRect(110 + 34 * i, y, 32, 32), i, i == 1 ? DisabledOpacity : 1);
            }
            y += 36;
        }
        canvas.end();
        Picture(icons.pixels, QString("icons-%1").arg(scale));

        Sheet look({500, 300}, scale);
        QPainter c(&look.pixels);
        // Relies on the states being consecutive numbers, as each number also sets the column and
        // the LED's status: state 2 starts at x = 130.
        for (int state = csNormal; state <= csDisabled; ++state) {
            const auto s = static_cast<TZNState>(state);
            const QRect r(10 + 60 * state, 10, 50, 25);
            FillButtonState(c, r, s);
            DrawStateFrame(c, r, s);
            DrawCheckBox(c, {10 + 60 * state, 45, 18, 18}, state != csFocused, s);
            DrawLed(c, {40 + 60 * state, 45, 18, 18}, state);
        }
        for (const auto direction : {adUp, adDown, adLeft, adRight}) {
            DrawArrow(c, {10 + 30 * direction, 70, 25, 25}, true, ChevronSize, direction);
            DrawArrow(c, {140 + 30 * direction, 70, 25, 25}, direction != adUp, SmallArrowSize,
                      direction);
        }
        FillHeader(c, {10, 105, 200, 27}, true, true, csNormal);
        DrawMarkerLine(c, {230, 130, 14, 14}, {230, 100, 14, 30});
        // The parts must fit together: the bar ends at 10 + 300 = 310, so the last button of 17
        // starts at 293.
        DrawScrollBar(c, {.Horizontal = true,
                          .Bar = {10, 150, 300, 17},
                          .FirstButton = {10, 150, 17, 17},
                          .LastButton = {293, 150, 17, 17},
                          .Thumb = {60, 150, 80, 17},
                          .ThumbState = csHot});
        c.end();
        Picture(look.pixels, QString("look-%1").arg(scale));
    }

    QWidget window;
    auto* text = new QPlainTextEdit(QString("Staffel Altdorf\n").repeated(40), &window);
    // The 40 lines need a vertical scroll bar, and without wrapping a line wider than the field
    // needs a horizontal one, so the picture can show both in the program's style.
    text->setLineWrapMode(QPlainTextEdit::NoWrap);
    text->setGeometry(10, 10, 90, 120);
    auto* items = new QListWidget(&window);
    // An item adds itself to the list given as its parent, which then owns it. Only "H21" is
    // checked, so both marks are visible.
    for (const char* name : {"H21", "D21", "Alle"}) {
        (new QListWidgetItem(name, items))
            ->setCheckState(name[0] == 'H' ? Qt::Checked : Qt::Unchecked);
    }
    items->setGeometry(120, 10, 120, 120);
    window.resize(260, 140);
    Picture(&window, "style");
}
