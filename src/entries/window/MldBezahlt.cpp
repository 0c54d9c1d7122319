// What the mark "Bezahlt" means: all that the team costs now is paid.
#include "data/schema/FieldNames.h"
#include "entries/rules/Rechnung.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

static QString Betrag(TCents cents) {
    return BetragFeldToRptStr(FromCents(cents));
}

// Of the runner who is being edited: he gets a rented card, or is a further one on his leg.
static TCents Mehr(const TDataSet& runner, const TMldStaffel& staffel) {
    const TField& rented = runner.FieldByName(TeilnSt::MietChip);
    const bool isFurther = runner.FieldByName(TeilnSt::Xtra).AsBoolean() &&
                           TLaeufer::Edited(runner).IsLeer() && !TLaeufer(runner).IsLeer();
    return (rented.AsBoolean() - rented.OldValue().toBool()) * ToCents(AktWK()->MietChipPreis) +
           (isFurther ? staffel.Kat->StartgeldXtra : 0);
}

void TQVMldTeilnehmerForm::FrageUnterschied(IEingabeCheck& check) {
    TField& mark = WorkDB.FieldByName(Teiln::Bezahlt);
    if (!mark.AsBoolean() || !mark.OldValue().toBool()) return;
    AktWK()->FetchWKCfg(); // another PC may have changed the prices
    const int team = WorkDB.FieldByName(Teiln::IdNr).AsInteger();
    const TMeldungen meldungen = ReadMeldungen(*AktWK(), team);
    const TMldStaffel* const staffel = meldungen.FindStaffel(team);
    if (!staffel) return;
    const TCents more = ToCents(WorkDB.FieldByName(Teiln::IstStartgeld).AsFloat()) -
                        staffel->IstStartgeld + (IsDetailEdited() ? Mehr(TeilnStDB, *staffel) : 0);
    const TCents before = StaffelRechnung(*staffel, *AktWK()).Bezahlt;
    const QString question =
        MLText("Ist der Unterschied (%1) auch bezahlt?").arg(Betrag(more)) + '\n' +
        MLText("\"Nein\" nimmt das Kreuz weg. Die bisherigen %1 stehen dann beim Verein unter "
               "\"Bezahlt\"; dort kommt auch der Rest dazu.")
            .arg(Betrag(before));
    if (more <= 0 || check.FrageNein({}, question)) return;
    check.CheckEingabe(WorkDB, Teiln::ClubNr);
    check.CheckFehler();
    mark.SetValue(false);
    edited_.AnVerein = before;
}

QString TQVMldTeilnehmerForm::BezahltText(const TDataSet& table) const try {
    if (&table == &ClClubDB) {
        const TCents paid = ToCents(table.FieldByName(Club::SG(1)).AsFloat());
        if (edited_.Gezahlt == 0 || edited_.Gezahlt == paid) return {};
        return MLText("Bezahlt: %1, vorher %2").arg(Betrag(paid), Betrag(edited_.Gezahlt));
    }
    if (&table != &WorkDB || !table.FieldByName(Teiln::Bezahlt).AsBoolean()) return {};
    const int team = table.FieldByName(Teiln::IdNr).AsInteger();
    const TMeldungen meldungen = ReadMeldungen(*AktWK(), team);
    const TMldStaffel* const staffel = meldungen.FindStaffel(team);
    if (!staffel) return {};
    const TCents paid = StaffelRechnung(*staffel, *AktWK()).Bezahlt,
                 more = paid - staffel->IstStartgeld; // the fee stands beside the mark
    QString text;
    if (more != 0 || staffel->Club->SG1 != 0) {
        text = MLText("Bezahlt: %1 (Startgeld %2, Leihchips und Xtra-Laeufer %3)")
                   .arg(Betrag(paid), Betrag(staffel->IstStartgeld), Betrag(more));
    }
    if (staffel->Club->SG1 != 0) {
        text += ", " + MLText("beim Verein dazu %1").arg(Betrag(staffel->Club->SG1));
    }
    return text;
} catch (const EDatabaseError& error) { // it is saved, whatever fails here
    qWarning().noquote() << error.what();
    return {};
}

// The view asks for every row it draws, so all clubs are summed at once.
double TQVMldTeilnehmerForm::GetClubBezahlt(int clubNr) {
    if (!bezahlt_) {
        bezahlt_.emplace();
        const TMeldungen meldungen = ReadMeldungen(*AktWK());
        for (const auto& [idNr, staffel] : meldungen.Staffeln()) {
            (*bezahlt_)[staffel.Club->ClubNr] += StaffelRechnung(staffel, *AktWK()).Bezahlt;
        }
    }
    return FromCents(bezahlt_->value(clubNr));
}
