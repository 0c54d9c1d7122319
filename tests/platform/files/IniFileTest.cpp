#include "platform/files/IniFile.h"
#include "platform/files/SaveBatch.h"

#include "platform/files/Files.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

class IniFileTest : public testing::Test {
protected:
    QTemporaryDir temp;
    QString name = temp.path() + "/test.ini";
};

TEST_F(IniFileTest, UnknownLinesArePreserved) {
    ReplaceFile(name, "; first\r\n"
                      "[Files]\r\n"
                      "Unknown = kept \r\n"
                      "; a comment\r\n"
                      "csvdelim=1\r\n"
                      "\r\n"
                      "[Other]\r\n"
                      "nonsense\r\n"
                      "a=\"b\"");
    IniFile ini(name);
    EXPECT_EQ(ini.ReadString("FILES", "unknown"), "kept");
    EXPECT_EQ(ini.ReadString("Other", "a"), "b");
    ini.WriteInteger("files", "CSVDelim", 2);
    ini.WriteBool("Files", "New", true);
    ini.WriteString("Third", "x", "y");
    ini.Save();
    EXPECT_EQ(ReadWholeFile(name), "; first\r\n"
                                   "[Files]\r\n"
                                   "Unknown = kept \r\n"
                                   "; a comment\r\n"
                                   "csvdelim=2\r\n"
                                   "New=1\r\n"
                                   "\r\n"
                                   "[Other]\r\n"
                                   "nonsense\r\n"
                                   "a=\"b\"\r\n"
                                   "[Third]\r\n"
                                   "x=y\r\n");
}

TEST_F(IniFileTest, EveryValueComesBack) {
    const QStringList values = {"",    " ",  " a ", "\"",  "\"a\"",  "'a'", "\" ",   "a=b;c",
                                "[x]", "\t", ";",   "ü €", "Dvořák", "😀",   "\u00A0"};
    {
        IniFile ini(name);
        for (int i = 0; i < values.size(); ++i) {
            ini.WriteString("Values", "Key" + QString::number(i), values[i]);
        }
        ini.WriteString("Values", "Lines", "a\r\nb\n[c]");
        ini.Save();
    }
    const IniFile ini(name);
    for (int i = 0; i < values.size(); ++i) {
        EXPECT_EQ(ini.ReadString("Values", "Key" + QString::number(i), "default"), values[i]);
    }
    EXPECT_EQ(ini.ReadString("Values", "Lines"), "a b [c]");
}

TEST_F(IniFileTest, IsUnicodeOnlyIfNecessary) {
    IniFile ini(name);
    ini.WriteString("A", "Name", "Jürgen");
    ini.Save();
    EXPECT_TRUE(ReadWholeFile(name).contains("J\xFCrgen"));
    ini.WriteString("A", "Name", "Jürgen Dvořák");
    ini.Save();
    EXPECT_TRUE(ReadWholeFile(name).startsWith("\xEF\xBB\xBF[A]"));
    EXPECT_EQ(IniFile(name).ReadString("A", "Name"), "Jürgen Dvořák");
}

TEST_F(IniFileTest, DamagedValuesGiveTheirDefaults) {
    ReplaceFile(name, "[A]\nInt=12x\nBig=99999999999\nBool=\n[A\n[]\nLast=7");
    const IniFile ini(name);
    EXPECT_EQ(ini.ReadInteger("A", "Int", 5), 5);
    EXPECT_EQ(ini.ReadInteger("A", "Big", 5), 5);
    EXPECT_TRUE(ini.ReadBool("A", "Bool", true));
    EXPECT_EQ(ini.ReadInteger("A", "Last", 0), 7);
}

TEST_F(IniFileTest, ErasedSectionIsGoneUntilWrittenAgain) {
    ReplaceFile(name, "[L]\nL0=a\nL1=b\n[M]\nx=1\n");
    IniFile ini(name);
    ini.EraseSection("l");
    EXPECT_EQ(ini.Sections(), QStringList{"M"});
    ini.WriteString("L", "L0", "c");
    ini.DeleteKey("M", "X");
    ini.Save();
    const IniFile again(name);
    EXPECT_EQ(again.Keys("L"), QStringList{"L0"});
    EXPECT_EQ(again.ReadString("L", "L0"), "c");
    EXPECT_FALSE(again.ValueExists("M", "x"));
}

TEST_F(IniFileTest, TwoWritersKeepEachOthersChanges) {
    IniFile first(name), second(name);
    first.WriteString("A", "x", "1");
    second.WriteString("A", "y", "2");
    first.Save();
    second.Save();
    const IniFile ini(name);
    EXPECT_EQ(ini.ReadString("A", "x") + ini.ReadString("A", "y"), "12");
}

TEST_F(IniFileTest, FailedSaveCanBeRepeated) {
    const QString folder = temp.path() + "/later";
    IniFile ini(folder + "/a.ini");
    ini.WriteString("A", "x", "1");
    EXPECT_THROW(ini.Save(), EFileError);
    QDir().mkpath(folder);
    ini.Save();
    EXPECT_EQ(IniFile(folder + "/a.ini").ReadString("A", "x"), "1");
}

TEST_F(IniFileTest, CombinedChangesCanBeReadAtOnceAndAreWrittenAtTheEnd) {
    const QString other = temp.path() + "/other.ini";
    {
        const TSaveBatch outer;
        for (const auto& [key, value] : {std::pair("x", "1"), {"y", "2"}, {"x", "3"}}) {
            const TSaveBatch inner;
            IniFile ini(name);
            ini.WriteString("A", key, value);
            ini.Save();
        }
        IniFile(other).Save(); // no changes: writes nothing
        EXPECT_EQ(IniFile(name).ReadString("A", "x") + IniFile(name).ReadString("A", "y"), "32");
        EXPECT_TRUE(IniFile(name).Existed());
        EXPECT_FALSE(QFile::exists(name));
    }
    EXPECT_TRUE(ReadWholeFile(name).startsWith("[A]"));
    EXPECT_FALSE(QFile::exists(other));
    EXPECT_EQ(IniFile(name).ReadString("A", "x") + IniFile(name).ReadString("A", "y"), "32");
}
