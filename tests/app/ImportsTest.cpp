// Runs each import and download of the menu with default options and a file that changes one
// record. No other data may change: not at the first import, not at the second, and not after the
// change was undone and another source's list imported. New menu entries are included
// automatically. Add new file formats to ImportSamples.cpp and new services to EveryImport.
#include "ImportSamples.h"
#include "framework/config/QVAppCfg.h"
#include "framework/web/WebPortal.h"
#include "imports/OLImportBaseDlg.h"
#include "imports/OLRptImportBase.h"
#include "platform/files/Files.h"
#include "reports/export/ExportFile.h"
#include "services/eventor/EMWKDaten.h"
#include "services/olevents/olEventsWKDaten.h"
#include "services/oris/OMWKDaten.h"
#include "shell/MainMenu.h"
#include "support/app/Looks.h"
#include "support/app/Program.h"
#include "support/services/ServiceServer.h"
#include "tables/dataset/RecordReader.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<TMenuEntry> Imports() {
    std::vector<TMenuEntry> imports;
    for (const TMenu& menu : MainMenus()) {
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                for (const TMenuEntry& entry : group.Entries) {
                    if (entry.Action.Opens == TOpens::Import) imports.push_back(entry);
                }
            }
        }
    }
    return imports;
}

class EveryImport : public ProgramTest, public testing::WithParamInterface<TMenuEntry> {
protected:
    EveryImport() {
        AddArchive();
        AddCourse();
        for (const QString& folder : {Verz, AppCfg().LastArchivVerz}) FillUp(folder);
        for (int i = 1; i <= Wk.Count("Teiln"); ++i) Wk.Set("Teiln", i, {{"EntryIdNr", 900 + i}});
        for (int i = 1; i <= Wk.Count("TeilnSt"); ++i) {
            Wk.Set("TeilnSt", i, {{"IOFIdNr", "IOF" + QString::number(i)}});
        }
        LinkServices();
        WindowsDetail::Modals::Instance().IsPatient = true;
    }

    // Links the competition to event 7 of each service.
    void LinkServices() const {
        TEMWKDaten eventor(Verz);
        TOMWKDaten oris(Verz);
        TolEvWKDaten olEvents(Verz);
        eventor.EvIdNr = oris.OrisIdNr = olEvents.Event.IdNr = 7;
        for (TServiceLink* link :
             std::initializer_list<TServiceLink*>{&eventor, &oris, &olEvents}) {
            link->CreateOrReplaceCfgDB();
            link->WriteCfgOrRestoreDefaults();
        }
    }

    // Adds a course in simple mode with two variants. All runners have the first one.
    void AddCourse() const {
        Wk.Add("Bahnen", {{"Bez", "Lang"}, {"SimpleModus", true}, {"AnzTb", 1}, {"AnzVar", 2}});
        for (const int tbNr : {1, 2}) {
            Wk.Add("BahnTeil", {{"BahnNr", 1}, {"TbNr", tbNr}, {"ImportVar", tbNr}});
        }
        for (const int codeNr : {7, 31}) Wk.Add("PosBes", {{"CodeNr", codeNr}});
        Wk.Add("SpKat", {{"KatNr", 1}, {"LNr", 1}, {"CodeNr", 31}});
        for (int katNr = 1; katNr <= Wk.Count("Kat"); ++katNr) {
            Wk.Set("Kat", katNr, {{"BahnNr1", 1}, {"BahnNr2", 1}, {"BahnNr3", 1}});
        }
        for (int i = 1; i <= Wk.Count("TeilnSt"); ++i) {
            Wk.Set("TeilnSt", i, {{"Var", "A"}, {"TbNr", 1}});
        }
    }

