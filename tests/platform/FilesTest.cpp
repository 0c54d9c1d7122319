#include "platform/Files.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#ifndef Q_OS_WIN
#include <csignal>
#include <sys/resource.h>
#endif

class FilesTest : public testing::Test {
protected:
    QTemporaryDir temp;
    QString folder = temp.path() + "/";
};

TEST_F(FilesTest, NamesAreFoundWhateverTheirCase) {
    QDir(folder).mkpath("Cfg/Sub");
    ReplaceFile(folder + "Cfg/Sub/Path.ini", "a");
    EXPECT_EQ(FindPath(folder + "cfg\\SUB\\path.INI"), folder + "Cfg/Sub/Path.ini");
    EXPECT_EQ(FindPath(folder + "CFG/"), folder + "Cfg/");
    EXPECT_EQ(FindPath(folder + "cfg/New/x.ini"), folder + "Cfg/New/x.ini");

    ReplaceFile(folder + "cfg/sub/PATH.ini", "b");
    EXPECT_EQ(QDir(folder + "Cfg/Sub").entryList(QDir::Files), QStringList{"Path.ini"});
    EXPECT_EQ(ReadWholeFile(folder + "cfg/sub/path.ini"), "b");
}

#ifndef Q_OS_WIN
// Files can't grow past the limit, as on a disk that is full.
class FullDisk {
public:
    explicit FullDisk(rlim_t limit) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old_);
        const rlimit small{limit, old_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old_); }

private:
    rlimit old_;
};

TEST_F(FilesTest, WriteThatIsCutOffKeepsTheOldFile) {
    const QByteArray big(100'000, 'x');
    ReplaceFile(folder + "big", big);
    for (const QString name : {"old", "new"}) {
        if (name == "old") ReplaceFile(folder + name, "old");
        FullDisk disk(50'000);
        EXPECT_THROW(ReplaceFile(folder + name, big), EFileError);
        EXPECT_THROW(CopyFileSafely(folder + "big", folder + name), EFileError);
    }
    EXPECT_EQ(ReadWholeFile(folder + "old"), "old");
    EXPECT_EQ(QDir(folder).entryList(QDir::Files), (QStringList{"big", "old"}));
}
#endif

TEST_F(FilesTest, CopyKeepsContentAndTime) {
    const QByteArray content(3'000'000, 'x');
    ReplaceFile(folder + "a", content);
    const QDateTime time = QDateTime::fromString("2020-05-01T10:20:30", Qt::ISODate);
    {
        QFile file(folder + "a");
        file.open(QIODevice::ReadWrite);
        file.setFileTime(time, QFileDevice::FileModificationTime);
    }
    CopyFileSafely(folder + "a", folder + "b");
    EXPECT_EQ(ReadWholeFile(folder + "b"), content);
    EXPECT_EQ(QFileInfo(folder + "b").lastModified(), time);
}
