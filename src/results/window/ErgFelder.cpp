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

void WriteStaffelErgebnis(ILabelFields& to, const TErgStaffel& staffel, const TListStyle& style) {
    const TWKZeitFormat format = style.Anzeige.WKZeitFormat;
    const auto withSign = [&](QChar sign, int zeit) {
        return zeit > 0 && zeit <= Zeit::Max ? sign + TWKZeit().Init(zeit, format).RptText()
                                             : QString();
    };
    to.WriteFeld(staffel.Gesamt().PlatzText(), Feld::Platz);
    to.WriteFeld(staffel.Gesamt().ZeitText(format), Feld::Gesamtzeit);
    to.WriteFeld(staffel.Gesamt().DiffText(format), Feld::Rueckstand);
    to.WriteFeld(withSign('-', staffel.GutZeit), Feld::GutZeit);
    to.WriteFeld(withSign('+', staffel.StrafZeit), Feld::StrafZeit);
    to.WriteFeld(staffel.NCKommentar, Feld::NCKommentar);
    to.WriteFeld(style.ZeitText(staffel.Strecken.front().Start), Feld::Startzeit);
    to.WriteFeld(style.ZeitText(staffel.Strecken.back().Ziel), Feld::Zielzeit);
}

void WriteLaeuferFelder(ILabelFields& to, const TErgLaeufer& laeufer, const TListStyle& style,
                        int index) {
    WriteLaeuferFelder(to, laeufer, index);
    to.WriteFeld(laeufer.KombiText(), Feld::Kombi, index);
    to.WriteFeld(laeufer.Ergebnis.ZeitText(style.Anzeige.WKZeitFormat), Feld::Zeit, index);
}

void WriteLaeuferErgebnis(ILabelFields& to, const TErgTeamRunner& start, const TListStyle& style) {
    const TWKZeitFormat format = style.Anzeige.WKZeitFormat;
    const TErgLaeufer& laeufer = *start.Laeufer;
    const TErgStrecke& strecke = start.Staffel->StreckeOf(laeufer);
    to.WriteFeld(laeufer.Ergebnis.PlatzText(), Feld::Platz);
    to.WriteFeld(laeufer.Ergebnis.DiffText(format), Feld::Rueckstand);
    to.WriteFeld(style.ZeitText(strecke.Start), Feld::Startzeit);
    to.WriteFeld(style.ZeitText(laeufer.Ziel), Feld::Zielzeit);
    if (laeufer.Xtra || !strecke.Gesamt.HasZeit()) return;
    to.WriteFeld(strecke.Gesamt.ZeitText(format), Feld::Gesamtzeit);
    to.WriteFeld(InParentheses(IntFeldToRptStr(strecke.Gesamt.Pl)), Feld::GesamtPlatz);
}