    static QStringList TablesOf(const QString& folder) {
        QStringList tables;
        for (const QString& file : QDir(folder).entryList({"*.dat"}, QDir::Files)) {
            tables += QFileInfo(file).completeBaseName();
        }
        return tables;
    }
    // Fills all empty fields. Texts get the name of their field.
    static void FillUp(const QString& folder) {
        for (const QString& name : TablesOf(folder)) {
            if (name == "WKCfg") continue;
            TKarteiTable table(folder, name);
            for (table.Open(); !table.Eof(); table.Next()) {
                table.Edit();
                for (int i = 1; i < table.FieldCount(); ++i) FillField(folder, table.Fields(i));
                table.Post();
            }
        }
    }
    static void FillField(const QString& folder, TField& field) {
        const QString name = field.FieldName();
        if (name.startsWith("AdressIdNr")) {
            field.SetValue(AddAdresse(folder, field.DataSet()));
        } else if (name == "Bezahlt" || name == "AKKen") {
            field.SetValue(true);
        } else if (!field.Value().isNull() && field.AsString() != "0" &&
                   !field.AsString().isEmpty()) {
            return;
        } else if (field.DataType() == ftString) {
            field.SetValue(name);
        } else if (field.DataType() == ftCurrency) {
            field.SetValue(12.5);
        } else if (field.Value().isNull() && field.DataType() != ftBoolean) {
            field.SetValue(7);
        }
    }
    static int AddAdresse(const QString& folder, const TDataSet& owner) {
        TKarteiTable table(folder, owner.FindField("ArchivIdNr") ? "Adress" : "ArAdress");
        table.Open();
        table.Append();
        for (int i = 1; i < table.FieldCount(); ++i) {
            table.Fields(i).SetValue(table.Fields(i).FieldName());
        }
        SetNextIdOnInsert(table);
        table.Post();
        return table.Fields(0).AsInteger();
    }

    using TRecords = std::map<QString, QString>; // "Teiln 1 StBez" and its value
    TRecords Everything() const {
        TRecords records;
        for (const QString& folder : {Verz, AppCfg().LastArchivVerz}) {
            for (const QString& name : TablesOf(folder)) {
                TKarteiTable table(folder, name);
                for (table.Open(); !table.Eof(); table.Next()) {
                    const QString key = name + ' ' + table.Fields(0).AsString() + ' ';
                    for (int i = 1; i < table.FieldCount(); ++i) {
                        records[key + table.Fields(i).FieldName()] = table.Fields(i).AsString();
                    }
                }
            }
        }
        return records;
    }
    // Returns the changes: "Strasse: Gasse 1 -> Gasse 2". Unexpected ones begin with table and
    // record.
    static QStringList Changes(const TRecords& before, const TRecords& after,
                               const QString& expected) {
        QStringList changes;
        const auto add = [&](const QString& key, const QString& from, const QString& to) {
            const QString change = key.section(' ', 2) + ": " + from + " -> " + to;
            changes += change == expected ? change : key.section(' ', 0, 1) + ' ' + change;
        };
        for (const auto& [key, value] : before) {
            const auto now = after.find(key);
            if (now == after.end()) {
                add(key, value, "(deleted)");
            } else if (now->second != value) {
                add(key, value, now->second);
            }
        }
        for (const auto& [key, value] : after) {
            if (!before.contains(key)) add(key, "(new)", value);
        }
        return changes;
    }

    // Restores all changed values for the next file.
    void Undo(const TRecords& before, const TRecords& after) const {
        for (const auto& [key, value] : before) {
            const auto now = after.find(key);
            if (now == after.end() || now->second == value) continue;
            const QStringList words = key.split(' ');
            const bool isArchiv = words[0].startsWith("Ar");
            TKarteiTable table(isArchiv ? AppCfg().LastArchivVerz : Verz, words[0]);
            table.Open();
            if (!table.Locate(table.Fields(0).FieldName(), words[1])) continue;
            table.Edit();
            table.FieldByName(words[2]).SetValue(value);
            table.Post();
        }
    }

