#include "entries/rules/Meldungen.h"

#include "data/competition/WKDatenAllg.h"
#include "data/race/ListClub.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

#include <QSet>

namespace {

template <class TMap>
auto* Find(TMap& map, int key) {
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

} // namespace

QString TMldClub::NrText() const {
    return ClubNr == NoClubGroupNr ? QString() : QString::number(ClubNr);
}

QString TMldStaffel::Name() const {
    return FormatTeamBez(FormatClubAbkOrt(Club->Ort, Club->Abk), StBez);
}

TMeldungen::TMeldungen(TDataSet& katDB, TDataSet& clubDB, TDataSet& teilnDB, TDataSet* teilnStDB) {
    unknownKat_.KatKurz = unknownKat_.KatLang = unknownClub_.Ort = "???";
    unknownClub_.ClubNr = noClub_.ClubNr = NoClubGroupNr; // 0 is the club of vacant places
    ReadKats(katDB);
    ReadClubs(clubDB);
    ReadStaffeln(teilnDB);
    if (teilnStDB) ReadLaeufer(*teilnStDB);
}

const TMldKat* TMeldungen::FindKat(int katNr) const {
    return Find(kats_, katNr);
}

const TMldClub* TMeldungen::FindClub(int clubNr) const {
    return Find(clubs_, clubNr);
}

const TMldStaffel* TMeldungen::FindStaffel(int idNr) const {
    return Find(staffeln_, idNr);
}

// --- Reading ---

void TMeldungen::ReadKats(TDataSet& katDB) {
    using namespace Kat;
    for (TRecordReader kat(katDB); kat.Next();) {
        kats_[kat[KatNr].toInt()] = {
            .KatKurz = kat[KatKurz].toString(),
            .KatLang = kat[KatLang].toString(),
            .StartZ1 = kat[StartZ1].isNull() ? Zeit::Keine : kat[StartZ1].toInt(),
            .AnzL = kat[AnzL].toInt(),
            .StartgeldXtra = ToCents(kat[StartgeldXtra].toDouble()),
        };
    }
}

void TMeldungen::ReadClubs(TDataSet& clubDB) {
    using namespace Club;
    for (TRecordReader record(clubDB); record.Next();) {
        TMldClub& club = clubs_[record[ClubNr].toInt()];
        club.ClubNr = record[ClubNr].toInt();
        club.Abk = record[Abk].toString();
        club.Ort = record[Ort].toString();
        club.Nat = record[Nat].toString();
        club.ClubOrt = record[ClubOrt].toString();
        club.Region = record[Region].toString();
        club.Text1 = record[Text1].toString();
        club.Text2 = record[Text2].toString();
        club.Num1 = record[Num1];
        club.Num2 = record[Num2];
        club.SG1 = ToCents(record[SG(1).toStdString()].toDouble());
        for (int i = 0; i < AnzSondergelder; ++i)
            club.SGAnz[i] = record[SGAnz(i + 1).toStdString()].toInt();
    }
}

void TMeldungen::ReadStaffeln(TDataSet& teilnDB) {
    using namespace Teiln;
    for (TRecordReader record(teilnDB); record.Next();) {
        // Skips a team that the reader returns twice, since another PC has moved it in the index.
        const auto [place, isNew] = staffeln_.try_emplace(record[IdNr].toInt());
        if (!isNew) continue;
        TMldStaffel& staffel = place->second;
        staffel.IdNr = place->first;
        staffel.StartNr = record[StartNr];
        staffel.StBlock = record[StBlock];
        staffel.StBez = record[StBez].toString();
        staffel.AKKen = record[AKKen].toBool();
        staffel.Bezahlt = record[Bezahlt].toBool();
        staffel.IstStartgeld = ToCents(record[IstStartgeld].toDouble());
        std::ranges::transform(TeamExtraFields, staffel.Extra.begin(),
                               [&](const char* field) { return record[field]; });
        staffel.IsReserve = record[KatNr] == ReserveKatNr;
        LinkToKatAndClub(staffel, record[KatNr], record[ClubNr]);
    }
}

void TMeldungen::LinkToKatAndClub(TMldStaffel& staffel, const QVariant& katNr,
                                  const QVariant& clubNr) {
    const auto join = [&](auto& all, int nr, const auto& none, const auto& unknown) {
        auto* const found = Find(all, nr);
        if (found) found->Staffeln.push_back(&staffel);
        return found ? found : nr < 0 ? &none : &unknown;
    };
    staffel.Kat = join(kats_, VarToInt(katNr), noKat_, unknownKat_);
    staffel.Club = join(clubs_, VarToInt(clubNr), noClub_, unknownClub_);
    const bool hasClub = staffel.Club != &noClub_ && staffel.Club != &unknownClub_;
    if (hasClub || staffel.IsReserve) return;
    TMldClub& ohneVerein = clubs_[NoClubGroupNr];
    ohneVerein.ClubNr = NoClubGroupNr;
    ohneVerein.Ort = MLText(NoClubGroupText);
    ohneVerein.Staffeln.push_back(&staffel);
}

void TMeldungen::ReadLaeufer(TDataSet& teilnStDB) {
    QSet<int> rented;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        if (runner[TeilnSt::MietChip].toBool()) rented += runner[TeilnSt::IdNr].toInt();
    }
    for (auto& [idNr, laeufer] : SortedRunnersByTeam(teilnStDB)) {
        TMldStaffel* const staffel = Find(staffeln_, idNr);
        if (!staffel) continue;
        for (const TTeilnStZeile& each : laeufer) staffel->AnzMieten += rented.contains(each.IdNr);
        staffel->Laeufer = std::move(laeufer);
    }
}

TMeldungen ReadMeldungen(const TUrWKDaten& wk, int teamIdNr) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    TKarteiTable runners = wk.CreateWKTable(TeilnSt::Table);
    if (teamIdNr != 0) {
        teams.SetFilter(FilterText(Teiln::IdNr, teamIdNr));
        runners.SetFilter(FilterText(TeilnSt::StIdNr, teamIdNr));
        for (TKarteiTable* table : {&teams, &runners}) table->SetFiltered(true);
    }
    for (TKarteiTable* table : {&kats, &clubs, &teams, &runners}) table->Open();
    return {kats, clubs, teams, &runners};
}
