#include "imports/XMLImportIOF.h"

#include "base/Abort.h"

// --- The document ---

void TXMLImportIOF::Clear() {
    TXMLImport::Clear();
    open_.clear();
}

bool TXMLImportIOF::IsVersion3(const TTag& root) const {
    if (root.Attributes.empty()) return false;
    if (!root["iofVersion"].contains("3.")) Abort();
    return true;
}

void TXMLImportIOF::BeginDocument(const TTag& root) {
    IsIOFV3 = IsVersion3(root);
    IOFVersion = IsIOFV3 ? 3 : 2;
    Creator = root["creator"];
    open_.push_back({BeginList(root)});
}

void TXMLImportIOF::DoStartTag(const QString& name, const XMLAttributes& attributes) {
    const TTag tag{name, attributes};
    if (open_.empty()) return BeginDocument(tag);
    const TChildren children = open_.back().Children;
    if (!children.Read) {
        open_.emplace_back();
    } else if (const TChild child = (this->*children.Read)(tag)) {
        open_.push_back(*child);
    } else if (IsIOFV3) {
        open_.push_back(Ignore(tag));
    } else {
        open_.push_back({children}); // its children count as those of the element around it
    }
}

void TXMLImportIOF::DoEmptyTag(const QString& tag, const XMLAttributes& attributes) {
    DoStartTag(tag, attributes);
    DoEndTag(tag);
}

void TXMLImportIOF::DoEndTag(const QString&) {
    if (open_.back().End) open_.back().End();
    open_.pop_back();
}

void TXMLImportIOF::DoContent(const QString& text) {
    if (open_.empty()) return;
    if (const auto content = std::exchange(open_.back().Content, nullptr)) content(text);
}

// --- What both versions read ---

TXMLImportIOF::TElement TXMLImportIOF::Into(QString& field) {
    return {.Content = [&field](const QString& text) { field = text; }};
}

TXMLImportIOF::TElement TXMLImportIOF::FirstInto(QString& field) {
    return field.isEmpty() ? Into(field) : TElement();
}

TXMLImportIOF::TElement TXMLImportIOF::AddedTo(QString& field) {
    return {.Content = [&field](const QString& text) { field = (field + ' ' + text).trimmed(); }};
}

// Only for the list of ignored tags: open_ knows where the element ends.
TXMLImportIOF::TElement TXMLImportIOF::Ignore(const TTag& tag) {
    ExplicitIgnoreTag(tag.Name);
    CheckIgnoreTag(tag.Name);
    ExplicitIgnoreEndTag(tag.Name);
    return {};
}

QString TXMLImportIOF::Sex(const TTag& tag) {
    const QString sex = tag["sex"];
    return sex == "F" || sex == "K" ? "F" : sex.isEmpty() ? QString() : "M";
}

void TXMLImportIOF::SetNation(const TTag& tag) {
    const QString code = tag.Attributes.empty() ? QString() : tag.Attributes.front().second;
    club_.Nat = IsTag(code, "other") ? QString() : code;
}

QString TXMLImportIOF::FirstOf(const QString& a, const QString& b, const QString& c) {
    return !a.isEmpty() ? a : !b.isEmpty() ? b : c;
}

QStringList TXMLImportIOF::AdressFields(const TXMLAdresse& a) {
    return {a.Nachname, a.Vorname, a.Strasse, {}, a.PLZ, a.Ort, a.Tel, a.Mobil, a.Fax, a.EMail};
}

