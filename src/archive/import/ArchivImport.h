// The common parts of the imports into the current archive. An import's window derives from
// TArchivReport, and its dialog from TArchivImportDialog, which shows the archive's name:
//
//     class TMyForm : public TArchivImportDialog<TOLImportBaseForm> {
#pragma once

#include "archive/ArchivReport.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNCustomEdit.h"

// Keys in the section "Import" of an import's settings file. MldImportKey has the other keys.
namespace ArchivImportKey {
constexpr auto MaxClubNr = "maxImpClubNo";
constexpr auto DoMaxClubNr = "DomaxImpClubNo";
} // namespace ArchivImportKey
constexpr int DefaultMaxImportClubNr = 100000;

// Adds the group "Archiv" with a read-only field for the archive's name, and returns the field.
inline TZNTextEdit* AddArchivGroup(TControlPlace to) {
    TZNGroupbox* const group = AddGroup(to, "gb_Archiv", "Archiv");
    group->SetUserCanFold(false);
    auto* const edit = AddControl<TZNTextEdit>(group, "fld_ArchivBez");
    edit->setReadOnly(true);
    edit->setFocusPolicy(Qt::NoFocus);
    return edit;
}

template <class TDialog>
class TArchivImportDialog : public TDialog {
public:
    TZNTextEdit* fld_ArchivBez; // above all options

protected:
    template <class... TArguments>
    explicit TArchivImportDialog(QWidget* owner, const TArguments&... arguments)
        : TDialog(owner, arguments...) {
        this->IsArchive = true;
        auto* const top = new QVBoxLayout;
        this->OptionItems->insertLayout(0, top);
        fld_ArchivBez = AddArchivGroup(top);
    }

    void InitData() override {
        TDialog::InitData();
        ArchivDaten.Create(AppCfg().LastArchivVerz);
        fld_ArchivBez->setText(ArchivDaten.Bez);
    }

    TArchivDaten ArchivDaten;
};
