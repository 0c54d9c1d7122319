#include "support/imports/ImportRun.h"

#include "base/Abort.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/tabledb/EditNote.h"
#include "imports/OLRptImportBase.h"
#include "support/engine/DiskLimit.h"
#include "support/engine/SecondProcess.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr int Code = 7;

// Reads <List><Name>…</Name></List>.
class TNameReader : public TXMLImport {
public:
    using TXMLImport::TXMLImport;
    void DoStartTag(const QString& tag, const XMLAttributes&) override {
        if (tag == "Wrong") Abort();
        if (tag != "List" && tag != "Name") ExplicitIgnoreTag(tag);
        CheckIgnoreTag(tag);
    }
    void DoEndTag(const QString& tag) override { ExplicitIgnoreEndTag(tag); }
    void DoContent(const QString& text) override { WriteFields({"", text, "end"}); }
};

// Creates a class type for each line.
class TSampleRun : public TOLRptImportBaseForm {
public:
    explicit TSampleRun(QWidget* owner) : TOLRptImportBaseForm(owner, "Sample", {"Datei", Code}) {
        txImportResult = "Typen";
        Tables.Add(KatTyp::Table, tuRead);
        Tables.Add(Adress::Table, tuLocked);
    }
    inline static std::function<void()> OnAfterImport;
    inline static QStringList Numbers;
    inline static std::optional<TDiskLimit> FullDisk; // the disk is full from the line "full" on

protected:
    std::unique_ptr<TXMLImport> CreateXMLImport() override {
        return std::make_unique<TNameReader>(XMLTempFileFolder());
    }
    TVerluste CountRecordsToDelete() override {
        TVerluste verluste;
        verluste[TVerluste::Kategorien] = TypDB.RecordCount();
        return verluste;
    }
    void BeforeImport() override {
        if (ImportHandler.ImportAction == iaNeu) EmptyTables({KatTyp::Table, Adress::Table});
    }
    void ImportLine(const TImportLine& line) override {
        if (line.Text(2) == "fatal") throw EError("Platte voll");
        TryLine(line.Raw(), "Misslungen", [&] {
            TypDB.Append();
            TypDB.FieldByName(KatTyp::Name).SetValue(line.Text(2));
            if (line.Text(2).isEmpty()) Reject("Name fehlt");
            SetNextIdOnInsert(TypDB);
            if (line.Text(2) == "double") TypDB.FieldByName(KatTyp::IdNr).SetValue(1);
            TypDB.Post();
            ++ImportInserts;
            if (line.Text(2) != "full") return;
            WriteErrorLine(line.Raw(), "Neu");
            LogDeletion("Typen", "Alt");
            FullDisk.emplace(1);
        });
    }
    void AfterImport() override {
        if (OnAfterImport) OnAfterImport();
    }
    void WriteWarnings() override { WriteNumberList("Nummern", Numbers); }

private:
    TKarteiTable& TypDB = Tables.Add(KatTyp::Table, tuLocked);
};

// Kept until the process ends.
TKarteiTable* usedAdress = nullptr;

const TPeerAction useAdress("useAdress", [](const TPeerArguments& arguments) {
    static auto* const engine = new TKarteiEngine;
    InitDBEngine();
    if (!usedAdress) usedAdress = new TKarteiTable(arguments[0].c_str(), Adress::Table);
    usedAdress->Open();
    if (arguments.size() > 1) usedAdress->LockTable();
    return std::string(engine ? "yes" : "no");
});

const TPeerAction saveSoon("saveSoon", [](const TPeerArguments&) {
    QThread::msleep(300);
    usedAdress->UnlockTable();
    return std::string("yes");
});

class ImportRun : public ImportTest {
protected:
    ImportRun() {
        TSampleRun::OnAfterImport = nullptr;
        TSampleRun::Numbers.clear();
        WK.Add(KatTyp::Table, {{KatTyp::Name, "Alt"}});
    }
    static TImportHandler For(const QString& file, int action = iaAddUpdate) {
        TImportHandler settings = Settings(Code, file, "QV7");
        settings.ImportAction = action;
        return settings;
    }
    QStringList Namen() const { return Records(KatTyp::Table, {KatTyp::Name}); }
};

} // namespace

