#include "platform/system/Secrets.h"

#include "platform/files/Files.h"
#include "platform/system/System.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <gtest/gtest.h>

namespace {

QString KeyFile() {
    QDirIterator files(RoamingAppDataFolder(), {"User.key"}, QDir::Files,
                       QDirIterator::Subdirectories);
    return files.hasNext() ? files.next() : QString();
}

} // namespace

TEST(Secrets, AreEncryptedDifferentlyEachTimeAndCanBeDecrypted) {
    for (const QString& text : {QString("ä"), QString("geheim ř"), QString(200, 'x')}) {
        const QString stored = ProtectSecret(text), again = ProtectSecret(text);
        EXPECT_TRUE(IsProtectedSecret(stored));
        EXPECT_FALSE(stored.contains(text));
        EXPECT_NE(stored, again);
        EXPECT_EQ(RevealSecret(stored), text);
        EXPECT_EQ(RevealSecret(again), text);
    }
    EXPECT_EQ(ProtectSecret(""), "");
    EXPECT_EQ(RevealSecret("plain"), "plain");
}

TEST(Secrets, ADamagedSecretIsReadAsEmpty) {
    const QString stored = ProtectSecret("geheim");
    const int mark = int(stored.lastIndexOf('$')) + 1;
    for (int length = mark; length < stored.size(); ++length) {
        EXPECT_EQ(RevealSecret(stored.left(length)), "") << length;
    }
    for (int pos = mark; pos < stored.size(); ++pos) {
        QString changed = stored;
        changed[pos] = changed[pos] == '0' ? '1' : '0';
        EXPECT_EQ(RevealSecret(changed), "") << pos;
    }
}

TEST(Secrets, KeyBelongsToTheUser) {
    const QString stored = ProtectSecret("geheim");
    const QString file = KeyFile();
    ASSERT_NE(file, "");
    const auto others = QFileDevice::ReadGroup | QFileDevice::WriteGroup | QFileDevice::ReadOther |
                        QFileDevice::WriteOther;
    EXPECT_FALSE(QFileInfo(file).permissions() & others);

    QFile::remove(file); // as on another computer, which has no such key
    EXPECT_EQ(RevealSecret(stored), "");
    EXPECT_EQ(RevealSecret(ProtectSecret("neu")), "neu");
}

TEST(Secrets, ShippedKeysAreReadByName) {
    EXPECT_EQ(ReadShippedKey("FolderEntries").size(), 10);
    EXPECT_THROW(ReadShippedKey("unknown"), EFileError);
}
