// The window "Zuordnung Kategorie - Bahn": a row for each class, a course for each of its legs.
#pragma once

#include "courses/rules/BahnDefs.h"
#include "courses/windows/BahnWorkForm.h"

class TQVBahnKategorienForm : public TBahnWorkForm {
public:
    explicit TQVBahnKategorienForm(QWidget* owner);

    TZNGridView* tvBahnenListe;

protected:
    void ValidateRecord() override;

private:
    void AddLegColumn(int leg);
    void HandleFirstLegChange();
    // Restores the numbers of the variants, since runners refer to them.
    void RestoreVarianteNumbers(const TBahnDefs& bahnen);

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
    // The courses of the legs before leg 1 was changed. While the user types a course's name, other
    // courses match for a moment. Their effect on the other legs is undone with this list.
    std::optional<QList<int>> legsBefore_;
};
