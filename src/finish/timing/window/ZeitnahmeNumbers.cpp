// The start numbers that people type for the next times, or for those that they have just taken.
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/log/TypedNumbers.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

#include <ranges>
#include <set>

// As the space bar takes it.
int TQVZielZeitnahmeBaseForm::ExactTime() {
    return TRaceDay(*AktWK()).ZeitAt(QDateTime::currentDateTime().addMSecs(-10LL * PCAhead()));
}

// Extra runners have other LNrs.
static bool IsOf(const TLogRow& row, TStartNrListe::TEntry runner) {
    return row.StartNr == runner.StartNr && SplitLNr(row.LNr).Leg == SplitLNr(runner.LNr).Leg;
}

// A number that waits for the next time is in the list. That it was typed behind its time may show
// only when others have come.
void TQVZielZeitnahmeBaseForm::QueueStartNr() {
    constexpr int lately = Zeit::Minute;
    ShowStartNrPanel(true);
    ClearFehler();
    const int now = ExactTime() + 1; // behind a time that was taken just now
    // What is typed after a refusal is of the same runner, and Enter alone is nobody.
    const bool wasRefused =
        !typed_.empty() && typed_.back().Runner.StartNr <= 0 && typed_.back().At > former_.Zeit;
    if (!fld_StartNr->IsNull() && !wasRefused) typed_.push_back({{}, now});
    const TStartNrListe::TEntry runner = TypedRunner(now);
    typed_.back().Runner = runner;
    const TLogRow* punched = nullptr;
    for (const auto& [idNr, row] : log_.Rows()) {
        const bool isLive = row.ChipStempel < Zeit::Keine && std::abs(row.Zeit - now) < lately;
        if (IsOf(row, runner) && isLive) punched = &row;
    }
    const QString warning = HasFinish(runner) ? "! " : fld_AssignStartnr->Has(runner) ? "* " : "";
    if (GiveRefusedTime(runner)) {
        typed_.pop_back();
    } else if (!punched || !punched->IsTaken()) {
        const bool isBack = punched;
        fld_AssignStartnr->Add(runner, warning);
        MatchTypedNumbers();
        if (isBack) fld_AssignStartnr->Drop(runner);
        if (!warning.isEmpty()) SystemBeep(Beep::Warning);
    }
    fld_StartNr->ClearValue();
    fld_StartNr->setFocus();
}

// The first that waits. A finger that hits the key twice, and an arm before its body, are nobody
// else. Of two who came in together the second one's number is typed to his time.
TStartNrListe::TEntry TQVZielZeitnahmeBaseForm::NextRunner(int zeit, int flags) {
    const int twice = flags & LogFlag::Device ? 60 : 40; // hundredths
    const TTakenTime former = std::exchange(former_, {.Zeit = zeit, .Flags = flags});
    const bool isTwice =
        flags != LogFlag::Typed && flags == former.Flags && std::abs(zeit - former.Zeit) < twice;
    return isTwice ? TStartNrListe::TEntry() : fld_AssignStartnr->Take();
}

bool TQVZielZeitnahmeBaseForm::IsFree(const TLogRow& row) const {
    const bool isSaidSo = row.SaidBy() == TSaidBy::Person && !freed_.contains(row.IdNr);
    // The punch of a card that nobody is entered with says nothing.
    return row.ChipCnt & LogFlag::PCUhr && row.StartNr <= 0 && !isSaidSo && log_.IsOfRace(row);
}

// What stands in the edit is for the time before: Enter is still to come.
bool TQVZielZeitnahmeBaseForm::IsTypedBehind() const {
    constexpr int soon = 15; // seconds
    const TLogRow* const last = TakenAt(former_.Zeit);
    const bool isLeft = last && IsFree(*last) && !TakenAt(refused_.Zeit) &&
                        former_.Lesezeit.secsTo(QDateTime::currentDateTime()) < soon;
    for (const TTyped& typed : typed_ | std::views::reverse) {
        if (const TLogRow* const row = log_.Row(typed.IdNr)) return isLeft && row->Zeit <= typed.At;
    }
    return isLeft && !log_.HasDeviceLately();
}

