#include "framework/config/FormPlacement.h"

#include "platform/files/Files.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTemporaryDir>
#include <QWidget>
#include <gtest/gtest.h>

class FormPlacementTest : public testing::Test {
protected:
    static QByteArray Section(QRect r) {
        return QString("[Form]\nLeft=%1\nTop=%2\nWidth=%3\nHeight=%4\nWindowState=2\n")
            .arg(r.x())
            .arg(r.y())
            .arg(r.width())
            .arg(r.height())
            .toLatin1();
    }
    QRect Read(QWidget& form, QRect stored) {
        form.setObjectName("Form");
        ReplaceFile(name, Section(stored));
        ReadFormPlacement(&form, name);
        return {form.pos(), form.size()};
    }

    QTemporaryDir folder;
    QString name = folder.path() + "/form.ini";
};

TEST_F(FormPlacementTest, IsRestored) {
    QWidget form;
    form.setObjectName("Form");
    form.resize(300, 200);
    form.move(30, 40);
    form.show();
    WriteFormPlacement(&form, name);
    form.setGeometry(0, 0, 100, 100);
    ReadFormPlacement(&form, name);
    EXPECT_EQ(QRect(form.pos(), form.size()), QRect(30, 40, 300, 200));

    form.showMaximized();
    WriteFormPlacement(&form, name);
    ReadFormPlacement(&form, name);
    EXPECT_FALSE(form.isMaximized());
    EXPECT_EQ(QRect(form.pos(), form.size()), QRect(30, 40, 300, 200));
}

TEST_F(FormPlacementTest, WindowsStayVisible) {
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const int width = screen.width(), height = screen.height();
    const struct {
        QRect stored, expected;
    } cases[] = {
        {{-70, 20, 100, 100}, {0, 20, 100, 100}}, // more than a fifth is visible
        {{width - 50, height - 50, 100, 100}, {width - 100, height - 100, 100, 100}},
        {{-90, 20, 100, 100}, {10, 20, 100, 100}},
        {{9000, 9000, 100, 100}, {10, 10, 100, 100}}, // stored on a former screen
        {{9000, 20, width, height}, {10, 0, width - 20, height}},
        {{20, 30, 0, -5}, {20, 30, 200, 150}},
        {{2000000000, -2000000000, 100, 100}, {10, 10, 100, 100}},
    };
    for (const auto& c : cases) {
        QWidget form;
        form.resize(200, 150);
        EXPECT_EQ(Read(form, c.stored), c.expected) << c.stored.x();
    }
}

TEST_F(FormPlacementTest, ReturnsWhetherThePositionWasUsable) {
    QWidget form;
    form.setObjectName("Form");
    for (const auto& [stored, fits] : {std::pair(QRect(20, 400, 900, 300), true),
                                       {QRect(486, 400, 900, 300), true}, // 20 pixels over the edge
                                       {QRect(20, 400, 900, 388), false}}) {
        ReplaceFile(name, Section(stored));
        EXPECT_EQ(ReadFormPlacement(&form, name), fits);
    }
}

TEST_F(FormPlacementTest, ChildrenStayInTheirParent) {
    QWidget parent;
    parent.resize(400, 300);
    QWidget child(&parent);
    EXPECT_EQ(Read(child, {350, 10, 100, 100}), QRect(350, 10, 100, 100));
    EXPECT_EQ(Read(child, {390, 290, 500, 100}), QRect(0, 0, 399, 100));
}
