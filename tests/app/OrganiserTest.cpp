// Tests damaged data, message boxes, error marks and small screens.
#include "data/competition/DamagedData.h"
#include "data/competition/DatenVerz.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridView.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "reports/window/BaseReport.h"
#include "shell/WKMainFenster.h"
#include "support/app/Program.h"
#include "support/app/Walk.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

class Organiser : public ProgramTest {
protected:
    void Overwrite(const QString& name) {
        QFile file(Verz + '/' + name);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly));
        file.write(QByteArray(3000, 'x'));
    }
    void ExpectRepairOffered(const char* table) {
        AnswerNextBox("OK");
        Start();
        const QStringList boxes = ShownBoxes();
        ASSERT_EQ(boxes.size(), 1);
        EXPECT_THAT(boxes[0].toStdString(),
                    testing::AllOf(HasSubstr(table), HasSubstr("Reparieren")));
        EXPECT_FALSE(Main->IsWKOpen());
        EXPECT_TRUE(Main->MenuItem("miWKReparieren")->isEnabled());
        EXPECT_FALSE(Main->MenuItem("miWKSichern")->isEnabled());
        EXPECT_EQ(OpenOrDamagedWKVerz(), Verz);
    }
    static bool IsOnScreen(const QWidget* window) {
        return window->screen()->availableGeometry().contains(window->frameGeometry());
    }
};

TEST_F(Organiser, DamagedTableIsReportedOnceAndCanBeRepaired) {
    Overwrite("Teiln.idx");
    ExpectRepairOffered("Teiln");
}

TEST_F(Organiser, DamagedSettingsTableCanBeRepaired) {
    Overwrite("WKCfg.idx");
    ExpectRepairOffered("WKCfg");
}

// Changes one letter in the names of the table's fields, so that it opens but can't be read.
TEST_F(Organiser, ListsWorkWithoutReadableClassTypes) {
    Wk.Add("KatTyp", {{"Name", "Damen"}});
    CloseAllTables();
    QByteArray data = ReadWholeFile(Verz + "/KatTyp.dat");
    for (const char* field : {"IdNr", "Name"}) data[data.indexOf(field)] = 'x';
    ReplaceFile(Verz + "/KatTyp.dat", data);
    Start();
    for (const char* entry : {"miRptErgKatVorl", "miMldRptMeldungenKategorien",
                              "miBahnRptBahnKategorien", "miRptStlKategorien"}) {
        SCOPED_TRACE(entry);
        auto* list = Open<TBaseReportForm>(entry);
        ASSERT_TRUE(list);
        EXPECT_TRUE(list->mp_KatTyp->isHidden());
        EXPECT_GT(list->tvReportAuswahl->RowCount(), 0);
        EXPECT_GT(list->ReportWriter.ZeilenListe.size(), 2u);
    }
    EXPECT_EQ(ShownBoxes(), QStringList());
}

TEST_F(Organiser, RepairCommandIsDisabledWithoutACompetition) {
    AppCfg().LastWKVerz.clear();
    Start();
    EXPECT_FALSE(Main->MenuItem("miWKReparieren")->isEnabled());
}

TEST_F(Organiser, BoxesBreakOnlyWordsThatAreLongerThanTheLine) {
    Start();
    const auto linesOf = [&](const QString& text) {
        int lines = 0;
        InNextDialog([&](TZNForm* box) {
            const auto* label = FindPart<QLabel>(box, "lblText");
            // The label may be a bit higher than its text.
            lines = label->height() / label->fontMetrics().height();
            box->Close();
        });
        ShowMeldung(Main, "Hinweis", text);
        return lines;
    };
    QString word = "x"; // one word fits a line, two don't
    while (linesOf(word + word) == 1) word += "xxx";
    EXPECT_EQ(linesOf(QStringList(6, word).join(' ')), 6);
    EXPECT_LT(linesOf(word.repeated(6)), 6);
    EXPECT_GT(linesOf(word.repeated(6)), 2);
    EXPECT_EQ(linesOf("a\n\nb"), 3);
}

TEST_F(Organiser, ErrorMarkDisappearsWhenTheFieldIsFilledIn) {
    Start();
    InNextDialog([](TZNForm* dialog) {
        const auto marks = [dialog] {
            return std::ranges::count_if(PartsOf<TZNFehlerHintPanel>(dialog), &QWidget::isVisible);
        };
        Press(dialog, "Enter");
        EXPECT_EQ(marks(), 2);
        Press(dialog, "12.05.2024", "Tab");
        EXPECT_EQ(marks(), 1);
        Press(dialog, "10:00");
        EXPECT_EQ(marks(), 0);
        dialog->Close();
    });
    WindowsDetail::Modals::Instance().IsPatient = true;
    Choose("miWKNeu");
}

