/*
 * Computes the functions of an expression tree and writes each result into the function's own
 * token. EvaluateFunction is the way in: it looks at the token's operator and either computes the
 * result itself or passes the token to one of the methods below it. The arguments are tokens too,
 * and they must be evaluated before their values are read; the choice functions differ in that
 * they evaluate only the arguments they need. The methods are const, but they change the tokens,
 * so two threads can't evaluate the same tree at the same time. Operators without a case of their
 * own end in a table of mathematical functions.
 */
#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/ExprTree.h"
#include "engine/expression/FunctionKernels.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>
#include <optional>
#include <random>

namespace kartei {

namespace {

constexpr double DegreesPerRadian = 180 / std::numbers::pi;

// Reads the buffer as the token's type says and doesn't look at IsNull, so a caller to whom NULL
// matters must test for it first.
int IntegerOf(const TKarteiExprToken& token) {
    return GetIntegerFromBuffer(token.DataType, token.Value.Data());
}

double FloatOf(const TKarteiExprToken& token) {
    return GetFloatFromBuffer(token.DataType, token.Value.Data());
}

// An empty text becomes NULL.
void PutText(TKarteiExprToken& token, std::string_view text, std::int64_t dataSize) {
    // `dataSize` must be greater than the text's length, as the zeros after the text also end it.
    // With a smaller size the subtraction below would wrap around to a huge count. "abc" with a
    // size of 10 gives 3 bytes of text and 7 zeros.
    token.SetDataSize(dataSize);
    text.copy(token.Value.Data(), text.size());
    std::memset(token.Value.Data() + text.size(), 0,
                static_cast<std::size_t>(dataSize) - text.size());
    token.IsNull = text.empty();
}

// Makes the value just large enough for the text and its final zero, so "abc" gets a size of 4.
void PutText(TKarteiExprToken& token, std::string_view text) {
    PutText(token, text, static_cast<std::int64_t>(text.size()) + 1);
}

// Returns std::nullopt if the value doesn't fit into 64 bits.
std::optional<std::int64_t> Truncated(const TKarteiExprToken& token) {
    // The conversion overwrites its input, so it works on a copy and the token keeps its value.
    // The buffer has room for the largest input handled here, a BCD, and holds the 64-bit result
    // in its first bytes afterwards.
    char buffer[sizeof(TKarteiBcd)];
    std::memcpy(buffer, token.Value.Data(), sizeof buffer);
    if (!ConvertDataValue({token.DataType, sizeof buffer, token.DataDecimals}, buffer,
                          {dtLargeInt, sizeof(std::int64_t)}, 0)) {
        return {};
    }
    std::int64_t value;
    std::memcpy(&value, buffer, sizeof value);
    return value;
}

std::optional<std::int64_t> FloorOrCeiling(const TKarteiExprToken& token, bool roundUp) {
    const std::optional<std::int64_t> whole = Truncated(token);
    if (!whole) return {};
    double rest = 0;
    if (token.DataType == dtFloat) rest = FloatOf(token) - static_cast<double>(*whole);
    // Only the sign of the rest is used, so it needn't be scaled back. In C++ the remainder has
    // the sign of the dividend, which makes it negative for negative values.
    if (token.DataType == dtBcd) {
        rest = static_cast<double>(BcdToCurrency(token.Value.Get<TKarteiBcd>()) % CurrencyUnit);
    }
    return *whole + (roundUp && rest > 0) - (!roundUp && rest < 0);
}

// Returns 0 for the hour, minute … of a date, and for the year, month … of a time.
int ExtractPart(TKarteiExprOperator part, const TKarteiExprToken& source) {
    // Relies on the order of the operators: all date parts must come before eoEXTRACTHOUR, and all
    // time parts from there on.
    const bool isDatePart = part < eoEXTRACTHOUR;
    if (source.DataType == (isDatePart ? dtTime : dtDate)) return 0;
    // Brings the three source types to one form, so that the switch needs no cases for them.
    // Whatever is neither a timestamp nor a date is read as milliseconds of the day.
    const TKarteiDateTime value =
        source.DataType == dtTimestamp ? TimestampToDateTime(source.Value.Get<double>())
        : source.DataType == dtDate    ? DayNumberToDateTime(source.Value.Get<std::int32_t>())
                                       : MSecsOfDayToDateTime(source.Value.Get<std::int32_t>());
    const TKarteiDate date = DecodeDate(value);
    const TKarteiTime time = DecodeTime(value);
    const std::int32_t day = DateTimeToDayNumber(value);
    switch (part) {
    case eoEXTRACTYEAR:
        return date.Year;
    case eoEXTRACTMONTH:
        return date.Month;
    case eoEXTRACTWEEK:
        return WeekOfYearOf(day);
    case eoEXTRACTDAY:
        return date.Day;
    case eoEXTRACTDAYOFWEEK:
        return DayOfWeekMondayFirst(day);
    case eoEXTRACTDAYOFYEAR:
        return DayOfYearOf(day);
    case eoEXTRACTHOUR:
        return time.Hour;
    case eoEXTRACTMINUTE:
        return time.Minute;
    case eoEXTRACTSECOND:
        return time.Second;
    default:
        return time.MSec;
    }
}

// EvaluateMathematical searches this table by operator. All functions have two parameters so that
// they fit one pointer type; those with one argument ignore the second. A new function of this
// kind needs only a row here, provided that EvaluateFunction has no case for its operator.
const struct {
    TKarteiExprOperator Operator;
    double (*Function)(double x, double y);
    bool NullOutsideDomain; // for invalid arguments: NULL if true, else an error
} mathematical[] = {
    {eoACOS, [](double x, double) { return std::acos(x); }, true},
    {eoASIN, [](double x, double) { return std::asin(x); }, true},
    {eoCOT, [](double x, double) { return 1 / std::tan(x); }, true},
    {eoEXP, [](double x, double) { return std::exp(x); }, true},
    {eoLOG, [](double x, double) { return std::log(x); }, true},
    {eoLOG10, [](double x, double) { return std::log10(x); }, true},
    {eoATAN, [](double x, double) { return std::atan(x); }, false},
    {eoCOS, [](double x, double) { return std::cos(x); }, false},
    {eoSIN, [](double x, double) { return std::sin(x); }, false},
    {eoTAN, [](double x, double) { return std::tan(x); }, false},
    {eoSQRT, [](double x, double) { return std::sqrt(x); }, false},
    {eoDEGREES, [](double x, double) { return x * DegreesPerRadian; }, false},
    {eoRADIANS, [](double x, double) { return x / DegreesPerRadian; }, false},
    {eoATAN2, [](double y, double x) { return std::atan2(y, x); }, false},
    {eoPOWER, [](double x, double y) { return std::pow(x, y); }, false},
};

} // namespace

void TKarteiExprEvaluator::EvaluateFunction(TKarteiExprToken& token) const {
    const TKarteiExprOperator op = token.TokenOperator;
    // Here an aggregate only passes on the value of its first argument; nothing is accumulated in
    // this method.
    if (IsAggregateOperator(op)) {
        EvaluateArguments(token);
        return token.CopyValue(*token.ArgumentExpTokens[0]);
    }
    // This test and the one for durations compare ranges, so the operators of each group must stay
    // together in the enumeration.
    if (op >= eoEXTRACTYEAR && op <= eoEXTRACTMSECOND) {
        const TKarteiExprToken& source = EvaluateArgument(token, 0);
        if (source.IsNull) return AssignNull(token);
        return token.Value.Put<std::int32_t>(ExtractPart(op, source));
    }
    if (op >= eoMSECSYEARS && op <= eoMSECSMSECS) return EvaluateDurationPart(token);

    switch (op) {
    case eoUPPER:
    case eoLOWER:
        return EvaluateCaseChange(token);
    case eoSUBSTRING:
    case eoTRIMLEADING:
    case eoTRIMTRAILING:
    case eoTRIMBOTH:
    case eoLEFT:
    case eoRIGHT:
        return EvaluateTextPart(token);
    case eoREPEAT:
        return EvaluateRepeat(token);
    case eoREPLACE:
        return EvaluateReplace(token);
    case eoCONCAT:
        EvaluateArguments(token);
        return EvaluateBinaryOperator(eoCONCAT, *token.ArgumentExpTokens[0],
                                      *token.ArgumentExpTokens[1], token, FLocaleID);
    case eoPOS:
    case eoOCCURS:
    case eoLENGTH:
        return EvaluatePosOccursOrLength(token);
    case eoCAST:
        return Assign(token, *token.ArgumentExpTokens[0]);
    case eoIF:
    case eoIFNULL:
    case eoCOALESCE:
    case eoNULLIF:
    case eoCASE:
        return EvaluateChoice(token);
    case eoABS:
    case eoROUND:
    case eoTRUNCATE:
    case eoCEILING:
    case eoFLOOR:
    case eoSIGN:
        return EvaluateRoundingOrSign(token);
    case eoMOD:
        EvaluateArguments(token);
        return EvaluateBinaryOperator(eoMOD, *token.ArgumentExpTokens[0],
                                      *token.ArgumentExpTokens[1], token, FLocaleID);
    case eoPI:
        return token.Value.Put<double>(std::numbers::pi);
    case eoRAND:
        return EvaluateRand(token);
    case eoTEXTSEARCH:
    case eoTEXTOCCURS:
        return EvaluateTextSearch(token);
    case eoLASTAUTOINC:
    case eoIDENTCURRENT:
        // Without a data source there is no table to ask, and the result is 0.
        return token.Value.Put<std::int32_t>(token.DataSource ? token.DataSource->GetLastAutoIncID()
                                                              : 0);
    case eoCUSTOMFUNC:
        return CallCustomFunction(token);
    case eoCURDATE:
    case eoCURTIME:
    case eoCURTIMESTAMP:
    case eoCURGUID:
        return EvaluateCurrentTimeOrGUID(token);
    // These are the lists of conditions and results inside a CASE. EvaluateChoice reads their
    // arguments directly, so that it needn't evaluate a whole list.
    case eoCASEOPTION:
    case eoCASERESULT:
        return EvaluateArguments(token);
    default:
        return EvaluateMathematical(token);
    }
}

void TKarteiExprEvaluator::EvaluateCaseChange(TKarteiExprToken& token) const {
    token.CopyValue(EvaluateArgument(token, 0));
    // The case is changed in the token's copy, which leaves the argument as it was. The span
    // excludes the final zero and has a fixed length, so the text keeps its size in bytes.
    const std::span<char> text(token.Value.Data(), token.Value.Text().size());
    if (token.TokenOperator == eoUPPER) {
        UpperCaseLocale(FLocaleID, text);
    } else {
        LowerCaseLocale(FLocaleID, text);
    }
}

void TKarteiExprEvaluator::EvaluateTextPart(TKarteiExprToken& token) const {
    const TKarteiExprOperator op = token.TokenOperator;
    if (op >= eoTRIMLEADING && op <= eoTRIMBOTH) {
        // The character to trim isn't evaluated, so it must be a constant.
        const char c = token.ArgumentExpTokens[0]->Value.Data()[0];
        const TKarteiExprToken& source = EvaluateArgument(token, 1);
        const std::string_view text = source.Value.Text();
        const auto size = static_cast<std::int64_t>(text.size()) + 1;
        // Each flag excludes the opposite operator, so eoTRIMBOTH sets both. The result keeps at
        // least the data size of the source: "  ab" from a source of size 21 gives size 21, not 5.
        return PutText(token, TrimChars(text, c, op != eoTRIMTRAILING, op != eoTRIMLEADING),
                       std::max<std::int64_t>(source.DataSize(), size));
    }

    EvaluateArguments(token);
    const std::string_view text = token.ArgumentExpTokens[0]->Value.Text();
    // Negative counts become 0, because the cast to an unsigned type would turn them into huge
    // ones.
    const auto count = [&](std::size_t argument) {
        return static_cast<std::size_t>(std::max(IntegerOf(*token.ArgumentExpTokens[argument]), 0));
    };
    if (op == eoLEFT) return PutText(token, text.substr(0, count(1)));
    if (op == eoRIGHT) {
        return PutText(token, count(1) > text.size() ? "" : text.substr(text.size() - count(1)));
    }
    // Positions count from 1, and 0 or a negative position means the start as well. SUBSTRING of
    // "abcdef" from 3 with length 2 has start 2 and gives "cd".
    const std::size_t start = std::max<std::size_t>(count(1), 1) - 1;
    const std::size_t length = token.GetArgumentExpToken(2) ? count(2) : text.size();
    // std::string_view::substr throws if the start is beyond the end, hence the limit. A start at
    // the end gives an empty text, which PutText makes NULL. A length that is too large is cut by
    // substr itself, so a missing length can be the size of the whole text.
    PutText(token, text.substr(std::min(start, text.size()), length));
}

void TKarteiExprEvaluator::EvaluateRepeat(TKarteiExprToken& token) const {
    const TKarteiExprToken& source = EvaluateArgument(token, 0);
    const std::int64_t count = std::max(IntegerOf(EvaluateArgument(token, 1)), 0);
    const std::string_view text = source.Value.Text();
    const auto length = static_cast<std::int64_t>(text.size());
    // The size follows from the source's data size without its final zero, or from the text if
    // that is longer. "ab" from a source of size 11, repeated 3 times, gets 3 * 10 + 1 = 31 bytes:
    // 6 of text and 25 zeros.
    token.SetDataSize(count * std::max<std::int64_t>(source.DataSize() - 1, length) + 1);

    char* end = token.Value.Data();
    // The test of the length keeps an empty text from going through a large count for nothing.
    for (std::int64_t i = 0; length > 0 && i < count; ++i) end += text.copy(end, text.size());
    std::memset(end, 0, static_cast<std::size_t>(token.Value.Data() + token.DataSize() - end));
    token.IsNull = end == token.Value.Data();
}

// The arguments are the sought text, its replacement and the text to search, in this order. The
// length is computed first, so that the buffer has its final size before anything is written:
// replacing "X" by "--" in "aXbX" gives 6 characters and a data size of 7.
void TKarteiExprEvaluator::EvaluateReplace(TKarteiExprToken& token) const {
    const std::string_view text = EvaluateArgument(token, 2).Value.Text();
    const std::string_view replacement = EvaluateArgument(token, 1).Value.Text();
    const std::string_view search = EvaluateArgument(token, 0).Value.Text();
    const std::int64_t length = ReplacedLength(search, replacement, text);
    token.SetDataSize(length + 1);
    ReplaceInBuffer(search, replacement, text, token.Value.Data());
    token.Value.Data()[length] = 0;
    token.IsNull = length == 0;
}

// POS, OCCURS and LENGTH are 0 if the text is NULL.
void TKarteiExprEvaluator::EvaluatePosOccursOrLength(TKarteiExprToken& token) const {
    EvaluateArguments(token);
    // The text is the last argument and the sought text the first. With a single argument, as for
    // LENGTH, both are the same token, and only the text counts.
    const TKarteiExprToken& source = *token.ArgumentExpTokens.back();
    const std::string_view text = source.IsNull ? std::string_view() : source.Value.Text();
    const std::string_view sought = token.ArgumentExpTokens[0]->Value.Text();
    token.Value.Put<std::int32_t>(token.TokenOperator == eoPOS ? PosInBuffer(sought, text)
                                  : token.TokenOperator == eoOCCURS
                                      ? OccursInBuffer(sought, text)
                                      : static_cast<int>(text.size()));
}

void TKarteiExprEvaluator::EvaluateDurationPart(TKarteiExprToken& token) const {
    const TKarteiExprToken& source = EvaluateArgument(token, 0);
    const std::optional<std::int64_t> msecs = Truncated(source);
    if (source.IsNull || !msecs) return AssignNull(token);
    // TMSecsPart must list its parts in the same order as the operators from eoMSECSYEARS on, and
    // start at 0.
    const auto part = static_cast<TMSecsPart>(token.TokenOperator - eoMSECSYEARS);
    token.Value.Put<std::int32_t>(static_cast<std::int32_t>(MSecsToPart(part, *msecs)));
}

void TKarteiExprEvaluator::EvaluateRoundingOrSign(TKarteiExprToken& token) const {
    const TKarteiExprOperator op = token.TokenOperator;
    EvaluateArguments(token);
    const TKarteiExprToken& source = *token.ArgumentExpTokens[0];
    if (source.IsNull) return AssignNull(token);
    if (op == eoSIGN) {
        const double value = FloatOf(source);
        // The difference of the two comparisons is the sign: -2.5 gives 0 - 1 = -1, and 0 gives 0.
        return token.Value.Put<std::int32_t>((value > 0) - (value < 0));
    }
    if (op == eoCEILING || op == eoFLOOR) {
        const std::optional<std::int64_t> value = FloorOrCeiling(source, op == eoCEILING);
        // A value that doesn't fit into 64 bits becomes NULL.
        return value ? token.Value.Put<std::int64_t>(*value) : AssignNull(token);
    }

    const bool isNegative = FloatOf(source) < 0;
    if (op == eoABS && isNegative) return EvaluateUnaryOperator(eoMINUS, source, token);
    // ABS of a value that isn't negative is finished with this copy. So are ROUND and TRUNCATE of
    // types other than float and BCD, as neither branch below changes them.
    token.CopyValue(source);
    if (op == eoABS) return;
    const TKarteiExprToken* argument = token.GetArgumentExpToken(1);
    // Without a second argument, the value is rounded or cut to a whole number.
    const int decimals = argument ? IntegerOf(*argument) : 0;
    if (source.DataType == dtFloat) {
        token.Value.Put<double>((op == eoROUND ? RoundFloatDecimals
                                               : TruncateFloatDecimals)(decimals, FloatOf(source)));
    } else if (source.DataType == dtBcd) {
        // A BCD is rounded as a currency value and then stored with the decimals of the source, so
        // the scale stays the same: 2.375 rounded to 1 decimal is stored as 2.400.
        const auto value = (op == eoROUND ? RoundBcdDecimals : TruncateBcdDecimals)(
            decimals, BcdToCurrency(source.Value.Get<TKarteiBcd>()));
        token.Value.Put<TKarteiBcd>(CurrencyToBcd(source.DataDecimals, value));
    }
}

void TKarteiExprEvaluator::EvaluateMathematical(TKarteiExprToken& token) const {
    const auto* entry =
        std::find_if(std::begin(mathematical), std::end(mathematical),
                     [&](const auto& row) { return row.Operator == token.TokenOperator; });
    if (entry == std::end(mathematical)) return; // evaluated elsewhere
    EvaluateArguments(token);
    // With one argument, front and back are the same token, so the test for NULL and the call
    // below serve functions of one and of two arguments.
    const TKarteiExprToken& x = *token.ArgumentExpTokens.front();
    const TKarteiExprToken& y = *token.ArgumentExpTokens.back();
    if (x.IsNull || y.IsNull) return AssignNull(token);

    const double value = entry->Function(FloatOf(x), FloatOf(y));
    // Invalid arguments show up as NaN or infinity in the result, so the domains needn't be
    // checked beforehand. ACOS(2) is NaN and becomes NULL by its row in the table; SQRT(-1) is NaN
    // too, but raises the error. A result too large for a double is treated likewise.
    if (std::isfinite(value)) return token.Value.Put<double>(value);
    if (entry->NullOutsideDomain) return AssignNull(token);
    RaiseError(KARTEI_SQLPARSE, {.Message = token.TokenLiteral + " has no result for its arguments",
                                 .Line = token.Line,
                                 .Column = token.Column});
}

void TKarteiExprEvaluator::EvaluateRand(TKarteiExprToken& token) const {
    static std::mutex mutex;
    static std::mt19937_64 generator(std::random_device{}());
    const TKarteiExprToken* range = token.GetArgumentExpToken(0);
    // Must happen before the lock is taken: the argument may contain RAND itself, and locking a
    // std::mutex twice in one thread is undefined and would typically hang.
    if (range) EvaluateArgument(token, 0);

    // All threads share the one generator, and drawing a number changes its state.
    const std::lock_guard lock(mutex);
    const double value = std::uniform_real_distribution<double>()(generator);
    // The random value is at least 0 and less than 1. A range of 6 therefore gives whole numbers
    // from 0 to 5, still as a double; a negative range gives 0, and a NULL range counts as none.
    token.Value.Put<double>(
        range && !range->IsNull ? std::floor(value * std::max(IntegerOf(*range), 0)) : value);
}

// Dates are stored as day numbers, times as milliseconds of the day and timestamps as doubles, the
// same forms that ExtractPart reads.
void TKarteiExprEvaluator::EvaluateCurrentTimeOrGUID(TKarteiExprToken& token) const {
    switch (token.TokenOperator) {
    case eoCURDATE:
        return token.Value.Put<std::int32_t>(DateTimeToDayNumber(Now()));
    case eoCURTIME:
        return token.Value.Put<std::int32_t>(DateTimeToMSecsOfDay(Now()));
    case eoCURTIMESTAMP:
        return token.Value.Put<double>(DateTimeToTimestamp(Now()));
    default:
        return token.SetText(NewGUIDText());
    }
}

// Evaluates only the value that is chosen.
void TKarteiExprEvaluator::EvaluateChoice(TKarteiExprToken& token) const {
    auto& arguments = token.ArgumentExpTokens;
    switch (token.TokenOperator) {
    case eoIF:
        return Assign(token, *arguments[IsTrue(EvaluateArgument(token, 0)) ? 1 : 2]);
    case eoIFNULL:
        // The token must have three arguments: the value to test, the result if it is NULL and the
        // result if it isn't.
        return Assign(token, *arguments[EvaluateArgument(token, 0).IsNull ? 1 : 2]);
    case eoCOALESCE:
        // Stops at the first argument that isn't NULL, so later ones aren't evaluated. If all are
        // NULL, the token keeps what the last assignment left.
        for (const auto& argument : arguments) {
            Assign(token, *argument);
            if (!argument->IsNull) return;
        }
        return;
    case eoNULLIF: {
        const TKarteiExprToken& value = EvaluateArgument(token, 0);
        // The third argument is no operand: it is a spare token that receives the result of the
        // comparison.
        EvaluateBinaryOperator(eoEQ, value, EvaluateArgument(token, 1), *arguments[2], FLocaleID);
        if (IsTrue(*arguments[2])) return AssignNull(token);
        return value.DataType == token.DataType ? token.CopyValue(value)
                                                : AssignExprValue(token, value, FLocaleID);
    }
    default: { // CASE
        // The first argument lists the conditions, the second the results at the same positions.
        // Conditions are evaluated in order up to the first true one. If none is true, the
        // position equals the number of conditions, so the list of results must have one more
        // entry for that case: with two conditions, the result at index 2.
        const auto& conditions = arguments[0]->ArgumentExpTokens;
        const auto found = std::find_if(conditions.begin(), conditions.end(), [&](const auto& c) {
            Evaluate(*c);
            return IsTrue(*c);
        });
        const auto position = static_cast<std::size_t>(found - conditions.begin());
        return Assign(token, *arguments[1]->ArgumentExpTokens[position]);
    }
    }
}

void TKarteiExprEvaluator::EvaluateTextSearch(TKarteiExprToken& token) const {
    const std::string_view words = EvaluateArgument(token, 0).Value.Text();
    const TKarteiExprToken& field = EvaluateArgument(token, 1);
    const std::string_view text = field.Value.Text();
    // The search is done by the data source of the second argument. If that has none, nothing is
    // found and the result is false or 0.
    TKarteiExprDataSource* source = field.DataSource;
    if (token.TokenOperator == eoTEXTSEARCH) {
        token.Value.Put<std::uint16_t>(
            source && source->TextSearch(field.FieldNumber, field.FieldName, words, text));
    } else {
        token.Value.Put<std::int32_t>(
            source ? source->TextOccurs(field.FieldNumber, field.FieldName, words, text) : 0);
    }
}

// Evaluates the source only now and then converts its value to the token's type. The choice
// functions depend on this: an argument that is never passed here or to EvaluateArgument stays
// unevaluated.
void TKarteiExprEvaluator::Assign(TKarteiExprToken& token, TKarteiExprToken& source) const {
    Evaluate(source);
    AssignExprValue(token, source, FLocaleID);
}

} // namespace kartei
