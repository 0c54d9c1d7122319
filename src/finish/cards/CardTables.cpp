#include "finish/cards/CardTables.h"

#include "data/race/RaceReader.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

QString WertungText(int ncKen) {
    return ncKen == Wertung::OK ? MLText("OK") : TWKZeit().Init(Zeit::Keine, ncKen).RptNCText();
}

TCardTables::TCardTables(const TQVWKDaten& wk)
    : WK(wk),
      Teiln(wk.CreateWKTable(Teiln::Table)),
      TeilnSt(wk.CreateWKTable(TeilnSt::Table)),
      Chip(wk.CreateWKTable(Chip::Table)),
      Kat(wk.CreateWKTable(Kat::Table)),
      Club(wk.CreateWKTable(Club::Table)),
      BahnTeil(wk.CreateWKTable(BahnTeil::Table)),
      PosReserv(wk.CreateWKTable(PosReserv::Table)),
      Bahnen(wk.CreateWKTable(Bahnen::Table)) {}

void TCardTables::Refresh() {
    for (TTableCursor* table :
         {&Teiln, &TeilnSt, &Chip, &Kat, &Club, &BahnTeil, &PosReserv, &Bahnen}) {
        table->Active() ? table->Refresh() : table->Open();
    }
}

// If the reserve class can't be created, the card is stored all the same.
static std::vector<TTableCursor*> EnsureReserveKatAndGetTables(TCardTables& db) {
    TryChanges(db.Kat, [&] {
        if (!db.Kat.Locate(Kat::KatNr, ReserveKatNr)) CheckReserveKat(db.Kat);
    });
    return {&db.Teiln, &db.TeilnSt, &db.Chip};
}

TCardTables::TTransaction::TTransaction(TCardTables& db)
    : TTableTransaction(EnsureReserveKatAndGetTables(db)) {
    for (TTableCursor* table : {&db.Teiln, &db.TeilnSt, &db.Chip}) table->Refresh();
}

bool TCardTables::Locate(int idNr) {
    if (!TeilnSt.Locate(TeilnSt::IdNr, idNr) ||
        !Teiln.Locate(Teiln::IdNr, TeilnSt.FieldByName(TeilnSt::StIdNr).Value())) {
        return false;
    }
    Kat.Locate(Kat::KatNr, Teiln.FieldByName(Teiln::KatNr).Value());
    return true;
}

void TCardTables::LocateOrThrow(int idNr) {
    if (!Locate(idNr))
        throw EError(MLText("Der Laeufer wurde inzwischen geloescht.").toStdString());
}

std::optional<TChipSatz> TCardTables::LocateAndLoadCard(int idNr) {
    TChipSatz card(WK, idNr);
    if (!Locate(idNr) || !IsChipRead(idNr, Chip) || !card.ReadFromDB(Chip)) return {};
    Check(card);
    return card;
}

int TCardTables::IdNr() const {
    return TeilnSt.FieldByName(TeilnSt::IdNr).AsInteger();
}

bool TCardTables::IsReserve() const {
    return Teiln.FieldByName(Teiln::KatNr).AsInteger() == ReserveKatNr;
}

bool TCardTables::IsAtKatOfTeam() const {
    return Kat.FieldByName(Kat::KatNr).Value() == Teiln.FieldByName(Teiln::KatNr).Value();
}

TWKZeit TCardTables::Ziel() const {
    return StoredResult(Teiln, TeilnSt).ToWKZeit(WK.ChipOptions.WKCalcZeitFormat);
}

void TCardTables::Check(TChipSatz& card) {
    const int leg = GetTeilnStLNr(TeilnSt);
    const int bahnNr = IsAtKatOfTeam() ? Kat.FieldByName(Kat::BahnNr(leg)).AsInteger() : 0;
    const TRaceLauf lauf = ReadLauf(TeilnSt, Teiln, Kat);
    TCardTask task{.Start = lauf.Start, .Ziel = lauf.Ziel.Wert};
    if (bahnNr > 0) {
        task.Sollposten =
            BerechneQVSollPosten(bahnNr, TeilnSt.FieldByName(TeilnSt::Var).AsString(),
                                 VarToInt(TeilnSt.FieldByName(TeilnSt::TbNr).Value()), BahnTeil);
        card.AddReservePosten(PosReserv);
    }
    card.IdNr = IdNr();
    card.Check(task);
}

TChipSatz ToChipSatz(const TQVWKDaten& wk, const TBaseControlCard& card) {
    TChipSatz chip(wk);
    card.ChipVersion == ChipTyp::Daze ? chip.ReadFromECard(card) : chip.ReadFromSIKarte(card);
    chip.CheckDazeZielStempel();
    return chip;
}

bool UsesZielStempel(const TChipOptions& options) {
    return options.PunchZielzeit && options.ZielpostenTyp == 0;
}

int NCKenFromCard(const TChipSatz& card, int typedZiel) {
    if (card.IsFehlstempel) return Wertung::Fehlstempel;
    const bool hasZiel = std::min(card.Ziel, typedZiel) < Zeit::Keine;
    return hasZiel || !UsesZielStempel(card.ChipOptions) ? Wertung::OK : Wertung::Disqu;
}

bool IsOKOrFehlstempel(int ncKen) {
    return ncKen == Wertung::OK || ncKen == Wertung::Fehlstempel;
}
