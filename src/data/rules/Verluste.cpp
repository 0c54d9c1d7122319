#include "data/rules/Verluste.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/FirstZiel.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"
#include "tables/dataset/RecordReader.h"

#include <algorithm>
#include <set>

// --- The counts ---

TVerluste& TVerluste::operator+=(const TVerluste& other) {
    if (other[Laeufer] > 0)
        RunnerNameTexts = counts_[Laeufer] == 0 ? other.RunnerNameTexts : QStringList();
    if (other[MietChips] > 0)
        MietChipNrTexts = counts_[MietChips] == 0 ? other.MietChipNrTexts : QStringList();
    for (int art = 0; art < ArtCount; ++art) counts_[art] += other.counts_[art];
    return *this;
}

bool TVerluste::IsEmpty() const {
    return std::ranges::all_of(counts_, [](int count) { return count == 0; });
}

QString TVerluste::Text() const {
    static constexpr std::array<std::pair<const char*, const char*>, ArtCount> texts{{
        {"1 Staffel", "%1 Staffeln"},
        {"1 Teilnehmer", "%1 Teilnehmer"},
        {"1 Laeufer", "%1 Laeufer"},
        {"1 Leihchip", "%1 Leihchips"},
        {"1 gelesener Chip", "%1 gelesene Chips"},
        {"1 Ergebnis", "%1 Ergebnisse"},
        {"1 Zahlung", "%1 Zahlungen"},
        {"1 Sondergebuehr", "%1 Sondergebuehren"},
        {"1 Startnummer", "%1 Startnummern"},
        {"1 Startgeld", "%1 Startgelder"},
        {"1 Kombination", "%1 Kombinationen"},
        {"1 Verein", "%1 Vereine"},
        {"1 Adresse", "%1 Adressen"},
        {"1 Kategorie", "%1 Kategorien"},
        {"1 Bahn", "%1 Bahnen"},
        {"1 Postenliste", "%1 Postenlisten"},
        {"1 Posten", "%1 Posten"},
        {"1 Funkposten", "%1 Funkposten"},
        {"1 Laeufername", "%1 Laeufernamen"},
        {"1 Chipnummer", "%1 Chipnummern"},
        {"1 Jahrgang", "%1 Jahrgaenge"},
        {"1 anderes Feld (Id, Block, Extrafeld)", "%1 andere Felder (Id, Block, Extrafeld)"},
        {"1 Angabe \"AK\"", "%1 Angaben \"AK\""},
        {"Angaben von 1 Teilnehmer", "Angaben von %1 Teilnehmern"},
    }};
    QStringList parts;
    for (int art = 0; art < ArtCount; ++art) {
        const int count = counts_[art];
        if (count == 1) parts += MLText(texts[art].first);
        if (count > 1) parts += MLText(texts[art].second).arg(count);
        const QString items = art == Laeufer     ? RunnerNameTexts.join(", ")
                              : art == MietChips ? MietChipNrTexts.join(", ")
                              : art == Payments  ? PaidAmountText
                                                 : QString();
        if (count > 0 && !items.isEmpty()) parts.back() += " (" + items + ')';
    }
    return parts.join(", ");
}

// --- Teams and runners ---

namespace {

using TLaeuferFilter = std::function<bool(int team, int lNr)>;

struct TTeam {
    bool IsReserve;
    bool HasPaid;
    std::set<int> Ergebnisse; // legs with a result
};

bool IsErgebnis(const QVariant& ziel, const QVariant& ncKen) {
    return (!ziel.isNull() && ziel.toInt() < Zeit::Keine) || ncKen.toInt() != 0;
}

std::map<int, TTeam> ReadTeams(const TUrWKDaten& wk) {
    TKarteiTable teilnDB = wk.CreateWKTable(Teiln::Table);
    teilnDB.Open();
    QStringList legFields;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) legFields << Teiln::Ziel(lNr) << Teiln::NCKen(lNr);
    std::map<int, TTeam> teams;
    for (TRecordReader record(teilnDB, legFields); record.Next();) {
        TTeam& team = teams[record[Teiln::IdNr].toInt()];
        team.IsReserve = record[Teiln::KatNr] == ReserveKatNr;
        team.HasPaid = record[Teiln::Bezahlt].toBool();
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            const int field = 2 * (lNr - 1);
            if (IsErgebnis(record.Value(field), record.Value(field + 1))) {
                team.Ergebnisse.insert(lNr);
            }
        }
    }
    return teams;
}

std::set<int> RunnersWithReadCard(const TUrWKDaten& wk) {
    TKarteiTable chipDB = wk.CreateWKTable(Chip::Table);
    chipDB.Open();
    std::set<int> runners;
    for (TRecordReader card(chipDB); card.Next();) {
        runners.insert(card[Chip::IdNr].toInt());
    }
    return runners;
}

