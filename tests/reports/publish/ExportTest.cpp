#include "base/Abort.h"
#include "platform/system/Library.h"
#include "reports/export/ExportDll.h"
#include "reports/publish/WebOutputs.h"
#include "support/engine/DiskLimit.h"

namespace {

class Export : public WebOutputs {
protected:
    ~Export() override { UnloadExportDll(); }

    void Run() {
        In<TZNExportForm>();
        Click(window->miExport);
    }
    void TwoGroups() {
        window->IsWorkReport = true; // keeps the lines
        Report().ClearReport();
        Report().WriteHeader({}, 10);
        Report().WriteList(1, {}, 1);
        Report().WriteList(1, {}, TReportZeile::KeinSatz);
        Report().WriteList(2, {}, 9);
        Report().WriteList(1, {}, 2);
        Report().WriteHeader({}, 20);
        Report().WriteList(1, {}, 3);
    }
    // Returns the elements of the XML file: "Root(Name(text))".
    QString Parsed() const {
        QXmlStreamReader xml(Out.Bytes("Liste.xml"));
        QString tree;
        while (!xml.atEnd()) {
            xml.readNext();
            if (xml.isStartElement()) tree += xml.name().toString() + '(';
            if (xml.isEndElement()) tree += ')';
            if (xml.isCharacters() && !xml.isWhitespace()) tree += xml.text();
        }
        return xml.hasError() ? xml.errorString() : tree;
    }
    static QString Library(const QString& name) {
        return QCoreApplication::applicationDirPath() + '/' + name;
    }
};

} // namespace

TEST_F(Export, CSVHasALineForEachRecordAndTheSettingsAreRemembered) {
    TwoGroups();
    In<TZNExportForm>([&](TZNExportForm& dialog) {
        EXPECT_FALSE(dialog.rb_XML3Neu->isEnabled());
        Type(dialog.fld_Dateiname, Out / "Neu.txt");
        dialog.Delimiters.fld_CSVDelimiter->setFocus();
        Press(&dialog, "End");
        Type(dialog.Delimiters.fld_CSVDelimiterChar, "");
        EXPECT_EQ(Refusal(dialog), "Eingabe fehlt");
        Type(dialog.Delimiters.fld_CSVDelimiterChar, "|");
    });
    Click(window->miExport);
    EXPECT_TRUE(window->LastExportOK);
    EXPECT_EQ(Out.Names(), "Neu.txt.csv");
    EXPECT_EQ(Out.Bytes("Neu.txt.csv"), "Nr;S\xFC"
                                        "d\r\n1\r\n2\r\n3\r\n");

    Reopen();
    EXPECT_EQ(Report().CSVFilename, Out / "Neu.txt.csv");
    AppCfg().CSVDelimiter = 0;
    AppCfg().ReadAppCfg();
    EXPECT_EQ(GetCSVDelimiter(), '|');
}

TEST_F(Export, XMLIsWellFormedInBothEncodings) {
    const QString name = R"(Süd & <i>"x"</i>)";
    const auto record = [&](int idNr) { return idNr == 2 ? "" : XMLTagValue("Name", name); };
    window->DefineXMLExport("StartList", record, "ClassStart",
                            [](int idNr) { return XMLTagValue("Id", QString::number(idNr)); });
    TwoGroups();
    In<TZNExportForm>([](TZNExportForm& dialog) { Click(dialog.rb_XML3Neu); });
    Click(window->miExport);
    EXPECT_TRUE(Out.Bytes("Liste.xml").startsWith("\xEF\xBB\xBF<?xml"));
    EXPECT_TRUE(Parsed().startsWith("StartList(Event(Name("));
    const QString groups =
        QString("ClassStart(Id(10)Name(%1))ClassStart(Id(20)Name(%1)))").arg(name);
    EXPECT_TRUE(Parsed().endsWith(")))" + groups)) << Parsed().toStdString();

    window->xml3IncludeEvent = false;
    window->xmlxtHeader.clear();
    In<TZNExportForm>([](TZNExportForm& dialog) { Click(dialog.fld_XMLExportUTF8); });
    Click(window->miExport);
    EXPECT_TRUE(
        Out.Bytes("Liste.xml").startsWith(R"(<?xml version="1.0" encoding="windows-1252")"));
    EXPECT_TRUE(Out.Bytes("Liste.xml")
                    .contains("S\xFC"
                              "d"));
    Reopen();
    EXPECT_FALSE(Report().XMLExportUtf8);
    // Qt's parser doesn't know windows-1252 by name.
    Out.Put("Liste.xml", Out.Bytes("Liste.xml").replace("windows-1252", "iso-8859-1"));
    EXPECT_EQ(Parsed(), QString("StartList(Name(%1)Name(%1))").arg(name));
}

