// Turns single values of one data type into another.
//
// Dates, times, Booleans and numbers have the engine's own text forms (see ValueTexts.h). Only BCD
// values are written and read with the decimal separator of a locale; locale 0 has ".".
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>

namespace kartei {

struct TKarteiValueType {
    int DataType = dtUnknown;
    int DataSize = 0;
    int DataDecimals = 0; // of BCD
};

// Converts the value in place. The buffer must have room for the larger of the old and new values;
// ValueBufferSize is enough for any text. If the target type can't represent the value, returns
// false and stores zeros, or 30 December 1899 if a text is no date or timestamp.
bool ConvertDataValue(const TKarteiValueType& source, void* buffer, const TKarteiValueType& target,
                      int localeID);

// Converts the source's value to the type of `result`. If that is impossible, the result is NULL.
void AssignExprValue(TKarteiExprToken& result, const TKarteiExprToken& source, int localeID);
void AssignNull(TKarteiExprToken& result); // with zeros as its value

// Replaces the text in `buffer` by the date, time or timestamp that it stands for. Returns false if
// the text isn't in the engine's own form. Does nothing for other types.
bool SQLTextToDateTimeValue(void* buffer, int dataType);

// These return 0 for types that aren't numbers.
std::int32_t GetIntegerFromBuffer(int dataType, const void* buffer); // low 32 bits of a LargeInt
double GetFloatFromBuffer(int dataType, const void* buffer);

inline std::uint16_t NormalizeWordBool(std::uint16_t value) {
    return value ? 1 : 0;
}

} // namespace kartei
