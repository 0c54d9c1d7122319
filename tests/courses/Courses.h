#pragma once

#include "courses/CourseData.h"
#include "framework/work/BaseWork.h"
#include "reports/window/SampleReport.h"
#include "support/data/Exports.h"

class CoursesTest : public testing::Test, protected CourseData {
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

    const Competition& Wettkampf() const override { return wk; }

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
    // Replaces the text of a cell in the focused row.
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

    // The text lines, without empty lines and columns.
    QStringList Lines() const {
        QStringList lines;
        for (const TReportZeile& zeile : list->ReportWriter.ZeilenListe) {
            if (zeile.zTyp == ztLog) lines += zeile.Zeilentext;
            if (zeile.zTyp != ztHeader && zeile.zTyp <= ztListe) continue;
            const TRptLabelListe& columns = list->ReportWriter.ColumnsOfLineType(zeile.zTyp);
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
