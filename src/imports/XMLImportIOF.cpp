/*
 * Reads a list with a stack of open elements. Each start tag pushes one entry, chosen by the
 * reader function of the innermost open element, and each end tag pops one. An entry says who
 * reads the children, where the text goes and what happens at the end. The root decides the
 * version, and this decides how unknown elements are treated. The readers write through club_,
 * person_ and adresse_, so a derived reader must set person_ and reset club_ before it hands an
 * element to them.
 */
#include "imports/XMLImportIOF.h"

#include "base/Abort.h"

// --- The document ---

void TXMLImportIOF::Clear() {
    TXMLImport::Clear();
    // Without this, the first tag of the next document would be taken for a child of an element
    // left open by an aborted one.
    openElements_.clear();
}

bool TXMLImportIOF::IsVersion3OrAbort(const TTag& root) const {
    if (root.Attributes.empty()) return false;
    // "3.0" contains "3." and passes. "2.0.3" doesn't, because its 3 is the last character, so a
    // root with that value aborts.
    if (!root["iofVersion"].contains("3.")) Abort();
    return true;
}

void TXMLImportIOF::BeginDocument(const TTag& root) {
    IsIOFV3 = IsVersion3OrAbort(root);
    IOFVersion = IsIOFV3 ? 3 : 2;
    Creator = root["creator"];
    openElements_.push_back({BeginListOrAbort(root)});
}

void TXMLImportIOF::DoStartTag(const QString& name, const XMLAttributes& attributes) {
    const TTag tag{name, attributes};
    if (openElements_.empty()) return BeginDocument(tag);
    const TChildReader children = openElements_.back().Children;
    if (!children.Read) {
        // The empty entry has no reader either, so the whole subtree is skipped, and the end tag
        // still finds an entry to pop.
        openElements_.emplace_back();
    } else if (const TChild child = (this->*children.Read)(tag)) {
        openElements_.push_back(*child);
    } else if (IsIOFV3) {
        openElements_.push_back(SkipAndLog(tag));
    } else {
        // Passes on just the reader, not Content or End. Otherwise the end of an inner element
        // would, for example, write the club's line too early.
        openElements_.push_back({children}); // its children are read as if they were its parent's
    }
}

void TXMLImportIOF::DoEmptyTag(const QString& tag, const XMLAttributes& attributes) {
    DoStartTag(tag, attributes);
    DoEndTag(tag);
}

void TXMLImportIOF::DoEndTag(const QString&) {
    if (openElements_.back().End) openElements_.back().End();
    openElements_.pop_back();
}

void TXMLImportIOF::DoContent(const QString& text) {
    if (openElements_.empty()) return;
    // Takes the handler out before calling it, so it runs once per element. Text that follows, for
    // example after a child element, is dropped.
    if (const auto content = std::exchange(openElements_.back().Content, nullptr)) content(text);
}

// --- What both versions read ---

TXMLImportIOF::TElement TXMLImportIOF::TextInto(QString& field) {
    // The lambda keeps a reference, so the field must exist until the text has arrived. The target
    // is fixed at the start tag: if adresse_ changes later, the text still goes to the old
    // address.
    return {.Content = [&field](const QString& text) { field = text; }};
}

TXMLImportIOF::TElement TXMLImportIOF::FirstTextInto(QString& field) {
    return field.isEmpty() ? TextInto(field) : TElement();
}

TXMLImportIOF::TElement TXMLImportIOF::TextAppendedTo(QString& field) {
    // "" and "Anna" give "Anna", because trimmed() removes the leading space; another "Maria"
    // gives "Anna Maria".
    return {.Content = [&field](const QString& text) { field = (field + ' ' + text).trimmed(); }};
}

// Returning an empty element makes the reader skip the tag's children.
TXMLImportIOF::TElement TXMLImportIOF::SkipAndLog(const TTag& tag) {
    ExplicitIgnoreTag(tag.Name);
    CheckIgnoreTag(tag.Name);
    ExplicitIgnoreEndTag(tag.Name);
    return {};
}

QString TXMLImportIOF::Sex(const TTag& tag) {
    const QString sex = tag["sex"];
    return sex == "F" || sex == "K" ? "F" : sex.isEmpty() ? QString() : "M";
}

void TXMLImportIOF::ReadClubNation(const TTag& tag) {
    const QString code = tag.Attributes.empty() ? QString() : tag.Attributes.front().second;
    club_.Nat = IsTag(code, "other") ? QString() : code;
}

QString TXMLImportIOF::FirstNonEmpty(const QString& a, const QString& b, const QString& c) {
    return !a.isEmpty() ? a : !b.isEmpty() ? b : c;
}

QStringList TXMLImportIOF::AdressFieldValues(const TXMLAdresse& a) {
    return {a.Nachname, a.Vorname, a.Strasse, {}, a.PLZ, a.Ort, a.Tel, a.Mobil, a.Fax, a.EMail};
}

