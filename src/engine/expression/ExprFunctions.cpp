/*
 * Maps the words of the built-in functions to their operators, argument forms and result types,
 * and answers questions about them from one constant table. The parser looks up a word here and
 * lets the row's form guide it through the arguments. For TRIM and EXTRACT it then asks for the
 * keywords that select the final operator. The smallest number of arguments is derived from the
 * same forms, so a changed form changes the syntax and the count together.
 */
#include "engine/expression/ExprFunctions.h"

#include "engine/expression/ExprTree.h"
#include "engine/support/text/LocaleText.h"

#include <algorithm>

namespace kartei {

namespace {

// Several words may share an operator, as LOWER and LCASE do. Their forms must then require the
// same number of arguments, because RequiredArgumentCount looks only at the first row of an
// operator. TRIM with "w p FROM a" and LTRIM with "b a" both come to 2. A row without a data type
// leaves the result type to the verifier.
const TKarteiExprFunction functions[] = {
    {"SUM", eoSUM, "a"},
    {"RUNSUM", eoRUNSUM, "a"},
    {"AVG", eoAVG, "a"},
    {"STDDEV", eoSTDDEV, "a"},
    {"MIN", eoMIN, "a"},
    {"MAX", eoMAX, "a"},
    {"COUNT", eoCOUNT, "c"},
    {"LIST", eoLIST, "a [ , a"},
    {"LOWER", eoLOWER, "a", dtString},
    {"LCASE", eoLOWER, "a", dtString},
    {"UPPER", eoUPPER, "a", dtString},
    {"UCASE", eoUPPER, "a", dtString},
    {"LEFT", eoLEFT, "a FOR a", dtString},
    {"RIGHT", eoRIGHT, "a FOR a", dtString},
    {"REPEAT", eoREPEAT, "a FOR a", dtString},
    {"CONCAT", eoCONCAT, "a WITH a", dtString},
    {"LENGTH", eoLENGTH, "a", dtInteger},
    {"SUBSTRING", eoSUBSTRING, "a FROM a [ FOR a", dtString},
    {"REPLACE", eoREPLACE, "a WITH a IN a", dtString}, // search, replacement, text
    {"POS", eoPOS, "a IN a", dtInteger},
    {"POSITION", eoPOS, "a IN a", dtInteger},
    {"OCCURS", eoOCCURS, "a IN a", dtInteger},
    {"CAST", eoCAST, "e AS t"},
    {"TRIM", eoTRIMLEADING, "w p FROM a", dtString},
    {"ALLTRIM", eoTRIMBOTH, "b a", dtString},
    {"LTRIM", eoTRIMLEADING, "b a", dtString},
    {"RTRIM", eoTRIMTRAILING, "b a", dtString},
    {"EXTRACT", eoEXTRACTYEAR, "w FROM a", dtInteger},
    {"YEARSFROMMSECS", eoMSECSYEARS, "a", dtInteger},
    {"DAYSFROMMSECS", eoMSECSDAYS, "a", dtInteger},
    {"HOURSFROMMSECS", eoMSECSHOURS, "a", dtInteger},
    {"MINSFROMMSECS", eoMSECSMINS, "a", dtInteger},
    {"SECSFROMMSECS", eoMSECSSECS, "a", dtInteger},
    {"MSECSFROMMSECS", eoMSECSMSECS, "a", dtInteger},
    {"ABS", eoABS, "a"},
    {"ROUND", eoROUND, "a [ TO p"},
    {"MOD", eoMOD, "a , a"},
    {"ACOS", eoACOS, "a", dtFloat},
    {"ASIN", eoASIN, "a", dtFloat},
    {"ATAN", eoATAN, "a", dtFloat},
    {"COS", eoCOS, "a", dtFloat},
    {"COT", eoCOT, "a", dtFloat},
    {"DEGREES", eoDEGREES, "a", dtFloat},
    {"EXP", eoEXP, "a", dtFloat},
    {"LOG", eoLOG, "a", dtFloat},
    {"LOG10", eoLOG10, "a", dtFloat},
    {"RADIANS", eoRADIANS, "a", dtFloat},
    {"SIN", eoSIN, "a", dtFloat},
    {"SQRT", eoSQRT, "a", dtFloat},
    {"TAN", eoTAN, "a", dtFloat},
    {"ATAN2", eoATAN2, "a , a", dtFloat},
    {"CEILING", eoCEILING, "a", dtLargeInt},
    {"CEIL", eoCEILING, "a", dtLargeInt},
    {"FLOOR", eoFLOOR, "a", dtLargeInt},
    {"PI", eoPI, nullptr, dtFloat},
    {"POWER", eoPOWER, "a TO a", dtFloat},
    {"RAND", eoRAND, nullptr, dtFloat}, // or (n) or (RANGE n)
    {"SIGN", eoSIGN, "a", dtInteger},
    {"TRUNCATE", eoTRUNCATE, "a [ TO p"},
    {"TRUNC", eoTRUNCATE, "a [ TO p"},
    {"IF", eoIF, "x THEN x ELSE x"},
    {"IFNULL", eoIFNULL, "e THEN e ELSE e"},
    {"NULLIF", eoNULLIF, "e , e"},
    {"CASE", eoCASE, nullptr}, // has no parentheses
    {"COALESCE", eoCOALESCE, "e ..."},
    {"TEXTSEARCH", eoTEXTSEARCH, "a IN p", dtBoolean}, // words, column
    {"TEXTOCCURS", eoTEXTOCCURS, "a IN p", dtWord},
    {"LASTAUTOINC", eoLASTAUTOINC, "p", dtInteger},
    {"IDENT_CURRENT", eoIDENTCURRENT, "p", dtInteger},
    {"CURRENT_DATE", eoCURDATE, nullptr, dtDate},
    {"CURRENT_TIME", eoCURTIME, nullptr, dtTime},
    {"CURRENT_TIMESTAMP", eoCURTIMESTAMP, nullptr, dtTimestamp},
    {"CURRENT_GUID", eoCURGUID, nullptr, dtString, subGUID},
};

// The position of a word is its distance from the first operator of the group, so these lists must
// follow the order of the enumerators.
const char* const trimWords[] = {"LEADING", "TRAILING", "BOTH"};
const char* const extractWords[] = {"YEAR",      "MONTH", "WEEK",   "DAY",    "DAYOFWEEK",
                                    "DAYOFYEAR", "HOUR",  "MINUTE", "SECOND", "MSECOND"};

// Counts the argument letters before the optional part. 't' and 'w' are left out because they
// change the function's token and add no argument, whereas 'b' does add one. "a FROM a [ FOR a"
// gives 2 and "e AS t" gives 1. Without a "[", find returns npos and the whole form is counted.
std::size_t RequiredExpressionCount(std::string_view form) {
    form = form.substr(0, form.find('['));
    return static_cast<std::size_t>(std::count_if(form.begin(), form.end(), [](char c) {
        return c >= 'a' && c <= 'z' && c != 't' && c != 'w';
    }));
}

} // namespace

// Ignores case. The result points into the constant table and stays valid; it is null for a word
// that is not a built-in function.
const TKarteiExprFunction* FindExprFunction(std::string_view word) {
    const auto* found =
        std::find_if(std::begin(functions), std::end(functions), [&](const TKarteiExprFunction& f) {
            return CompareTextNoCase(word, f.Word) == 0;
        });
    return found == std::end(functions) ? nullptr : found;
}

// Accepts any operator of a group, not just its first. firstOperator is set only if words are
// returned; for other operators the span is empty and the variable keeps its value.
std::span<const char* const> ExprFirstArgumentKeywords(TKarteiExprOperator op,
                                                       TKarteiExprOperator& firstOperator) {
    if (op >= eoTRIMLEADING && op <= eoTRIMBOTH) {
        firstOperator = eoTRIMLEADING;
        return trimWords;
    }
    if (op >= eoEXTRACTYEAR && op <= eoEXTRACTMSECOND) {
        firstOperator = eoEXTRACTYEAR;
        return extractWords;
    }
    return {};
}

// A word that is unknown and a function that is no aggregate, such as ABS, both give eoNOTDEFINED.
TKarteiExprOperator AggregateNameToOperator(std::string_view name) {
    const TKarteiExprFunction* function = FindExprFunction(name);
    return function && IsAggregateOperator(function->Operator) ? function->Operator : eoNOTDEFINED;
}

// Gives the least number of arguments that a node must have. The switch covers predicates, which
// have no row in the table, and functions whose finished node differs from their form.
std::size_t RequiredArgumentCount(TKarteiExprOperator op) {
    switch (op) {
    case eoIN:
    case eoNOTIN:
        // Only the value is required, as EvaluateIn copes with an empty list.
        return 1;
    case eoLIKE:
    case eoNOTLIKE:
    case eoSUBIN:
    case eoNOTSUBIN:
    case eoCASE:
        // LIKE can do without its escape character. CASE has two children however many WHEN
        // branches there are: the tests and the results.
        return 2;
    case eoBETWEEN:
    case eoNOTBETWEEN:
    case eoNULLIF: // the verifier adds a third argument for the comparison's result
        return 3;
    default:
        break;
    }
    // The table has a row only for eoEXTRACTYEAR. Without this line the other parts, such as
    // eoEXTRACTMONTH, would not be found and would give 0.
    if (op >= eoEXTRACTYEAR && op <= eoEXTRACTMSECOND) return 1;
    const auto* found = std::find_if(std::begin(functions), std::end(functions),
                                     [&](const auto& f) { return f.Operator == op; });
    // A function without a form requires nothing, which also holds for RAND with its optional
    // argument.
    return found == std::end(functions) || !found->Form ? 0 : RequiredExpressionCount(found->Form);
}

} // namespace kartei
