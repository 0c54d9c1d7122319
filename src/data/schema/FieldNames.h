// The names of the stored tables, their fields and indexes (By…) as constants, so that the compiler
// finds typing errors.
//
//     TKarteiTable katDB{{}, Kat::Table};
//     katDB.Locate(Kat::KatNr, teilnDB.FieldByName(Teiln::KatNr).Value());
//     katDB.FieldByName(Kat::BahnNr(lNr));
//     teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{idNr, lNr});
#pragma once

#include <QString>

// Fields that exist several times, counted from 1: Teiln::Ziel(3) is "Ziel3".
struct TNumberedField {
    const char* Stem;
    QString operator()(int number) const { return QLatin1String(Stem) + QString::number(number); }
};

// Joins field names for functions that take several fields in one text: "StIdNr;LNr".
template <class... TNames>
QString Keys(const QString& first, const TNames&... more) {
    return (first + ... + (';' + QString(more)));
}

namespace WKCfg { // the settings of the competition; one record
constexpr auto Table = "WKCfg";
constexpr auto WKApp = "WKApp";
constexpr auto WKDBVersion = "WKDBVersion";
constexpr auto WKBez = "WKBez";
constexpr auto WKRptZus1 = "WKRptZus1";
constexpr auto WKRptZus2 = "WKRptZus2";
constexpr auto WKRptPrintExtraLine = "WKRptPrintExtraLine";
constexpr auto WKNzDatum = "WKNzDatum";
constexpr auto WKNullzeit = "WKNullzeit";
constexpr auto WKChipSystem = "WKChipSystem";
constexpr auto WKDauerSI = "WKDauerSI";
constexpr auto WKPunchZielzeit = "WKPunchZielzeit";
constexpr auto WKZielPostenTyp = "WKZielPostenTyp";
constexpr auto WKCalcZeitFormat = "WKCalcZeitFormat";
constexpr auto WKDazeZielCodeNr1 = "WKDazeZielCodeNr1";
constexpr auto WKDazeZielCodeNr2 = "WKDazeZielCodeNr2";
constexpr auto WKDazeZielCodeNr3 = "WKDazeZielCodeNr3";
constexpr auto WKChipOptionsOK = "WKChipOptionsOK";
constexpr auto WKMietChipPreis = "WKMietChipPreis";
constexpr auto WKStlDefVakant = "WKStlDefVakant";
constexpr auto WKStlDefVakantUnit = "WKStlDefVakantUnit";
constexpr auto WKStlStartNr1 = "WKStlStartNr1";
constexpr auto WKStlVakant = "WKStlVakant";
constexpr auto WKStlStartNrKat = "WKStlStartNrKat";
constexpr auto WKInsCodeList = "WKInsCodeList";
constexpr auto WKLastInsCode = "WKLastInsCode";
constexpr auto WKStgAdd = "WKStgAdd";
constexpr auto WKStgAddUnit = "WKStgAddUnit";
constexpr auto WKMldLateDatum = "WKMldLateDatum";
constexpr auto WKNotstartAmEnde = "WKNotstartAmEnde";
constexpr TNumberedField WKSondergeldName{"WKSondergeldName"};   // 1 to 5
constexpr TNumberedField WKSondergeldPreis{"WKSondergeldPreis"}; // 1 to 5
} // namespace WKCfg

namespace Teiln { // teams
constexpr auto Table = "Teiln";
constexpr auto IdNr = "IdNr";
constexpr auto EntryIdNr = "EntryIdNr";
constexpr auto StartNr = "StartNr";
constexpr auto ClubNr = "ClubNr";
constexpr auto KatNr = "KatNr";
constexpr auto StBez = "StBez";
constexpr auto AKKen = "AKKen";
constexpr auto StBlock = "StBlock";
constexpr auto GutZeit = "GutZeit";
constexpr auto StrafZeit = "StrafZeit";
constexpr auto NCKommentar = "NCKommentar";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Num3 = "Num3";
constexpr auto Text1 = "Text1";
constexpr auto Text2 = "Text2";
constexpr auto Text3 = "Text3";
constexpr auto Bezahlt = "Bezahlt";
constexpr auto IstStartgeld = "IstStartgeld";
constexpr TNumberedField NCKen{"NCKen"}; // by leg
constexpr TNumberedField Start{"Start"}; // by leg
constexpr TNumberedField Ziel{"Ziel"};   // by leg
constexpr auto ByKatNr = "KatNr";
constexpr auto ByStartNr = "StartNr";
constexpr auto ByClubNr = "ClubNr";
constexpr auto ByEntryIdNr = "EntryIdNr";
} // namespace Teiln

