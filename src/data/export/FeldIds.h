// The fields that columns of reports and labels can show. Layout files store the numbers, so a
// number must never change its meaning. A TFeld can be passed as the number of a field:
//
//     label.WriteFeld(team.StartNr, Feld::StartNr);
//     labelLayout.InsertFeldDefs({Feld::StartNr, Feld::KatKurz.As("Kat")});
#pragma once

struct TFeld {
    int Id;
    // The field's German name in the label editor. Empty if only reports have the field.
    const char* Caption = "";

    constexpr operator int() const { return Id; }
    constexpr TFeld As(const char* caption) const { return {Id, caption}; }
};

namespace Feld {

// --- Everywhere ---
constexpr TFeld Text{0, "Text"}; // the layout's own text; in logs the message
constexpr TFeld Linie{11, "Linie"};
constexpr TFeld Wettkampf{12, "Wettkampfbezeichnung"};
constexpr TFeld LeereSpalte{56};
constexpr TFeld Anzahl{60};
constexpr TFeld LfdNr{61}; // running number; in course lists the part of the course
constexpr TFeld Num1{40, "Num1"};
constexpr TFeld Num2{41, "Num2"};
constexpr TFeld Num3{42, "Num3"};
constexpr TFeld Text1{43, "Text1"};
constexpr TFeld Text2{44, "Text2"};
constexpr TFeld Text3{45, "Text3"};

// --- Teams ---
constexpr TFeld StartNr{5, "Stnr"};
constexpr TFeld Staffel{82, "Staffel"}; // club and designation
constexpr TFeld StBez{83, "Bez"};
constexpr TFeld StBlock{64, "Startblock"};

// --- Runners ---
constexpr TFeld Name{1, "Name"}; // the whole name, in the window's name layout
constexpr TFeld Nachname{131, "Nachname"};
constexpr TFeld Vorname{130, "Vorname"};
constexpr TFeld LNr{30, "Lnr"};
constexpr TFeld Jgg{48, "Jg"};
constexpr TFeld Geschlecht{52, "Geschlecht"};
constexpr TFeld DBIdNr{47, "Datenbank Id"};
constexpr TFeld IOFIdNr{192, "IOF Id"};
constexpr TFeld ChipNr{25, "Chipnr"};
constexpr TFeld ChipNrBck{198, "2 Chipnr"};
constexpr TFeld ChipNrDaze{152, "Chipnr Daze"};
constexpr TFeld MietChip{62, "Gemietet"}; // in fee lists the number of cards, in receipts the fee
constexpr TFeld Rang{150, "Rang"};
constexpr TFeld RangPunkte{151, "Ranglistenpunkte"};

// --- Classes ---
constexpr TFeld KatNr{9, "Kategorien-Nr."};
constexpr TFeld KatKurz{15, "Kategorie (kurz)"};
constexpr TFeld KatLang{3, "Kategorie (lang)"};
constexpr TFeld KatTx{35, "Kategorie Zusatztext"};
constexpr TFeld KatTyp{54, "Cat_type"};
constexpr TFeld AnzL{81, "QV_NoLegs"}; // in counts the number of runners
constexpr TFeld Xtra{163, "Xtra"};     // the legs with extra runners
constexpr TFeld Vakant{75};
constexpr TFeld AlterVon{53, "Alter von"};
constexpr TFeld AlterBis{182, "Alter bis"};
constexpr TFeld KatDoResult{183, "Class_Classified"};

// --- Clubs ---
constexpr TFeld ClubNr{6, "Club-Nr."};
constexpr TFeld Verein{2, "Verein"}; // Abk and Ort
constexpr TFeld Ort{57, "Ort"};
constexpr TFeld Abk{58, "Abk"};
constexpr TFeld Nat{46, "Nat"};
constexpr TFeld ClubOrt{141, "Club_Location"};
constexpr TFeld Region{142, "Region"};

// --- Addresses ---
constexpr TFeld AdrTyp{59, "Adr. Bezeichnung"};
constexpr TFeld AdrName{145, "Adr. Name"};
constexpr TFeld AdrNachname{144, "Adr. Nachname"};
constexpr TFeld AdrVorname{146, "Adr. Vorname"};
constexpr TFeld Strasse{7, "Strasse"};
constexpr TFeld Zus{20, "Zeile2"};
constexpr TFeld PLZ{19, "PLZ"};
constexpr TFeld AdrOrt{8, "Adr. Ort"};
constexpr TFeld Tel{32, "Tel"};
constexpr TFeld Mobil{143, "Tel_Mobile"};
constexpr TFeld Fax{33, "Fax"};
constexpr TFeld EMail{34, "EMail"};

// --- Fees ---
constexpr TFeld Startgeld{17, "Startgeld"};
constexpr TFeld Startgeld2{49, "Start_fee2"};
constexpr TFeld StartgeldXtra{168, "Startgeld Xtra"};
constexpr TFeld Sondergeld{13, "Sondergebuehr"};
constexpr TFeld SondergeldName{14, "Sondergebuehr"};
constexpr TFeld Summe{18, "Summe"};
constexpr TFeld Bezahlt{63, "Bezahlt"};
constexpr TFeld Offen{73, "Offener Betrag"};

// --- Courses and controls ---
constexpr TFeld BahnNr{10, "Bahnnummer"};
constexpr TFeld BahnBez{27, "Bahnbezeichnung"};
constexpr TFeld Kombi{31, "Kombination"};
constexpr TFeld BahnLaenge{68}; // length and climb: "6,100 km 185 Hm"
constexpr TFeld AnzVar{85};
constexpr TFeld AnzTb{86};
constexpr TFeld SimpleModus{164};
constexpr TFeld ImportVar{189};
constexpr TFeld Posten{72}; // the code of a control
constexpr TFeld PBes{71};
constexpr TFeld PNr{137}; // the control's position on the course

// --- Times and places ---
constexpr TFeld Startzeit{4, "Startzeit"};
constexpr TFeld Zielzeit{21, "Zielzeit"};
constexpr TFeld Zeit{16, "Zeit"};
constexpr TFeld Gesamtzeit{28, "Gesamtzeit"};
constexpr TFeld Platz{26, "Platz"};
constexpr TFeld Rueckstand{122, "Rueckstand"};
constexpr TFeld GesamtPlatz{230, "Gesamtplatz"}; // place of the team after the runner's leg
constexpr TFeld GutZeit{154, "Gutschrift -"};
constexpr TFeld StrafZeit{155, "Zuschlag +"};
constexpr TFeld NCKommentar{156, "Kommentar"};
constexpr TFeld Notstart{87};
constexpr TFeld RestartL{169};
constexpr TFeld RestartZ{170};

// --- Counts of teams in results ---
constexpr TFeld AnzGestartet{231};
constexpr TFeld AnzImZiel{232};
constexpr TFeld AnzGewertet{233};
constexpr TFeld AnzOhneWertung{234};
constexpr TFeld AnzUnterwegs{235};

// --- Punches and read cards ---
constexpr TFeld CodeNr{22};
constexpr TFeld Stempel{23}; // time of a punch; a list may have a column for each control
constexpr TFeld StempelPlatz{119};
constexpr TFeld OpTyp{135};
constexpr TFeld Lesezeit{76};
constexpr TFeld Manzeit{80}; // when the card was changed by hand
constexpr TFeld ClearStempel{117};
constexpr TFeld CheckStempel{77};
constexpr TFeld StartStempel{78};
constexpr TFeld ZielStempel{79};

// --- Stations ---
constexpr TFeld Boardnumber{98};
constexpr TFeld SoftVersion{100};
constexpr TFeld StationMode{107};
constexpr TFeld Hardware{112};
constexpr TFeld ProdDate{121};

// --- Protocols of imports ---
constexpr TFeld ImportZeile{193};
constexpr TFeld ImportGrund{194}; // why the line was refused

} // namespace Feld