// People have moved or deleted some, and the next times have taken those that waited.
void TQVZielZeitnahmeBaseForm::FollowTyped() {
    std::erase_if(typed_, [&](TTyped& typed) {
        if (typed.Runner.StartNr <= 0) { // people may have said since who was meant
            const TLogRow* const refused = log_.Row(typed.IdNr);
            return refused && refused->IsAssigned();
        }
        if (typed.IdNr < 0) {
            if (fld_AssignStartnr->Has(typed.Runner)) return false;
            for (const auto& [idNr, row] : log_.Rows()) {
                if (row.ChipCnt & LogFlag::PCUhr && IsOf(row, typed.Runner)) typed.IdNr = idNr;
            }
        }
        const TLogRow* const row = log_.Row(typed.IdNr);
        return !row || !IsOf(*row, typed.Runner);
    });
}

// And nobody has typed a number for it.
static bool IsPunchs(const TLogRow& row) {
    return row.StartNr > 0 && row.SaidBy() != TSaidBy::Person;
}

void TQVZielZeitnahmeBaseForm::MatchTypedNumbers() {
    constexpr std::size_t most = 30;
    constexpr int stays = 3 * Zeit::Minute, before = Zeit::Minute / 2;
    if (typed_.size() > most) typed_.erase(typed_.begin(), typed_.end() - most);
    if (!waiting_.IsEmpty() || IsBusy()) return;
    FollowTyped();
    if (typed_.empty()) return;

    std::set<std::pair<int, int>> rows; // by time
    int punched = 0;
    for (const auto& [idNr, row] : log_.Rows()) {
        const bool isTypeds = std::ranges::find(typed_, idNr, &TTyped::IdNr) != typed_.end();
        const bool isLate = row.Zeit > typed_.front().At - before;
        if (isTypeds || (isLate && IsFree(row))) rows.emplace(row.Zeit, idNr);
        punched += isLate && !isTypeds && row.IsTaken() && IsPunchs(row);
    }
    std::vector<int> times, idNrs;
    for (const auto& [zeit, idNr] : rows) {
        times.push_back(zeit);
        idNrs.push_back(idNr);
    }
    const int now = ExactTime();
    std::vector<TTypedNumber> numbers;
    for (int last = -1; const TTyped& typed : typed_) {
        const auto time = std::ranges::find(idNrs, typed.IdNr);
        const TLogRow* const row = log_.Row(typed.IdNr);
        const bool isFixed = (row && IsPunchs(*row)) || now - typed.At > stays;
        const int index = row ? int(time - idNrs.begin()) : -1;
        if (index >= 0 && index <= std::exchange(last, index)) return typed_.clear(); // by people
        numbers.push_back({typed.At, index, isFixed});
    }

    const std::vector<int> matches = MatchTyped(times, numbers, now, punched);
    // Whoever waits while a later one has a time was mistyped.
    const auto last = std::ranges::find_if(matches.rbegin(), matches.rend(),
                                           [](int match) { return match >= 0; });
    QString mistyped;
    std::vector<int> changed;
    std::vector<std::size_t> given;
    for (std::size_t i = 0; i < matches.size(); ++i) {
        TTyped& typed = typed_[i];
        const bool waits = int(i) >= matches.rend() - last && typed.Runner.StartNr > 0;
        const bool hadPlace = numbers[i].Time >= 0 || fld_AssignStartnr->Has(typed.Runner);
        if (matches[i] < 0 && !waits && hadPlace) {
            mistyped = QString("%1 - %2").arg(typed.Runner.StartNr).arg(typed.Runner.LNr);
        }
        if (!waits && numbers[i].Time < 0) fld_AssignStartnr->Drop(typed.Runner);
        if (matches[i] == numbers[i].Time) continue;
        if (typed.IdNr >= 0) changed.push_back(typed.IdNr);
        typed.IdNr = matches[i] < 0 ? -1 : idNrs[std::size_t(matches[i])];
        if (matches[i] >= 0 && typed.Runner.StartNr > 0) given.push_back(i);
    }
    if (changed.empty() && given.empty()) return;
    Correct([&] {
        for (const int idNr : changed) {
            freed_.insert(idNr);
            if (const TLogRow* const row = log_.Row(idNr)) log_.CancelAssignment(*row);
        }
        for (const std::size_t i : given) {
            const auto& [runner, at, idNr] = typed_[i];
            changed.push_back(idNr);
            freed_.remove(idNr);
            const TLogRow* const row = log_.Row(idNr); // another PC may have deleted it
            if (row) log_.Assign(*row, runner.StartNr, runner.LNr);
        }
        return true;
    });
    for (const int idNr : changed) SendZeitExt(idNr);
    if (mistyped.isEmpty()) return;
    ShowStatus(MLText("Für einen Tippfehler gehalten, hat keine Zeit:") + ' ' + mistyped);
    SystemBeep(Beep::Warning);
}
