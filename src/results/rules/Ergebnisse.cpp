#include "results/rules/Ergebnisse.h"

#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/formats/ReportValues.h"
#include "tables/dataset/DatasetGuards.h"

#include <algorithm>

static constexpr int KeinClub = -1;

// --- Records ---

static TErgKat ReadErgKat(TDataSet& katDB) {
    const auto value = [&](const QString& field) { return katDB.FieldByName(field).Value(); };
    TErgKat kat{value(Kat::KatNr).toInt(),
                value(Kat::KatKurz).toString(),
                value(Kat::KatLang).toString(),
                value(Kat::KatTx).toString(),
                {}};
    const int anzL = std::clamp(value(Kat::AnzL).toInt(), 1, MaxLegs);
    for (int lNr = 1; lNr <= anzL; ++lNr)
        kat.Bahnen += std::max(0, value(Kat::BahnNr(lNr)).toInt());
    return kat;
}

static TErgLaeufer ReadErgLaeufer(TDataSet& teilnStDB, int nameLayout) {
    const auto value = [&](const char* field) { return teilnStDB.FieldByName(field).Value(); };
    TErgLaeufer laeufer;
    FillPersonExport(laeufer, teilnStDB);
    laeufer.Jgg = Int2FeldToRptStr(value(TeilnSt::Jgg));
    laeufer.IdNr = value(TeilnSt::IdNr).toInt();
    laeufer.LNr = value(TeilnSt::LNr).toInt();
    laeufer.Name = GetNameStr(teilnStDB, nameLayout).trimmed();
    laeufer.ChipNr = IntFeldToRptStr(value(TeilnSt::ChipNr));
    laeufer.Kombi = value(TeilnSt::Var).toString();
    if (const int tbNr = value(TeilnSt::TbNr).toInt(); tbNr > 0) laeufer.SimpleTbNr = tbNr;
    return laeufer;
}

int TErgLaeufer::Leg() const {
    return SplitLNr(LNr).Leg;
}

bool TErgLaeufer::IsXtra() const {
    return SplitLNr(LNr).XtraNr > 0;
}

QString TErgLaeufer::KombiText() const {
    return SimpleTbNr > 0 ? '#' + QString::number(SimpleTbNr) : Kombi;
}

static TErgStaffel ReadErgStaffel(TDataSet& teilnDB) {
    const auto value = [&](const char* field) { return teilnDB.FieldByName(field).Value(); };
    const auto number = [&](const char* field, int whenNull) {
        const QVariant stored = value(field);
        return stored.isNull() ? whenNull : stored.toInt();
    };
    TErgStaffel staffel;
    FillExtraFelder(staffel, teilnDB);
    staffel.IdNr = number(Teiln::IdNr, 0);
    staffel.StartNr = std::max(0, number(Teiln::StartNr, 0));
    staffel.ClubNr = number(Teiln::ClubNr, KeinClub);
    staffel.StBez = value(Teiln::StBez).toString();
    staffel.NCKommentar = value(Teiln::NCKommentar).toString();
    staffel.GutZeit = number(Teiln::GutZeit, Zeit::Keine);
    staffel.StrafZeit = number(Teiln::StrafZeit, Zeit::Keine);
    staffel.AKKen = value(Teiln::AKKen).toBool();
    return staffel;
}

const TErgStrecke& TErgStaffel::StreckeOf(const TErgLaeufer& laeufer) const {
    return Strecken.at(laeufer.Leg() - 1);
}

int TErgStaffel::BahnOf(const TErgLaeufer& laeufer) const {
    return Kat->Bahnen.value(laeufer.Leg() - 1);
}

int TErgStaffel::LegsDone() const {
    int legs = static_cast<int>(Strecken.size());
    while (legs > 0 && !Strecken[legs - 1].Gesamt.HasZeit()) --legs;
    return legs;
}

bool TErgStaffel::HasResult() const {
    return std::ranges::any_of(Strecken, [](const TErgStrecke& strecke) {
        return strecke.Ziel <= Zeit::Max || strecke.Einzel.HasNCKen();
    });
}

// --- Reading ---

