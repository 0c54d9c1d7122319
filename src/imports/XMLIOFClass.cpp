#include "imports/XMLIOFClass.h"

#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"

static constexpr int MaxEtappen = 6;

TXMLImportIOFClass::TXMLImportIOFClass(const QString& folder)
    : TXMLImportIOF(folder),
      NotesCreator(IniFile(AppCfg().GetIniDateiName()).ReadString("Import", "ClassNotesCreator")) {}

// --- The document ---

// Here the two versions have different roots.
bool TXMLImportIOFClass::IsVersion3(const TTag& root) const {
    if (root.Is("ClassData")) return false;
    return root["iofVersion"].isEmpty() || TXMLImportIOF::IsVersion3(root);
}

TXMLImportIOFClass::TChildren TXMLImportIOFClass::BeginList(const TTag& root) {
    if (!root.Is("ClassList") && !root.Is("ClassData")) Abort();
    XMLDocType = "ClassList";
    return IsIOFV3 ? &TXMLImportIOFClass::InList : &TXMLImportIOFClass::InListV2;
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::BeginClass(const TTag& tag, TChildren children) {
    kat_ = {};
    kat_.Geschlecht = tag["sex"] == "B" ? "B" : Sex(tag); // both
    kat_.AlterVon = tag[IsIOFV3 ? "minAge" : "lowAge"];
    kat_.AlterBis = tag[IsIOFV3 ? "maxAge" : "highAge"];
    const QString results = tag[IsIOFV3 ? "resultListMode" : "timePresentation"];
    if (!results.isEmpty()) {
        kat_.KatDoResult = IsTag(results, IsIOFV3 ? "Default" : "Y") ? "X" : "0";
    }
    if (IsIOFV3) {
        kat_.KatAnzTeiln = tag["maxNumberOfCompetitors"];
    } else {
        kat_.AnzL = tag["numberInTeam"];
    }
    return {.Children = children, .End = [this] { IsRelay ? WriteRelayLine() : WritePlainLine(); }};
}

// --- IOF XML 3.0 ---

TXMLImportIOFClass::TChild TXMLImportIOFClass::InList(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TXMLImportIOFClass::InClass);
    return {};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InClass(const TTag& tag) {
    if (tag.Is("Id")) return FirstInto(kat_.KatNr);
    if (tag.Is("Name")) return FirstInto(kat_.KatLang);
    if (tag.Is("ShortName")) return FirstInto(kat_.KatKurz);
    if (tag.Is("ClassType")) return TElement{&TXMLImportIOFClass::InClassType};
    if (tag.Is("Leg")) return Leg(tag);
    if (tag.Is("RaceClass")) return RaceClass(tag);
    if (tag.Is("Fee")) return Fee(tag, IsRelay);
    if (tag.Is("TeamFee")) return Fee(tag, false);
    return {};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InClassType(const TTag& tag) {
    if (tag.Is("Id")) return TElement();
    if (tag.Is("Name")) return Into(kat_.KatTypName);
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::Leg(const TTag& tag) {
    const QString most = tag["maxNumberOfCompetitors"];
    kat_.Xtra += most.isEmpty() || most == "1" ? "0" : "X";
    return {&TXMLImportIOFClass::InLeg};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InLeg(const TTag& tag) {
    if (tag.Is("Name")) return TElement();
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::RaceClass(const TTag& tag) {
    const int race = StrToIntVal(tag["raceNumber"], false);
    kat_.aktEtappe = IsInRange(race, 1, MaxEtappen) ? race : 1;
    if (kat_.aktEtappe == 1) {
        kat_.KatAnzTeiln = FirstOf(tag["maxNumberOfCompetitors"], kat_.KatAnzTeiln);
    }
    return {&TXMLImportIOFClass::InRaceClass};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InRaceClass(const TTag& tag) {
    if (tag.Is("Fee")) return Fee(tag, true);
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::Fee(const TTag& tag, bool isRaceStg) {
    kat_.IsRaceStg = isRaceStg;
    kat_.aktStartgeldTyp = FirstOf(tag["type"], kat_.aktStartgeldTyp);
    return {&TXMLImportIOFClass::InFee};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InFee(const TTag& tag) {
    if (!tag.Is("Amount")) return {};
    return TElement{.Content = [this](const QString& amount) { TakeAmount(amount); }};
}

void TXMLImportIOFClass::TakeAmount(const QString& amount) {
    const QString& typ = kat_.aktStartgeldTyp;
    if (kat_.IsRaceStg) {
        if (!typ.isEmpty() && !IsTag(typ, "Normal")) return;
        kat_.Startgeld3 = FirstOf(kat_.Startgeld3, amount);
        // Eventor gives the fees of a class as those of its first race.
        if (!IsTag(Creator, "Eventor") || kat_.aktEtappe != 1) return;
    }
    QString& fee =
        kat_.Startgeld.isEmpty() && !IsTag(typ, "Late") ? kat_.Startgeld : kat_.Startgeld2;
    fee = FirstOf(fee, amount);
}

// --- IOF XML 2.0.3. Other elements have ids and names too, so none is looked through ---

TXMLImportIOFClass::TChild TXMLImportIOFClass::InListV2(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TXMLImportIOFClass::InClassV2);
    return tag.Is("IOFVersion") || tag.Is("ClassType") ? TElement() : Ignore(tag);
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InClassV2(const TTag& tag) {
    if (tag.Is("ClassId")) return Into(kat_.KatNr);
    if (tag.Is("Name")) return Into(kat_.KatLang);
    if (tag.Is("ClassShortName")) return Into(kat_.KatKurz);
    if (tag.Is("EntryFee")) return TElement{&TXMLImportIOFClass::InEntryFee};
    return tag.Is("ClassTypeId") ? TElement() : Ignore(tag);
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::InEntryFee(const TTag& tag) {
    if (tag.Is("Amount")) return Into(kat_.Startgeld.isEmpty() ? kat_.Startgeld : kat_.Startgeld2);
    return Ignore(tag);
}

// --- The lines ---

void TXMLImportIOFClass::WriteRelayLine() {
    const bool hasLegs = !kat_.Xtra.isEmpty();
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz, kat_.KatLang};
    fields += hasLegs ? QString::number(kat_.Xtra.size()) : kat_.AnzL;
    for (int i = 0; i < MaxLegs; ++i) fields += kat_.Xtra.value(i, hasLegs ? "0" : "");
    const int fees = static_cast<int>(fields.size());
    fields << kat_.Startgeld << kat_.Startgeld3 << kat_.Startgeld2 << kat_.KatTypName << "";
    WriteFields(fields << "", {fees, fees + 1, fees + 2});
}

void TXMLImportIOFClass::WritePlainLine() {
    const bool hasNotes = !NotesCreator.isEmpty() && IsTag(Creator, NotesCreator);
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz};
    fields += hasNotes ? kat_.KatLang.section('(', 0, 0).trimmed() : kat_.KatLang;
    const int fee = static_cast<int>(fields.size());
    fields << FirstOf(kat_.Startgeld, kat_.Startgeld3) << kat_.KatDoResult;
    fields << kat_.Geschlecht << kat_.AlterVon << kat_.AlterBis << kat_.Startgeld2;
    fields << kat_.KatTypName << "" << kat_.KatAnzTeiln;
    WriteFields(fields << "", {fee});
}