void TXMLImportIOF::FinishClub() {
    if (!IsOris()) return;
    // It names the contact person in the address and once more in a role.
    TXMLAdresse& address = club_.Adressen[0];
    TXMLAdresse& person = club_.Adressen[1];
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

void TXMLImportIOF::UseClubAdresse(int adrNr) {
    club_.AdrNr = adrNr;
    adresse_ = adrNr <= std::ssize(club_.Adressen) ? &club_.Adressen[adrNr - 1] : &surplus_;
}

TXMLImportIOF::TChild TXMLImportIOF::InOrganisation(const TTag& tag) {
    if (tag.Is("Id")) return Into(club_.Nr);
    if (tag.Is("Name")) return Into(club_.Name);
    if (tag.Is("ShortName")) return Into(club_.ShortName);
    if (tag.Is("MediaName")) return Into(club_.MediaName);
    if (tag.Is("ParentOrganisationId")) return Into(club_.Region);
    if (tag.Is("Role")) return TElement{&TXMLImportIOF::InRole};
    if (tag.Is("Extensions") && IsOris()) return TElement{&TXMLImportIOF::InOrganisationExtensions};
    if (tag.Is("Country")) {
        SetNation(tag);
        return TElement();
    }
    if (tag.Is("Address")) {
        UseClubAdresse(club_.AdrNr + 1);
        return TElement{&TXMLImportIOF::InAddress};
    }
    if (tag.Is("Contact")) {
        UseClubAdresse(std::max(club_.AdrNr, 1));
        return Contact(tag);
    }
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::InOrganisationExtensions(const TTag& tag) {
    return tag.Is("Abbreviation") ? Into(club_.CzeAbk) : TElement();
}

TXMLImportIOF::TChild TXMLImportIOF::InRole(const TTag& tag) {
    if (!tag.Is("Person")) return {};
    UseClubAdresse(club_.AdrNr + 1);
    return TElement{&TXMLImportIOF::InRolePerson};
}

TXMLImportIOF::TChild TXMLImportIOF::InRolePerson(const TTag& tag) {
    if (tag.Is("Name")) return TElement{&TXMLImportIOF::InRoleName};
    if (tag.Is("Address")) return TElement{&TXMLImportIOF::InAddress};
    if (tag.Is("Contact")) return Contact(tag);
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::InRoleName(const TTag& tag) {
    if (tag.Is("Family")) return Into(adresse_->Nachname);
    if (tag.Is("Given")) return Into(adresse_->Vorname);
    return TElement();
}

// --- Its addresses, and those of runners ---

TXMLImportIOF::TChild TXMLImportIOF::InAddress(const TTag& tag) {
    if (tag.Is("CareOf")) return FirstInto(adresse_->Nachname);
    if (tag.Is("Street")) return Into(adresse_->Strasse);
    if (tag.Is("ZipCode")) return Into(adresse_->PLZ);
    if (tag.Is("City")) return Into(adresse_->Ort);
    return {};
}

TXMLImportIOF::TElement TXMLImportIOF::Contact(const TTag& tag) {
    adresse_->ContactType = tag["type"];
    return {.Content = [this](const QString& text) { SetAdresseContact(*adresse_, text); }};
}

// --- A club in IOF XML 2.0.3 ---

void TXMLImportIOF::NextClubAdresseV2() {
    const int next = club_.AdrNr + 1;
    UseClubAdresse(LastContactCounts ? std::min<int>(next, std::ssize(club_.Adressen)) : next);
    *adresse_ = {};
}

TXMLImportIOF::TChild TXMLImportIOF::InClub(const TTag& tag) {
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return FirstInto(club_.Name);
    if (tag.Is("OrganisationId")) return Into(club_.Region);
    if (tag.Is("CountryId")) {
        SetNation(tag);
        return TElement();
    }
    if (tag.Is("Contact")) {
        NextClubAdresseV2();
        return TElement{&TXMLImportIOF::InContact};
    }
    if (tag.Is("Address")) NextClubAdresseV2();
    if (tag.Is("Tele")) UseClubAdresse(std::max(club_.AdrNr, 1));
    return AddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::InContact(const TTag& tag) {
    if (tag.Is("Family")) return AddedTo(adresse_->Nachname);
    if (tag.Is("Given")) return AddedTo(adresse_->Vorname);
    return AddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::AddressOrTele(const TTag& tag) {
    static const std::pair<const char*, QString TXMLAdresse::*> fields[]{
        {"careOf", &TXMLAdresse::Nachname},   {"street", &TXMLAdresse::Strasse},
        {"zipCode", &TXMLAdresse::PLZ},       {"city", &TXMLAdresse::Ort},
        {"phoneNumber", &TXMLAdresse::Tel},   {"mobilePhoneNumber", &TXMLAdresse::Mobil},
        {"mailAddress", &TXMLAdresse::EMail}, {"faxNumber", &TXMLAdresse::Fax},
    };
    if (!tag.Is("Address") && !tag.Is("Tele")) return {};
    for (const auto& [attribute, field] : fields) {
        if (const QString text = tag[attribute]; !text.isEmpty()) adresse_->*field = text;
    }
    return TElement();
}

// --- A runner ---

TXMLImportIOF::TElement TXMLImportIOF::Person(const TTag& tag) {
    person_->Sex = Sex(tag);
    adresse_ = &person_->Adresse;
    return {IsIOFV3 ? &TXMLImportIOF::InPerson : &TXMLImportIOF::InPersonV2};
}

TXMLImportIOF::TChild TXMLImportIOF::InPerson(const TTag& tag) {
    if (tag.Is("Id")) {
        const bool isIOF = tag.Attributes.size() == 1 && IsTag(tag["type"], "IOF");
        return Into(isIOF ? person_->IOFIdNr : person_->DBIdNr);
    }
    if (tag.Is("Name")) return TElement{&TXMLImportIOF::InPersonName};
    if (tag.Is("BirthDate")) return BirthDate();
    if (tag.Is("Address")) return TElement{&TXMLImportIOF::InAddress};
    if (tag.Is("Contact")) return Contact(tag);
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::InPersonV2(const TTag& tag) {
    if (tag.Is("PersonId")) return Into(person_->DBIdNr);
    if (tag.Is("BirthDate")) return BirthDate();
    if (tag.Is("Family") || tag.Is("Given")) return InPersonName(tag);
    return AddressOrTele(tag);
}

TXMLImportIOF::TChild TXMLImportIOF::InPersonName(const TTag& tag) {
    if (tag.Is("Family")) return AddedTo(person_->Family);
    if (tag.Is("Given")) return AddedTo(person_->Given);
    return TElement();
}

TXMLImportIOF::TElement TXMLImportIOF::BirthDate() {
    return {.Children = &TXMLImportIOF::InBirthDate, .Content = [this](const QString& date) {
                const auto end =
                    std::ranges::find_if_not(date, [](QChar c) { return c.isDigit(); });
                person_->Jgg = date.left(end - date.begin());
            }};
}

TXMLImportIOF::TChild TXMLImportIOF::InBirthDate(const TTag& tag) {
    if (tag.Is("Date")) return BirthDate();
    return {};
}

TXMLImportIOF::TChild TXMLImportIOF::InCCard(const TTag& tag) {
    if (tag.Is("CCardId")) return Into(person_->Card);
    if (!tag.Is("PunchingUnitType")) return {};
    if (IsTag(tag["value"], "SI")) person_->SICard = person_->Card;
    if (IsTag(tag["value"], "Daze")) person_->DazeCard = person_->Card;
    person_->Card.clear();
    return TElement();
}
