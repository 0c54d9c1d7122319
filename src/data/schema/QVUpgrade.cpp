#include "data/schema/QVUpgrade.h"

#include "data/competition/KatTypen.h"
#include "data/competition/OLWKDaten.h"
#include "data/race/OpTyp.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"

// --- V110BL to V120AA ---

template <class TWork>
static void EditAllRecords(TDataSet& table, TWork work) {
    for (table.First(); !table.Eof(); table.Next()) {
        table.Edit();
        work();
        table.Post();
    }
}

static void SetTbNrDefault(TKarteiTable& chipDB) {
    TField& tbNr = chipDB.FieldByName(Chip::TbNr);
    EditAllRecords(chipDB, [&] {
        if (tbNr.IsNull()) tbNr.SetValue(1);
    });
}

static void SetPunchOpTyp(TKarteiTable& spPunchDB) {
    TField& codeNr = spPunchDB.FieldByName(SpPunch::CodeNr);
    EditAllRecords(spPunchDB, [&] {
        spPunchDB.FieldByName(SpPunch::opTyp)
            .SetValue(codeNr.AsInteger() == ZielCodeNr ? OpTyp::Finish : OpTyp::Control);
        spPunchDB.FieldByName(SpPunch::TransOK).SetValue(true);
    });
}

static void DeleteSpKatFinish(TKarteiTable& spKatDB) {
    for (spKatDB.First(); !spKatDB.Eof();) {
        if (spKatDB.FieldByName(SpKat::PNr).AsInteger() == ZielCodeNr) {
            spKatDB.Delete();
        } else {
            spKatDB.Next();
        }
    }
}

// The value 1 of WKZielPostenTyp meant that there is no finish station: now WKPunchZielzeit is
// false instead. The values 2 and 3 become 0 and 1.
static void ConvertChipSettings(TKarteiTable& wkCfg) {
    TField& punchZielzeit = wkCfg.FieldByName(WKCfg::WKPunchZielzeit);
    TField& zielPostenTyp = wkCfg.FieldByName(WKCfg::WKZielPostenTyp);
    const int typ = zielPostenTyp.AsInteger();
    const bool isRadio = punchZielzeit.AsBoolean() && typ == 3;
    if (typ == 1) punchZielzeit.SetValue(false);
    zielPostenTyp.SetValue(isRadio ? 1 : 0);
    wkCfg.FieldByName(WKCfg::WKCalcZeitFormat).SetValue(1);
    wkCfg.FieldByName(WKCfg::WKChipOptionsOK).SetValue(false);
}

static void UpgradeFromV110BL(TTableUpgrade& step) {
    UpgradeKatAndKatTypen(step, "Kat", CreateKatDB, InitKatRec);
    step.RebuildIfPresent("Chip", CreateRealChipDB, InitChipRec, SetTbNrDefault);
    step.RebuildIfPresent("SpPunch", CreateSpPunchDB, InitSpPunchRec, SetPunchOpTyp);
    step.RebuildIfPresent("SpKat", CreateSpKatDB, InitSpKatRec, DeleteSpKatFinish);
    step.RebuildIfPresent("Bahnen", CreateBahnenDB, InitBahnenRec);
    step.RebuildIfPresent("BahnTeil", CreateBahnTeilDB, InitBahnTeilRec);
    step.RebuildIfPresent("TeilnSt", CreateTeilnStDB, InitTeilnStRec);
}

// --- The others only have new fields ---

static void UpgradeFromV120AB(TTableUpgrade& step) {
    step.RebuildIfPresent("Teiln", CreateTeilnDB, InitTeilnRec);
}

static void UpgradeFromV120AC(TTableUpgrade& step) {
    step.RebuildIfPresent("TeilnSt", CreateTeilnStDB, InitTeilnStRec);
}

// Former versions didn't store whether people had set a result code. If a card was changed by hand,
// treats the runner's "OK" as set by people. Otherwise a new check could find missing controls, and
// replace it.
static void UpgradeFromV120AD(TTableUpgrade& step) {
    TKarteiTable teams(step.Folder(), Teiln::Table), cards(step.Folder(), Chip::Table);
    teams.Open();
    cards.Open();
    step.RebuildIfPresent("TeilnSt", CreateTeilnStDB, InitTeilnStRec, [&](TKarteiTable& runners) {
        EditAllRecords(runners, [&] {
            const bool isSaid =
                cards.FindKey({runners.FieldByName(TeilnSt::IdNr).Value(), 1}) &&
                !cards.FieldByName(Chip::ChipManzeit).IsNull() &&
                teams.Locate(Teiln::IdNr, runners.FieldByName(TeilnSt::StIdNr).Value()) &&
                StoredResult(teams, runners).NCKen == Wertung::OK;
            if (isSaid) runners.FieldByName(TeilnSt::Gesagt).SetValue("0");
        });
    });
}

QString UpgradeByOneStep(const QString& wkVerz, const QString& dbVersion) {
    struct TStep {
        const char* From;
        const char* To;
        void (*Tables)(TTableUpgrade& step);             // converts all other tables
        void (*Settings)(TKarteiTable& wkCfg) = nullptr; // converts settings beyond the new layout
    };
    static constexpr TStep steps[]{
        {"V110BL", "V120AA", UpgradeFromV110BL, ConvertChipSettings},
        {"V120AA", "V120AB", nullptr},
        {"V120AB", "V120AC", UpgradeFromV120AB},
        {"V120AC", "V120AD", UpgradeFromV120AC},
        {"V120AD", "V120AD1", UpgradeFromV120AD},
    };
    static_assert(StepsLeadTo(OLDBVersion, steps), "A new data version needs its step.");
    const auto stepFrom = [&](const QString& from) {
        return std::ranges::find_if(steps, [&](const TStep& step) { return from == step.From; });
    };
    auto found = stepFrom(dbVersion);
    // Treats the two unreleased versions after V120AD like V120AD. This adds their new fields
    // again, which a program with V120AD may have removed.
    if (found == std::end(steps) && dbVersion > "V120AD") found = stepFrom("V120AD");
    if (found == std::end(steps)) return {};
    TTableUpgrade step(wkVerz);
    if (found->Tables) found->Tables(step);
    step.RebuildWKCfg(CreateWKCfgDB, found->To, found->Settings);
    step.Commit();
    return found->To;
}
