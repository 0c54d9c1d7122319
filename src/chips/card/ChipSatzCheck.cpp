#include "chips/card/ChipSatz.h"
#include "framework/basics/ZNML.h"

static constexpr int MaxBatteryMarkDelay = 3 * Zeit::Sekunde;

bool TChipSatz::IsPunchOf(const TStempelRec& punch, int sollCodeNr) const {
    return punch.CodeNr == sollCodeNr || ReservePosten.HasRp(sollCodeNr, punch.CodeNr);
}

bool TChipSatz::IsCurrentRunPunchOf(const TTeilnStempel& punch, int sollCodeNr) const {
    return !punch.IsFromEarlierRun && IsPunchOf(punch, sollCodeNr);
}

bool TChipSatz::IsNoControl(int codeNr) const {
    return codeNr == 0 || (IsDaze() && (codeNr == DazeCode::Reader ||
                                        ChipOptions.IsDazeZielPosten(codeNr, TChipSystem::Daze)));
}

// --- Which run ---

TCardRun TChipSatz::BuildCardRun() const {
    std::vector<TRunPunch> punches;
    for (const TTeilnStempel& punch : Stempel) {
        const auto anzSoll =
            std::ranges::count_if(Sollposten, [&](int codeNr) { return IsPunchOf(punch, codeNr); });
        punches.push_back({punch.CodeNr, GetZeitByWeekday(punch), std::max(1, int(anzSoll))});
    }
    const int check = GetZeitByWeekday(CheckStempel), start = GetZeitByWeekday(StartStempel);
    const int read = LeseZeit.isValid() ? LeseZeit.time().msecsSinceStartOfDay() / 10 : Zeit::Keine;
    return {
        std::move(punches),
        {.LegStart = Start,
         .Clear = GetZeitByWeekday(ClearStempel),
         .Check = start < Zeit::Keine && (check >= Zeit::Keine || start > check) ? start : check,
         .Read = GetZeitByWeekday(ToWKZeit({0, WochenTag(LeseZeit.date()), read}))}};
}

// Returns whether the finish punch is more than half a day later than the last control. Returns
// false if the times of day are close: then a station's date is probably wrong.
static bool IsZielOfLaterDay(const TChipSatz& card) {
    constexpr int HalfDay = 12 * 3600, Way = 2 * Zeit::Stunde;
    const auto hasDay = [](const TStempelRec& punch) {
        return punch.CodeTag >= 0 && punch.CodeZeit < Zeit::Keine;
    };
    const auto last = std::find_if(card.Stempel.rbegin(), card.Stempel.rend(), hasDay);
    if (last == card.Stempel.rend() || !hasDay(card.ZielStempel)) return false;
    // Compares the times of day first, which is much faster.
    const int way = std::abs(card.ZielStempel.CodeZeit - last->CodeZeit) % Zeit::Tag;
    if (way <= Way || way >= Zeit::Tag - Way) return false;
    const QDateTime ziel = card.GetMoment(card.ZielStempel);
    return ziel.isValid() && card.GetMoment(*last).secsTo(ziel) > HalfDay;
}

// Returns whether the finish punch is left from last week. Cards store only weekdays, so old
// punches may seem later than the readout. If only the finish punch seems later, returns false:
// then the finish station's clock is ahead.
static bool IsZielOfFormerWeek(const TChipSatz& card) {
    if (card.Stempel.empty()) return false;
    const TTeilnStempel& last = card.Stempel.back();
    const auto isToCome = [&](const TStempelRec& punch) {
        return punch.CodeZeit > last.CodeZeit && punch.CodeZeit < Zeit::Keine &&
               card.GetMoment(punch) > card.LeseZeit;
    };
    return std::ranges::any_of(card.Stempel, isToCome) && isToCome(card.ZielStempel) &&
           card.GetMoment(last) <= card.LeseZeit;
}

bool TChipSatz::HasZielStempelOfRun() const {
    if (ZielStempel.CodeZeit >= Zeit::Keine) return false;
    const bool isTyped = ZielStempel.CodeTag < 0;
    return isTyped || IsZielOfLaterDay(*this) ||
           (!IsZielOfFormerWeek(*this) &&
            BuildCardRun().IsZielOfRun(GetZeitByWeekday(ZielStempel)));
}

// --- Which controls ---

void TChipSatz::Check(const TCardTask& task) {
    Sollposten = task.Sollposten;
    SetStartZiel(task.Start, task.Ziel);
    CheckCode();
}