TEST_F(ImportRun, ImportsLinesAndNamesRejectedOnes) {
    AppCfg().CSVDelimiter = 0;
    TImportHandler settings = For(CSV("QV7\tName\r\n\tZ\xFCrich\r\n\t\tx\r\n\tdouble\r\n\tBern"));
    settings.ImportOptions = {"Option"};
    Run<TSampleRun>(settings);
    EXPECT_THAT(Namen(), ElementsAre("Alt", "Zürich", "Bern"));
    EXPECT_THAT(Protokoll(),
                ElementsAre("Einstellungen", "Datei " + settings.CSVFilename, "Option",
                            "Fehlerhafte Zeilen (nicht importiert)", ";;x|Name fehlt",
                            ";double|Misslungen", "Ergebnis", "Anzahl Import-Zeilen: 4", testing::_,
                            "|Eingefuegt|Geaendert|Fehlers", "Typen|2|0|2", "Nummern|0||"));
}

TEST_F(ImportRun, ReadsXMLWithAnyCSVDelimiters) {
    AppCfg().CSVDelimiter = 2;
    AppCfg().CSVStringDelimiter = 1;
    Run<TSampleRun>(For(XML("<List><Name>\"A\";B,\n'C'</Name><b></b><A></A></List>"), iaNeu));
    EXPECT_THAT(Namen(), ElementsAre("\"A\";B, 'C'"));
    EXPECT_THAT(Protokoll(), testing::IsSupersetOf({"+++ Keine Fehler", "A b", "Typen|1|0|0"}));
    EXPECT_THAT(QDir(AppCfg().GetAppSettingsSubVerz("Cfg")).entryList({"*.txt"}), ElementsAre());
}

TEST_F(ImportRun, DeletesNothingIfTheFileIsInvalid) {
    const QString convert =
        "!!!!! Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert. !!!!!";
    const QString noData = "*** Die Datei enthaelt keine Daten fuer diesen Import";
    const std::pair<QByteArray, QString> files[]{
        {"<Wrong><Name>A</Name></Wrong>", "*** XML-Import wurde abgebrochen"},
        {"<List><Name>A</Name><Na", "*** Fehlerhafte oder falsche XML-Datei"},
        {"<List><Name>äö\xFF</Name></List>", convert},
        {"<List></List>", noData},
        {"QV7;\n;ä\n;ö\n;\xFF", convert},
        {"QV8;\n;A",
         "+++ Fehler: Falsches Format der Import-Datei: QV8;... Die erste Ueberschrift der Datei "
         "muss bleiben, wie sie exportiert wird: QV7"},
        {QByteArray("QV7;\n;A\n\0\0", 10), "+++ Fehler: Die Datei enthaelt ungueltige Zeichen"},
        {"QV7;\n\n", noData},
    };
    for (const auto& [content, line] : files) {
        Run<TSampleRun>(For(content.startsWith('<') ? XML(content) : CSV(content), iaNeu));
        EXPECT_THAT(Protokoll(), Contains(line));
        EXPECT_THAT(Namen(), ElementsAre("Alt")) << content.constData();
    }
    Run<TSampleRun>(For("/nowhere/a.csv", iaNeu));
    EXPECT_THAT(Protokoll(), Contains("+++ Fehler: Datei nicht gefunden"));
}

