#include "finish/checks/ZielStand.h"

#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/BahnPosten.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/DatasetTexts.h"

#include <QRegularExpression>

namespace {

constexpr int ReadAhead = 200; // records

QVariant Value(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).Value();
}

int Number(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsInteger();
}

QString Text(const TDataSet& table, const QString& field) {
    return table.FieldByName(field).AsString();
}

void ForEachRecord(TKarteiTable& table, const std::function<void()>& read) {
    table.SetLocalReadSize(ReadAhead);
    for (table.First(); !table.Eof(); table.Next()) read();
    table.SetLocalReadSize(1);
}

} // namespace

int TZielLaeufer::Leg() const {
    return SplitLNr(LNr).Leg;
}

bool TZielLaeufer::IsXtra() const {
    return SplitLNr(LNr).XtraNr > 0;
}

bool TZielStaffel::IsReserve() const {
    return KatNr == ReserveKatNr;
}

class TZielStand::TReader {
public:
    TReader(TZielStand& stand, const TQVWKDaten& wk, TWKZeitFormat format)
        : stand_(stand), wk_(wk), format_(format) {}

    // Cards before teams: a card is stored together with its finish, so that nobody who comes in
    // meanwhile seems to have a card and no time.
    void Read(int nameLayout) {
        ReadKategorien();
        ReadClubs();
        ReadLaeufer(nameLayout);
        ReadChips();
        const std::map<int, TTeilnStListe> listed = SortAllTeilnSt(teilnStDB_);
        ForEachRecord(teilnDB_, [&] {
            TZielStaffel& staffel = AddStaffel();
            const auto runners = listed.find(staffel.IdNr);
            if (runners == listed.end()) return;
            for (const TTeilnStZeile& runner : runners->second) AddLaeufer(staffel, runner.IdNr);
            staffel.IsVakant = staffel.IsVakant && !HasSomebody(staffel);
        });
    }

private:
    // A number in its designation is what a former team has left on the place.
    static bool HasSomebody(const TZielStaffel& staffel) {
        static const QRegularExpression name("\\p{L}{2}");
        return staffel.StBez.contains(name) ||
               std::ranges::any_of(staffel.Laeufer, [](const TZielLaeufer& laeufer) {
                   return laeufer.IsEntered || laeufer.IsChipRead || laeufer.Ziel != Zeit::Keine;
               });
    }

    struct TEntered {
        TZielLaeufer Laeufer;
        QString Var;
        int TbNr;
    };

    void ReadKategorien() {
        ForEachRecord(katDB_, [&] {
            TZielKat& kat = stand_.kategorien_[Number(katDB_, Kat::KatNr)];
            kat.KatKurz = Text(katDB_, Kat::KatKurz);
            kat.KatLang = Text(katDB_, Kat::KatLang);
            if (const QVariant start = Value(katDB_, Kat::StartZ1); !start.isNull()) {
                kat.StartZ1 = start.toInt();
            }
            for (int leg = 1; leg <= MaxLegs; ++leg) {
                kat.Bahnen += Number(katDB_, Kat::BahnNr(leg));
                const bool isLaterLeg = leg > 1 && leg <= Number(katDB_, Kat::AnzL);
                if (isLaterLeg && Value(katDB_, Kat::Xtra(leg)).toBool()) kat.XtraLegs += leg;
                if (isLaterLeg && StartOf(Kat::RestartZ(leg)) < Zeit::Keine) kat.Neustarts += leg;
                kat.Massenstarts += isLaterLeg ? std::min(StartOf(Kat::NotStartZ1(leg)),
                                                          StartOf(Kat::RestartZ(leg)))
                                               : Zeit::Keine;
            }
        });
    }

    int StartOf(const QString& field) const {
        const QVariant start = Value(katDB_, field);
        return start.isNull() ? Zeit::Keine : std::min(start.toInt(), Zeit::Keine);
    }