TEST_F(Export, AFailureKeepsTheOldFileAndUploadsNothing) {
    Out.Put("Liste.csv", "old");
    Report().ExportToWeb = true;
    Report().ExportHost = Host;
    const auto expectFailure = [&](const QString& message) {
        In<TZNExportForm>();
        AnswerNextBox("Enter");
        Click(window->miExport);
        EXPECT_EQ(LastBox(), message);
        EXPECT_FALSE(window->LastExportOK);
        EXPECT_TRUE(Report().UploadFiles.empty());
        EXPECT_EQ(Out.Names(), "Liste.csv");
        EXPECT_EQ(Out.Bytes("Liste.csv"), "old");
        EXPECT_FALSE(window->KatDB.Active());
    };
    const auto header = [] { return "Nr"; };
    {
        constexpr int Room = 1 << 20;
        window->DefineCSVExport(header, [](int) { return QString(Room, 'x'); });
        const TDiskLimit full(Room);
        expectFailure("Laufwerk nicht bereit:\n" + Out / "Liste.csv" + "\n(File too large)");
    }
    window->DefineCSVExport(header, [](int) -> QString { throw EDatabaseError("Tabelle defekt"); });
    expectFailure("Tabelle defekt");
    window->DefineCSVExport(header, {});
    expectFailure("Interner Fehler: Abstrakte Methode");
    EXPECT_TRUE(Server.Commands.isEmpty());
}

TEST_F(Export, WithoutTheDialogAFailureThrows) {
    Report().CSVFilename = Out / "gone/Liste.csv";
    window->LastExportOK = true;
    AnswerNextBox("Enter");
    EXPECT_THROW(window->WriteExportFile(), EAbort);
    EXPECT_EQ(LastBox(), "Datei konnte nicht geöffnet werden:\n" + Report().CSVFilename +
                             "\n(No such file or directory)");
    EXPECT_FALSE(window->LastExportOK);

    Report().ExportTyp = TExportTyp::XML3;
    AnswerNextBox("Enter");
    EXPECT_THROW(window->WriteExportFile(), EAbort);
    EXPECT_EQ(LastBox(), "XML-Dokumenttyp nicht definiert");
}

TEST_F(Export, CancelWritesNothingAndDisablesTheUpload) {
    Report().ExportToWeb = true;
    AnswerNextBox("Esc");
    Click(window->miExport);
    EXPECT_EQ(Out.Names(), "");
    EXPECT_FALSE(window->LastExportOK);
    EXPECT_FALSE(Report().ExportToWeb);
}

TEST_F(Export, ALayoutsLibraryIsCalledOnlyAfterAgreement) {
    Report().ExportToDLL = true;
    Report().ExportDLLFilename = Library("ExportCopier");
    In<TZNExportForm>([](TZNExportForm& dialog) {
        AnswerNextBox("Enter"); // "Nein" is the default
        Click(dialog.btn_OK);
        Click(dialog.btn_Cancel);
    });
    Click(window->miExport);
    EXPECT_THAT(LastBox().toStdString(), testing::HasSubstr("ExportCopier"));
    EXPECT_EQ(Out.Names(), "");

    In<TZNExportForm>([](TZNExportForm&) { AnswerNextBox("Ja"); });
    Click(window->miExport);
    EXPECT_EQ(Out.Names(), "Liste.csv Liste.csv.seen");
    Run(); // the library is accepted now
}

TEST_F(Export, TheLibraryGetsTheFileIfItExportsTheFunction) {
    Out.Put("Text" + LibraryExtension(), "no library");
    const auto refused = [&](const QString& library) {
        Report().ExportToDLL = true;
        Report().ExportDLLFilename = library;
        QString refusal;
        In<TZNExportForm>([&](TZNExportForm& dialog) {
            if (!library.endsWith("Missing")) AnswerNextBox("Ja");
            if (library.endsWith("WithoutEntry")) AnswerNextBox("Enter");
            refusal = Refusal(dialog);
            Click(dialog.btn_Cancel);
        });
        Click(window->miExport);
        return refusal;
    };
    EXPECT_EQ(refused(Out / "Missing"), "Datei nicht gefunden");
    EXPECT_EQ(refused(Out / "Text"), "DLL konnte nicht geladen werden");
    EXPECT_EQ(refused(Library("WithoutEntry")), "DLL konnte nicht geladen werden");
    EXPECT_TRUE(LastBox().endsWith("Fehlende Funktionen in dieser DLL:\n* ExecuteExportFile"));

    Report().ExportDLLFilename = Library("ExportCopier");
    In<TZNExportForm>([](TZNExportForm&) { AnswerNextBox("Ja"); });
    Click(window->miExport);
    EXPECT_EQ(Out.Bytes("Liste.csv.seen"), Out.Bytes("Liste.csv"));
}
