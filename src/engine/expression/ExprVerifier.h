// Finds the columns of a parsed expression, checks that the types of all operands go together, and
// gives every node its type and size.
//
// On the way texts that are compared with dates become dates, and parameters take the type that
// their place asks for. Errors are raised with the parser's code and form.
#pragma once

#include "engine/expression/ExprScanner.h"
#include "engine/expression/ExprToken.h"
#include "engine/expression/ExprTypeRules.h"

#include <functional>
#include <string>
#include <string_view>

namespace kartei {

// Fills in the column's number, type, sub-type, size and decimals, and where it comes from. False
// for an unknown column.
using TKarteiVerifyFieldEvent = std::function<bool(TKarteiExprToken& fieldToken)>;

class TKarteiExprVerifier : public TKarteiExprErrorInfo {
public:
    TKarteiVerifyFieldEvent OnVerifyField;
    // Opens the table that LASTAUTOINC or IDENT_CURRENT names; only queries can.
    std::function<TKarteiExprDataSource*(std::string_view tableName)> OnAddExtraTable;

    // With transformBooleans a column or the like that stands where a condition belongs becomes
    // "column = TRUE"; the new node then takes its place, also as the root. Nothing is checked
    // about unknown types (of NULL and parameters) when they are allowed. With setupParameters each
    // parameter becomes a NULL of the type that it is compared with.
    void VerifyExpression(TKarteiExprTokenPtr& tree, bool transformBooleans, bool allowUnknownTypes,
                          bool setupParameters);

    // Single checks. They raise an error that says what was expected.
    void CheckTypes(const TKarteiExprToken& token, const TKarteiTypeRule& valid,
                    bool allowUnknownTypes) const;
    void CheckFamily(const TKarteiExprToken& token, TKarteiTypeFamily family,
                     bool allowUnknownTypes) const;
    void CheckArgumentTypes(TKarteiExprToken& reference, const TKarteiExprToken& argument,
                            bool allowUnknownTypes, bool setupParameters) const;
    void CheckTokenTypes(const TKarteiExprToken& token,
                         const TKarteiExprTokenTypeSet& valid) const; // etFIELD, etCONST

    // Size and decimals of a type that was given by its name, see ParseDataTypeExpression.
    void VerifyDataTypeToken(TKarteiExprToken& token) const;
    // Where the left one is a date, time or timestamp, the text constant on the right becomes one.
    void VerifyDateTimeLiteral(const TKarteiExprToken& left, TKarteiExprToken& right) const;

    [[noreturn]] void ExpectedTypesError(const TKarteiExprToken& token,
                                         const TKarteiTypeRule& valid) const;
    [[noreturn]] void ExpectedTokenTypesError(const TKarteiExprToken& token,
                                              const TKarteiExprTokenTypeSet& valid) const;
    [[noreturn]] void ExpectedExpressionError(const TKarteiExprToken& token,
                                              std::string_view expected) const;
    // Points at the token's last operand.
    [[noreturn]] void GeneralError(const TKarteiExprToken& token, const std::string& message) const;
    [[noreturn]] void GeneralError(int line, int column, const std::string& message) const;

private:
    struct TOptions {
        bool TransformBooleans;
        bool AllowUnknownTypes;
        bool SetupParameters;
    };

    void Verify(TKarteiExprTokenPtr& token, TKarteiExprToken* upper, const TOptions& options);
    void VerifyArguments(TKarteiExprToken& token, const TOptions& options);
    void VerifyUnary(TKarteiExprToken& token, const TOptions& options);
    void VerifyBinary(TKarteiExprToken& token, const TOptions& options);
    void VerifyPredicate(TKarteiExprToken& token, const TOptions& options);
    void VerifyColumn(TKarteiExprToken& token) const;
    void CompareWithTrue(TKarteiExprTokenPtr& token) const;

    void VerifyFunction(TKarteiExprToken& token, const TOptions& options);
    void VerifySimpleFunction(TKarteiExprToken& token, const TOptions& options);
    void VerifyFunctionArgument(TKarteiExprToken& argument, char kind,
                                const TOptions& options) const;
    void VerifyAggregate(TKarteiExprToken& token, const TOptions& options);
    void VerifyCast(TKarteiExprToken& token, const TOptions& options);
    void VerifyCustomFunction(TKarteiExprToken& token, const TOptions& options);
    // The arguments from the first one on must go together; the result can hold any of them.
    void VerifyFamily(TKarteiExprToken& token, std::size_t first, const char* name,
                      const TOptions& options) const;
    void ReadDateTimeText(TKarteiExprToken& token) const;

    void CheckOperands(TKarteiExprOperator op, TKarteiExprToken& left, TKarteiExprToken& right,
                       const TOptions& options) const;
    void CheckBinaryParamTypes(TKarteiExprToken& left, TKarteiExprToken& right) const;
    void SetBinaryResult(TKarteiExprToken& token, const TKarteiExprToken& left,
                         const TKarteiExprToken& right) const;
    int VerifyLength(const TKarteiExprToken& token, int bytesEach) const;
    int ConstantNumber(const TKarteiExprToken& token) const;
};

} // namespace kartei