TErgebnisse::TErgebnisse(const TQVExportDBs& dbs, const TErgOptions& options) : options_(options) {
    for (dbs.KatDB.First(); !dbs.KatDB.Eof(); dbs.KatDB.Next()) {
        const TErgKat kat = ReadErgKat(dbs.KatDB);
        if (kat.KatNr != ReserveKatNr) kategorien_[kat.KatNr] = kat;
    }
    TQVZeiten zeiten(0, dbs.TeilnDB, dbs.KatDB, &dbs.TeilnStDB);
    ReadStaffeln(dbs, zeiten);
    ReadLaeufer(dbs);
    for (TErgStaffel& staffel : staffeln_) {
        if (std::ranges::any_of(staffel.Laeufer, &TErgLaeufer::IsXtra)) {
            ReadXtras(staffel, dbs, zeiten);
        }
    }
    RechneErgebnisse();
    for (TErgStaffel& staffel : staffeln_) {
        std::ranges::stable_sort(staffel.Laeufer, {},
                                 [](const TErgLaeufer& laeufer) { return SortLNr(laeufer.LNr); });
        for (TErgLaeufer& laeufer : staffel.Laeufer) {
            laeuferById_.insert(laeufer.IdNr, {&staffel, &laeufer});
            if (laeufer.IsXtra()) continue;
            laeufer.Einzel = staffel.StreckeOf(laeufer).Einzel;
            laeufer.Ziel = staffel.StreckeOf(laeufer).Ziel;
        }
    }
}

// TQVZeiten would go there itself, but take another PC's lock for a team without times.
static bool GoToKat(TDataSet& katDB, int katNr) {
    return katDB.FieldByName(Kat::KatNr).Value() == QVariant(katNr) ||
           katDB.Locate(Kat::KatNr, katNr);
}

static TErgStrecke CalcStrecke(TQVZeiten& zeiten, int lNr, bool isAK) {
    TErgStrecke strecke;
    strecke.Start = zeiten.CalcStartzeit(lNr);
    strecke.Ziel = zeiten.CalcZielzeit(lNr, false, SSMMSS).Wert;
    strecke.Einzel = TErgWert::Of(zeiten.CalcEinzelzeit(lNr, SSMMSS), isAK);
    strecke.Gesamt = TErgWert::Of(zeiten.CalcGesamtzeit(lNr, strecke.ImNotstart, SSMMSS), isAK);
    return strecke;
}

void TErgebnisse::ReadStaffeln(const TQVExportDBs& dbs, TQVZeiten& zeiten) {
    TDataSet& teilnDB = dbs.TeilnDB;
    // Class by class, so that the table of classes seldom has to move.
    const TIndexGuard index(teilnDB);
    teilnDB.SetIndexFieldNames(Teiln::KatNr);
    for (teilnDB.First(); !teilnDB.Eof(); teilnDB.Next()) {
        const auto kat = kategorien_.find(VarToInt(teilnDB.FieldByName(Teiln::KatNr).Value()));
        if (kat == kategorien_.end()) continue;
        if (!GoToKat(dbs.KatDB, kat->first)) continue;
        TErgStaffel staffel = ReadErgStaffel(teilnDB);
        staffel.Kat = &kat->second;
        for (int lNr = 1; lNr <= staffel.Kat->Bahnen.size(); ++lNr) {
            staffel.Strecken.push_back(CalcStrecke(zeiten, lNr, staffel.AKKen));
        }
        if (staffel.ClubNr == VakantClubNr && !options_.MitVakanten && !staffel.HasResult())
            continue;

        const auto [club, isNew] = clubs_.try_emplace(staffel.ClubNr);
        if (isNew) club->second = LoadClubExport(staffel.ClubNr, dbs.ClubDB);
        staffel.Club = &club->second;
        staffel.Name =
            FormatTeamBez(FormatClubAbkOrt(staffel.Club->Ort, staffel.Club->Abk), staffel.StBez)
                .trimmed();
        // A team that another PC has just moved to a later class comes again.
        TErgStaffel*& known = staffelById_[staffel.IdNr];
        if (!known) known = &staffeln_.emplace_back();
        *known = std::move(staffel);
    }
}

void TErgebnisse::ReadLaeufer(const TQVExportDBs& dbs) {
    TDataSet& teilnStDB = dbs.TeilnStDB;
    const TField& stIdNr = teilnStDB.FieldByName(TeilnSt::StIdNr);
    for (teilnStDB.First(); !teilnStDB.Eof(); teilnStDB.Next()) {
        TErgStaffel* const staffel = staffelById_.value(stIdNr.AsInteger());
        if (!staffel) continue;
        TErgLaeufer laeufer = ReadErgLaeufer(teilnStDB, options_.NameLayout);
        if (laeufer.Leg() < 1 || laeufer.Leg() > std::ssize(staffel->Strecken)) continue;
        staffel->Laeufer.push_back(std::move(laeufer));
    }
}