// Counts a runner with two records on a leg once.
TVerluste CountLaeuferVerluste(const TUrWKDaten& wk, const std::map<int, TTeam>& teams,
                               const TLaeuferFilter& isDeleted, const TDataSet* edited = nullptr) {
    const std::set<int> cards = RunnersWithReadCard(wk);
    TKarteiTable teilnStDB = wk.CreateWKTable(TeilnSt::Table);
    teilnStDB.Open();
    std::set<int> listed;
    for (const auto& [team, runners] : SortedRunnersByTeam(teilnStDB)) {
        for (const TTeilnStZeile& runner : runners) listed.insert(runner.IdNr);
    }
    TVerluste verluste;
    std::set<int> affected, renting; // teams
    for (; !teilnStDB.Eof(); teilnStDB.Next()) {
        const QVariant id = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
        const bool isEdited = edited && edited->FieldByName(TeilnSt::IdNr).Value() == id;
        const TDataSet& runner = isEdited ? *edited : teilnStDB;
        const auto value = [&](const char* field) { return runner.FieldByName(field).Value(); };
        const int idNr = id.toInt(), teamNr = value(TeilnSt::StIdNr).toInt();
        const int lNr = value(TeilnSt::LNr).toInt();
        if (!listed.contains(idNr) || !isDeleted(teamNr, lNr)) continue;
        if (cards.contains(idNr)) ++verluste[TVerluste::CardReadouts];
        const auto team = teams.find(teamNr);
        if (team == teams.end() || team->second.IsReserve) continue;
        if (value(TeilnSt::MietChip).toBool()) {
            ++verluste[TVerluste::MietChips];
            renting.insert(teamNr);
            if (const int chipNr = value(TeilnSt::ChipNr).toInt(); chipNr > 0) {
                verluste.MietChipNrTexts += QString::number(chipNr);
            }
        }
        if (!TeilnStLeer(runner)) {
            ++verluste[TVerluste::Laeufer];
            affected.insert(teamNr);
            const QString vorname = value(TeilnSt::Vorname).toString();
            const QString name = (vorname + ' ' + value(TeilnSt::Name).toString()).trimmed();
            if (!name.isEmpty()) verluste.RunnerNameTexts += name;
        }
        const bool hasErgebnis = lNr > MaxLegs
                                     ? IsErgebnis(value(TeilnSt::Ziel), value(TeilnSt::NCKen))
                                     : team->second.Ergebnisse.contains(lNr);
        if (hasErgebnis) ++verluste[TVerluste::Ergebnisse];
    }
    if (affected.size() > 1) verluste.RunnerNameTexts.clear();
    if (renting.size() > 1) verluste.MietChipNrTexts.clear();
    return verluste;
}

} // namespace

TVerluste StaffelVerluste(const TUrWKDaten& wk, const std::function<bool(int)>& isDeleted) {
    const std::map<int, TTeam> teams = ReadTeams(wk);
    TVerluste verluste =
        CountLaeuferVerluste(wk, teams, [&](int team, int) { return isDeleted(team); });
    for (const auto& [idNr, team] : teams) {
        if (team.IsReserve || !isDeleted(idNr)) continue;
        ++verluste[TVerluste::Staffeln];
        if (team.HasPaid) ++verluste[TVerluste::Payments];
    }
    return verluste;
}

TVerluste ClubVerluste(const TDataSet& clubDB) {
    TVerluste verluste;
    const QVariant gezahlt = clubDB.FieldByName(Club::SG(1)).Value();
    verluste[TVerluste::Payments] = gezahlt.toDouble() != 0;
    verluste.PaidAmountText = BetragFeldToRptStr(gezahlt);
    for (int i = 1; i <= 5; ++i) {
        verluste[TVerluste::SpecialFees] += clubDB.FieldByName(Club::SGAnz(i)).AsInteger();
    }
    return verluste;
}

TVerluste VerzVerluste(const QString& verz, bool isArchiv) try {
    if (!isArchiv) {
        TQVWKDaten wk;
        wk.aktWKVerz = verz;
        return StaffelVerluste(wk, [](int) { return true; });
    }
    TVerluste verluste;
    const auto count = [&](TVerluste::TArt art, const char* name) {
        TKarteiTable table(verz, name);
        table.Open();
        verluste[art] = table.RecordCount();
    };
    count(TVerluste::Teilnehmer, ArTeiln::Table);
    count(TVerluste::Vereine, ArClub::Table);
    return verluste;
} catch (const EDatabaseError& error) {
    qWarning().noquote() << error.what();
    return {};
}

TVerluste LaeuferVerluste(const TUrWKDaten& wk, const TLaeuferFilter& isDeleted,
                          const TDataSet* edited) {
    return CountLaeuferVerluste(wk, ReadTeams(wk), isDeleted, edited);
}

// --- Courses ---

TVerluste PostenlistenVerluste(
    const TUrWKDaten& wk,
    const std::function<bool(int bahnNr, int tbNr, const QString& var)>& isDeleted) {
    TKarteiTable bahnTeilDB = wk.CreateWKTable(BahnTeil::Table);
    bahnTeilDB.Open();
    TVerluste verluste;
    const std::string firstCodeNr = BahnTeil::CodeNr(1).toStdString();
    for (TRecordReader teil(bahnTeilDB); teil.Next();) {
        if (teil[firstCodeNr].toInt() <= 0) continue;
        if (isDeleted(teil[BahnTeil::BahnNr].toInt(), teil[BahnTeil::TbNr].toInt(),
                      teil[BahnTeil::Var].toString())) {
            ++verluste[TVerluste::Postenlisten];
        }
    }
    return verluste;
}

// --- Starts ---

int CountStaffelnWithZiel(const TUrWKDaten& wk, const std::function<bool(int katNr)>& kats,
                          int fromLeg) {
    TKarteiTable teilnDB = wk.CreateWKTable(Teiln::Table);
    teilnDB.Open();
    QStringList finishFields;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) finishFields += Teiln::Ziel(lNr);
    int count = 0;
    for (TRecordReader team(teilnDB, finishFields); team.Next();) {
        const int lNr = FirstZielLNr([&](int leg) { return team.Value(leg - 1); }, fromLeg);
        count += lNr > 0 && kats(team[Teiln::KatNr].toInt());
    }
    return count;
}
