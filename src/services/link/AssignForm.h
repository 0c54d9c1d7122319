// The base of the dialogs in which the user chooses an event or club of a service from a list.
#pragma once

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/grid/ZNAuswahlGrid.h"

#include <optional>

class TAssignForm : public TBaseDlgForm {
public:
    TZNAuswahlGrid* fld_Liste;
    TZNAuswahlView* tvListe;

protected:
    TAssignForm(QWidget* owner, const char* name, const QString& title, int help,
                const std::vector<TGridColumnDef>& columns);

    void AddLine(const QVariantList& values); // in the order of the columns
    TGridRecord Line(int index) const { return lines_[index]; }
    // Shows the dialog, and returns the item of the chosen line. `items` must be in the order of
    // the lines.
    template <class Item>
    std::optional<Item> ChooseOf(const std::vector<Item>& items) {
        const TWaitCursor normalCursor(false);
        if (ShowModal() != mrOk) return {};
        const auto line = std::ranges::find(lines_, tvListe->FocusedRecord());
        if (line == lines_.end()) return {};
        return items[line - lines_.begin()];
    }

    bool StartsAtLastRow = false;

    void InitData() override;
    void AfterShow() override;
    void ValidateData() override {}
    void SaveData() override {}
    void FreeObjects() override;

private:
    std::vector<TGridRecord> lines_;
};

struct TServiceClub {
    int ClubNr = -1;
    QString Ort = {}, Abk = {};
};

class TClubAssignForm : public TAssignForm {
public:
    std::optional<TServiceClub> Choose() { return ChooseOf(clubs_); }

protected:
    // The columns must be the members of TServiceClub in their order.
    TClubAssignForm(QWidget* owner, const char* name, int help,
                    const std::vector<TGridColumnDef>& columns);

    void AddClubLine(const TServiceClub& club);

private:
    std::vector<TServiceClub> clubs_;
};
