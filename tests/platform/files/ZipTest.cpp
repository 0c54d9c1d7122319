#include "platform/files/Zip.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <zip.h>

namespace {

class Zip : public testing::Test {
protected:
    QString Path(const QString& name) const { return folder_.filePath(name); }
    QString Content(const QString& name) const { return ReadWholeFile(Path(name)); }
    // Creates an archive with one file. `name` is a file name that our programs would never write.
    QString ArchiveWith(const char* name) const {
        const QString fileName = Path("foreign.zip");
        zip* archive =
            zip_open(QFile::encodeName(fileName).constData(), ZIP_CREATE | ZIP_TRUNCATE, nullptr);
        zip_file_add(archive, name, zip_source_buffer(archive, "text", 4, 0), 0);
        zip_close(archive);
        return fileName;
    }

private:
    QTemporaryDir folder_;
};

} // namespace

TEST_F(Zip, ExtractsWhatWasPacked) {
    QDir().mkpath(Path("Frühling/Temp"));
    QDir().mkpath(Path("log"));
    const QByteArray large(300000, 'x');
    ReplaceFile(Path("Frühling/Teiln.Dat"), large);
    ReplaceFile(Path("Frühling/Läufer.Dat"), {});
    ReplaceFile(Path("Frühling/Temp/other.txt"), "not of the folder itself");
    ReplaceFile(Path("Frühling/tessari.znlc"), "locks");
    ReplaceFile(Path("log/Chip.Dat"), "read cards");
    ReplaceFile(Path("Frühling.znb"), "no archive");
    EXPECT_FALSE(IsZipFile(Path("Frühling.znb")));

    TZipWriter zip;
    zip.AddFilesOfFolder(Path("Frühling"), {}, {"tessari.znlc"});
    zip.AddFilesOfFolder(Path("log"), "Logs");
    zip.Save(Path("Frühling.znb"));
    EXPECT_TRUE(IsZipFile(Path("Frühling.znb")));

    QDir().mkpath(Path("Prüfung"));
    ReplaceFile(Path("Prüfung/Teiln.Dat"), "former content");
    ExtractZip(Path("Frühling.znb"), Path("Prüfung"));
    EXPECT_EQ(QDir(Path("Prüfung")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot, QDir::Name),
              QStringList({"Logs", "Läufer.Dat", "Teiln.Dat"}));
    EXPECT_EQ(Content("Prüfung/Teiln.Dat"), QString(large));
    EXPECT_EQ(Content("Prüfung/Logs/Chip.Dat"), "read cards");
}

TEST_F(Zip, FailedArchiveKeepsTheFormerOne) {
    ReplaceFile(Path("backup.znb"), "former backup");
    TZipWriter zip;
    EXPECT_THROW(zip.AddFile(Path("missing")), EFileError);
    ReplaceFile(Path("gone"), "text");
    zip.AddFile(Path("gone"));
    QFile::remove(Path("gone"));
    EXPECT_THROW(zip.Save(Path("backup.znb")), EFileError);
    EXPECT_EQ(Content("backup.znb"), "former backup");
}

TEST_F(Zip, RefusesFilesOutsideTheTarget) {
    QDir().mkpath(Path("target"));
    for (const char* name : {"../evil", "sub/../../evil", "..\\evil", "/tmp/evil", "C:\\evil"}) {
        EXPECT_THROW(ExtractZip(ArchiveWith(name), Path("target")), EFileError) << name;
        EXPECT_FALSE(QFile::exists(Path("evil"))) << name;
    }
    EXPECT_TRUE(QDir(Path("target")).isEmpty());
    ExtractZip(ArchiveWith("Logs\\a..b"), Path("target"));
    EXPECT_EQ(Content("target/Logs/a..b"), "text");
}

// The directory at the end of an archive states the sizes of its unpacked files.
TEST_F(Zip, RefusesFilesLargerThanTheDiskOrTheirStatedSize) {
    TZipWriter zip;
    for (int i = 0; i < 5000; ++i) zip.AddContent(QString::number(i), "text");
    zip.Save(Path("bomb.zip"));
    const QByteArray honest = ReadWholeFile(Path("bomb.zip"));
    const auto refusal = [&](const char* size) {
        QByteArray archive = honest;
        for (qsizetype at = 0; (at = archive.indexOf("PK\x01\x02", at)) >= 0; ++at) {
            archive.replace(at + 24, 4, QByteArray(size, 4));
        }
        ReplaceFile(Path("bomb.zip"), archive);
        QDir().mkpath(Path("target"));
        try {
            ExtractZip(Path("bomb.zip"), Path("target"));
        } catch (const EFileError& error) {
            return error.Text;
        }
        return QString();
    };
    EXPECT_TRUE(refusal("\xFE\xFF\xFF\xFF").startsWith("Der Platz auf dem Laufwerk")); // 20 TB
    EXPECT_EQ(refusal("\x03\0\0\0"), "Die Archiv-Datei ist beschaedigt");
    EXPECT_TRUE(QDir(Path("target")).isEmpty());
}
