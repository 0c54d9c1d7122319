#include "platform/files/Files.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

class FilesTest : public testing::Test {
protected:
    QTemporaryDir temp;
    QString folder = temp.path() + "/";
};

TEST_F(FilesTest, NamesAreFoundWhateverTheirCase) {
    QDir(folder).mkpath("Cfg/Sub");
    ReplaceFile(folder + "Cfg/Sub/Path.ini", "a");
    EXPECT_EQ(PathAsOnDisk(folder + "cfg\\SUB\\path.INI"), folder + "Cfg/Sub/Path.ini");
    EXPECT_EQ(PathAsOnDisk(folder + "CFG/"), folder + "Cfg/");
    EXPECT_EQ(PathAsOnDisk(folder + "cfg/New/x.ini"), folder + "Cfg/New/x.ini");

    ReplaceFile(folder + "cfg/sub/PATH.ini", "b");
    EXPECT_EQ(QDir(folder + "Cfg/Sub").entryList(QDir::Files), QStringList{"Path.ini"});
    EXPECT_EQ(ReadWholeFile(folder + "cfg/sub/path.ini"), "b");
}

TEST_F(FilesTest, CopyKeepsContentAndTime) {
    const QByteArray content(3'000'000, 'x');
    ReplaceFile(folder + "a", content);
    const QDateTime time = QDateTime::fromString("2020-05-01T10:20:30", Qt::ISODate);
    {
        QFile file(folder + "a");
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.setFileTime(time, QFileDevice::FileModificationTime);
    }
    CopyFileSafely(folder + "a", folder + "b");
    EXPECT_EQ(ReadWholeFile(folder + "b"), content);
    EXPECT_EQ(QFileInfo(folder + "b").lastModified(), time);
}