// Compares all possible matches of punches and controls. The first punch at a control may be a
// mistake: some runners punch the last control too early, and again at the end.
bool TChipSatz::CheckCode() {
    const bool hadPlaceholders = std::erase_if(Stempel, std::mem_fn(&TTeilnStempel::IsPlaceholder));
    const int anzIst = Stempel.Count();
    const int anzSoll = static_cast<int>(Sollposten.size());
    const int begin = IsZielOfLaterDay(*this) ? anzIst : BuildCardRun().FirstPunchIndex();
    for (int ist = 0; ist < anzIst; ++ist) {
        Stempel[ist].IsFromEarlierRun = ist < begin && Stempel[ist].CodeZeit != Zeit::Credited;
    }

    // A credited punch counts for its control wherever it is on the card.
    std::vector<int> credited;
    for (const int codeNr : Sollposten) {
        credited.push_back(std::ranges::any_of(Stempel, [&](const TTeilnStempel& punch) {
            return punch.CodeZeit == Zeit::Credited && IsPunchOf(punch, codeNr);
        }));
    }
    // best(ist, soll) is the largest number of matches between punches from index ist on and
    // controls from index soll on.
    std::vector<int> table((anzIst + 1) * (anzSoll + 1));
    const auto best = [&](int ist, int soll) -> int& { return table[ist * (anzSoll + 1) + soll]; };
    const auto withMatch = [&](int ist, int soll) {
        const bool matches = Stempel[ist].CodeZeit != Zeit::Credited &&
                             IsCurrentRunPunchOf(Stempel[ist], Sollposten[soll]);
        return matches ? 1 + best(ist + 1, soll + 1) : -1;
    };
    for (int ist = anzIst; ist >= 0; --ist) {
        for (int soll = anzSoll - 1; soll >= 0; --soll) {
            best(ist, soll) = credited[soll] + best(ist, soll + 1);
            if (ist == anzIst) continue;
            best(ist, soll) =
                std::max({best(ist, soll), withMatch(ist, soll), best(ist + 1, soll)});
        }
    }

    for (int ist = 0, next = 0; ist < anzIst; ++ist) {
        int soll = next, left = best(ist, next);
        while (soll < anzSoll && withMatch(ist, soll) != left) left -= credited[soll++];
        Stempel[ist].PNr = soll < anzSoll ? soll + 1 : 0;
        if (soll < anzSoll) next = soll + 1;
    }
    if (std::ranges::count(credited, 1) > 0) MoveCreditedPunchesIntoPlace();

    const auto anzOk =
        std::ranges::count_if(Stempel, [](const TTeilnStempel& punch) { return punch.PNr > 0; });
    IsFehlstempel = !ChipOptions.IsNoCodeChecking && anzOk < anzSoll;
    if (hadPlaceholders) InsertFehlendeCodes();
    return !IsFehlstempel;
}

// Sorts credited punches into the order of the controls, since the course may have changed after
// they were credited.
void TChipSatz::MoveCreditedPunchesIntoPlace() {
    for (const TTeilnStempel& missing : GetMissingPosten()) {
        const auto credit = std::ranges::find_if(Stempel, [&](const TTeilnStempel& punch) {
            return punch.CodeZeit == Zeit::Credited && punch.PNr == 0 &&
                   IsPunchOf(punch, missing.CodeNr);
        });
        if (credit == Stempel.end()) continue;
        const int pNr = credit->PNr = missing.PNr;
        const auto higher = std::find_if(
            Stempel.begin(), credit, [&](const TTeilnStempel& punch) { return punch.PNr > pNr; });
        const auto lower = std::find_if(Stempel.rbegin(), std::reverse_iterator(credit + 1),
                                        [&](const TTeilnStempel& punch) {
                                            return punch.PNr > 0 && punch.PNr < pNr;
                                        })
                               .base();
        std::rotate(higher, credit, credit + 1);
        std::rotate(credit, credit + 1, lower);
    }
}

TTeilnStempelList TChipSatz::GetMissingPosten() const {
    TTeilnStempelList missing;
    for (int pNr = 1; pNr <= Sollposten.size(); ++pNr) {
        const auto isPunch = [pNr](const TTeilnStempel& punch) {
            return punch.PNr == pNr && !punch.IsPlaceholder();
        };
        if (std::ranges::none_of(Stempel, isPunch))
            missing.Add(pNr, Sollposten[pNr - 1], Zeit::Keine);
    }
    return missing;
}

