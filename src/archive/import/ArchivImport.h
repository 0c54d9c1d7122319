// What the imports into the current archive share. Their runs are TArchivReports, and their dialogs
// name the archive:
//
//     class TMyForm : public TArchivImportDialog<TOLImportBaseForm> {
#pragma once

#include "archive/ArchivReport.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNCustomEdit.h"

// In the section "Import" of an import's settings file, beside those of MldImportKey.
namespace ArchivImportKey {
constexpr auto MaxClubNr = "maxImpClubNo";
constexpr auto DoMaxClubNr = "DomaxImpClubNo";
} // namespace ArchivImportKey
constexpr int DefaultMaxImportClubNr = 100000;

// The group "Archiv" with an edit, which is returned, that only shows a text.
inline TZNTextEdit* AddArchivGroup(TControlPlace to) {
    TZNGroupbox* const group = AddGroup(to, "gb_Archiv", "Archiv");
    group->SetShowOpenButton(false);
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
