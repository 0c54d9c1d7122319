// Operates controls by name, like the person at a PC.
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/GridView.h"
#include "support/app/Program.h"
#include "support/framework/Dialogs.h"

// Finds a control by its name. If it is missing, the process ends here (RacePC.h), so callers
// needn't check for nullptr.
template <class Control = QWidget>
Control* Part(const QWidget* window, const char* name) {
    Control* const control = FindPart<Control>(window, name);
    EXPECT_TRUE(control) << window->objectName().toStdString() << " has no " << name;
    return control;
}

inline void ClickOn(const QWidget* window, const char* name) {
    QWidget* const control = Part(window, name);
    EXPECT_TRUE(Eventually([=] { return control->isEnabled(); })) << name << " is grey";
    ClickLikeAPerson(control);
}

// Replaces the text of the edit.
inline void TypeInto(QWidget* window, const char* name, const QString& text) {
    ClickOn(window, name);
    Press(window, "Ctrl+A", text);
}

// Tabs to a drop-down list and moves down to the entry that contains the text.
inline void Pick(QWidget* window, const char* name, const QString& entry) {
    const QComboBox* const list = Part<QComboBox>(window, name);
    const int index = list->findText(entry, Qt::MatchContains);
    ASSERT_GE(index, 0) << name << " doesn't offer " << entry.toStdString();
    if (index == list->currentIndex()) return;
    ClickOn(window, name);
    QWidget* const popup = list->view()->window();
    ASSERT_TRUE(popup->isVisible()) << name << " doesn't drop down";
    Press(window, "Home");
    for (int i = 0; i < index; ++i) Press(window, "Down");
    Press(window, "Enter");
    ASSERT_EQ(list->currentIndex(), index) << name;
}

inline QString CellText(const TZNGridView* view, int row, const QString& column) {
    return view->DisplayText(view->RecordAt(row), view->Column(column)).trimmed();
}

// Returns the first row whose cell begins with the text.
inline int RowWith(const TZNGridView* view, const QString& column, const QString& text) {
    for (int row = 0; row < view->RowCount(); ++row) {
        if (CellText(view, row, column).startsWith(text)) return row;
    }
    ADD_FAILURE() << "no row has " << text.toStdString();
    return -1;
}

// Scrolls to the cell and clicks it.
inline void ClickCell(TZNGridView* view, int row, const QString& column) {
    view->activateWindow();
    view->ScrollToRow(row);
    Settle();
    ClickAt(view, view->CellRect(view->RecordAt(row), view->Column(column)).center());
}

// Answers the next box. Fails if another box opens, which would otherwise stay open forever.
inline void Answer(const QString& answer) {
    AnswerNextBox(answer);
    auto& action = WindowsDetail::Modals::Instance().Waiting.back();
    action = [answer, give = action](TZNForm* box) {
        give(box);
        EXPECT_NE(box->ModalResult(), mrNone)
            << answer.toStdString() << " is no answer to " << ShownBoxes().last().toStdString();
    };
}

// Fills in the next dialog and clicks OK. `answers` are for the boxes that follow.
inline void FillNextDialog(const std::function<void(TZNForm* dialog)>& fill,
                           const QStringList& answers = {}) {
    Dialogs::Use<TZNForm>([fill](TZNForm* dialog) {
        if (fill) fill(dialog);
        ClickOn(dialog, "btn_OK");
        EXPECT_EQ(dialog->ModalResult(), mrOk) << dialog->windowTitle().toStdString() << " says "
                                               << Dialogs::Marked(dialog).toStdString();
    });
    for (const QString& answer : answers) Answer(answer);
}