// Their results are in their own records. Of those that only repeat the leg's runner, none stays.
void TErgebnisse::ReadXtras(TErgStaffel& staffel, const TQVExportDBs& dbs, TQVZeiten& zeiten) {
    const TFilterGuard filter(dbs.TeilnStDB);
    if (GoToKat(dbs.KatDB, staffel.Kat->KatNr) && dbs.TeilnDB.Locate(Teiln::IdNr, staffel.IdNr)) {
        ForEachTeilnSt(staffel.IdNr, dbs.TeilnStDB, [&](const TTeilnStZeile& listed) {
            const auto xtra = std::ranges::find(staffel.Laeufer, listed.IdNr, &TErgLaeufer::IdNr);
            if (xtra == staffel.Laeufer.end() || !xtra->IsXtra()) return;
            xtra->Ziel = zeiten.CalcZielzeit(xtra->LNr, false, SSMMSS).Wert;
            xtra->Einzel = TErgWert::Of(zeiten.CalcEinzelzeit(xtra->LNr, SSMMSS), false);
        });
    }
    std::erase_if(staffel.Laeufer, [](const TErgLaeufer& laeufer) {
        return laeufer.IsXtra() &&
               (laeufer.Einzel.IsEmpty() || laeufer.Einzel.NCKen == Wertung::NichtAngetreten);
    });
}

// --- Places ---

int TErgebnisse::GruppeOf(const TErgStaffel& staffel, int leg) const {
    return options_.NachBahnen ? staffel.Kat->Bahnen.value(leg - 1) : staffel.Kat->KatNr;
}

void TErgebnisse::RechneErgebnisse() {
    std::map<std::pair<QList<int>, int>, TErgRangliste> gesamt; // by class or courses, and leg
    std::map<std::pair<int, int>, TErgRangliste> einzel;        // by class or course, and leg
    for (TErgStaffel& staffel : staffeln_) {
        const QList<int> gruppe =
            options_.NachBahnen ? staffel.Kat->Bahnen : QList<int>{staffel.Kat->KatNr};
        int leg = 0;
        for (TErgStrecke& strecke : staffel.Strecken) {
            ++leg;
            gesamt[{gruppe, leg}].Add(strecke.Gesamt,
                                      strecke.ImNotstart && options_.NotstartAmEnde);
            einzel[{GruppeOf(staffel, leg), leg}].Add(strecke.Einzel);
        }
    }
    for (auto& [key, liste] : gesamt) liste.Rechne();
    for (auto& [key, liste] : einzel) liste.Rechne();
}

// --- The order of lists ---

namespace {

enum TAbschnitt { abPlatz, abOhnePlatz, abUnterwegs, abNCKen };
using TSortKey = std::array<int, 6>;

TSortKey SortKey(const TErgWert& wert, const TErgStaffel& staffel) {
    const int nr = staffel.StartNr, id = staffel.IdNr;
    if (wert.Pl > 0) return {abPlatz, wert.Pl, 0, 0, nr, id};
    if (wert.HasZeit()) return {abOhnePlatz, wert.Wert, 0, 0, nr, id};
    if (wert.HasNCKen()) return {abNCKen, WKZeitStatusRang(wert.NCKen), 0, 0, nr, id};
    const int legs = staffel.LegsDone();
    if (legs == 0) return {abUnterwegs, 0, 0, 0, nr, id};
    const TErgWert& sofar = staffel.Strecken[legs - 1].Gesamt;
    return {abUnterwegs, -legs, sofar.Pl > 0 ? sofar.Pl : INT_MAX, sofar.Wert, nr, id};
}

} // namespace

TErgebnisse::TStaffeln
TErgebnisse::Staffeln(const std::function<bool(const TErgStaffel&)>& isWanted) const {
    TStaffeln staffeln;
    for (const TErgStaffel& staffel : staffeln_) {
        if (isWanted(staffel)) staffeln.push_back(&staffel);
    }
    std::ranges::sort(staffeln, {}, [](const TErgStaffel* staffel) {
        return SortKey(staffel->Gesamt(), *staffel);
    });
    return staffeln;
}

std::vector<TErgStart>
TErgebnisse::Laeufer(const std::function<bool(const TErgStart&)>& isWanted) const {
    std::vector<TErgStart> starts;
    for (const TErgStaffel& staffel : staffeln_) {
        for (const TErgLaeufer& laeufer : staffel.Laeufer) {
            if (isWanted({&staffel, &laeufer})) starts.push_back({&staffel, &laeufer});
        }
    }
    std::ranges::stable_sort(starts, {}, [](const TErgStart& start) {
        return SortKey(start.Laeufer->Einzel, *start.Staffel);
    });
    return starts;
}
