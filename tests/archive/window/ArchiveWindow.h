// The window of an archive, without an open competition.
#pragma once

#include "archive/window/OLArchivBearbeiten.h"
#include "support/archive/Archive.h"
#include "support/framework/Has.h"
#include "support/framework/WorkWindow.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Base of the tests for the window in which an archive is edited. Its helpers work like a user,
// with keys and clicks, and the results are read from the tables through `archiv`.
class ArchiveWindow : public WorkWindowTest<TOLArchivBearbeitenForm> {
protected:
    using Form = TOLArchivBearbeitenForm;

    ArchiveWindow() {
        // Stored window settings would carry the layout of an earlier test into this one.
        QFile::remove(GetFormIniDateiName(8010));
        SetAktWK(nullptr);
    }
    // The window must go before `archiv` and `wk`, which are destroyed after this body.
    ~ArchiveWindow() override { Free(); }

    void FocusOn(const QString& field, const QVariant& value) {
        const TGridRecord record = View().FindRecord(field, value);
        ASSERT_NE(record, TGridRecord::None);
        View().FocusRecord(record);
    }
    QString Shown(const QString& field) const {
        return View().DisplayText(View().FocusedRecord(), View().Column(field));
    }
    TZNCustomEdit* Edit(const char* name) const { return FindPart<TZNCustomEdit>(window, name); }
    template <class... Keys>
    void TypeIn(const char* edit, const Keys&... keys) {
        Click(Edit(edit));
        Press(window, "Ctrl+A", keys...);
    }
    void ClickHead(const QString& field) {
        View().FocusColumn(&View().Column(field)); // scrolls to the column
        const QRect cell = View().CellRect(View().FocusedRecord(), View().Column(field));
        // The point lies in the heading at the top of the grid, above the focused cell.
        ClickAt(View().Site(), {cell.left() + 10, 8});
    }
    void Delete(const QStringList& answers = {"Ja"}) {
        for (const QString& answer : answers) AnswerNextBox(answer);
        Press(window, "Ctrl+Del");
    }

    struct TRefused {
        int Nr; // record number
        const char* Column;
        const char* Text;
        const char* Mark;
    };
    // The first of `fields` must be the record number, as it is used to find the record. Each case
    // expects one mark, the focus in the refused column and an unchanged table. Esc then drops the
    // input, so that the next case starts clean.
    void ExpectRefused(const QString& table, const QString& fields,
                       const std::vector<TRefused>& cases) {
        const QString before = archiv.Stored(table, fields);
        for (const TRefused& c : cases) {
            SCOPED_TRACE(QString("%1 %2").arg(c.Column, c.Text).toStdString());
            FocusOn(fields.section(';', 0, 0), c.Nr);
            Type(c.Column, c.Text, "Enter");
            EXPECT_THAT(Marks(), ElementsAre(Has(c.Mark)));
            EXPECT_EQ(Focused(), c.Column);
            EXPECT_EQ(archiv.Stored(table, fields), before);
            Press(window, "Esc");
        }
    }

    const Competition wk = Competition::With();
    const Archive archiv{wk};
};
