// Brings the stored finish times and handovers into line with the timing settings after these have
// changed. The finish of a leg comes from its radio control or the finish log, as the settings say,
// and then from the runner's read card.
//
//     TStempelZeiten zeiten(wk, readCard);
//     if (zeiten.HasDifference()) zeiten.CorrectTimes();
//
// Where no source has a time, the stored one stays, as exactly as the finish log has it. So does
// one that was typed in: the sources didn't yield it under the former settings either. Others may
// work on the tables meanwhile; what they have locked raises an error, and the teams before it are
// corrected by then.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/rules/times/RaceDay.h"

#include <functional>
#include <map>
#include <optional>

class TStempelZeiten {
public:
    struct TCardZiel {
        int Ziel = Zeit::Keine;       // as the card has it under the present settings
        bool IsChanged = false;       // another punch is the finish punch now
        int FormerZiel = Zeit::Keine; // as it had it under the former settings
    };
    // The card of a runner by his IdNr, with start and finish as the team has them. When it is
    // changed and store is set, it has been stored: within the transaction of his team.
    using TReadCard =
        std::function<std::optional<TCardZiel>(int teilnSt, int start, int ziel, bool store)>;

    // Without former settings nothing is known of typed finishes.
    TStempelZeiten(const TQVWKDaten& wk, TReadCard readCard,
                   const std::optional<TChipOptions>& former = {});

    int StepCount(); // at most so often each of the two calls OnStep
    std::function<void()> OnStep;

    bool HasDifference(); // stops at the first team that has one
    void CorrectTimes();

private:
    void ReadFinishLog();
    bool CheckTeam(bool correct);
    bool CheckXtraRunners(bool correct);
    bool CheckLeg(int lNr, bool correct);
    int MeasuredZiel(int lNr, int start, const TChipOptions& options);
    bool IsTypedZiel(int lNr, int start, int ziel, const std::optional<TCardZiel>& card);
    int ZeitInFinishLog(int chipNr, int startNr, int leg, int ziel) const;
    int ZielInFinishLog(int lNr) const;
    int UncutZiel(int lNr, int ziel) const;
    void ReportSteps();
    bool CheckZiel(int lNr, int ziel, bool correct);

    const TChipOptions options_;
    const std::optional<TChipOptions> former_;
    const TRaceDay race_;
    TReadCard readCard_;
    TTableCursor teilnDB_, chipDB_, runnersDB_; // what a correction changes
    TKarteiTable teilnStDB_, katDB_, spPunchDB_, finishLogDB_;
    // Chip number, start number and leg → time. The last two are 0 in rows without a start number;
    // those with one are there without a chip number too.
    std::multimap<std::array<int, 3>, int> finishLog_;
    int steps_ = 0; // not yet told
};