namespace TeilnSt { // runners; StIdNr is the team
constexpr auto Table = "TeilnSt";
constexpr auto IdNr = "IdNr";
constexpr auto StIdNr = "StIdNr";
constexpr auto LNr = "LNr";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Jgg = "Jgg";
constexpr auto Maennlich = "Maennlich";
constexpr auto DBIdNr = "DBIdNr";
constexpr auto IOFIdNr = "IOFIdNr";
constexpr auto Var = "Var";
constexpr auto TbNr = "TbNr";
constexpr auto Xtra = "Xtra";
constexpr auto Start = "Start";
constexpr auto Ziel = "Ziel";
constexpr auto Zeit = "Zeit";
constexpr auto NCKen = "NCKen";
constexpr auto Gesagt = "Gesagt"; // result code set by a person; see ManualDecision.h
constexpr auto MergeText = "MergeText";
constexpr auto ArchivIdNr = "ArchivIdNr";
constexpr auto AdressIdNr = "AdressIdNr";
constexpr auto ChipNr = "ChipNr";
constexpr auto ChipNrBck = "ChipNrBck";
constexpr auto MietChip = "MietChip";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Text1 = "Text1";
constexpr auto Text2 = "Text2";
constexpr auto ByName = "Name";
constexpr auto ByStLNr = "StLNr";
constexpr auto ByChipNr = "ChipNr";
} // namespace TeilnSt

namespace Kat { // classes
constexpr auto Table = "Kat";
constexpr auto KatNr = "KatNr";
constexpr auto KatKurz = "KatKurz";
constexpr auto KatLang = "KatLang";
constexpr auto KatTx = "KatTx";
constexpr auto SortIdNr = "SortIdNr";
constexpr auto StartNr1 = "StartNr1";
constexpr auto StartZ1 = "StartZ1";
constexpr auto Vakant = "Vakant";
constexpr auto AnzL = "AnzL";
constexpr auto Startgeld = "Startgeld";
constexpr auto Startgeld2 = "Startgeld2";
constexpr auto StartgeldXtra = "StartgeldXtra";
constexpr auto KatTyp1 = "KatTyp1";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Num3 = "Num3";
constexpr TNumberedField BahnNr{"BahnNr"};         // by leg
constexpr TNumberedField Xtra{"Xtra"};             // by leg
constexpr TNumberedField NotStartZ1{"NotStartZ1"}; // by leg
constexpr TNumberedField RestartZ{"RestartZ"};     // by leg
constexpr TNumberedField RestartL{"RestartL"};     // by leg
constexpr TNumberedField ErgDr{"ErgDr"};           // by leg
constexpr TNumberedField ErgDrOW{"ErgDrOW"};       // by leg
constexpr auto ByKatKurz = "KatKurz";
} // namespace Kat

namespace KatTyp { // class types; also of the archive
constexpr auto Table = "KatTyp";
constexpr auto IdNr = "IdNr";
constexpr auto Name = "Name";
} // namespace KatTyp

namespace Club { // also of the archive, which has no fees, blocks and ArchivIdNr
constexpr auto Table = "Club";
constexpr auto ClubNr = "ClubNr";
constexpr auto Ort = "Ort";
constexpr auto Abk = "Abk";
constexpr auto Nat = "Nat";
constexpr auto ClubOrt = "ClubOrt";
constexpr auto Region = "Region";
constexpr auto ArchivIdNr = "ArchivIdNr";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Text1 = "Text1";
constexpr auto Text2 = "Text2";
constexpr TNumberedField SGAnz{"SGAnz"};           // 1 to 5
constexpr TNumberedField SG{"SG"};                 // 1 to 5
constexpr TNumberedField AdressIdNr{"AdressIdNr"}; // 1 to 3
constexpr TNumberedField StBlock{"StBlock"};       // 1 to 6
constexpr auto ByOrtAbk = "OrtAbk";
} // namespace Club