    // Imports the file with default options. Returns false if the import doesn't support its
    // format.
    bool Import(const TImportSample& sample) {
        bool isChosen = false;
        InNextDialog([&](TZNForm* form) {
            auto& dialog = dynamic_cast<TOLImportBaseForm&>(*form);
            CheckOptions(dialog);
            isChosen = IsDownload() ? Download(dialog, sample) : ChooseFile(dialog, sample);
            if (!isChosen) Click(dialog.btn_Cancel);
        });
        Choose(GetParam().Name);
        if (!isChosen) return false;
        const auto forms = Main->FindOpenForms();
        auto* const run =
            forms.empty() ? nullptr : dynamic_cast<TOLRptImportBaseForm*>(forms.back().data());
        if (!run) {
            ADD_FAILURE() << "no protocol for a " << sample.Kind;
            return false;
        }
        const QString protocol = TextOf(*run);
        Protocol = protocol;
        FreeForm(run);
        Settle();
        return !protocol.contains(MLText("Fehlerhafte oder falsche XML-Datei")) &&
               !protocol.contains(MLText("Die Datei enthaelt keine Daten fuer diesen Import"));
    }
    static void CheckOptions(QWidget& dialog) {
        for (const auto* button : PartsOf<TZNRadioButton>(&dialog)) {
            const bool deletes = button->text() == MLText("Loeschen und neu erzeugen");
            EXPECT_FALSE(deletes && button->isChecked()) << NameOf(button).toStdString();
        }
    }
    static bool IsDownload() { return GetParam().Action.Guard != TGuard::None; }
    // Downloads the sample. The dialog stays open if the reply has no records for it.
    bool Download(TOLImportBaseForm& dialog, const TImportSample& sample) {
        if (sample.Label) return false;
        Server.OnRequest = [&] {
            Server.Answer(Server.Requests.back().Head.split(' ')[1], sample.Content);
        };
        AnswerNextBox("Enter");
        Click(dialog.btn_OK);
        return dialog.ModalResult() == mrOk;
    }
    bool ChooseFile(TOLImportBaseForm& dialog, const TImportSample& sample) {
        if (!ChooseFormat(dialog, sample)) return false;
        AnswerNextBox("Enter");
        Click(dialog.fld_Dateiname);
        Press(&dialog, "Ctrl+A", FileOf(sample));
        Click(dialog.btn_OK);
        return true;
    }
    static bool ChooseFormat(TOLImportBaseForm& dialog, const TImportSample& sample) {
        TZNRadioButton* const format = sample.Label ? dialog.rb_CSV : dialog.rb_XML;
        if (!format->isEnabled() || !format->isVisible()) return false;
        Click(format);
        return !sample.Label || dialog.CSVLabel() == sample.Label;
    }
    QString FileOf(const TImportSample& sample) const {
        const QString file = files_.filePath(sample.Label ? "a.csv" : "a.xml");
        ReplaceFile(file, sample.Content);
        return file;
    }
    static QString TextOf(const TBaseReportForm& run) {
        QString text;
        for (const auto& line : run.ReportWriter.ZeilenListe) text += line.Zeilentext + '\n';
        return text;
    }

