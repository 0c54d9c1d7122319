// Opens dialogs from the menu of the main window.
#pragma once

#include "MainWindow.h"
#include "support/framework/Dialogs.h"

using Dialogs::Marked, Dialogs::Use, Dialogs::WhenReady;

class DialogsFromMenu : public MainWindowTest {
protected:
    // Chooses the menu entry and runs `use` in its dialog. `answers` are for boxes that open
    // meanwhile.
    template <class Form>
    void In(const char* entry, const std::function<void(Form* form)>& use,
            const QStringList& answers = {}) {
        Use<Form>(use);
        for (const QString& answer : answers) AnswerNextBox(answer);
        Choose(entry);
    }
};