namespace Adress { // also of the archive
constexpr auto Table = "Adress";
constexpr auto IdNr = "IdNr";
constexpr auto PLZ = "PLZ";
constexpr auto Ort = "Ort";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Strasse = "Strasse";
constexpr auto Zus = "Zus";
constexpr auto Tel = "Tel";
constexpr auto Mobil = "Mobil";
constexpr auto Fax = "Fax";
constexpr auto EMail = "EMail";
constexpr auto ByPLZOrt = "PLZOrt";
constexpr auto ByName = "Name";
} // namespace Adress

namespace Bahnen { // courses
constexpr auto Table = "Bahnen";
constexpr auto BahnNr = "BahnNr";
constexpr auto Bez = "Bez";
constexpr auto ZielStr = "ZielStr";
constexpr auto ZielTyp = "ZielTyp";
constexpr auto StartCodeNr = "StartCodeNr";
constexpr auto SimpleModus = "SimpleModus";
constexpr auto AnzTb = "AnzTb";
constexpr auto AnzVar = "AnzVar";
constexpr auto AnzKombi = "AnzKombi";
constexpr auto ByBez = "Bez";
} // namespace Bahnen

namespace BahnTeil { // the variants of the parts of courses
constexpr auto Table = "BahnTeil";
constexpr auto IdNr = "IdNr";
constexpr auto BahnNr = "BahnNr";
constexpr auto TbNr = "TbNr";
constexpr auto Var = "Var";
constexpr auto ImportVar = "ImportVar";
constexpr auto BahnKm = "BahnKm";
constexpr auto BahnHm = "BahnHm";
constexpr TNumberedField CodeNr{"CodeNr"}; // 1 to 64
constexpr auto ByTbNrVar = "TbNrVar";
} // namespace BahnTeil

namespace PosBes { // controls and their descriptions
constexpr auto Table = "PosBes";
constexpr auto CodeNr = "CodeNr";
constexpr auto PTyp = "PTyp";
constexpr auto PBes = "PBes";
constexpr auto IOFSymWert = "IOFSymWert";
constexpr auto IOFSymC = "IOFSymC";
constexpr auto IOFSymD = "IOFSymD";
constexpr auto IOFSymE = "IOFSymE";
constexpr auto IOFSymF = "IOFSymF";
constexpr auto IOFSymG = "IOFSymG";
constexpr auto IOFSymH = "IOFSymH";
} // namespace PosBes

namespace PosReserv { // controls that replace others
constexpr auto Table = "PosReserv";
constexpr auto IdNr = "IdNr";
constexpr auto CodeNr = "CodeNr";
constexpr auto ReserveCodeNr = "ReserveCodeNr";
} // namespace PosReserv

namespace Chip { // read cards, and the log of cards, which also has RecordIdNr
constexpr auto Table = "Chip";
constexpr auto RecordIdNr = "RecordIdNr";
constexpr auto IdNr = "IdNr";
constexpr auto TbNr = "TbNr";
constexpr auto ChipVersion = "ChipVersion";
constexpr auto ProdDatum = "ProdDatum";
constexpr auto DazeProdWeek = "DazeProdWeek";
constexpr auto DazeProdYear = "DazeProdYear";
constexpr auto ChipNr = "ChipNr";
constexpr auto ChipLesezeit = "ChipLesezeit";
constexpr auto ChipManzeit = "ChipManzeit";
constexpr auto ChipCnt = "ChipCnt";
constexpr auto ChipStartP = "ChipStartP";
constexpr auto ChipStartTag = "ChipStartTag";
constexpr auto ChipStart = "ChipStart";
constexpr auto ChipLastPostenP = "ChipLastPostenP";
constexpr auto ChipLastPostenTag = "ChipLastPostenTag";
constexpr auto ChipLastPosten = "ChipLastPosten";
constexpr auto ChipZielP = "ChipZielP";
constexpr auto ChipZielTag = "ChipZielTag";
constexpr auto ChipZiel = "ChipZiel";
constexpr auto ChipClearP = "ChipClearP";
constexpr auto ChipClearTag = "ChipClearTag";
constexpr auto ChipClear = "ChipClear";
constexpr auto ChipCheckP = "ChipCheckP";
constexpr auto ChipCheckTag = "ChipCheckTag";
constexpr auto ChipCheck = "ChipCheck";
constexpr TNumberedField ChipStempelP{"ChipStempelP"};     // 1 to 64
constexpr TNumberedField ChipStempelTag{"ChipStempelTag"}; // 1 to 64
constexpr TNumberedField ChipStempel{"ChipStempel"};       // 1 to 64
constexpr auto ByChipNr = "ChipNr";
constexpr auto ByIdNr = "IdNr";
} // namespace Chip