void TXMLImportIOF::CorrectOrisClub() {
    if (!IsOris()) return;
    // ORIS separates the contact's first and last name only in the second address. Moves them to
    // the first address.
    TXMLAdresse& address = club_.Adressen[0];
    TXMLAdresse& person = club_.Adressen[1];
    // Example: if the first address has the name "Anna Berg" and the second has "Anna" and "Berg",
    // both parts are found, so the first gets them separately and the second loses its name. If a
    // part is missing or differs, both stay as they are.
    const auto isNamed = [&](const QString& name) {
        return !name.isEmpty() && address.Nachname.contains(name);
    };
    if (isNamed(person.Vorname) && isNamed(person.Nachname)) {
        address.Vorname = std::exchange(person.Vorname, {});
        address.Nachname = std::exchange(person.Nachname, {});
    }
    club_.Region = club_.CzeAbk;
}

// --- A club in IOF XML 3.0 ---

void TXMLImportIOF::SetAdresseBeingRead(int adrNr) {
    club_.AdrNr = adrNr;
    // adrNr must be at least 1. With three addresses, 1 to 3 select an element of the array, and 4
    // or more the dummy, so the readers can write through adresse_ without a check.
    adresse_ = adrNr <= std::ssize(club_.Adressen) ? &club_.Adressen[adrNr - 1] : &ignoredAdresse_;
}

