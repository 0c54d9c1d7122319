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
    void UpdateBahnenOfLaterLegs();
    void CopyVarianteNumbersOfFormerBahn(const TBahnDefs& bahnen);

    TKarteiTable& BahnenDB = AddTable(Bahnen::Table);
    TKarteiTable& BahnTeilDB = AddTable(BahnTeil::Table);
    // The courses of all legs before the user changed leg 1, whose course is copied to the other
    // legs. If a half-typed name has matched a wrong course, the other legs are restored from here.
    std::optional<QList<int>> legsBefore_;
};