static bool IsBatteryMark(const TTeilnStempel& before, const TTeilnStempel& punch) {
    const int abstand = punch.CodeZeit - before.CodeZeit;
    return punch.CodeNr == DazeCode::LowBattery && punch.PNr == 0 && punch.CodeZeit < Zeit::Keine &&
           abstand >= 0 && abstand <= MaxBatteryMarkDelay;
}

TTeilnStempelList TChipSatz::GetExtraStempel() const {
    TTeilnStempelList additional;
    const TTeilnStempel* before = nullptr;
    for (const TTeilnStempel& punch : Stempel) {
        if (punch.IsPlaceholder() || punch.IsFromEarlierRun) continue;
        if (before && IsDaze() && IsBatteryMark(*before, punch)) continue;
        const bool isRepeat = before && before->CodeNr == punch.CodeNr;
        if (punch.PNr == 0 && !isRepeat && !IsNoControl(punch.CodeNr)) additional.push_back(punch);
        before = &punch;
    }
    return additional;
}

// Inserts each placeholder before the next control that was punched, or before the finish punch of
// a Daze card.
void TChipSatz::InsertFehlendeCodes() {
    std::erase_if(Stempel, std::mem_fn(&TTeilnStempel::IsPlaceholder));
    for (const TTeilnStempel& missing : GetMissingPosten()) {
        auto position = std::ranges::find_if(
            Stempel, [&](const TTeilnStempel& punch) { return punch.PNr > missing.PNr; });
        if (position == Stempel.end()) {
            while (position != Stempel.begin() && position[-1].PNr == 0 &&
                   IsNoControl(position[-1].CodeNr)) {
                --position;
            }
        }
        Stempel.insert(position, missing);
    }
}

void TChipSatz::RemoveFehlendeCodes() {
    std::erase_if(Stempel, std::mem_fn(&TTeilnStempel::IsPlaceholder));
    FehlendeStempel.clear();
}

void TChipSatz::CalcErgStempel() {
    CheckDaze99(true);
    FehlendeStempel = GetExtraStempel();
    TTeilnStempelList result;
    for (const int codeNr : Sollposten) {
        const int pNr = result.Count() + 1;
        const auto punch = std::ranges::find(Stempel, pNr, &TTeilnStempel::PNr);
        result.Add(pNr, codeNr, punch == Stempel.end() ? Zeit::Keine : punch->CodeZeit);
    }
    Stempel = std::move(result);
}

void TChipSatz::ClearTimesOutsideRun() {
    constexpr int Drift = 5 * Zeit::Minute; // tolerated difference between clocks
    for (TTeilnStempel& punch : Stempel) {
        const int zeit = punch.CodeZeit;
        const bool isEarly = Start < Zeit::Keine && zeit < Start - Drift;
        const bool isLate = zeit < Zeit::Keine && zeit > Ziel + Drift;
        if (isEarly || isLate) punch.CodeZeit = Zeit::NotRecorded;
    }
}

int TChipSatz::GetCodeNrZeit(int codeNr) const {
    const auto found = std::ranges::find_if(Stempel, [codeNr](const TTeilnStempel& punch) {
        return punch.CodeNr == codeNr && punch.PNr > 0 && !punch.IsPlaceholder();
    });
    return found == Stempel.end() ? Zeit::Keine : found->CodeZeit;
}

int TChipSatz::GetCodeNrCount(int codeNr) const {
    return static_cast<int>(std::ranges::count(Stempel, codeNr, &TTeilnStempel::CodeNr));
}

QString TChipSatz::Merge(const TChipSatz& other) {
    QString taken;
    for (TTeilnStempel& missing : Stempel) {
        if (!missing.IsPlaceholder() || missing.PNr <= 0) continue;
        const auto found = std::ranges::find_if(other.Stempel, [&](const TTeilnStempel& punch) {
            return punch.PNr == missing.PNr && !punch.IsPlaceholder() &&
                   IsCurrentRunPunchOf(punch, missing.CodeNr);
        });
        if (found == other.Stempel.end()) continue;
        taken += QString(" %1(%2)").arg(missing.PNr).arg(missing.CodeNr);
        missing = *found;
    }
    if (taken.isEmpty()) return {};
    return MLText("Eingefuegt") + ' ' + QString::number(other.ChipNr) + ':' + taken;
}

void TChipSatz::CheckDaze99(bool doDelete) {
    Stempel99.clear();
    if (!IsDaze()) return;
    for (int i = 1; i < Stempel.Count(); ++i) {
        if (!IsBatteryMark(Stempel[i - 1], Stempel[i])) continue;
        Stempel99.push_back(Stempel[i - 1]);
        if (doDelete) Stempel.Delete(i--);
    }
}
