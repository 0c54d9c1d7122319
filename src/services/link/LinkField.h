// A field of a link's table, and the member of the link that holds its value.
#pragma once

#include "data/schema/TableLayout.h"

#include <QDate>

#include <array>
#include <functional>

struct TLinkField {
    TLayoutField Layout; // its default is what a new table has
    // Both are missing for a field that the program does not use, and Set for a fixed value.
    std::function<QVariant()> Get = {};
    std::function<void(const QVariant& value)> Set = {};
};

// A number that the service has given; -1 is none, and stored as Null.
TLinkField IdField(const QString& name, int& id);
// Stored as it is.
TLinkField IntField(const QString& name, int& number, int ifNull = 0, const QVariant& created = {});
TLinkField TextField(const QString& name, int size, QString& text);
TLinkField DateField(const QString& name, QDate& date);
TLinkField BoolField(const QString& name, bool& value);

// What the tables of several services have.
TLinkField NullzeitField(int& nullzeit);
TLinkField XMLVersionField(); // of the files that are exchanged: always IOF XML 3

using TRaceIds = std::array<int, 6>; // of an event's stages
inline constexpr TRaceIds NoRaceIds{-1, -1, -1, -1, -1, -1};
std::vector<TLinkField> WithRaceIdFields(std::vector<TLinkField> fields, TRaceIds& ids);
