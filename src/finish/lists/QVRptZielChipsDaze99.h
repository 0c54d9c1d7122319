// "Daze Code 99": lists the punches of controls with a low battery. Such a control adds a punch
// with the code 99 to the card.
#pragma once

#include "finish/lists/QVRptZielChipsBase.h"

class TQVRptZielChipsDaze99Form : public TQVRptZielChipsBaseForm {
public:
    explicit TQVRptZielChipsDaze99Form(QWidget* owner);

protected:
    void WriteAll() override;

private:
    struct TDaze99ListeItem {
        int CodeNr, CodeZeit; // of the punch before the code 99
        int IdNr;             // of the runner
        auto operator<=>(const TDaze99ListeItem&) const = default;
    };
    using TDaze99Liste = std::vector<TDaze99ListeItem>;

    void WriteSummary(const TDaze99Liste& findings, const QHash<int, int>& punchesByCode);
    void WriteDaze99Zeile(const TDaze99ListeItem& finding);
};