    void ReadClubs() {
        TOwnTable clubDB(wk_.CreateWKTable(Club::Table));
        ForEachRecord(clubDB, [&] {
            const QString ort = Text(clubDB, Club::Ort), abk = Text(clubDB, Club::Abk);
            clubs_[Number(clubDB, Club::ClubNr)] = {
                FormatClubAbkOrt(ort, abk), FormatClubOrtAbk(ort, abk), Text(clubDB, Club::Nat),
                Text(clubDB, Club::Region)};
        });
    }

    void ReadLaeufer(int nameLayout) {
        ForEachRecord(teilnStDB_, [&] {
            TEntered& entered = entered_[Number(teilnStDB_, TeilnSt::IdNr)];
            entered.Var = Text(teilnStDB_, TeilnSt::Var);
            entered.TbNr = VarToInt(Value(teilnStDB_, TeilnSt::TbNr));
            TZielLaeufer& laeufer = entered.Laeufer;
            laeufer.IdNr = Number(teilnStDB_, TeilnSt::IdNr);
            laeufer.LNr = Number(teilnStDB_, TeilnSt::LNr);
            laeufer.Name = GetNameStr(teilnStDB_, nameLayout);
            laeufer.Nachname = Text(teilnStDB_, TeilnSt::Name);
            laeufer.Vorname = Text(teilnStDB_, TeilnSt::Vorname);
            laeufer.DBIdNr = Text(teilnStDB_, TeilnSt::DBIdNr);
            laeufer.Jgg = Value(teilnStDB_, TeilnSt::Jgg);
            laeufer.ChipNr = Value(teilnStDB_, TeilnSt::ChipNr);
            const QString known = laeufer.Nachname + laeufer.Vorname + laeufer.ChipNr.toString();
            laeufer.IsEntered = !TeilnStLeer(teilnStDB_) && !known.isEmpty();
        });
    }

    void ReadChips() {
        const TChipSatz zeiten(wk_);
        TOwnTable chipDB(wk_.CreateWKTable(Chip::Table));
        ForEachRecord(chipDB, [&] {
            const auto entered = entered_.find(Number(chipDB, Chip::IdNr));
            if (entered == entered_.end() || Number(chipDB, Chip::TbNr) != 1 ||
                Number(chipDB, Chip::ChipCnt) <= 0 || Number(chipDB, Chip::ChipNr) <= 0) {
                return;
            }
            entered->Laeufer.IsChipRead = true;
            entered->Laeufer.AnzStempel = Number(chipDB, Chip::ChipCnt);
            entered->Laeufer.LeseZeit = chipDB.FieldByName(Chip::ChipLesezeit).AsDateTime();
            if (const QVariant ziel = Value(chipDB, Chip::ChipZiel); !ziel.isNull()) {
                entered->Laeufer.ChipZiel =
                    zeiten.GetWKZeitsc6(VarToInt(Value(chipDB, Chip::ChipZielTag)), ziel.toInt());
            }
        });
    }

    // The one that the table stands on, as the next.
    TZielStaffel& AddStaffel() {
        TZielStaffel& staffel = stand_.staffeln_.emplace_back();
        FillExtraFelder(staffel, teilnDB_);
        staffel.IdNr = Number(teilnDB_, Teiln::IdNr);
        staffel.KatNr = Number(teilnDB_, Teiln::KatNr);
        staffel.StartNr = Value(teilnDB_, Teiln::StartNr);
        staffel.StBez = Text(teilnDB_, Teiln::StBez);
        if (const QVariant clubNr = Value(teilnDB_, Teiln::ClubNr); !clubNr.isNull()) {
            staffel.IsVakant = clubNr.toInt() == VakantClubNr;
            staffel.Club = clubs_.value(clubNr.toInt());
        }

        // The rules of the times would take a failure of this search for "no time".
        const auto kat = stand_.kategorien_.find(staffel.KatNr);
        if (kat == stand_.kategorien_.end() ||
            (Number(katDB_, Kat::KatNr) != kat->first && !katDB_.Locate(Kat::KatNr, kat->first))) {
            return staffel;
        }
        staffel.Kat = &kat->second;
        for (const int leg : staffel.Kat->XtraLegs) {
            bool notstartOK = false;
            staffel.XtraStrecken.push_back({leg, zeiten_.CalcZielzeit(leg, false, format_),
                                            zeiten_.CalcGesamtzeit(leg, notstartOK, format_)});
        }
        return staffel;
    }

