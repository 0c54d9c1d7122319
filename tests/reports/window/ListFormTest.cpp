/*
 * Checks how TListForm turns declared tables, joins and fields into a report and into labels.
 * TTeamsForm makes these declarations; a class derived from it takes its records from a selection
 * of classes and writes groups itself. The fixture adds teams to the sample data, OpenList shows a
 * form, and Written turns the report's lines into short texts to compare. Expected record numbers
 * depend on the order in which the fixture adds its records.
 */
#include "reports/window/ListForm.h"
#include "reports/window/SampleReport.h"
#include "tables/engine/DatabaseNames.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// The common part of lists of teams. Without a selection it lists all teams.
class TTeamsForm : public TListForm {
public:
    explicit TTeamsForm(QWidget* owner)
        : TListForm(owner, "TeamsForm", {.Title = "Staffeln", .ReportId = 2010001, .Help = 2200}) {
        CopiesTables = true;
        SetRecordTable(TeilnDB, Teiln::IdNr);
        // The class is found by the KatNr of the current team, so the class fields and the start
        // time below belong to that team.
        AddJoin(KatDB, Kat::KatNr, KeyReaderForField(TeilnDB, Teiln::KatNr));
        Fields({{Feld::StBez, Text(TeilnDB, Teiln::StBez)},
                {Feld::Startzeit, ZeitValue(KatDB, Kat::StartZ1)},
                KatFelder(KatDB, KeyReaderForField(TeilnDB, Teiln::KatNr))});
        Line(2).Add(LaeuferFelder(TeilnStDB));
    }

protected:
    // Type 1 is the line of a team and type 2 that of a runner. The order of the labels is the
    // order of the columns in Written, as in "Altdorf H21 10:00:00".
    void CreateObjects() override { // replaces a layout file
        ReportWriter.ClearReportLayout();
        ReportWriter.WriteHeaderLabel("", true, 0, 100, 0, Feld::KatKurz);
        for (const int feld : {Feld::StBez, Feld::KatKurz, Feld::Startzeit}) {
            ReportWriter.WriteLabel(1, "", true, 0, 100, 0, feld);
        }
        for (const int feld : {Feld::LNr, Feld::Nachname}) {
            ReportWriter.WriteLabel(2, "", true, 0, 100, 0, feld);
        }
    }

    // These references are set before the constructor's body runs, which already uses them for the
    // joins and fields.
    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    // This index decides the order in which WriteRecord meets the runners of a team.
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table, TeilnSt::ByStLNr);
};

class TExportedTeamsForm : public TTeamsForm {
public:
    explicit TExportedTeamsForm(QWidget* owner) : TTeamsForm(owner) { CopiesTables = true; }
};

// Its records are the selected classes instead of the teams, and WriteRecord writes the header,
// the team and its runners. Two fields of the base class are declared again with constant texts,
// so the output shows which declaration was used.
class TTeamsByClassForm : public TTeamsForm {
public:
    explicit TTeamsByClassForm(QWidget* owner) : TTeamsForm(owner) {
        SetListInfo({.Title = "Kategorien"});
        DefineTableAuswahl(Kat::Table, {.Key = Kat::KatNr}, {{Kat::KatKurz, "Kurz", 100}});
        Header().Add({{Feld::KatKurz, Text(KatDB, Kat::KatKurz)}});
        Fields({{Feld::Startzeit.As(""), [] { return "later"; }},
                {Feld::KatKurz.As("Kat"), [] { return "mine"; }}});
    }

protected:
    void WriteRecord(int katNr, TGridRecord) override {
        // Locate also moves both tables to the records that the following lines read. A class
        // without a team gets no lines at all, not even a header: H40 is missing in the expected
        // report.
        if (!KatDB.Locate(Kat::KatNr, katNr) || !TeilnDB.Locate(Teiln::KatNr, katNr)) return;
        WriteHeader(katNr);
        const int team = TeilnDB.FieldByName(Teiln::IdNr).AsInteger();
        WriteLine(1, team);
        for (TeilnStDB.First(); !TeilnStDB.Eof(); TeilnStDB.Next()) {
            // The table holds the runners of all teams, so those of other teams are passed over.
            if (TeilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger() != team) continue;
            WriteLine(2, TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
        }
    }
    // Left in force, the filter would hide the teams and the index would sort Arnold before Huber
    // and Meier. The second run in GroupsAndLinesAreTheSameInEachRun would then give other lines.
    void AfterWrite() override { // must not affect the next run
        TeilnStDB.SetIndexName(TeilnSt::ByName);
        TeilnDB.SetFilter("IdNr=0");
        TeilnDB.SetFiltered(true);
    }
};

// Collects the texts written into label fields and ignores the other calls. Empty texts are
// dropped, so they don't appear in the expected list.
struct TLabelTexts : ILabelPrint {
    QStringList Texts;