TEST_F(ImportRun, DeletesNothingWhileAnotherPCUsesATable) {
    TSecondProcess other;
    ASSERT_EQ(other.Call("useAdress", {WK.Verz().toStdString()}), "yes");
    Run<TSampleRun>(For(CSV("QV7;\n;Neu"), iaNeu));
    EXPECT_THAT(Protokoll(), Contains("*** Import wurde abgebrochen"));
    EXPECT_THAT(Protokoll().join(' ').toStdString(), HasSubstr("Zugriff"));
    EXPECT_THAT(Namen(), ElementsAre("Alt"));

    const QScopedValueRollback impatient(TImportTables::MaxLockWait, 200);
    ASSERT_EQ(other.Call("useAdress", {WK.Verz().toStdString(), "lock"}), "yes");
    TKarteiTable typed = WK.Table("Adress");
    typed.Open();
    const TEditNote note(typed);
    AnswerNextBox("Ja");
    AnswerNextBox("OK");
    Open<TSampleRun>(For(CSV("QV7;\n;Neu")));
    EXPECT_TRUE(ShownBoxes().last().contains("\nPC: "));
    EXPECT_FALSE(window);
    EXPECT_THAT(Namen(), ElementsAre("Alt"));
    other.Kill();
}

TEST_F(ImportRun, WaitsForARecordThatAnotherPCEdits) {
    TSecondProcess other;
    ASSERT_EQ(other.Call("useAdress", {WK.Verz().toStdString(), "lock"}), "yes");
    other.Start("saveSoon");
    Run<TSampleRun>(For(CSV("QV7;\n;Neu")));
    EXPECT_THAT(Namen(), ElementsAre("Alt", "Neu"));
    EXPECT_EQ(other.Result(), "yes");
}

TEST_F(ImportRun, KeepsTheLinesBeforeAnError) {
    Run<TSampleRun>(For(CSV("QV7;\n;A\n;fatal\n;B")));
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A"));
    EXPECT_THAT(Protokoll().first(3), ElementsAre("*** Import wurde abgebrochen",
                                                  "+++ Fehler: Platte voll", "Einstellungen"));
    EXPECT_THAT(Protokoll(), Not(Contains("Ergebnis")));
}

TEST_F(ImportRun, DoesNotReportUnsavedRecordsAsImported) {
    Run<TSampleRun>(For(CSV("QV7;\n;A\n;full\n")));
    TSampleRun::FullDisk.reset();
    EXPECT_THAT(Namen(), ElementsAre("Alt"));
    EXPECT_EQ(Protokoll()[0], "*** Import wurde abgebrochen");
    EXPECT_EQ(Protokoll().last(), "Fehlerhafte Zeilen (nicht importiert)");
}

TEST_F(ImportRun, NamesTextsThatAreCut) {
    const QString fits(60, 'x');
    Run<TSampleRun>(For(
        CSV("QV7;\n;" + fits.toLatin1() + "yz\n;" + fits.toLatin1() + "yz\n;" + fits.toLatin1())));
    EXPECT_THAT(Protokoll().last(2),
                ElementsAre("Texte: zu lang, gekuerzt|1||", "     " + fits + "yz -> " + fits));
}

TEST_F(ImportRun, StartsOnlyAfterAQuestionAndRepeatsOnlyOnRefresh) {
    AnswerNextBox("Nein");
    Open<TSampleRun>(For(CSV("QV7;\n;A")));
    EXPECT_FALSE(window);

    Run<TSampleRun>(For(CSV("QV7;\n;A")));
    AnswerNextBox("Ja");
    Click(window->miResetToDefault);
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A"));
    AnswerNextBox("Nein");
    Press(window, "F5");
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A"));
    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A", "A"));
    EXPECT_THAT(Protokoll(), Contains("Typen|1|0|0"));
}

TEST_F(ImportRun, DeletesOnlyAfterAQuestionAndNotWhenRepeated) {
    WK.Add(KatTyp::Table, {{KatTyp::Name, "Aelter"}});
    const QString file = CSV("QV7;\n;A");
    AnswerNextBox("Enter");
    Open<TSampleRun>(For(file, iaNeu));
    EXPECT_THAT(ShownBoxes().join("").toStdString(), HasSubstr("2 Kategorien"));
    EXPECT_FALSE(window);
    EXPECT_THAT(Namen(), ElementsAre("Alt", "Aelter"));

    Run<TSampleRun>(For(file, iaNeu));
    EXPECT_THAT(Namen(), ElementsAre("A"));
    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_THAT(Namen(), ElementsAre("A", "A"));
    EXPECT_THAT(Protokoll(), Contains("*** Wiederholter Import: Es wird nichts geloescht"));
}

