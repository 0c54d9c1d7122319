// Corrects the stored finish times and handovers after the timing settings have changed. These
// settings say whether finishes come from radio controls, the finish log or read cards.
//
//     TStempelZeiten zeiten(wk, readCard);
//     if (zeiten.HasWrongZiele()) zeiten.CorrectWrongZiele();
//
// If a finish was typed, or if no source has a time, the finish is kept. Only its precision is
// adapted to the new settings. A finish counts as typed if it differs from the one computed with
// the former settings.
//
// If another PC has locked a record, CorrectWrongZiele() throws, but the teams before it are
// corrected.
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
        int Ziel = Zeit::Keine;       // the card's finish under the present settings
        bool IsChanged = false;       // another punch is the finish punch now
        int FormerZiel = Zeit::Keine; // the card's finish under the former settings
    };
    // Returns the runner's finish, or std::nullopt if he has no card. If finishes don't come from
    // cards, returns `ziel`. If the user has changed the timing settings so that another punch is
    // the finish punch, and `store` is set, also stores the corrected card.
    using TReadCard =
        std::function<std::optional<TCardZiel>(int idNr, int start, int ziel, bool store)>;

    // If the user has just changed the timing settings, pass the old ones as `former`.
    TStempelZeiten(const TQVWKDaten& wk, TReadCard readCard,
                   const std::optional<TChipOptions>& former = {});

    int MaxProgressStepCount(); // the most calls of OnStep by each function below
    std::function<void()> OnStep;

    bool HasWrongZiele(); // stops at the first team that has one
    void CorrectWrongZiele();

private:
    void ReadFinishLog();
    bool FindOrCorrectWrongZieleOfTeam(bool correctsIt);
    bool FindOrCorrectWrongZieleOfXtras(bool correctsIt);
    bool FindOrCorrectWrongZielOfRunner(int lNr, bool correctsIt);
    int ZielFromRadioOrFinishLog(int lNr, int start, const TChipOptions& options);
    bool IsTypedZiel(int lNr, int start, int ziel, const std::optional<TCardZiel>& card);
    int ClosestZeitInFinishLog(int chipNr, int startNr, int leg, int ziel) const;
    int FinishLogZielByCard(int lNr) const;
    int ExactZielIfLogged(int lNr, int cutZiel) const;
    void ReportProgress();
    bool FindOrCorrectWrongStoredZiel(int lNr, int rightZiel, bool correctsIt);

    const TChipOptions options_;
    const std::optional<TChipOptions> former_;
    const TRaceDay race_;
    TReadCard readCard_;
    TTableCursor teilnDB_, chipDB_, runnersDB_; // what a correction changes
    TKarteiTable teilnStDB_, katDB_, spPunchDB_, finishLogDB_;
    // The finish log's times by card number, bib number and leg. Bib number and leg are 0 if
    // the time has no bib number. A time with a bib number also has an entry with the card
    // number 0.
    std::multimap<std::array<int, 3>, int> finishLog_;
    int steps_ = 0; // not reported yet
};
