#include "entries/rules/Rechnung.h"

#include "data/competition/OLWKDaten.h"

static void Add(TRechnungItem& to, const TRechnungItem& more) {
    to.Anzahl += more.Anzahl;
    to.Betrag += more.Betrag;
}

static TRechnungItem RechnungItem(int anzahl, double preis) {
    return {anzahl, anzahl * ToCents(preis)};
}

TCents TRechnung::MietChipsAndSondergeld() const {
    TCents sum = MietChips.Betrag;
    for (const TRechnungItem& posten : Sondergeld) sum += posten.Betrag;
    return sum;
}

TRechnung& TRechnung::operator+=(const TRechnung& other) {
    Startgeld += other.Startgeld;
    Bezahlt += other.Bezahlt;
    Add(MietChips, other.MietChips);
    for (int i = 0; i < AnzSondergelder; ++i) Add(Sondergeld[i], other.Sondergeld[i]);
    return *this;
}

TCents CalcStartgeldXtra(const TMldStaffel& staffel) {
    const TCents xtras = std::ssize(staffel.Laeufer) - staffel.Kat->AnzL;
    return xtras > 0 ? xtras * staffel.Kat->StartgeldXtra : 0;
}

TRechnung StaffelRechnung(const TMldStaffel& staffel, const TOLWKDaten& wk) {
    TRechnung rechnung;
    rechnung.Startgeld = staffel.IstStartgeld + CalcStartgeldXtra(staffel);
    rechnung.MietChips = RechnungItem(staffel.AnzMieten, wk.MietChipPreis);
    if (staffel.Bezahlt) rechnung.Bezahlt = rechnung.Summe();
    return rechnung;
}

TRechnung StaffelRechnung(int idNr, const TOLWKDaten& wk) {
    const TMeldungen meldungen = ReadMeldungen(wk, idNr);
    const TMldStaffel* const staffel = meldungen.FindStaffel(idNr);
    return staffel ? StaffelRechnung(*staffel, wk) : TRechnung();
}

TRechnung ClubRechnung(const TMldClub& club, const TOLWKDaten& wk) {
    TRechnung rechnung;
    rechnung.Bezahlt = club.SG1;
    for (int i = 0; i < AnzSondergelder; ++i) {
        rechnung.Sondergeld[i] = RechnungItem(club.SGAnz[i], wk.SondergeldPreis[i]);
    }
    for (const TMldStaffel* staffel : club.Staffeln) rechnung += StaffelRechnung(*staffel, wk);
    return rechnung;
}