TEST_F(ImportRun, ReportsLostData) {
    TSampleRun::OnAfterImport = [&] {
        auto& run = dynamic_cast<TSampleRun&>(*window);
        run.LogDeletion("Vereine", "1 Altdorf");
        run.LogRenaming("Vereine", "2 Bern", "2 Biel");
        run.LogDeletion("Vereine", "3 Cham");
    };
    Run<TSampleRun>(For(CSV("QV7;\n;A")));
    EXPECT_THAT(Protokoll().last(5),
                ElementsAre("Vereine: Geloescht|2||", "     1 Altdorf", "     3 Cham",
                            "Vereine: Umbenannt|1||", "     2 Bern -> 2 Biel"));
}

TEST_F(ImportRun, ReportsNoNewInconsistenciesIfTheFirstCheckFailed) {
    WK.Add(Kat::Table, {{Kat::KatKurz, "H21"}, {Kat::StartZ1, 13 * Zeit::Stunde}});
    TKarteiTable bahnen = WK.Table(Bahnen::Table);
    bahnen.SetExclusive(true);
    bahnen.Open();
    TSampleRun::OnAfterImport = [&] { bahnen.Close(); };
    Run<TSampleRun>(For(CSV("QV7;\n;A")));
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A"));
    EXPECT_THAT(Protokoll().join('\n').toStdString(), Not(HasSubstr("H21")));
}

TEST(ImportLine, ContainsOnlyTheColumnsOfItsFormat) {
    TCSVFormat own{';', '"', true};
    const auto states = [&](const QString& line) {
        QString fields;
        for (int field = 1; field <= 5; ++field) {
            if (TImportLine(line, own).OverwritesField(field)) fields += QString::number(field);
        }
        return fields;
    };
    EXPECT_EQ(states(";1;;"), "123");
    own.CollectCaptionedColumns("QV1;Nr;Name;;Ort;");
    EXPECT_EQ(states(";1;A;x;"),
              "123");                      // the line is shorter, and column 4 has no caption
    EXPECT_EQ(states(";1;A;x;;"), "1235"); // empty values
    EXPECT_EQ(states(";1;A;x;Bern;y"), "1235");
    own.CollectCaptionedColumns("QV1;");
    EXPECT_EQ(states(";1;;"), "123");
    EXPECT_FALSE(TImportLine(";1;;").OverwritesField(3)); // from XML
}

TEST_F(ImportRun, TheProgramIsBlockedDuringTheImport) {
    QPushButton menu(&Main);
    menu.show();
    int clicks = 0;
    QObject::connect(&menu, &QPushButton::clicked, [&] { ++clicks; });
    TSampleRun::OnAfterImport = [&] {
        Click(&menu);
        Press(window, "F5");
        window->Close();
    };
    Run<TSampleRun>(For(CSV("QV7;\n;A")));
    ASSERT_TRUE(window);
    EXPECT_THAT(Namen(), ElementsAre("Alt", "A"));
    EXPECT_EQ(clicks, 0);
    Click(&menu);
    EXPECT_EQ(clicks, 1);
}

TEST_F(ImportRun, ListsAtMostAHundredNumbers) {
    for (int i = 1; i <= 103; ++i) TSampleRun::Numbers += QString::number(i);
    Run<TSampleRun>(For(CSV("QV7;\n;A")));
    EXPECT_THAT(Protokoll().last(12).first(2),
                ElementsAre("Nummern|103||", "     1 2 3 4 5 6 7 8 9 10"));
    EXPECT_EQ(Protokoll().last(), "     .....>>.....>>.....>>..... + 3");
}
