// Turns single values of one data type into another.
//
// Dates, times, Booleans and numbers have the engine's own text forms (see ValueTexts.h). Only BCD
// values are written and read with the decimal separator of a locale; locale 0 has ".".
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>

namespace kartei {

// What says how a value lies in its buffer.
struct TKarteiValueType {
    int DataType = dtUnknown;
    int DataSize = 0;
    int DataDecimals = 0; // of BCD
};

// In place: the buffer holds the source value and then the target's, and has room for both; the
// text of any value fits in ValueBufferSize. False when there is no such value; the buffer then
// holds zeros, or 30 December 1899 for a date or timestamp.
bool ConvertDataValue(const TKarteiValueType& source, void* buffer, const TKarteiValueType& target,
                      int localeID);

// Converts the source's value into the type that the result has. What can't be converted is NULL.
void AssignExprValue(TKarteiExprToken& result, const TKarteiExprToken& source, int localeID);
void AssignNull(TKarteiExprToken& result); // with zeros as its value

// Replaces the text in the buffer by a date, time or timestamp, read as the engine writes them.
// False when the text is none. Other types leave the buffer alone.
bool SQLTextToDateTimeValue(void* buffer, int dataType);

// 0 for types that are no numbers.
std::int32_t GetIntegerFromBuffer(int dataType, const void* buffer); // of long ones the low 32 bits
double GetFloatFromBuffer(int dataType, const void* buffer);

inline std::uint16_t NormalizeWordBool(std::uint16_t value) {
    return value ? 1 : 0;
}

} // namespace kartei
