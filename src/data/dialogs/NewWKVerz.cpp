#include "data/dialogs/NewWKVerz.h"

#include "base/Abort.h"
#include "engine/support/text/Locales.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/tabledb/DBEngine.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"
#include "tables/engine/KarteiSession.h"

void TNewWKVerz::ProposeName(const QString& bez) {
    if (ordner_.text() != proposed_) return;
    proposed_ = StripNameChars30(bez);
    ordner_.setText(proposed_);
}

void TNewWKVerz::CheckAndConfirmOverwrite(const std::function<void()>& checkOthers) {
    const QString name = StripNameChars30(ordner_.text());
    ordner_.setText(name);
    dialog_.CheckEingabe(&ordner_);
    checkOthers();
    dialog_.CheckFehler();

    verz_ = WithSlash(AppCfg().*art_.Akt.DatenVerz) + name;
    // "_R" is the ending of log folders for competitions in the network.
    if (name.endsWith("_R")) {
        dialog_.SetFehler(&ordner_, "Dieser Name ist nicht erlaubt fuer Wettkampf-Ordner");
    } else if (TidyAndTestForOtherKind(art_, verz_)) {
        dialog_.SetFehler(&ordner_, VerzExistsText);
    }
    dialog_.CheckFehler();

    ConfirmChangeOnServer(&dialog_, verz_);
    if (!QFileInfo::exists(PathAsOnDisk(verz_))) return;
    SystemBeep();
    // Preselects "No", since the proposed name is always the same: pressing Enter twice would
    // otherwise overwrite a competition.
    if (!FrageNein(&dialog_, dialog_.windowTitle(), art_.OverwriteQuestion)) Abort();
}

void TNewWKVerz::Create(const std::function<void(const QString& verz)>& createTables) {
    const bool isNew = !QFileInfo::exists(PathAsOnDisk(verz_));
    if (!isNew) {
        if (CloseAllTablesAndTestInUse(verz_)) ShowFehlerAbort(&dialog_, NeedsExclusiveText);
        DeleteTablesAndIniFiles(verz_);
    }
    DBLocaleId = kartei::DefaultLocaleID();
    try {
        createTables(verz_);
    } catch (...) {
        GetDefaultSession().DropConnections();
        if (isNew) DeleteVerz(verz_);
        throw;
    }
    SaveLastVerz(art_, AppCfg().*art_.Akt.DatenVerz, verz_);
}
