/*
 * Builds a dialog with a grid in which one line can be chosen, and keeps the record of each added
 * line in lines_. Derived classes add their items and lines in the same order before they show the
 * dialog. ChooseOf() then looks for the focused record in lines_ and returns the item with the
 * same index, so the row's position in the view doesn't matter.
 */
#include "services/link/AssignForm.h"

#include "framework/controls/look/ZNImageContainer.h"

static constexpr int Margin = 3;
static constexpr int RestoreImage = 11; // of imlDlgButtons
static constexpr QSize DesignSize{700, 440};

TAssignForm::TAssignForm(QWidget* owner, const char* name, const QString& title, int help,
                         const std::vector<TGridColumnDef>& columns)
    : TBaseDlgForm(owner, name) {
    setWindowTitle(title);
    HelpContext = help;
    AllowResize = true;
    resize(DesignSize);
    btn_OK->setText("Auswaehlen");
    btn_OK->SetDefaultButton(false);
    Items->setContentsMargins(Margin, Margin, Margin, Margin);

    fld_Liste = Named("fld_Liste", new TZNAuswahlGrid);
    Items->addWidget(fld_Liste, 1);
    // The dialogs of a service share their settings file, so each view needs its own name.
    tvListe = dynamic_cast<TZNAuswahlView*>(fld_Liste->AddView(QString("tv") + name));
    fld_Liste->AddLevel("lvListe", {}, tvListe);
    tvListe->Options.MultiSelect = false;
    tvListe->Options.ColumnFiltering = false;
    tvListe->ApplyOptions();
    tvListe->AddColumns(columns);
    // Goes through the button, so that a double click takes the same path as OK.
    tvListe->OnCellDblClick = [this](const TGridHit&) { btn_OK->Click(); };

    miView->setText({});
    miView->setToolTip("Tabellen-Layout zuruecksetzen");
    miView->SetImage(&ImageModul().imlDlgButtons, RestoreImage);
    miView->OnClick = [this] { tvListe->RestoreFromIni(GetFormIniName(), false); };
    miView->setEnabled(true);
    miView->show();
}

void TAssignForm::AddLine(const QVariantList& values) {
    // The position in lines_ is the index that Line() and ChooseOf() use.
    lines_.push_back(tvListe->AddRecord(values));
}

void TAssignForm::InitData() {
    // Must come before ReadGridLayout(), so that it still sees the columns as the constructor set
    // them up.
    StoreOrgGridLayout(*fld_Liste);
    ReadGridLayout(*fld_Liste);
}

void TAssignForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    btn_OK->setEnabled(!lines_.empty());
    if (lines_.empty()) return btn_Cancel->setFocus();
    // Rows count from 0, so with five rows the last is 4. An empty grid, which would give -1, has
    // returned above.
    tvListe->FocusRow(StartsAtLastRow ? tvListe->RowCount() - 1 : 0);
    fld_Liste->setFocus();
}

void TAssignForm::FreeObjects() {
    WriteGridLayout(*fld_Liste);
}

// --- Clubs ---

TClubAssignForm::TClubAssignForm(QWidget* owner, const char* name, int help,
                                 const std::vector<TGridColumnDef>& columns)
    : TAssignForm(owner, name, "Waehlen Sie Ihren Verein aus!", help, columns) {
    tvListe->NoDataText = "Kein Verein gefunden";
}

void TClubAssignForm::AddClubLine(const TServiceClub& club) {
    // clubs_ and the grid must grow together, because Choose() applies the line's index to clubs_.
    clubs_.push_back(club);
    AddLine({club.ClubNr, club.Ort, club.Abk});
}
