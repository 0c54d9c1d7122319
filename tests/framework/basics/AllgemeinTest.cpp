#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ErrorBox.h"
#include "framework/basics/FontText.h"
#include "framework/basics/ReservePosten.h"
#include "framework/basics/TextReader.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

QStringList Fields(const QString& line) {
    QStringList fields;
    for (int position = 0; position < line.size();) {
        fields += GetCSVField(line, position, ';', '"');
    }
    return fields;
}

// A temporary folder with the given files, each with a line of text.
class Folder {
public:
    explicit Folder(const QStringList& files) {
        for (const QString& file : files) {
            QDir(dir_.path()).mkpath(QFileInfo(file).path());
            ReplaceFile(Path(file), "text\n");
        }
    }
    QString Path(const QString& name = {}) const { return dir_.path() + '/' + name; }
    QStringList Files() const { return QDir(dir_.path()).entryList(QDir::Files, QDir::Name); }

private:
    QTemporaryDir dir_;
};

} // namespace

TEST(Allgemein, CsvFieldsWithQuotes) {
    const std::pair<const char*, QStringList> lines[] = {
        {"1;Altdorf;;x", {"1", "Altdorf", "", "x"}},
        {R"("Muster; Hans";2)", {"Muster; Hans", "2"}},
        {R"(1;"OL ""Pfeil"" Bern";2)", {"1", "OL \"Pfeil\" Bern", "2"}},
        {R"("";"""";3)", {"", "\"", "3"}},
        {R"(1;"never closed;2)", {"1", "never closed;2"}},
        {R"("A"bc;2)", {"Abc", "2"}},
    };
    for (const auto& [line, fields] : lines) EXPECT_EQ(Fields(line), fields) << line;
}

TEST(Allgemein, SplitKeepsQuotesAndEmptyParts) {
    QStringList list{"old"};
    EXPECT_EQ(SplitStr(R"(a;"b;c";;d;)", ';', '"', list), 4);
    EXPECT_EQ(list, QStringList({"a", "\"b;c\"", "", "d"}));
}

TEST(Allgemein, PadsToTheWidth) {
    const std::tuple<const char*, int, int, const char*> cases[] = {
        {"abc", 6, pmCenter, " abc  "}, {"abcdef", 4, pmCenter, "cdef"},
        {"abcdef", 4, pmRight, "cdef"}, {"abc", 5, pmRight, "  abc"},
        {"abcdef", 4, pmLeft, "abcd"},  {"abc", 5, pmLeft, "abc  "},
    };
    for (const auto& [text, width, mode, padded] : cases) {
        EXPECT_EQ(PadStr(text, width, mode), padded) << text << ' ' << mode;
    }
}

TEST(Allgemein, ReadsNumbersOrReturnsTheDefault) {
    EXPECT_EQ(HexByteToInt("1F"), 31);
    for (const char* text : {"F", "ZZ", "-1", "+1", " 1", ""}) EXPECT_EQ(HexByteToInt(text), 0);
    EXPECT_TRUE(IsHexStr(""));
    EXPECT_FALSE(IsHexStr("0a"));

    EXPECT_EQ(VarToInt(QVariant()), -1);
    EXPECT_EQ(VarToInt("x"), -1);
    EXPECT_EQ(VarToIntDef("x", true), 0);
    EXPECT_EQ(VarToInt(3e9), -1);
    EXPECT_EQ(VarToInt("12"), 12);
    EXPECT_EQ(VarToFloat("12.5"), 12.5);
    EXPECT_TRUE(IntToVar(0).isNull());
    EXPECT_EQ(IntToVarNull(0, true), 0);

    EXPECT_TRUE(VarEqual("Zürich", "ZÜRICH"));
    EXPECT_TRUE(VarEqual(12, "12"));
    EXPECT_FALSE(VarEqual("x", 0));
    EXPECT_FALSE(VarEqual(QVariant(), 0));
}

TEST(Allgemein, DatesAndStamps) {
    EXPECT_EQ(DatumStrToDate("31.1.2024"), QDate(2024, 1, 31));
    for (const char* text : {"31.2.2024", "a.1.2024", "1.2024", ""}) {
        EXPECT_FALSE(DatumStrToDate(text).isValid()) << text;
    }
    const int thisYear = QDate::currentDate().year();
    EXPECT_EQ(ExpandYear2(thisYear - 2001), thisYear - 1);
    EXPECT_EQ(ExpandYear2(thisYear - 2000), thisYear - 100);
    EXPECT_EQ(ExpandYear2(100), 100);
    EXPECT_TRUE(QRegularExpression("^\\d{8}_\\d{9}$").match(GetDateTimeStamp()).hasMatch());
    // The weekday must be in the program's language, not the system's.
    const QString day = GetDateTimeText().section(' ', 0, 0);
    EXPECT_TRUE(QString("Mo Di Mi Do Fr Sa So").split(' ').contains(day)) << day.toStdString();
}

TEST(Allgemein, NamesBecomeFileNames) {
    EXPECT_EQ(StripNameChars(" OL-Pfeil: \"Bern\" 3/4 | <A>. "), "OLPfeilBern34A");
    EXPECT_EQ(PrefixFileName("C:\\lists\\result.v1.pdf", "T"), "C:/lists/T_result.v1.pdf");
}

TEST(Allgemein, FontsAsText) {
    TZNFont font = CreateArialFont();
    font.Italic = font.Bold = true;
    font.Color = QColor(0xF4, 0xF8, 0xFB);
    EXPECT_EQ(FontToStr(font), "ARIAL,11,BI,1,$00FBF8F4,0");

    TZNFont read;
    StrToFont(FontToStr(font), read);
    EXPECT_EQ(read, font);
    StrToFont("Courier New,x,su,,clMaroon,0,more", read);
    EXPECT_EQ(FontToStr(read), "Courier New,11,US,1,clMaroon,0");
}

TEST(Allgemein, ListsInSettingsFilesAreReplacedAndReadBack) {
    const Folder folder({});
    IniFile ini(folder.Path("a.ini"));
    WriteIniStringList(ini, "Server", {"one", "two", "three"});
    WriteIniStringList(ini, "Server", {"four", ""});
    QStringList list{"old"};
    ReadIniStringList(ini, "Server", list);
    EXPECT_EQ(list, QStringList({"four", ""}));

    ini.WriteInteger("Server", "Count", 2000000000);
    ReadIniStringList(ini, "Server", list);
    EXPECT_LT(list.size(), 5);
}

TEST(Allgemein, SpareControlsAreSortedCopiedAndFound) {
    TReservePostenListe list, copy;
    list.AddObject(40, 101);
    list.AddObject(31, 102);
    list.AddObject(31, 100);
    list.SortList();
    EXPECT_EQ(std::vector(list.begin(), list.end()),
              (std::vector<TReservePosten>{{31, 100}, {31, 102}, {40, 101}}));
    copy.AddObject(1, 1);
    list.Clone(copy);
    list.Clear();
    EXPECT_TRUE(copy.HasRp(31, 102));
    EXPECT_FALSE(copy.HasRp(102, 31));
}

TEST(AllgemeinFiles, DeletesFilesButNoSubFolders) {
    const Folder folder({"a.txt", "b.IBK", "sub/c.txt"});
    QFile(folder.Path("a.txt")).setPermissions(QFileDevice::ReadOwner);
    DeleteFiles(folder.Path(), "*.ibk");
    EXPECT_EQ(folder.Files(), QStringList("a.txt"));
    EXPECT_FALSE(DeleteVerz(folder.Path()));
    EXPECT_EQ(CountVerzFiles(folder.Path()), 0);
    EXPECT_TRUE(QFile::exists(folder.Path("sub/c.txt")));
    EXPECT_TRUE(DeleteVerz(folder.Path("sub/")));
    EXPECT_TRUE(DeleteVerz(folder.Path()));
    EXPECT_TRUE(DeleteVerz(folder.Path()));
}

TEST(AllgemeinFiles, CopiesFilesOverOldOnes) {
    const Folder from({"a.txt", "sub/c.txt"}), to({"A.TXT", "b.txt"});
    ReplaceFile(from.Path("a.txt"), "new");
    CopyVerzFiles(from.Path(), to.Path());
    EXPECT_EQ(to.Files(), QStringList({"A.TXT", "b.txt"}));
    EXPECT_EQ(ReadWholeFile(to.Path("A.TXT")), "new");
    EXPECT_THROW(CopyVerzFiles(from.Path(), to.Path("missing")), EFileError);
}

TEST(AllgemeinFiles, FilesAndFoldersInUseAreRecognised) {
    // A folder can't be opened for writing, so it stands in for a file in use.
    const Folder folder({"busy.ini/x", "busy.dat/x", "free/sub/a.ini"});
    EXPECT_FALSE(IsFileFree(folder.Path("busy.ini")));
    EXPECT_TRUE(IsFileFree(folder.Path("busy.dat")));
    EXPECT_TRUE(IsFileFree(folder.Path("missing.ini")));
    EXPECT_TRUE(IsVerzFree(folder.Path("free")));
    EXPECT_TRUE(IsVerzFree(folder.Path("missing")));
}

TEST(AllgemeinFiles, FindsExistingFoldersAndCreatesTheTempFolder) {
    const Folder folder({"file"});
    EXPECT_EQ(GetExistingVerz(folder.Path("no/such\\folder/")), folder.Path());
    EXPECT_TRUE(FileVerzExists(folder.Path("new.pdf")));
    EXPECT_FALSE(FileVerzExists(folder.Path("no/new.pdf")));

    EXPECT_EQ(GetTempVerz(folder.Path()), folder.Path("Temp"));
    EXPECT_TRUE(QDir(folder.Path("Temp")).exists());
}

TEST(AllgemeinFiles, MissingTempFolderIsReportedOnceAndAborts) {
    const Folder folder({"file"});
    QStringList told;
    SetErrorBox([&](const QString& text) { told += text; });
    EXPECT_THROW(GetTempVerz(folder.Path("file"), true), EAbort);
    EXPECT_TRUE(told.isEmpty());
    EXPECT_THROW(GetTempVerz(folder.Path("file")), EAbort);
    EXPECT_EQ(told.size(), 1);
    SetErrorBox({});
}

TEST(TextReader, FindsTheEncoding) {
    const Folder folder({});
    const std::pair<QByteArray, const char*> contents[] = {
        {"Z\xC3\xBCrich\r\nBern", "utf-8"},
        {"\xEF\xBB\xBFZ\xC3\xBCrich\nBern\n", "utf-8 with its mark"},
        {"Z\xFCrich\rBern", "8-bit"},
        {QByteArray("\xFF\xFEZ\0\xFC\0r\0i\0c\0h\0\n\0B\0e\0r\0n\0", 24), "utf-16"},
    };
    for (const auto& [content, name] : contents) {
        ReplaceFile(folder.Path("a.txt"), content);
        TTextReader reader(folder.Path("a.txt"));
        EXPECT_EQ(reader.ReadLine(), "Zürich") << name;
        EXPECT_EQ(reader.ReadLine(), "Bern") << name;
        EXPECT_TRUE(reader.AtEnd()) << name;
    }
    EXPECT_THROW(TTextReader(folder.Path("missing")), EFileError);
}

TEST(TextReader, DetectsUtf8ByTheWholeFile) {
    const Folder folder({});
    const QByteArray wide = "Z\xC3\xBCrich\n", narrow = "K\xF6niz\n", plain = "Bern\n";
    const std::pair<QByteArray, const char*> contents[] = {
        {plain.repeated(3000) + wide, "Zürich"},
        {plain.repeated(3000) + narrow, "Köniz"},
        {"GRO\xDF\xAB\n" + narrow + narrow, "Köniz"}, // valid as UTF-8 by chance
        {wide + wide + narrow, nullptr},
        {"\xEF\xBB\xBF" + narrow + narrow, nullptr},
        {wide + wide + "Z\xC3", nullptr}, // cut off
    };
    for (const auto& [content, last] : contents) {
        ReplaceFile(folder.Path("a.txt"), content);
        if (last) {
            EXPECT_EQ(TTextReader(folder.Path("a.txt")).ReadLines().last(), last);
        } else {
            EXPECT_THROW(TTextReader(folder.Path("a.txt")), EEncodingError) << content.constData();
        }
    }
}