namespace SIStation { // stations that were read out
constexpr auto Table = "SIStation";
constexpr auto IdNr = "IdNr";
constexpr auto Boardnumber = "Boardnumber";
constexpr auto SILesezeit = "SILesezeit";
constexpr auto MCnumber = "MCnumber";
constexpr auto BoardVersion = "BoardVersion";
constexpr auto HWFunction = "HWFunction";
constexpr auto SoftVersion = "SoftVersion";
constexpr auto ProdDate = "ProdDate";
constexpr auto StationStatus = "StationStatus";
constexpr auto SCA = "SCA";
constexpr auto BattKap = "BattKap";
constexpr auto BattVerbrauch = "BattVerbrauch";
constexpr auto BattDatum = "BattDatum";
constexpr auto CfgValid = "CfgValid";
constexpr auto BMS = "BMS";
constexpr auto Cfg0 = "Cfg0";
constexpr auto Cfg1 = "Cfg1";
constexpr auto ActiveOn = "ActiveOn";
constexpr auto RSPower = "RSPower";
constexpr auto ExtTimer = "ExtTimer";
constexpr auto RFModule = "RFModule";
constexpr auto RTClock = "RTClock";
constexpr auto SC = "SC";
constexpr auto SCTraining = "SCTraining";
constexpr auto ModeId = "ModeId";
constexpr auto CodeNr = "CodeNr";
constexpr auto CPCAutosend = "CPCAutosend";
constexpr auto WeckZeit = "WeckZeit";
constexpr auto EndeZeit = "EndeZeit";
} // namespace SIStation

namespace SIPunch { // punches from the memories of stations
constexpr auto Table = "SIPunch";
constexpr auto IdNr = "IdNr";
constexpr auto Boardnumber = "Boardnumber";
constexpr auto ChipStempelP = "ChipStempelP";
constexpr auto ChipStempelTag = "ChipStempelTag";
constexpr auto ChipStempel = "ChipStempel";
constexpr auto WKZeit = "WKZeit";
constexpr auto ChipNr = "ChipNr";
constexpr auto ModeId = "ModeId";
constexpr auto ByChipNr = "ChipNr";
constexpr auto ByBoardnumber = "Boardnumber";
} // namespace SIPunch

namespace PunchLog { // radio punches as they came in
constexpr auto IdNr = "IdNr";
constexpr auto TransOK = "TransOK";
constexpr auto opTyp = "opTyp";
constexpr auto ChipStempelP = "ChipStempelP";
constexpr auto ChipStempelTag = "ChipStempelTag";
constexpr auto ChipStempel = "ChipStempel";
constexpr auto ChipNr = "ChipNr";
} // namespace PunchLog