// While a box is open, a shade darkens its owner. The shade must not be a separate window, because
// some desktops can't make windows transparent.
TEST_F(Organiser, OwnerOfABoxIsDarkenedButCanBeRead) {
    Start();
    const QWidget* const title = Main->FormTitleText;
    const QRect place(title->mapTo(Main, QPoint()), title->size());
    const QImage usual = Main->grab(place).toImage();
    WindowsDetail::Modals::Instance().IsBlind = true; // a click would activate the box
    InNextDialog([&](TZNForm* box) {
        const QImage darkened = Main->grab(place).toImage();
        QImage plain = darkened;
        plain.fill(darkened.pixel(darkened.width() - 1, 0));
        EXPECT_LT(qGray(darkened.pixel(0, 0)), qGray(usual.pixel(0, 0)) - 20);
        EXPECT_TRUE(darkened != plain);
        box->Close();
    });
    ShowMeldung(Main, "Hinweis", "Text");
}

TEST_F(Organiser, SelectedRowsAreVisibleWithoutTheFocus) {
    Start();
    TZNForm* const list = Open("miMldRptKategorien");
    ASSERT_TRUE(list);
    auto* view = FindPart<TZNGridView>(list, "tvReportAuswahl");
    view->SelectAll();
    ClickLikeAPerson(FindPart(list, "ReportGrid"));
    ASSERT_FALSE(view->isAncestorOf(QApplication::focusWidget()));
    const QRect cell = view->CellRect(view->RecordAt(1), *view->VisibleColumns()[1]);
    const QColor ground = view->grab().toImage().pixelColor(cell.right() - 3, cell.center().y());
    EXPECT_GT(ground.hsvSaturation(), 40) << ground.name().toStdString();
}

TEST_F(Organiser, PositionFromALargerScreenIsAdaptedToASmallOne) {
    for (const QRect stored : {QRect(700, 400, 1100, 700), QRect(20, 20, 1900, 1000)}) {
        IniFile ini(GetFormIniDateiName(2010));
        ini.WriteInteger("QVMldTeilnehmerForm", "Left", stored.x());
        ini.WriteInteger("QVMldTeilnehmerForm", "Top", stored.y());
        ini.WriteInteger("QVMldTeilnehmerForm", "Width", stored.width());
        ini.WriteInteger("QVMldTeilnehmerForm", "Height", stored.height());
        ini.Save();
        if (!Main) Start();
        TZNForm* const window = Open("miMldTeilnehmer");
        ASSERT_TRUE(window);
        EXPECT_TRUE(IsOnScreen(window)) << stored.x();
        EXPECT_GE(window->width(), 1100);
        CloseByMouse(window);
    }
}

// The scale is fixed once the application exists, so the test starts itself again.
TEST_F(Organiser, WindowsFitANotebookAtScaleOneAndAHalf) {
    if (qEnvironmentVariableIsEmpty("QT_SCALE_FACTOR")) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_SCALE_FACTOR", "1.5");
        for (const char* name : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
            environment.remove(name);
        QProcess scaled;
        scaled.setProcessEnvironment(environment);
        scaled.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_filter=*.WindowsFitANote*"});
        ASSERT_TRUE(scaled.waitForFinished(-1));
        const std::string output = scaled.readAllStandardOutput().toStdString();
        EXPECT_THAT(output, HasSubstr("[  PASSED  ] 1 test."));
        return;
    }
    Start();
    EXPECT_TRUE(IsOnScreen(Main->Fenster));
    EXPECT_FALSE(Main->frameGeometry().intersects(Main->Fenster->frameGeometry()));
    // Only this text may be shortened.
    Main->stf_WKVerz->setText(QString("/Wettkaempfe").repeated(20));
    Settle();
    for (const QWidget* field : {Main->stf_ChipSystem, Main->stf_CopyRight, Main->stf_AppDatum}) {
        EXPECT_GE(field->width(), field->sizeHint().width()) << field->objectName().toStdString();
    }
    QWidget* const last = Main->MenuItem("miExit");
    EXPECT_EQ(last->visibleRegion().boundingRect(), last->rect());
    for (const char* menu : {"miWK", "miMld", "miZiel", "miErg", "miArchiv"}) {
        ClickLikeAPerson(Main->MenuItem(menu));
        EXPECT_TRUE(IsOnScreen(Main)) << menu;
        EXPECT_TRUE(Main->rect().contains(Main->MenuItem(menu)->SubMenu()->geometry())) << menu;
        Picture(Main, QString("scaled_") + menu);
    }
    for (const char* entry : {"miMldTeilnehmer", "miMldRptKategorien"}) {
        TZNForm* const window = Open(entry);
        ASSERT_TRUE(window);
        EXPECT_TRUE(IsOnScreen(window)) << entry;
        Picture(window, QString("scaled_") + entry);
    }
}

} // namespace
