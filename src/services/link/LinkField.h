// A field of a TServiceLink's table, and the member that holds its value.
#pragma once

#include "data/schema/TableLayout.h"

#include <QDate>

#include <array>
#include <functional>

struct TLinkField {
    TLayoutField Layout; // its default value is stored in new tables
    // Both are empty for a field that the program doesn't use. Set is empty for a fixed value.
    std::function<QVariant()> Get = {};
    std::function<void(const QVariant& value)> Set = {};
};

// An id from the service. -1 means none, and is stored as Null.
TLinkField IdField(const QString& name, int& id);
// A Null in the table is read as `ifNull`. A new record gets the value `created`.
TLinkField IntField(const QString& name, int& number, int ifNull = 0, const QVariant& created = {});
TLinkField TextField(const QString& name, int size, QString& text);
TLinkField DateField(const QString& name, QDate& date);
TLinkField BoolField(const QString& name, bool& value);

// Fields that the tables of several services have.
TLinkField NullzeitField(int& nullzeit);
TLinkField XMLVersionField(); // format of exchanged files: always IOF XML 3

using TRaceIds = std::array<int, 6>; // of an event's stages
inline constexpr TRaceIds NoRaceIds{-1, -1, -1, -1, -1, -1};
std::vector<TLinkField> WithRaceIdFields(std::vector<TLinkField> fields, TRaceIds& ids);