    void WriteFeld(const QString& text, int, int) override {
        if (!text.isEmpty()) Texts += text;
    }
    void WriteNewHeader(int) override {}
    void WriteNewLabel() override {}
    void WriteFeldtextAll(const QString&) override {}
    void WriteDaze(const QString&) override {}
    void DeleteFields(int) override {}
};

class ListForm : public ReportTest {
protected:
    ListForm() {
        // The member altdorf is initialised before this body runs. So Altdorf is team 1 with
        // runners 1 and 2, Bern is team 2 with runner 3, and Arnold becomes runner 4.
        WK.AddTeam("D21", "Bern", {"Zaugg"});
        // With Xtra set, the number 101 is displayed as "*1".
        WK.Add("TeilnSt", {{"StIdNr", altdorf}, {"LNr", 101}, {"Xtra", true}, {"Name", "Arnold"}});
        // There is no class 99, so this team must not appear in the list of all teams.
        WK.Add("Teiln", {{"KatNr", 99}, {"StBez", "without a class"}});
        // Puts the start of D21 five minutes after that of H21: 10:05:00 instead of 10:00:00.
        WK.Set("Kat", 2, {{"StartZ1", 5 * Zeit::Minute}});
    }
    // The window goes before the base fixture is torn down. A test may also have freed it earlier
    // and opened another.
    ~ListForm() override { FreeForm(list); }

    // When this returns, the first report has been written: GroupsAndLinesAreTheSameInEachRun
    // reads it before pressing F5.
    template <class Form>
    void OpenList() {
        list = CreateForm<Form>(&Main);
        list->show();
        SendMsg(list, TAfterVisibleMsg());
        Settle();
    }
    QStringList Written() const { // "type of line, record: columns"
        QStringList lines;
        for (const TReportZeile& zeile : list->ReportWriter.ZeilenListe) {
            // Keeps headers and the types above ztListe. The difference to ztListe is the type of
            // line, so ztListe + 2 gives "2".
            if (zeile.zTyp != ztHeader && zeile.zTyp <= ztListe) continue;
            const QString kind =
                zeile.zTyp == ztHeader ? "H" : QString::number(zeile.zTyp - ztListe);
            // simplified() turns the separators between columns into single spaces, so an empty
            // column leaves no trace.
            lines += QString("%1, %2: ").arg(kind).arg(zeile.IdNr) + zeile.Zeilentext.simplified();
        }
        return lines;
    }

    const int altdorf = WK.AddTeam("H21", "Altdorf", {"Meier", "Huber"});
    QPointer<TListForm> list;
};

} // namespace

TEST_F(ListForm, WithoutASelectionListsAllTeamsWithClassAndClub) {
    OpenList<TTeamsForm>();
    list->fld_ZeitFormat->SetWKZeitFormat(SSMMSS);
    list->fld_ZeitAbs->SetWKZeitAbs(true);
    Press(list, "F5");
    EXPECT_THAT(Written(), ElementsAre("1, 1: Altdorf H21 10:00:00", "1, 2: Bern D21 10:05:00"));
}

TEST_F(ListForm, GroupsAndLinesAreTheSameInEachRun) {
    OpenList<TTeamsByClassForm>();
    const auto lines =
        ElementsAre("H, 1: H21", "1, 1: Altdorf mine later", "2, 1: 1 Meier", "2, 2: 2 Huber",
                    "2, 4: *1 Arnold", "H, 2: D21", "1, 2: Bern mine later", "2, 3: 1 Zaugg");
    EXPECT_THAT(Written(), lines);
    Press(list, "F5");
    EXPECT_THAT(Written(), lines);
}

// The engine's memory has room for some thousand table names, and live results are refreshed all
// day.
TEST_F(ListForm, RefreshingReusesTheTableNames) {
    QStringList used;
    // Adds names that weren't seen before. A name that a later run invents stays in the result
    // even if its table is gone by the end.
    const auto takeNames = [&] {
        for (const QString& name : GetDefaultSession().GetTableNames(MemoryDatabaseName)) {
            if (!used.contains(name)) used += name;
        }
    };
    const QPointer<TListForm> other(CreateForm<TExportedTeamsForm>(&Main));
    other->show();
    OpenList<TExportedTeamsForm>();
    // The windows take turns: list is refreshed for 0, 2 and 4, the other one for 1, 3 and 5.
    for (int i = 0; i < 6; ++i) {
        Press(i % 2 ? other.data() : list.data(), "F5");
        takeNames();
    }
    FreeForm(other);
    FreeForm(list);
    Settle();
    // With both windows gone, a new one must take one of the two old prefixes again instead of
    // starting a third.
    OpenList<TExportedTeamsForm>();
    takeNames();
    used.sort();
    EXPECT_THAT(used, ElementsAre("List1_Kat", "List1_Teiln", "List1_TeilnSt", "List2_Kat",
                                  "List2_Teiln", "List2_TeilnSt"));
}

// TTeamsByClassForm declares some fields of its base class again. If a label got both texts of a
// field, they would be printed at the same position.
TEST_F(ListForm, AFieldDeclaredTwiceIsOfferedOnceForLabels) {
    OpenList<TTeamsByClassForm>();
    QStringList offered;
    for (const auto& def : list->LabelLayout.DefListe) offered += def.Feldname;
    EXPECT_THAT(offered, ElementsAre("Wettkampfbezeichnung", "Text", "Linie", "Bez",
                                     "Kategorien-Nr.", "Lang", "Kategorie Zusatztext", "Kat"));

    TLabelTexts label;
    list->LabelPrintout = &label;
    // WriteLabelFields reads from the tables, and no report is running that would have opened
    // them.
    list->OpenTables();
    list->WriteLabelFields(altdorf);
    list->CloseTables();
    // label is a local variable, but the window lives until the fixture is destroyed. It must not
    // keep the pointer.
    list->LabelPrintout = nullptr;
    EXPECT_THAT(label.Texts, ElementsAre("Pokal", "Altdorf", "later", "1", "mine"));
}
