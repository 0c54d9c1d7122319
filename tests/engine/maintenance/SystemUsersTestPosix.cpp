// Other user accounts of the same PC work with the tables, too.

#include "support/engine/SecondProcess.h"
#include "support/engine/User.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

namespace kartei {
namespace {

namespace fs = std::filesystem;

const TPeerAction postAction("postAsNobody", [](const TPeerArguments& arguments) {
    const int nobody = 65534;
    // The group has to change first. Once the process has given up root, it may no longer change
    // its group.
    if (setgid(nobody) != 0 || setuid(nobody) != 0) return "no such user";
    TUser(arguments[0]).Put("Teiln", 2, "Zell", 1);
    return "done";
});

class SecondUser : public testing::Test {
protected:
    // FOldMask and Folder are initialised before this body runs, so the files are created under
    // the mask 022. The three files of the table then get 0666, and the tests watch whether the
    // other files follow them.
    SecondUser() {
        TUser(Folder / "").Create("Teiln", 1);
        fs::permissions(Folder / "", fs::perms::all);
        for (const char* name : {"Teiln.dat", "Teiln.idx", "Teiln.blb"})
            fs::permissions(Folder / name, Rights);
    }
    // The mask belongs to the whole process and would affect later tests.
    ~SecondUser() override { umask(FOldMask); }

    void ExpectRightsOfTheTable() const {
        for (const auto& entry : fs::directory_iterator(Folder / ""))
            EXPECT_EQ(entry.status().permissions(), Rights) << entry.path();
    }

    static constexpr auto Rights = fs::perms(0666);
    const mode_t FOldMask = umask(022);
    TTempFolder Folder;
};

TEST_F(SecondUser, AllFilesGetTheRightsOfTheTables) {
    // The first pass finds the lock file that the constructor left, made before the table got its
    // rights. The second has it created anew.
    for (const bool isLockFileNew : {false, true}) {
        if (isLockFileNew) fs::remove(Folder / "kartei.lck");
        const TUser first(Folder / "");
        // The rights are checked while first still exists, so that the journal is among the files.
        ASSERT_TRUE(fs::exists(Folder / "kartei.lck.jnl"));
        ExpectRightsOfTheTable();
    }
    TUser user(Folder / "");
    OptimizeTable(user.Closed("Teiln"), "Nr", false);
    user.Create("Kat", 1);
    ExpectRightsOfTheTable();
}

TEST_F(SecondUser, WritesBesideTheFirst) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can become another user";
    TUser first(Folder / "");
    first.Open("Teiln");
    // The other user may have no access to the parent folders, so the second process starts in the
    // folder itself.
    const fs::path here = fs::current_path();
    fs::current_path(Folder / "");
    TSecondProcess second;
    fs::current_path(here);
    // The second process keeps the folder it was started in, so "./" means the table folder there,
    // though this process has already gone back.
    EXPECT_EQ(second.Call("postAsNobody", {"./"}), "done");
    EXPECT_TRUE(first.Read("Teiln").ends_with("2ZellZ "));
}

TEST_F(SecondUser, RightsReachNoFileBehindALink) {
    const TTempFolder elsewhere;
    fs::rename(Folder / "kartei.lck", elsewhere / "Brief");
    fs::create_symlink(elsewhere / "Brief", Folder / "kartei.lck");
    const TUser first(Folder / "");
    // This is 0666 without the bits of the mask 022, the rights the file had before it was moved.
    EXPECT_EQ(fs::status(elsewhere / "Brief").permissions(), fs::perms(0644));
}

} // namespace
} // namespace kartei
