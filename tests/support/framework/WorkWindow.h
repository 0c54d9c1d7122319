// Opens a work window with several views, as the main window does.
//
//     class Teams : public WorkWindowTest<TQVMldTeilnehmerForm> { … };
//     Open();
//     Type("Jgg", "1899", "Enter");
//     EXPECT_EQ(Marks(), …);
//
// A fixture that owns the window's tables must call Free() before it deletes them.
#pragma once

#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/work/BaseWork.h"
#include "support/framework/Windows.h"

template <class Form>
class WorkWindowTest : public testing::Test {
protected:
    WorkWindowTest() {
        InstallZNStyle();
        SetMainForm(&Main);
        Main.resize(1200, 800);
        Main.show();
    }
    void Free() {
        FreeForm(window);
        Settle();
    }

    void Open() {
        window = CreateForm<Form>(&Main);
        window->show();
        SendMsg(window, TAfterVisibleMsg());
        Settle();
    }
    void Close() {
        EXPECT_TRUE(window->close());
        Settle();
        EXPECT_FALSE(window);
    }
    void ReOpen() {
        Close();
        Open();
    }
    void GoTo(int view) {
        window->WorkTabs->setCurrentIndex(view);
        Settle();
    }

    // --- What people see ---

    TZNGridView& View() const { return *window->WorkGrid->ActiveView(); }
    // Returns the error marks in all grids and edits: "Eingabe fehlt".
    QStringList Marks() const {
        QStringList texts;
        for (QObject* child : window->template findChildren<QObject*>()) {
            const auto* mark = dynamic_cast<TZNFehlerHintPanel*>(child);
            if (mark && mark->isVisible()) texts += mark->LastFehlertext;
        }
        return texts;
    }
    QString Focused() const {
        const TZNGridColumn* column = View().FocusedColumn();
        return column ? column->FieldName() : QString();
    }
    // Focuses the cell and types. A look-up completes the typed text.
    template <class... Keys>
    void Type(const QString& column, const Keys&... keys) {
        Type(View(), column, keys...);
    }
    template <class... Keys>
    void Type(TZNGridView& view, const QString& column, const Keys&... keys) {
        view.CommitAndCloseEditor(); // a newly opened editor selects its text
        view.FocusColumn(&view.Column(column));
        view.setFocus();
        view.ShowEditor();
        Press(window, keys...);
    }

    TGuarded<QWidget> Main;
    QPointer<Form> window;
};
