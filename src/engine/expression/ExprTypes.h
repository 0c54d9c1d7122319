// The types and operators of the nodes of an expression. PCs and database servers exchange these
// numbers with every filter, so none may change.
#pragma once

#include "engine/support/Types.h"

#include <bitset>
#include <cstdint>
#include <initializer_list>

namespace kartei {

enum TKarteiExprTokenType : std::uint8_t {
    etNULL = 0,
    etUNARY = 1,     // prefix operator; its operand is the left child
    etBINARY = 2,    // arithmetic, AND, OR, and comparisons as they are parsed
    etCOMPARE = 3,   // = or <> in a prepared filter; ignores case or compares only the start
    etEXTBINARY = 4, // LIKE, IN, BETWEEN; argument 0 is the tested value
    etFIELD = 5,     // column, "*" or sub-select
    etCONST = 6,     // also NULL and parameters
    etTUPLE = 7,
    etFUNC = 8
};

enum TKarteiExprOperator : std::uint8_t {
    eoNOTDEFINED = 0,
    eoISBLANK = 1,
    eoNOTBLANK = 2,
    eoEQ = 3, // also IS NULL: the right side is a NULL constant
    eoNE = 4,
    eoGT = 5,
    eoLT = 6,
    eoGE = 7,
    eoLE = 8,
    eoNOT = 9,
    eoAND = 10,
    eoOR = 11,
    eoTUPLE = 12,
    eoFIELD = 13,
    eoCONST = 14,
    eoMINUS = 15,
    eoPLUS = 16,
    eoADD = 17, // also joins texts
    eoSUB = 18,
    eoMUL = 19,
    eoDIV = 20,
    eoSUM = 21,
    eoRUNSUM = 22,
    eoCOUNT = 23,
    eoMIN = 24,
    eoMAX = 25,
    eoAVG = 26,
    eoSTDDEV = 27,
    eoLIKE = 28,
    eoIN = 29,
    eoSUBIN = 30,
    eoUPPER = 31,
    eoLOWER = 32,
    eoBETWEEN = 33,
    eoNOTBETWEEN = 34,
    eoNOTLIKE = 35,
    eoNOTIN = 36,
    eoNOTSUBIN = 37,
    eoSUBSTRING = 38,
    eoREPLACE = 39,
    eoPOS = 40,
    eoOCCURS = 41,
    eoTRIMLEADING = 42,
    eoTRIMTRAILING = 43,
    eoTRIMBOTH = 44,
    eoLENGTH = 45,
    eoLEFT = 46,
    eoRIGHT = 47,
    eoREPEAT = 48,
    eoCONCAT = 49,
    eoCAST = 50,
    eoEXTRACTYEAR = 51,
    eoEXTRACTMONTH = 52,
    eoEXTRACTWEEK = 53,
    eoEXTRACTDAY = 54,
    eoEXTRACTDAYOFWEEK = 55,
    eoEXTRACTDAYOFYEAR = 56,
    eoEXTRACTHOUR = 57,
    eoEXTRACTMINUTE = 58,
    eoEXTRACTSECOND = 59,
    eoEXTRACTMSECOND = 60,
    eoMSECSYEARS = 61,
    eoMSECSDAYS = 62,
    eoMSECSHOURS = 63,
    eoMSECSMINS = 64,
    eoMSECSSECS = 65,
    eoMSECSMSECS = 66,
    eoIF = 67,
    eoCOALESCE = 68,
    eoIFNULL = 69,
    eoABS = 70,
    eoROUND = 71,
    eoMOD = 72, // binary or a function
    eoACOS = 73,
    eoASIN = 74,
    eoATAN = 75,
    eoATAN2 = 76,
    eoCEILING = 77,
    eoCOS = 78,
    eoCOT = 79,
    eoDEGREES = 80,
    eoEXP = 81,
    eoFLOOR = 82,
    eoLOG = 83,
    eoLOG10 = 84,
    eoPI = 85,
    eoPOWER = 86,
    eoRADIANS = 87,
    eoRAND = 88,
    eoSIGN = 89,
    eoSIN = 90,
    eoSQRT = 91,
    eoTAN = 92,
    eoTRUNCATE = 93,
    eoTEXTSEARCH = 94,
    eoTEXTOCCURS = 95,
    eoLASTAUTOINC = 96,
    eoIDENTCURRENT = 97,
    eoCUSTOMFUNC = 98,
    eoCURDATE = 99,
    eoCURTIME = 100,
    eoCURTIMESTAMP = 101,
    eoCURGUID = 102,
    eoSUBEXISTS = 103,
    eoNOTSUBEXISTS = 104,
    eoNULLIF = 105,
    eoCASE = 106,       // argument 0 lists the conditions, argument 1 the results
    eoCASEOPTION = 107, // a condition for each WHEN
    eoCASERESULT = 108, // a value for each THEN, and one for ELSE
    eoLIST = 109
};

// How far indexes can answer a condition.
enum TKarteiOptimizeLevel : std::uint8_t { olNone = 0, olPartial = 1, olFull = 2 };
// Returns how far indexes can answer two conditions joined by AND or OR.
constexpr TKarteiOptimizeLevel EvaluateAndOptimizeLevels(TKarteiOptimizeLevel left,
                                                         TKarteiOptimizeLevel right) {
    return left == right ? left : olPartial;
}
constexpr TKarteiOptimizeLevel EvaluateOrOptimizeLevels(TKarteiOptimizeLevel left,
                                                        TKarteiOptimizeLevel right) {
    return left < right ? left : right;
}

// A set of codes, such as TKarteiDataTypeSet{dtDate, dtTimestamp}.
template <class TCode>
class TKarteiCodeSet {
public:
    TKarteiCodeSet(std::initializer_list<TCode> codes) {
        for (const TCode code : codes) FCodes.set(code);
    }
    static TKarteiCodeSet AllBut(std::initializer_list<TCode> codes) {
        TKarteiCodeSet set(codes);
        set.FCodes.flip();
        return set;
    }
    TKarteiCodeSet operator|(const TKarteiCodeSet& other) const {
        TKarteiCodeSet set(*this);
        set.FCodes |= other.FCodes;
        return set;
    }

    bool Contains(int code) const { return FCodes.test(static_cast<std::uint8_t>(code)); }

private:
    std::bitset<256> FCodes;
};
using TKarteiDataTypeSet = TKarteiCodeSet<TKarteiDataType>;
using TKarteiSubTypeSet = TKarteiCodeSet<TKarteiSubType>;
using TKarteiExprTokenTypeSet = TKarteiCodeSet<TKarteiExprTokenType>;

} // namespace kartei
