#include "data/race/RaceFelder.h"

#include "data/rules/XtraLNr.h"
#include "framework/formats/ReportValues.h"

void WriteStaffelFelder(ILabelFields& to, const TRaceTeam& staffel) {
    to.WriteFeld(staffel.KatLang(), Feld::KatLang);
    to.WriteFeld(staffel.KatKurz(), Feld::KatKurz);
    to.WriteFeld(staffel.Club->Text(true), Feld::Verein);
    to.WriteFeld(staffel.Club->Nat, Feld::Nat);
    to.WriteFeld(staffel.Club->Region, Feld::Region);
    to.WriteFeld(staffel.StBez, Feld::StBez);
    to.WriteFeld(staffel.Staffel, Feld::Staffel);
    to.WriteFeld(IntFeldToRptStrNull(staffel.StartNr), Feld::StartNr);
    WriteExtraLabelFields(to, ExtraFelderOf(staffel.Extra));
}

void WriteLaeuferFelder(ILabelFields& to, const TRaceRunner& laeufer, int index) {
    to.WriteFeld(LegText(laeufer.LNr), Feld::LNr, index);
    to.WriteFeld(laeufer.Name, Feld::Name, index);
    to.WriteFeld(laeufer.Nachname, Feld::Nachname, index);
    to.WriteFeld(laeufer.Vorname, Feld::Vorname, index);
    to.WriteFeld(Int2FeldToRptStr(laeufer.Jgg), Feld::Jgg, index);
    to.WriteFeld(GeschlechtFeldToRptStr(laeufer.Maennlich), Feld::Geschlecht, index);
    to.WriteFeld(laeufer.DBIdNr, Feld::DBIdNr, index);
    to.WriteFeld(laeufer.IOFIdNr, Feld::IOFIdNr, index);
    to.WriteFeld(IntFeldToRptStr(laeufer.ChipNr), Feld::ChipNr, index);
}
