#include "platform/files/Files.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <sys/resource.h>

// Files can't grow beyond the limit, as on a full disk.
class TLimit {
public:
    explicit TLimit(rlim_t limit) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &old_);
        const rlimit small{limit, old_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~TLimit() { setrlimit(RLIMIT_FSIZE, &old_); }

private:
    rlimit old_;
};

TEST(FullDisk, WriteThatIsCutOffKeepsTheOldFile) {
    const QTemporaryDir temp;
    const QString folder = temp.path() + "/";
    const QByteArray big(100'000, 'x');
    ReplaceFile(folder + "big", big);
    for (const QString name : {"old", "new"}) {
        if (name == "old") ReplaceFile(folder + name, "old");
        TLimit disk(50'000);
        EXPECT_THROW(ReplaceFile(folder + name, big), EFileError);
        EXPECT_THROW(CopyFileSafely(folder + "big", folder + name), EFileError);
    }
    EXPECT_EQ(ReadWholeFile(folder + "old"), "old");
    EXPECT_EQ(QDir(folder).entryList(QDir::Files), (QStringList{"big", "old"}));
}

// The reason must be reported even if a part of the content was written.
TEST(FullDisk, ReportsTheReason) {
    const QTemporaryDir temp;
    for (const int size : {2'000, 100'000}) {
        TLimit disk(1'000);
        try {
            ReplaceFile(temp.filePath("file"), QByteArray(size, 'x'));
            ADD_FAILURE() << "written";
        } catch (const EFileError& error) {
            EXPECT_EQ(error.Reason, std::strerror(EFBIG)) << size;
        }
    }
}
