#include "finish/checks/FinishCheck.h"

#include "data/rules/XtraWertung.h"
#include "data/schema/QVTables.h"

TZielMangel GetZielMangel(const TZielLaeufer& laeufer) {
    const TZielStaffel& staffel = *laeufer.Staffel;
    if (staffel.IsVakant || staffel.IsReserve() || staffel.NCKen1 == Wertung::NichtAngetreten) {
        return TZielMangel::Keiner;
    }
    const bool hasResult = !laeufer.Einzelzeit.IsNull();
    if (laeufer.IsChipRead) {
        if (laeufer.Start == Zeit::Keine) return TZielMangel::OhneStartzeit;
        return hasResult ? TZielMangel::Keiner : TZielMangel::OhneZielzeit;
    }
    if (!hasResult) return TZielMangel::Fehlt;
    return laeufer.NCKen() == Wertung::NichtAngetreten ? TZielMangel::Keiner
                                                       : TZielMangel::OhneChip;
}

std::map<int, TZielCount> CountMissing(const TZielStand& stand) {
    std::map<int, TZielCount> counts;
    for (const auto& [katNr, kat] : stand.Kategorien()) {
        if (katNr != ReserveKatNr) counts[katNr] = {};
    }
    for (const TZielStaffel& staffel : stand.Staffeln()) {
        const auto count = counts.find(staffel.KatNr);
        if (staffel.IsVakant || count == counts.end()) continue;
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            ++count->second.Anzahl;
            if (GetZielMangel(laeufer) == TZielMangel::Fehlt) ++count->second.Fehlen;
        }
    }
    return counts;
}

std::vector<const TZielLaeufer*> LaeuferOfLeg(const TZielStaffel& staffel, int leg) {
    std::vector<const TZielLaeufer*> runners;
    for (const TZielLaeufer& laeufer : staffel.Laeufer) {
        if (laeufer.Leg() == leg) runners.push_back(&laeufer);
    }
    return runners;
}

TXtraVerdict GetXtraVerdict(const TZielStaffel& staffel, const TXtraStrecke& strecke) {
    if (strecke.Ziel.IsNull()) return TXtraVerdict::NichtImZiel;
    const std::vector<const TZielLaeufer*> runners = LaeuferOfLeg(staffel, strecke.Leg);
    if (strecke.Ziel.ncKen != 0 && runners.size() != 1) return TXtraVerdict::NichtInWertung;
    const bool hasFaster = std::ranges::any_of(runners, [&](const TZielLaeufer* laeufer) {
        return laeufer->IsXtra() &&
               CountsBefore(TWKZeit().Init(laeufer->Ziel, laeufer->NCKen()), strecke.Ziel);
    });
    return hasFaster ? TXtraVerdict::NichtSchnellste : TXtraVerdict::OK;
}
