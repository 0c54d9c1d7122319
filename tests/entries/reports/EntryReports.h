// Opens a list of entries as the main window does:
//     auto* window = Open<TQVRptMldClubsForm>();
//     EXPECT_THAT(Lines({6, 57}), ElementsAre("1|Altdorf", "2|Bern"));
#pragma once

#include "reports/window/SampleReport.h"
#include "support/data/Exports.h"

#include <gmock/gmock.h>

// Collects the fields of a label. "145.2=Anna Meier" is the second field 145.
class TSampleLabel : public ILabelPrint {
public:
    QStringList Felder;

    void WriteNewHeader(int) override {}
    void WriteNewLabel() override { Felder.clear(); }
    void WriteFeld(const QString& text, int feldId, int index) override {
        const QString number = index > 0 ? '.' + QString::number(index) : QString();
        Felder += QString::number(feldId) + number + '=' + text;
    }
    void WriteFeldtextAll(const QString&) override {}
    void WriteDaze(const QString&) override {}
    void DeleteFields(int) override {}
};

class EntryReportTest : public testing::Test {
protected:
    EntryReportTest() {
        InstallZNStyle();
        AppCfg().AppInstallVerz = QCoreApplication::applicationDirPath() + '/';
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Cfg"));
    }
    ~EntryReportTest() override {
        FreeForm(window);
        Settle();
    }

    template <class Form>
    Form* Open() {
        Form* const form = CreateForm<Form>(&Main);
        window = form;
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
        return form;
    }
    template <class Form>
    Form* Reopen() {
        window->Close();
        Settle();
        return Open<Form>();
    }

    // Returns these columns of the report's lines. Lines in the second layout begin with "+".
    QStringList Lines(const std::vector<int>& feldIds) const {
        QStringList lines;
        for (const TReportZeile& zeile : window->ReportWriter.ZeilenListe) {
            if (zeile.zTyp <= ztListe) continue;
            const int n = zeile.zTyp - ztListe;
            QStringList texts;
            for (const int feldId : feldIds) {
                texts += window->ReportWriter.GetRptColumnText(n, zeile.Zeilentext, feldId);
            }
            lines += (n == 2 ? "+" : "") + texts.join('|');
        }
        return lines;
    }
    QStringList Label(int idNr) const {
        TSampleLabel label;
        window->LabelPrintout = &label;
        window->OpenTables();
        window->WriteLabelFields(idNr);
        window->CloseTables();
        window->LabelPrintout = nullptr;
        return label.Felder;
    }
    // Returns the columns that an export writes for these records, with the headers first.
    std::vector<QStringList> Export(const std::vector<int>& idNrs) const {
        window->OpenTables();
        std::vector<QStringList> lines{ReadColumns(window->GetCSVHeader())};
        for (const int idNr : idNrs) lines.push_back(ReadColumns(window->GetCSVRecord(idNr)));
        window->CloseTables();
        return lines;
    }

    // --- The selection ---

    QStringList Row(int row) const { // the cells' texts
        const TZNAuswahlView& view = *window->tvReportAuswahl;
        QStringList texts;
        for (const TZNGridColumn* column : view.VisibleColumns()) {
            texts += view.DisplayText(view.RecordAt(row), *column);
        }
        return texts;
    }
    QStringList Column(const QString& field) const {
        const TZNAuswahlView& view = *window->tvReportAuswahl;
        QStringList texts;
        for (int row = 0; row < view.RowCount(); ++row) {
            texts += view.DisplayText(view.RecordAt(row), view.Column(field));
        }
        return texts;
    }
    void ClickHead(const QString& field) const {
        TZNAuswahlView* const view = window->tvReportAuswahl;
        const QRect cell = view->CellRect(view->RecordAt(0), view->Column(field));
        const QPoint place(cell.left() + 10, cell.top() - 10);
        QWidget* const head = view->childAt(place);
        ClickAt(head, head->mapFrom(view, place));
    }
    void ClickRow(int row) const {
        const TZNAuswahlView& view = *window->tvReportAuswahl;
        const QRect cell = view.CellRect(view.RecordAt(row), *view.VisibleColumns()[0]);
        ASSERT_FALSE(cell.isEmpty()) << "row " << row << " can't be seen";
        ClickAt(window->tvReportAuswahl, cell.center());
    }

    const ExportSettings Settings;
    LayoutFolders Folders;
    Competition WK = Competition::With();
    TSampleMainForm Main;
    QPointer<TBaseReportForm> window;
};
