#include "data/rules/ReserveTeiln.h"

#include "data/rules/StaffelTables.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"

// Returns the name, with "01" appended if another record has it. Empty if both are taken.
static QString FindUnusedName(TDataSet& table, const char* field, const QString& name) {
    for (const QString& free : {name, name + "01"}) {
        if (!table.Locate(field, free, loCaseInsensitive)) return free;
    }
    return {};
}

void CheckReserveKat(TKarteiTable& katDB) {
    if (!katDB.Locate(Kat::KatNr, ReserveKatNr)) {
        if (const QString name = FindUnusedName(katDB, Kat::KatKurz, "Res"); !name.isEmpty()) {
            katDB.Append();
            InitKatRec(katDB);
            katDB.FieldByName(Kat::KatNr).SetValue(ReserveKatNr);
            katDB.FieldByName(Kat::KatKurz).SetValue(name);
            katDB.FieldByName(Kat::KatLang).SetValue(MLText("Reserve"));
            katDB.FieldByName(Kat::AnzL).SetValue(1);
            katDB.Post();
        }
    }
    katDB.FlushBuffers();
    katDB.Refresh();
}

void CheckBckClub(TKarteiTable& clubDB) {
    if (!clubDB.Locate(Club::ClubNr, BckClubNr)) {
        if (const QString name = FindUnusedName(clubDB, Club::Ort, "Additional Chip");
            !name.isEmpty()) {
            clubDB.Append();
            InitClubRec(clubDB);
            clubDB.FieldByName(Club::ClubNr).SetValue(BckClubNr);
            clubDB.FieldByName(Club::Ort).SetValue(name);
            clubDB.Post();
        }
    }
    clubDB.FlushBuffers();
    clubDB.Refresh();
}

void CreateReserveTeiln(TKarteiTable& teilnDB, TKarteiTable& teilnStDB) {
    const QString reserve = MLText("Reserve");
    teilnDB.Append();
    InitTeilnRec(teilnDB);
    teilnDB.FieldByName(Teiln::KatNr).SetValue(ReserveKatNr);
    teilnDB.FieldByName(Teiln::StBez).SetValue(reserve);
    PostWithNewIdNr(teilnDB);
    AppendUnpostedTeilnSt(teilnStDB, teilnDB.FieldByName(Teiln::IdNr).AsInteger(), 1);
    teilnStDB.FieldByName(TeilnSt::Name).SetValue(reserve);
    PostWithNewIdNr(teilnStDB);
    teilnDB.FlushBuffers();
    teilnStDB.FlushBuffers();
}

bool IsReserveTeam(const TDataSet& teilnDB) {
    return teilnDB.FieldByName(Teiln::KatNr).AsInteger() == ReserveKatNr &&
           teilnDB.FieldByName(Teiln::StartNr).AsInteger() <= 0 &&
           teilnDB.FieldByName(Teiln::ClubNr).AsInteger() <= 0;
}

// --- Teams of additional chips ---

static int EnsureChipTeam(TTableCursor& teams, int startNr) {
    if (!teams.Locate(Keys(Teiln::StartNr, Teiln::ClubNr, Teiln::KatNr),
                      QVariantList{startNr, BckClubNr, ReserveKatNr})) {
        teams.Append();
        InitTeilnRec(teams);
        teams.FieldByName(Teiln::StartNr).SetValue(startNr);
        teams.FieldByName(Teiln::ClubNr).SetValue(BckClubNr);
        teams.FieldByName(Teiln::KatNr).SetValue(ReserveKatNr);
        PostWithNewIdNr(teams);
    }
    return teams.FieldByName(Teiln::IdNr).AsInteger();
}

int CheckMergeChipTeam(TKarteiTable& teilnDB, TKarteiTable& teilnStDB) {
    const int startNr = teilnDB.FieldByName(Teiln::StartNr).AsInteger();
    if (startNr <= 0) return -1;
    const int team = teilnDB.FieldByName(Teiln::IdNr).AsInteger();
    TTableCursor teams(teilnDB);
    TTableCursor runners(teilnStDB);
    const int chipTeam = EnsureChipTeam(teams, startNr);
    const auto find = [&](int teilnSt, int lNr) {
        return runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{teilnSt, lNr});
    };
    const std::vector<TField*> fields = runners.FieldList(
        Keys(TeilnSt::Maennlich, TeilnSt::Name, TeilnSt::Vorname, TeilnSt::TbNr, TeilnSt::Var));
    int lastLNr = 0;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        if (!find(team, lNr)) continue;
        lastLNr = lNr;
        const QVariantList values = ValuesOf(fields);
        if (!find(chipTeam, lNr)) {
            AppendUnpostedTeilnSt(runners, chipTeam, lNr);
            PostWithNewIdNr(runners);
        }
        runners.StoreValues(fields, values);
    }
    for (int lNr = lastLNr + 1; lNr <= MaxLegs; ++lNr) {
        if (!find(chipTeam, lNr)) continue;
        TStaffelTables staffeln(teilnDB.DatabaseName());
        staffeln.TeilnSt.Locate(TeilnSt::IdNr, runners.FieldByName(TeilnSt::IdNr).Value());
        staffeln.TeilnSt.Delete();
        runners.Refresh();
    }
    runners.FlushBuffers();
    teams.FlushBuffers();
    return chipTeam;
}
