// Finds the columns of a parsed expression, checks the types of all operands, and sets the type and
// size of every node.
//
// Converts texts that are compared with dates to dates, and gives parameters the type that their
// place requires. Errors have the code and form of the parser's.
#pragma once

#include "engine/expression/ExprScanner.h"
#include "engine/expression/ExprToken.h"
#include "engine/expression/ExprTypeRules.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace kartei {

// Sets the column's number, type, sub-type, size, decimals and data source. Returns false if the
// column is unknown.
using TKarteiVerifyFieldEvent = std::function<bool(TKarteiExprToken& fieldToken)>;

class TKarteiExprVerifier : public TKarteiExprErrorInfo {
public:
    TKarteiVerifyFieldEvent OnVerifyField;
    // Opens the table that LASTAUTOINC or IDENT_CURRENT names. Only queries set it.
    std::function<TKarteiExprDataSource*(std::string_view tableName)> OnAddExtraTable;

    // - transformBooleans: where a condition is required, a column or other value becomes "column =
    //   TRUE". This may replace the root of `tree`.
    // - allowUnknownTypes: NULL and parameters, whose types are unknown, aren't checked.
    // - setupParameters: each parameter becomes a NULL of the type that it is compared with.
    void VerifyExpression(TKarteiExprTokenPtr& tree, bool transformBooleans, bool allowUnknownTypes,
                          bool setupParameters);

    // These checks throw an error that says what was expected.
    void CheckTypes(const TKarteiExprToken& token, const TKarteiTypeRule& valid,
                    bool allowUnknownTypes) const;
    void CheckFamily(const TKarteiExprToken& token, TKarteiTypeFamily family,
                     bool allowUnknownTypes) const;
    void CheckArgumentTypes(TKarteiExprToken& reference, const TKarteiExprToken& argument,
                            bool allowUnknownTypes, bool setupParameters) const;
    void CheckTokenTypes(const TKarteiExprToken& token,
                         const TKarteiExprTokenTypeSet& valid) const; // etFIELD, etCONST

    // Sets the size and decimals of a type that ParseDataTypeExpression has parsed.
    void VerifyDataTypeToken(TKarteiExprToken& token) const;
    // If `left` is a date, time or timestamp, converts a text constant on the right to that type.
    void VerifyDateTimeLiteral(const TKarteiExprToken& left, TKarteiExprToken& right) const;

    [[noreturn]] void ExpectedTypesError(const TKarteiExprToken& token,
                                         const TKarteiTypeRule& valid) const;
    [[noreturn]] void ExpectedTokenTypesError(const TKarteiExprToken& token,
                                              const TKarteiExprTokenTypeSet& valid) const;
    [[noreturn]] void ExpectedExpressionError(const TKarteiExprToken& token,
                                              std::string_view expected) const;
    // The error's position is that of the token's last operand.
    [[noreturn]] void GeneralError(const TKarteiExprToken& token, const std::string& message) const;
    [[noreturn]] void GeneralError(int line, int column, const std::string& message) const;

private:
    struct TOptions {
        bool TransformBooleans;
        bool AllowUnknownTypes;
        bool SetupParameters;
    };

    void Verify(TKarteiExprTokenPtr& token, TKarteiExprToken* upper, const TOptions& options);
    void VerifyEachArgument(TKarteiExprToken& token, const TOptions& options);
    void VerifyUnary(TKarteiExprToken& token, const TOptions& options);
    void VerifyBinary(TKarteiExprToken& token, const TOptions& options);
    void VerifyPredicate(TKarteiExprToken& token, const TOptions& options);
    void VerifyColumn(TKarteiExprToken& token) const;
    void WrapInTrueComparison(TKarteiExprTokenPtr& token) const;

    void VerifyFunction(TKarteiExprToken& token, const TOptions& options);
    void VerifySimpleFunction(TKarteiExprToken& token, const TOptions& options);
    void VerifyFunctionArgument(TKarteiExprToken& argument, char kind,
                                const TOptions& options) const;
    void VerifyAggregate(TKarteiExprToken& token, const TOptions& options);
    void VerifyCast(TKarteiExprToken& token, const TOptions& options);
    void VerifyCustomFunction(TKarteiExprToken& token, const TOptions& options);
    // Checks that the arguments from `first` on have matching types. Gives the token a type that
    // can hold any of them.
    void SetTypeFromArguments(TKarteiExprToken& token, std::size_t first, const char* name,
                              const TOptions& options) const;
    void TryConvertToDateTime(TKarteiExprToken& token) const;

    void CheckAndConvertOperands(TKarteiExprOperator op, TKarteiExprToken& left,
                                 TKarteiExprToken& right, const TOptions& options) const;
    void CheckBinaryParamTypes(TKarteiExprToken& left, TKarteiExprToken& right) const;
    void SetBinaryResultType(TKarteiExprToken& token, const TKarteiExprToken& left,
                             const TKarteiExprToken& right) const;
    int VerifyLengthArgument(const TKarteiExprToken& token, int bytesEach) const;
    std::optional<int> CheckIntegerAndFindConstant(const TKarteiExprToken& token) const;
};

} // namespace kartei
