/*
 * Opens the help page and turns both kinds of failure into a message: an EFileError means that the
 * help file is missing, and a result of false that no browser was found, so the user gets the
 * file's path instead.
 */
#include "framework/dialogs/ShowHelp.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/system/Help.h"

void ShowHelp(QWidget* owner, int helpContext) {
    try {
        if (ShowHelpPage(AppCfg().HelpFile, helpContext)) return;
    } catch (const EFileError&) {
        return ShowHelpFileMissing(owner);
    }
    ShowFehler(owner, MLText("Kein Browser gefunden. Die Hilfe steht in dieser Datei:") + '\n' +
                          ToSystemPath(AppCfg().HelpFile));
}

void ShowHelpFileMissing(QWidget* owner) {
    ShowFehler(owner, MLText("Hilfe-Datei wurde nicht gefunden") + ".\n" +
                          MLText("Bitte reparieren Sie Ihre Installation mit dem Setup-Programm."));
}
