#include "results/rules/Zwischenzeiten.h"

#include "data/rules/courses/BahnPosten.h"

TZwischenzeiten::TZwischenzeiten(const TQVWKDaten& wk, const TErgebnisse& ergebnisse,
                                 TDataSet& chipDB, TDataSet& bahnTeilDB, TDataSet& posReservDB)
    : ergebnisse_(ergebnisse), chipDB_(chipDB), bahnTeilDB_(bahnTeilDB), chip_(wk) {
    chip_.AddReservePosten(posReservDB);
}

bool TZwischenzeiten::LoadCardForSplitTimes(const TErgTeamRunner& teamRunner) {
    const TErgLaeufer& laeufer = *teamRunner.Laeufer;
    chip_.IdNr = laeufer.IdNr;
    if (!chip_.ReadFromDB(chipDB_)) return false;
    const int bahnNr = teamRunner.Staffel->BahnOf(laeufer);
    const auto [soll, isNew] = sollposten_.try_emplace({bahnNr, laeufer.KombiText()});
    if (isNew) {
        soll->second = BerechneQVSollPosten(bahnNr, laeufer.Var, laeufer.TbNr, bahnTeilDB_);
    }
    chip_.Check({soll->second, teamRunner.Staffel->StreckeOf(laeufer).Start, laeufer.Ziel});
    if (chip_.Sollposten.isEmpty()) {
        chip_.CheckDaze99(true);
        std::erase_if(chip_.Stempel, std::mem_fn(&TTeilnStempel::IsFromEarlierRun));
    } else {
        chip_.CalcErgStempel();
    }
    chip_.Ziel = laeufer.Ziel;
    chip_.ClearTimesOutsideRun();
    return true;
}

// Returns Zeit::Keine for a negative time, so that a wrong clock can't make a runner the fastest.
static int ZeitBetween(int von, int bis) {
    const int zeit = SubWKZeit(bis, von);
    return zeit < 0 ? Zeit::Keine : zeit;
}

std::vector<TZwischenzeit> TZwischenzeiten::Read(const TErgTeamRunner& teamRunner) {
    if (!LoadCardForSplitTimes(teamRunner)) return {};
    std::vector<TZwischenzeit> zeiten;
    int previousTime = chip_.Start;
    const auto add = [&](int codeNr, int codeZeit) {
        zeiten.push_back({codeNr,
                          codeZeit,
                          ZeitBetween(chip_.Start, codeZeit),
                          {{ZeitBetween(previousTime, codeZeit)}}});
        previousTime = codeZeit;
    };
    for (const TTeilnStempel& stempel : chip_.Stempel) add(stempel.CodeNr, stempel.CodeZeit);
    add(ZielCodeNr, teamRunner.Laeufer->Ziel);
    return zeiten;
}

void TZwischenzeiten::ReadAndRankGroup(int gruppe) {
    const auto isOfGruppe = [&](const TErgTeamRunner& teamRunner) {
        return ergebnisse_.KatOrBahnNrOf(*teamRunner.Staffel, teamRunner.Laeufer->Leg()) == gruppe;
    };
    std::map<std::pair<int, int>, TErgRanking> ways; // key: the codes of both controls
    for (const TErgTeamRunner& teamRunner : ergebnisse_.Laeufer(isOfGruppe)) {
        std::vector<TZwischenzeit>& zeiten = zeiten_[teamRunner.Laeufer->IdNr] = Read(teamRunner);
        if (teamRunner.Laeufer->Ergebnis.Pl == 0) continue;
        int previousCode = 0; // the start
        for (TZwischenzeit& zeit : zeiten) {
            ways[{previousCode, zeit.CodeNr}].Add(zeit.Teilzeit);
            previousCode = zeit.CodeNr;
        }
    }
    for (auto& [ends, liste] : ways) liste.ComputePlacesAndBestTime();
}

const std::vector<TZwischenzeit>& TZwischenzeiten::SplitTimesOf(const TErgTeamRunner& teamRunner) {
    const int gruppe = ergebnisse_.KatOrBahnNrOf(*teamRunner.Staffel, teamRunner.Laeufer->Leg());
    if (gruppen_.insert(gruppe).second) ReadAndRankGroup(gruppe);
    return zeiten_[teamRunner.Laeufer->IdNr];
}

QString TZwischenzeiten::LoadExportXMLV3(const TErgTeamRunner& teamRunner, TWKZeitFormat format) {
    if (!LoadCardForSplitTimes(teamRunner)) return {};
    // A runner without a result may have tested his card before the start. Omits the controls he
    // hasn't punched, which would reveal his forking.
    if (teamRunner.Laeufer->Ergebnis.IsEmpty()) {
        std::erase_if(chip_.Stempel, std::mem_fn(&TTeilnStempel::IsPlaceholder));
    }
    // Exports punches without times until the start is known from the previous runner's card.
    for (TTeilnStempel& stempel : chip_.Stempel) {
        if (stempel.IsPlaceholder()) continue;
        if (ZeitBetween(chip_.Start, stempel.CodeZeit) > Zeit::Max)
            stempel.CodeZeit = Zeit::NotRecorded;
    }
    chip_.RptZeitFormat = format;
    return chip_.LoadExportXMLV3();
}