TXMLImportIOF::TChild TXMLImportIOF::ReadOrganisationChild(const TTag& tag) {
    if (tag.Is("Id")) return TextInto(club_.Nr);
    if (tag.Is("Name")) return TextInto(club_.Name);
    if (tag.Is("ShortName")) return TextInto(club_.ShortName);
    if (tag.Is("MediaName")) return TextInto(club_.MediaName);
    if (tag.Is("ParentOrganisationId")) return TextInto(club_.Region);
    if (tag.Is("Role")) return TElement{&TXMLImportIOF::ReadRoleChild};
    if (tag.Is("Extensions") && IsOris())
        return TElement{&TXMLImportIOF::ReadOrganisationExtension};
    if (tag.Is("Country")) {
        ReadClubNation(tag);
        return TElement();
    }
    if (tag.Is("Address")) {
        SetAdresseBeingRead(club_.AdrNr + 1);
        return TElement{&TXMLImportIOF::ReadAddressChild};
    }
    if (tag.Is("Contact")) {
        // A contact belongs to the latest address. If there is none yet, max(0, 1) opens the
        // first, and the next Address then becomes number 2.
        SetAdresseBeingRead(std::max(club_.AdrNr, 1));
        return ReadContact(tag);
    }
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadOrganisationExtension(const TTag& tag) {
    return tag.Is("Abbreviation") ? TextInto(club_.CzeAbk) : TElement();
}

TXMLImportIOF::TChild TXMLImportIOF::ReadRoleChild(const TTag& tag) {
    if (!tag.Is("Person")) return {};
    SetAdresseBeingRead(club_.AdrNr + 1);
    return TElement{&TXMLImportIOF::ReadRolePersonChild};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadRolePersonChild(const TTag& tag) {
    if (tag.Is("Name")) return TElement{&TXMLImportIOF::ReadRoleNameChild};
    if (tag.Is("Address")) return TElement{&TXMLImportIOF::ReadAddressChild};
    if (tag.Is("Contact")) return ReadContact(tag);
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadRoleNameChild(const TTag& tag) {
    if (tag.Is("Family")) return TextInto(adresse_->Nachname);
    if (tag.Is("Given")) return TextInto(adresse_->Vorname);
    return TElement();
}

// --- Its addresses, and those of runners ---

TXMLImportIOF::TChild TXMLImportIOF::ReadAddressChild(const TTag& tag) {
    if (tag.Is("CareOf")) return FirstTextInto(adresse_->Nachname);
    if (tag.Is("Street")) return TextInto(adresse_->Strasse);
    if (tag.Is("ZipCode")) return TextInto(adresse_->PLZ);
    if (tag.Is("City")) return TextInto(adresse_->Ort);
    return {};
}

TXMLImportIOF::TElement TXMLImportIOF::ReadContact(const TTag& tag) {
    adresse_->ContactType = tag["type"];
    return {.Content = [this](const QString& text) { SetAdresseContact(*adresse_, text); }};
}

// --- A club in IOF XML 2.0.3 ---

void TXMLImportIOF::BeginClubAdresseV2() {
    const int next = club_.AdrNr + 1;
    // After three addresses, next is 4. With KeepsLastContact it becomes 3, so the third is
    // overwritten; otherwise the fourth goes to the dummy. The address is emptied below, so that
    // no field of its predecessor remains.
    SetAdresseBeingRead(KeepsLastContact ? std::min<int>(next, std::ssize(club_.Adressen)) : next);
    *adresse_ = {};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadClubChild(const TTag& tag) {
    if (tag.Is("ClubId")) return TextInto(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return FirstTextInto(club_.Name);
    if (tag.Is("OrganisationId")) return TextInto(club_.Region);
    if (tag.Is("CountryId")) {
        ReadClubNation(tag);
        return TElement();
    }
    if (tag.Is("Contact")) {
        // An Address inside this Contact is read by ReadContactChild and so fills the same
        // address. One directly in the Club begins a new one below.
        BeginClubAdresseV2();
        return TElement{&TXMLImportIOF::ReadContactChild};
    }
    if (tag.Is("Address")) BeginClubAdresseV2();
    if (tag.Is("Tele")) SetAdresseBeingRead(std::max(club_.AdrNr, 1));
    return ReadAddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::ReadContactChild(const TTag& tag) {
    if (tag.Is("Family")) return TextAppendedTo(adresse_->Nachname);
    if (tag.Is("Given")) return TextAppendedTo(adresse_->Vorname);
    return ReadAddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::ReadAddressOrTele(const TTag& tag) {
    static const std::pair<const char*, QString TXMLAdresse::*> fields[]{
        {"careOf", &TXMLAdresse::Nachname},   {"street", &TXMLAdresse::Strasse},
        {"zipCode", &TXMLAdresse::PLZ},       {"city", &TXMLAdresse::Ort},
        {"phoneNumber", &TXMLAdresse::Tel},   {"mobilePhoneNumber", &TXMLAdresse::Mobil},
        {"mailAddress", &TXMLAdresse::EMail}, {"faxNumber", &TXMLAdresse::Fax},
    };
    if (!tag.Is("Address") && !tag.Is("Tele")) return {};
    for (const auto& [attribute, field] : fields) {
        // A missing attribute doesn't erase anything, so several Tele elements can fill one
        // address, one with the phone number and another with the mail address.
        if (const QString text = tag[attribute]; !text.isEmpty()) adresse_->*field = text;
    }
    return TElement();
}

// --- A runner ---

TXMLImportIOF::TElement TXMLImportIOF::ReadPerson(const TTag& tag) {
    person_->Sex = Sex(tag);
    adresse_ = &person_->Adresse;
    return {IsIOFV3 ? &TXMLImportIOF::ReadPersonChild : &TXMLImportIOF::ReadPersonChildV2};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadPersonChild(const TTag& tag) {
    if (tag.Is("Id")) {
        const bool isIOF = tag.Attributes.size() == 1 && IsTag(tag["type"], "IOF");
        return TextInto(isIOF ? person_->IOFIdNr : person_->DBIdNr);
    }
    if (tag.Is("Name")) return TElement{&TXMLImportIOF::ReadPersonNameChild};
    if (tag.Is("BirthDate")) return ReadBirthDate();
    if (tag.Is("Address")) return TElement{&TXMLImportIOF::ReadAddressChild};
    if (tag.Is("Contact")) return ReadContact(tag);
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadPersonChildV2(const TTag& tag) {
    if (tag.Is("PersonId")) return TextInto(person_->DBIdNr);
    if (tag.Is("BirthDate")) return ReadBirthDate();
    if (tag.Is("Family") || tag.Is("Given")) return ReadPersonNameChild(tag);
    return ReadAddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::ReadPersonNameChild(const TTag& tag) {
    if (tag.Is("Family")) return TextAppendedTo(person_->Family);
    if (tag.Is("Given")) return TextAppendedTo(person_->Given);
    return TElement();
}

TXMLImportIOF::TElement TXMLImportIOF::ReadBirthDate() {
    return {.Children = &TXMLImportIOF::ReadBirthDateChild, .Content = [this](const QString& date) {
                // Keeps the leading digits: "1985-04-12" gives "1985". Text that doesn't start
                // with a digit gives an empty year.
                const auto end =
                    std::ranges::find_if_not(date, [](QChar c) { return c.isDigit(); });
                person_->Jgg = date.left(end - date.begin());
            }};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadBirthDateChild(const TTag& tag) {
    if (tag.Is("Date")) return ReadBirthDate();
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::ReadCCardChild(const TTag& tag) {
    if (tag.Is("CCardId")) return TextInto(person_->Card);
    if (!tag.Is("PunchingUnitType")) return {};
    // The card number must come before its type, so it waits in Card. Example: CCardId 1234 and
    // then "SI" put 1234 into SICard. Card is emptied for any type, so that the next card doesn't
    // inherit the number.
    if (IsTag(tag["value"], "SI")) person_->SICard = person_->Card;
    if (IsTag(tag["value"], "Daze")) person_->DazeCard = person_->Card;
    person_->Card.clear();
    return TElement();
}
