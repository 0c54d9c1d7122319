#include "platform/files/Mounts.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QScopedValueRollback>
#include <QTemporaryDir>

namespace {

class Mounts : public testing::Test {
protected:
    // Creates folders and writes them into the list of mounts. Each pair is a folder below Root and
    // the text after the dash in its line.
    void Mount(const QList<std::pair<QString, QString>>& mounts) const {
        QFile list(MountListFile);
        ASSERT_TRUE(list.open(QIODevice::WriteOnly));
        list.write("22 1 8:1 / / rw,relatime shared:1 - ext4 /dev/sda1 rw\n");
        for (const auto& [folder, what] : mounts) {
            QDir(Root).mkpath(folder);
            const QString place = QString(Root + folder).replace(' ', "\\040");
            list.write(("40 22 0:45 / " + place + " rw,relatime - " + what + '\n').toUtf8());
        }
    }

    QTemporaryDir Folder;
    const QString Root = QDir(Folder.path()).canonicalPath() + '/';
    QScopedValueRollback<QString> List{MountListFile, Root + "mounts"};
};

TEST_F(Mounts, KnowsTheRiskOfEachFileSystem) {
    const std::pair<const char*, TMount::TRisk> kinds[] = {
        {"vfat /dev/sdb1 rw", TMount::None},
        {"fuseblk /dev/sdb1 rw,user_id=0", TMount::None},
        {"fuse.gocryptfs /home/ol/tresor rw", TMount::None},
        {"fuse.mergerfs /a:/b rw", TMount::None},
        {"ocfs2 /dev/sdb1 rw,nolock", TMount::None},
        {"cifs //pc/wk rw,vers=3.1.1,cache=strict,nolease,soft", TMount::None},
        {"nfs4 pc:/wk rw,vers=4.2,local_lock=none", TMount::None},
        {"cifs //pc/wk rw,vers=3.1.1,cache=strict", TMount::Leases},
        {"smb3 //pc/wk rw,cache=none", TMount::Leases},
        {"cifs //pc/wk rw,nolease,nobrl", TMount::LocalLocks},
        {"nfs pc:/wk rw,vers=3,nolock,local_lock=all", TMount::LocalLocks},
        {"nfs4 pc:/wk rw,local_lock=posix", TMount::LocalLocks},
        {"fuse.gvfsd-fuse gvfsd-fuse rw,user_id=1000", TMount::LocalLocks},
        {"fuse.kio-fuse kio-fuse rw", TMount::LocalLocks},
        {"fuse.sshfs ol@pc:wk rw", TMount::LocalLocks},
        {"fuse https://pc/wk rw", TMount::LocalLocks},
    };
    for (const auto& [what, risk] : kinds) {
        Mount({{"wk", what}});
        EXPECT_EQ(MountOf(Root + "wk/Pokal").Risk, risk) << what;
    }
}

TEST_F(Mounts, FindsTheMountThatContainsTheFolder) {
    Mount({{"OL Daten/Stick", "vfat /dev/sdb1 rw"},
           {"OL Daten", "autofs systemd-1 rw"},
           {"OL Daten", "cifs //pc/wk rw,nobrl"}});
    QDir(Root).mkdir("OL Daten 2");
    QFile::link(Root + "OL Daten", Root + "Link");
    EXPECT_EQ(MountOf(Root + "Link/Neu/Pokal").Folder, Root + "OL Daten");
    EXPECT_EQ(MountOf(Root + "ol daten").Risk, TMount::LocalLocks);
    EXPECT_EQ(MountOf(Root + "OL Daten/Stick/Pokal").Risk, TMount::None);
    EXPECT_EQ(MountOf(Root + "OL Daten 2").Folder, "/");
}

// UserMounts() must not access the folders. Here, they don't even exist.
TEST_F(Mounts, ListsTheMountsOfUsers) {
    QFile list(MountListFile);
    ASSERT_TRUE(list.open(QIODevice::WriteOnly));
    for (const char* folder : {"/", "/boot", "/mnt", "/mnt/wk", "/media/ol/OL\\040Stick", "/mnt/wk",
                               "/run/media/ol/SI", "/run/user/1000"}) {
        list.write(QByteArray("40 22 0:45 / ") + folder + " rw - vfat /dev/sdb1 rw\n");
    }
    list.close();
    EXPECT_EQ(UserMounts(),
              QStringList({"/mnt", "/mnt/wk", "/media/ol/OL Stick", "/run/media/ol/SI"}));
}

} // namespace
