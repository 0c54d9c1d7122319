// The base of readers of IOF XML lists, 3.0 or 2.0.3. It walks through the elements, and knows
// those of a club and a runner. A reader has a function for each element with children, which says
// what to do with one:
//
//     TChild TMyReader::ReadClassChild(const TTag& tag) {
//         if (tag.Is("Id")) return TextInto(katNr_);
//         if (tag.Is("Fee")) return TElement{&TMyReader::ReadFeeChild};
//         return {};
//     }
//
// An element that isn't known is ignored in 3.0, and the protocol names it. In 2.0.3 it is looked
// through, so that "Family" is found inside "PersonName".
#pragma once

#include "framework/basics/XMLAllg.h"

#include <array>
#include <functional>
#include <optional>

class TXMLImportIOF : public TXMLImport {
public:
    using TXMLImport::TXMLImport;

    void Clear() override;
    void DoStartTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEndTag(const QString& tag) override;
    void DoContent(const QString& text) override;

protected:
    // What the reader does inside one element.
    struct TTag {
        const QString& Name;
        const XMLAttributes& Attributes;
        bool Is(const char* name) const { return IsTag(Name, name); }
        QString operator[](const char* attribute) const {
            return XMLAttrValue(Attributes, attribute);
        }
    };
    struct TElement;
    using TChild = std::optional<TElement>; // none: a child that the element doesn't know
    // A function of this reader or of one derived from it.
    struct TChildReader {
        TChildReader() : Read(nullptr) {}
        template <class Reader>
        TChildReader(TChild (Reader::*read)(const TTag& tag))
            : Read(static_cast<decltype(Read)>(read)) {}
        TChild (TXMLImportIOF::*Read)(const TTag& tag);
    };
    struct TElement {
        TChildReader Children = {}; // none: all of them are passed over without a word
        std::function<void(const QString& text)> Content = {};
        std::function<void()> End = {};
    };
    static TElement TextInto(QString& field);
    static TElement FirstTextInto(QString& field);  // while it is empty
    static TElement TextAppendedTo(QString& field); // behind a blank
    TElement Ignore(const TTag& tag);          // with all it holds; the protocol names it

    // Aborts for a version that isn't known. A root with attributes is one of 3.0.
    virtual bool IsVersion3(const TTag& root) const;
    // The version is known by now. Aborts for the root of another kind of list.
    virtual TChildReader BeginList(const TTag& root) = 0;

    bool IsOris() const { return IsTag(Creator, "ORIS"); }
    static QString FirstNonEmpty(const QString& a, const QString& b,
                                 const QString& c = {});         // that isn't empty
    static QStringList AdressFields(const TXMLAdresse& adresse); // the ten of a line
    static QString Sex(const TTag& tag); // "M" or "F"; empty when it isn't said

    // --- Clubs and addresses ---

    struct TClub {
        QString Nr, Name, ShortName, MediaName, Nat, Region, CzeAbk;
        bool IsNamed() const { return !(Nr + Name + ShortName + MediaName).isEmpty(); }
        int AdrNr = 0; // of the address that is being filled, from 1
        std::array<TXMLAdresse, 3> Adressen;
    };
    void CorrectOrisClub(); // before it is written

    // IOF XML 3.0
    TChild ReadOrganisationChild(const TTag& tag);
    TChild ReadAddressChild(const TTag& tag);
    TElement ReadContact(const TTag& tag);
    // IOF XML 2.0.3
    TChild ReadClubChild(const TTag& tag);
    TChild ReadAddressOrTele(const TTag& tag);

    TClub club_;
    TXMLAdresse* adresse_ = &ignoredAdresse_; // that is being filled
    bool KeepsLastContact = false;            // in 2.0.3 a fourth address replaces the third

    // --- Runners ---

    struct TPerson {
        QString Family, Given, Sex, Jgg, DBIdNr, IOFIdNr;
        QString Card, DazeCard, SICard; // Card: while its system isn't known
        TXMLAdresse Adresse;
    };
    TElement ReadPerson(const TTag& tag);   // in both versions
    TChild ReadCCardChild(const TTag& tag); // 2.0.3

    TPerson* person_ = nullptr; // that is being filled

private:
    void BeginDocument(const TTag& root);
    void ReadClubNation(const TTag& tag);
    void SelectClubAdresse(int adrNr);
    void BeginClubAdresseV2();
    TChild ReadOrganisationExtension(const TTag& tag);
    TChild ReadRoleChild(const TTag& tag);
    TChild ReadRolePersonChild(const TTag& tag);
    TChild ReadRoleNameChild(const TTag& tag);
    TChild ReadContactChild(const TTag& tag);
    TElement ReadBirthDate();
    TChild ReadBirthDateChild(const TTag& tag);
    TChild ReadPersonChild(const TTag& tag);
    TChild ReadPersonChildV2(const TTag& tag);
    TChild ReadPersonNameChild(const TTag& tag);

    std::vector<TElement> openElements_; // from the root inwards
    TXMLAdresse ignoredAdresse_;         // for which there is no room
};
