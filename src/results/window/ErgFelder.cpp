#include "results/window/ErgFelder.h"

#include "data/export/QVLabels.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"

void DefineErgLabelFields(ILabelFieldDefs& defs) {
    defs.InsertFeldDefs({Feld::Platz, Feld::Gesamtzeit, Feld::Rueckstand, Feld::Zeit,
                         Feld::GesamtPlatz, Feld::Zielzeit, Feld::GutZeit, Feld::StrafZeit,
                         Feld::NCKommentar});
    DefineTeilnLabelFields(defs);
    defs.InsertFeldDefs({Feld::LNr, Feld::Kombi, Feld::Name, Feld::Nachname, Feld::Vorname,
                         Feld::Jgg, Feld::Geschlecht, Feld::DBIdNr, Feld::IOFIdNr, Feld::ChipNr,
                         Feld::Verein, Feld::Nat, Feld::Region});
}

QString InParentheses(const QString& text) {
    return text.isEmpty() ? text : '(' + text + ')';
}

QString CSVZeit(int wert, TWKZeitFormat format) {
    const TWKZeit zeit = TWKZeit().Init(wert, format);
    return AppCfg().ExcelFormat ? zeit.RptExcelText() : zeit.RptText();
}

void WriteStaffelErgebnis(ILabelFields& fields, const TErgStaffel& staffel,
                          const TListFormats& formats) {
    const TWKZeitFormat format = formats.Anzeige.WKZeitFormat;
    const auto withSign = [&](QChar sign, int zeit) {
        return zeit > 0 && zeit <= Zeit::Max ? sign + TWKZeit().Init(zeit, format).RptText()
                                             : QString();
    };
    fields.WriteFeld(staffel.Gesamt().PlatzText(), Feld::Platz);
    fields.WriteFeld(staffel.Gesamt().ZeitText(format), Feld::Gesamtzeit);
    fields.WriteFeld(staffel.Gesamt().DiffText(format), Feld::Rueckstand);
    fields.WriteFeld(withSign('-', staffel.GutZeit), Feld::GutZeit);
    fields.WriteFeld(withSign('+', staffel.StrafZeit), Feld::StrafZeit);
    fields.WriteFeld(staffel.NCKommentar, Feld::NCKommentar);
    fields.WriteFeld(formats.ZeitText(staffel.Strecken.front().Start), Feld::Startzeit);
    fields.WriteFeld(formats.ZeitText(staffel.Strecken.back().Ziel), Feld::Zielzeit);
}

void WriteLaeuferFelder(ILabelFields& fields, const TErgLaeufer& laeufer,
                        const TListFormats& formats, int index) {
    WriteLaeuferFelder(fields, laeufer, index);
    fields.WriteFeld(laeufer.KombiText(), Feld::Kombi, index);
    fields.WriteFeld(laeufer.Ergebnis.ZeitText(formats.Anzeige.WKZeitFormat), Feld::Zeit, index);
}

void WriteLaeuferErgebnis(ILabelFields& fields, const TErgTeamRunner& teamRunner,
                          const TListFormats& formats) {
    const TWKZeitFormat format = formats.Anzeige.WKZeitFormat;
    const TErgLaeufer& laeufer = *teamRunner.Laeufer;
    const TErgStrecke& strecke = teamRunner.Staffel->StreckeOf(laeufer);
    fields.WriteFeld(laeufer.Ergebnis.PlatzText(), Feld::Platz);
    fields.WriteFeld(laeufer.Ergebnis.DiffText(format), Feld::Rueckstand);
    fields.WriteFeld(formats.ZeitText(strecke.Start), Feld::Startzeit);
    fields.WriteFeld(formats.ZeitText(laeufer.Ziel), Feld::Zielzeit);
    if (laeufer.Xtra || !strecke.Gesamt.HasZeit()) return;
    fields.WriteFeld(strecke.Gesamt.ZeitText(format), Feld::Gesamtzeit);
    fields.WriteFeld(InParentheses(IntFeldToRptStr(strecke.Gesamt.Pl)), Feld::GesamtPlatz);
}
