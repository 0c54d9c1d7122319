// Creates the program's windows by the names of their classes, so that the main window doesn't
// depend on them. src/app/Windows.cpp registers them:
//
//     RegisterWindow<TQVMldTeilnehmerForm>("TQVMldTeilnehmerForm");
//
// A window takes its owner and, if its constructor has one, a second argument:
//     TQVMldTeilnehmerForm(QWidget* owner)                    dialogs, work windows, most reports
//     TQVRptErgKategorienForm(QWidget* owner, int code)       reports of several kinds: the kind
//     TQVMldImportForm(QWidget* owner, const QString& file)   import dialogs: their settings file
#pragma once

#include "framework/controls/forms/Forms.h"

#include <type_traits>
#include <typeindex>

struct TWindowArgs {
    int ReportCode = 0;
    QString IniDateiName;
};

using TWindowFactory = std::function<TZNForm*(QWidget* owner, const TWindowArgs& args)>;

// If a name is registered twice, the last registration is used.
void RegisterWindow(const QString& className, std::type_index type, TWindowFactory create);

template <class Form>
void RegisterWindow(const QString& className) {
    RegisterWindow(className, typeid(Form),
                   [](QWidget* owner, const TWindowArgs& args) -> TZNForm* {
                       if constexpr (std::is_constructible_v<Form, QWidget*, int>) {
                           return CreateForm<Form>(owner, args.ReportCode);
                       } else if constexpr (std::is_constructible_v<Form, QWidget*, QString>) {
                           return CreateForm<Form>(owner, args.IniDateiName);
                       } else {
                           return CreateForm<Form>(owner);
                       }
                   });
}

bool IsWindowRegistered(const QString& className);
QStringList RegisteredWindows(); // in alphabetical order
// Throws EError if the class isn't registered.
TZNForm* CreateRegisteredWindow(const QString& className, QWidget* owner,
                                const TWindowArgs& args = {});
// Returns false for a window of a derived class.
bool IsWindowOfClass(const QWidget* form, const QString& className);
