// A competition with courses, and its windows and lists as the main window opens them.
#pragma once

#include "data/rules/BahnKombi.h"
#include "data/rules/BahnPosten.h"
#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"
#include "reports/window/SampleReport.h"
#include "support/data/Exports.h"

#include <gmock/gmock.h>

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

// Finds a text that a box or mark begins with.
MATCHER_P(Says, begin, "") {
    return arg.startsWith(begin);
}

class CoursesTest : public testing::Test {
protected:
    CoursesTest() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
    }
    ~CoursesTest() override {
        FreeForm(work);
        FreeForm(list);
        Settle();
    }

    // --- The competition ---

    void AddPosten(const QList<int>& codes, int typ = 0) {
        for (const int code : codes) {
            wk.Add("PosBes", {{"CodeNr", code}, {"PTyp", typ}, {"PBes", QString("P%1").arg(code)}});
        }
    }
    // Without parts it is in simple mode.
    int AddBahn(const QString& bez, int anzTb, int anzVar) {
        const int bahnNr = wk.Add("Bahnen", {{"Bez", bez},
                                             {"SimpleModus", anzTb == 0},
                                             {"AnzTb", std::max(anzTb, 1)},
                                             {"AnzVar", anzVar}});
        TKarteiTable bahnen = wk.Table("Bahnen"), teile = wk.Table("BahnTeil");
        bahnen.Open();
        teile.Open();
        bahnen.Locate("BahnNr", bahnNr);
        KorrBAhnTeile(bahnen, teile, std::max(anzTb, 1), anzVar);
        return bahnNr;
    }
    // The part is "2B". It is 1.5 km long unless the values say otherwise.
    void SetTeil(int bahnNr, const QString& teil, const QList<int>& posten,
                 const Competition::TValues& values = {}) {
        TKarteiTable teile = wk.Table("BahnTeil");
        teile.Open();
        ASSERT_TRUE(LocateBahnTeil(teile, bahnNr, teil.chopped(1).toInt(), teil.right(1)));
        teile.Edit();
        teile.FieldByName("BahnKm").SetValue(1.5);
        for (const auto& [field, value] : values) teile.FieldByName(field).SetValue(value);
        WriteQVBahnPostenToDB(teile, posten);
    }
    // A leg for each number; 0 is no course.
    int AddKat(const QString& name, const QList<int>& bahnNrs, Competition::TValues values = {}) {
        values.insert(
            values.begin(),
            {{"KatKurz", name}, {"KatLang", name}, {"AnzL", int(bahnNrs.size())}, {"StartZ1", 0}});
        for (int i = 0; i < bahnNrs.size(); ++i) {
            if (bahnNrs[i] > 0) values.emplace_back(Kat::BahnNr(i + 1), bahnNrs[i]);
        }
        return wk.Add("Kat", values);
    }
    // A runner for each combination: "AB", "#2" or none. Start numbers count up.
    int AddStaffel(int katNr, const QStringList& kombis, Competition::TValues values = {}) {
        values.insert(values.begin(), {{"KatNr", katNr}, {"StartNr", wk.Count("Teiln") + 1}});
        const int team = wk.Add("Teiln", values);
        for (int i = 0; i < kombis.size(); ++i) AddLaeufer(team, i + 1, kombis[i]);
        return team;
    }
    void AddLaeufer(int team, int lNr, const QString& kombi, const QString& name = {}) {
        const bool isSimple = kombi.startsWith('#');
        wk.Add("TeilnSt", {{"StIdNr", team},
                           {"LNr", lNr},
                           {"Xtra", lNr > 100},
                           {"Name", name.isEmpty() ? QString("L%1").arg(lNr) : name},
                           {"Var", isSimple ? "A" : kombi},
                           {"TbNr", isSimple ? QVariant(kombi.mid(1).toInt()) : QVariant()}});
    }

    // The records of a table: "1 Lang, 2 Kurz".
    QString Stored(const QString& tableName, const QString& fields) {
        TKarteiTable table = wk.Table(tableName);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (const TField* field : table.FieldList(fields)) values += field->AsString();
            records += values.join(' ').trimmed();
        }
        return records.join(", ");
    }
    // "1A 31 32, 1B"
    QString Teile(int bahnNr) {
        TKarteiTable teile = wk.Table("BahnTeil");
        teile.SetIndexName(BahnTeil::ByTbNrVar);
        QStringList texts;
        for (teile.Open(); !teile.Eof(); teile.Next()) {
            if (teile.FieldByName("BahnNr").AsInteger() != bahnNr) continue;
            QString text =
                teile.FieldByName("TbNr").AsString() + teile.FieldByName("Var").AsString();
            for (const int code : ReadQVBahnPostenFromDB(teile)) text += QString(" %1").arg(code);
            texts += text;
        }
        return texts.join(", ");
    }

    // --- Windows ---

    template <class Form>
    Form* Open() {
        Form* const form = CreateForm<Form>(&Main);
        if constexpr (std::derived_from<Form, TBaseWorkForm>) {
            if (work) {
                EXPECT_TRUE(work->close());
            }
            work = form;
        } else {
            FreeForm(list);
            list = form;
        }
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    QStringList Marks() const {
        QStringList texts;
        for (QObject* child : work->findChildren<QObject*>()) {
            const auto* mark = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (mark && mark->isVisible()) texts += mark->LastFehlertext;
        }
        return texts;
    }
    TZNGridView& View() const { return *work->WorkGrid->ActiveView(); }
    QString Focused() const { return View().FocusedColumn()->FieldName(); }
    static void ClickCell(TZNGridView& view, int row, const QString& column) {
        const QRect cell = view.CellRect(view.RecordAt(row), view.Column(column));
        ASSERT_FALSE(cell.isEmpty());
        ClickAt(&view, cell.center());
    }
    // Into a cell of the focused row, in place of what it holds.
    template <class... Keys>
    void Type(const QString& column, const Keys&... keys) {
        ClickCell(View(), View().FocusedRow(), column);
        Press(work, "Ctrl+A", keys...);
    }
    static QStringList Rows(const TZNGridView& view) {
        QStringList rows;
        for (int row = 0; row < view.RowCount(); ++row) {
            QStringList texts;
            for (const TZNGridColumn* column : view.VisibleColumns()) {
                texts += view.DisplayText(view.RecordAt(row), *column);
            }
            rows += texts.join(' ').simplified();
        }
        return rows;
    }

    // --- Lists ---

    // What the lines show, without the blank ones; empty columns are left out.
    QStringList Lines() const {
        QStringList lines;
        for (const TReportZeile& zeile : list->ReportWriter.ZeilenListe) {
            if (zeile.zTyp == ztLog) lines += zeile.Zeilentext;
            if (zeile.zTyp != ztHeader && zeile.zTyp <= ztListe) continue;
            const TRptLabelListe& columns = list->ReportWriter.GetLabelListe(zeile.zTyp);
            const QStringList cells = zeile.Zeilentext.split('\t');
            QStringList shown;
            for (int i = 0; i < columns.Count(); ++i) {
                if (columns[i].ShowField && !cells[i].isEmpty()) shown += cells[i];
            }
            lines += shown.join('|');
        }
        return lines;
    }
    QString Record(int idNr) const {
        list->OpenTables();
        const QString text = list->GetCSVRecord(idNr);
        list->CloseTables();
        return text;
    }

    const ExportSettings Settings;
    LayoutFolders Folders;
    Competition wk = Competition::With();
    TSampleMainForm Main;
    QPointer<TBaseWorkForm> work;
    QPointer<TBaseReportForm> list;
};