namespace FinishLog { // times taken at the finish
constexpr auto Table = "FinishLog";
constexpr auto IdNr = "IdNr";
constexpr auto ChipLesezeit = "ChipLesezeit";
constexpr auto ChipManzeit = "ChipManzeit";
constexpr auto ChipCnt = "ChipCnt";
constexpr auto ZTyp = "ZTyp";
constexpr auto CodeNr = "CodeNr";
constexpr auto Zeit = "Zeit";
constexpr auto StartNr = "StartNr";
constexpr auto LNr = "LNr";
constexpr auto FCode = "FCode";
constexpr auto ChipNr = "ChipNr";
constexpr auto ChipStempelTag = "ChipStempelTag";
constexpr auto ChipStempel = "ChipStempel";
constexpr auto ByCodeNr = "CodeNr";
constexpr auto ByZeit = "Zeit";
} // namespace FinishLog

namespace SpKat { // the radio controls of each class and leg
constexpr auto Table = "SpKat";
constexpr auto IdNr = "IdNr";
constexpr auto KatNr = "KatNr";
constexpr auto LNr = "LNr";
constexpr auto PNr = "PNr";
constexpr auto CodeNr = "CodeNr";
constexpr auto Show = "Show";
constexpr auto Text = "Text";
constexpr auto ByKatNr = "KatNr";
} // namespace SpKat

namespace SpPunch { // radio punches of teams
constexpr auto Table = "SpPunch";
constexpr auto IdNr = "IdNr";
constexpr auto StIdNr = "StIdNr";
constexpr auto LNr = "LNr";
constexpr auto TransOK = "TransOK";
constexpr auto opTyp = "opTyp";
constexpr auto CodeNr = "CodeNr";
constexpr auto WKZeit = "WKZeit";
constexpr auto ChipNr = "ChipNr";
constexpr auto ByStLNr = "StLNr";
} // namespace SpPunch

namespace ArTeiln { // the runners of the archive
constexpr auto Table = "ArTeiln";
constexpr auto IdNr = "IdNr";
constexpr auto DBIdNr = "DBIdNr";
constexpr auto IOFIdNr = "IOFIdNr";
constexpr auto ClubNr = "ClubNr";
constexpr auto KatNr = "KatNr";
constexpr auto ChipNr = "ChipNr";
constexpr auto ChipNrDaze = "ChipNrDaze";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Jgg = "Jgg";
constexpr auto Maennlich = "Maennlich";
constexpr auto AdressIdNr = "AdressIdNr";
constexpr auto Rang = "Rang";
constexpr auto RangPunkte = "RangPunkte";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Num3 = "Num3";
constexpr auto Text1 = "Text1";
constexpr auto Text2 = "Text2";
constexpr auto Text3 = "Text3";
constexpr auto MietChip = "MietChip";
constexpr auto ByKatNr = "KatNr";
constexpr auto ByName = "Name";
constexpr auto ByDBIdNr = "DBIdNr";
constexpr auto ByIOFIdNr = "IOFIdNr";
constexpr auto ByClubNr = "ClubNr";
constexpr auto ByChipNr = "ChipNr";
constexpr auto ByChipNrDaze = "ChipNrDaze";
} // namespace ArTeiln

namespace ArKat { // classes of the archive
constexpr auto Table = "ArKat";
constexpr auto KatNr = "KatNr";
constexpr auto KatKurz = "KatKurz";
constexpr auto KatLang = "KatLang";
constexpr auto SortIdNr = "SortIdNr";
constexpr auto KatDoResult = "KatDoResult";
constexpr auto Startgeld = "Startgeld";
constexpr auto Startgeld2 = "Startgeld2";
constexpr auto AlterVon = "AlterVon";
constexpr auto AlterBis = "AlterBis";
constexpr auto Maennlich = "Maennlich";
constexpr auto KatTyp1 = "KatTyp1";
constexpr auto Num1 = "Num1";
constexpr auto Num2 = "Num2";
constexpr auto Num3 = "Num3";
constexpr auto ByKatKurz = "KatKurz";
} // namespace ArKat

namespace ArClub { // clubs of the archive, with the fields of Club
constexpr auto Table = "ArClub";
} // namespace ArClub

namespace ArAdress { // addresses of the archive, with the fields of Adress
constexpr auto Table = "ArAdress";
} // namespace ArAdress

namespace ArKatTyp { // class types of the archive, with the fields of KatTyp
constexpr auto Table = "ArKatTyp";
} // namespace ArKatTyp