    void AddLaeufer(TZielStaffel& staffel, int idNr) {
        const auto entered = entered_.constFind(idNr);
        if (entered == entered_.cend()) return;
        TZielLaeufer laeufer = entered->Laeufer;
        if (laeufer.IsXtra() && !teilnStDB_.Locate(TeilnSt::IdNr, idNr)) return;
        laeufer.Staffel = &staffel;
        laeufer.Bahn = &BahnOf(staffel.Kat ? staffel.Kat->Bahnen.value(laeufer.Leg() - 1) : 0,
                               entered->Var, entered->TbNr);
        if (staffel.Kat) laeufer.Start = zeiten_.CalcStartzeit(laeufer.Leg());
        laeufer.Ziel = zeiten_.CalcZielzeit(laeufer.LNr, false, format_).Wert;
        laeufer.Einzelzeit = zeiten_.CalcEinzelzeit(laeufer.LNr, format_);
        staffel.Laeufer.push_back(std::move(laeufer));
    }

    const TZielBahn& BahnOf(int bahnNr, const QString& var, int tbNr) {
        const auto [place, isNew] = stand_.bahnen_.try_emplace({bahnNr, var, tbNr});
        TZielBahn& bahn = place->second;
        if (!isNew || bahnNr <= 0) return bahn;
        bahn.Sollposten = BerechneQVSollPosten(bahnNr, var, tbNr, bahnTeilDB_);
        if (!bahnenDB_.Locate(Bahnen::BahnNr, bahnNr)) return bahn;
        bahn.BahnNr = bahnNr;
        bahn.Bez = Text(bahnenDB_, Bahnen::Bez);
        const bool isSimple = Value(bahnenDB_, Bahnen::SimpleModus).toBool();
        bahn.Kombi = !isSimple ? var : tbNr > 0 ? '#' + QString::number(tbNr) : QString();
        if (!bahn.Kombi.isEmpty()) {
            bahn.Laenge = CalcKombiLaenge(bahnNr, bahnTeilDB_, var, isSimple ? tbNr : -1);
        }
        return bahn;
    }

    TZielStand& stand_;
    const TQVWKDaten& wk_;
    const TWKZeitFormat format_;
    TOwnTable teilnDB_{wk_.CreateWKTable(Teiln::Table)};
    TOwnTable teilnStDB_{wk_.CreateWKTable(TeilnSt::Table)};
    TOwnTable katDB_{wk_.CreateWKTable(Kat::Table)};
    TOwnTable bahnenDB_{wk_.CreateWKTable(Bahnen::Table)};
    TOwnTable bahnTeilDB_{wk_.CreateWKTable(BahnTeil::Table)};
    TQVZeiten zeiten_{wk_.NullZeit, teilnDB_, katDB_, &teilnStDB_};
    QHash<int, TZielClub> clubs_;
    QHash<int, TEntered> entered_;
};

TZielStand::TZielStand(const TQVWKDaten& wk, TWKZeitFormat format, int nameLayout) {
    TReader(*this, wk, format).Read(nameLayout);
    for (const TZielStaffel& staffel : staffeln_) {
        staffelById_.insert(staffel.IdNr, &staffel);
        for (const TZielLaeufer& laeufer : staffel.Laeufer) {
            laeuferById_.insert(laeufer.IdNr, &laeufer);
        }
    }
}