    // A list of the program whose CSV files the import reads.
    struct TOwnList {
        const char* Label;
        const char* Entry; // menu entry
        int ZTyp = ztListe + 1;
    };
    const TOwnList* OwnList() {
        static constexpr TOwnList lists[]{
            {"QV0001_V12", "miMldRptMeldungenTeilnehmer"},
            {"QV0003_V12", "miMldRptKategorien"},
            {"QV0004", "miMldRptClubs"},
            {"QV0015", "miBahnRptBahnen"},
            {"QV0018_V12", "miMldRptMeldungenTeilnehmer", ztListe + 2},
            {"QV0020", "miBahnRptBahnVerteilung"},
            {"AM0009a", "miRptArchivTeilnehmer"},
            {"AM0010", "miRptArchivClubs"},
            {"AM0011_V12", "miRptArchivKategorien"},
        };
        QString label;
        InNextDialog([&](TZNForm* form) {
            auto& dialog = dynamic_cast<TOLImportBaseForm&>(*form);
            if (dialog.rb_CSV->isEnabled()) Click(dialog.rb_CSV);
            label = dialog.CSVLabel();
            Click(dialog.btn_Cancel);
        });
        Choose(GetParam().Name);
        const auto* const list = std::ranges::find(lists, label, &TOwnList::Label);
        return list == std::end(lists) ? nullptr : list;
    }
    QByteArray Exported(const TOwnList& own) {
        auto* const list = Open<TBaseReportForm>(own.Entry);
        list->rpt_ztExport = own.ZTyp;
        list->ReportWriter.ExportTyp = TExportTyp::CSV;
        list->ReportWriter.CSVFilename = files_.filePath("own.csv");
        WriteReportExport(*list);
        const QByteArray content = ReadWholeFile(list->LastExportDateiName);
        list->Close();
        Settle();
        return content;
    }
    // Puts the letter in front of all texts that people can type freely.
    static void BeginTextsWith(QChar letter, const QString& folder) {
        const QStringList plain{"Var", "ImportVar"};
        for (const QString& name : TablesOf(folder)) {
            if (name == "WKCfg") continue;
            TKarteiTable table(folder, name);
            for (table.Open(); !table.Eof(); table.Next()) {
                table.Edit();
                for (int i = 1; i < table.FieldCount(); ++i) {
                    TField& field = table.Fields(i);
                    const bool isFree = field.DataType() == ftString && !field.AsString().isEmpty();
                    if (isFree && !plain.contains(field.FieldName())) {
                        field.SetValue(letter + field.AsString());
                    } else if (field.FieldName() == "KatTyp1") {
                        field.SetValue({}); // a text would give it the name "???"
                    } else if (field.FieldName() == "Jgg") {
                        field.SetValue(1980);
                    }
                }
                table.Post();
            }
        }
    }

    QString Protocol;
    TServiceServer Server;

private:
    QTemporaryDir files_;
};

} // namespace

TEST_P(EveryImport, ChangesOnlyWhatItsFileSays) {
    Start();
    int files = 0;
    for (const TImportSample& sample : ImportSamples()) {
        SCOPED_TRACE(sample.Kind);
        const TRecords before = Everything();
        if (!Import(sample)) continue;
        ++files;
        const QString change = sample.Change;
        EXPECT_THAT(Changes(before, Everything(), change), ElementsAre(change))
            << Protocol.toStdString();
        Import(sample);
        EXPECT_THAT(Changes(before, Everything(), change), ElementsAre(change))
            << "the second time\n"
            << Protocol.toStdString();
        Undo(before, Everything());
        // Imports of runners ("…Strecken") write all names of a list, so they may change existing
        // runners.
        const bool writesAllNames = QString(GetParam().Name).endsWith("Strecken");
        if (sample.Other.isEmpty() || writesAllNames) continue;
        TImportSample other = sample;
        other.Content = sample.Other;
        for (const TImportSample& list : {other, sample}) {
            Import(list);
            QStringList changes = Changes(before, Everything(), {});
            changes.removeIf([](const QString& item) { return item.contains(": (new) -> "); });
            EXPECT_THAT(changes, IsEmpty()) << "taken back\n" << Protocol.toStdString();
        }
    }
    EXPECT_GT(files, 0) << "ImportSamples.cpp has no file for this import";
}

// Exports put a blank before names like "=A1", since spreadsheets read these as formulas. Files of
// former versions have no such blank, no hours in times, and some other column heads.
TEST_P(EveryImport, ReadsTheProgramsOwnListWithoutChanges) {
    for (const QString& folder : {Verz, AppCfg().LastArchivVerz}) BeginTextsWith('=', folder);
    Start();
    const TOwnList* const own = IsDownload() ? nullptr : OwnList();
    if (!own) return;
    const TRecords before = Everything();
    for (const bool isFormer : {false, true}) {
        SCOPED_TRACE(isFormer);
        AppCfg().ExcelFormat = !isFormer;
        QByteArray content = Exported(*own);
        EXPECT_TRUE(content.contains("\" =")) << content.toStdString();
        if (isFormer) content.replace("\" =", "\"=").replace(";Ort;", ";Vereinsname;");
        EXPECT_TRUE(Import({own->Label, "own list", content, {}}));
        EXPECT_THAT(Changes(before, Everything(), {}), IsEmpty()) << Protocol.toStdString();
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryImport, testing::ValuesIn(Imports()),
                         [](const auto& info) { return std::string(info.param.Name); });
