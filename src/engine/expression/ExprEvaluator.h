// Implements EvaluateExprTokens. There is one evaluator for each record.
#pragma once

#include "engine/expression/Evaluation.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace kartei {

// A whole number is true unless it is 0.
bool IsTrue(const TKarteiExprToken& token);

// Evaluates a tree from the leaves up, with each result stored in the node itself. The methods are
// const because the evaluator does not change, though the tokens do. As the values live in the
// nodes, one tree can't be evaluated for two records at the same time.
class TKarteiExprEvaluator {
public:
    TKarteiExprEvaluator(const std::uint8_t* recordData, int localeID,
                         const TKarteiEvaluateFieldEvent& onField)
        : FRecordData(recordData), FLocaleID(localeID), FOnField(onField) {}

    // The entry point and also the recursive step: the other methods call it for a child before
    // they read the child's value.
    void Evaluate(TKarteiExprToken& token) const;

private:
    void EvaluateField(TKarteiExprToken& token) const;
    void EvaluateBinary(TKarteiExprToken& token) const;
    void EvaluateCompare(TKarteiExprToken& token) const;
    void EvaluatePredicate(TKarteiExprToken& token) const;
    // These four return the bare answer; EvaluatePredicate negates it for the NOT forms and stores
    // it.
    bool EvaluateLike(TKarteiExprToken& token) const;
    bool EvaluateIn(TKarteiExprToken& token) const;
    bool EvaluateBetween(TKarteiExprToken& token) const;
    bool EvaluateInWithSubSelect(TKarteiExprToken& token) const;

    TKarteiExprToken& EvaluateArgument(TKarteiExprToken& token, std::size_t index) const;
    void EvaluateArguments(TKarteiExprToken& token) const;

    // In FunctionEvaluation.cpp.
    void EvaluateFunction(TKarteiExprToken& token) const;
    void EvaluateCaseChange(TKarteiExprToken& token) const;
    void EvaluateTextPart(TKarteiExprToken& token) const;
    void EvaluateRepeat(TKarteiExprToken& token) const;
    void EvaluateReplace(TKarteiExprToken& token) const;
    void EvaluatePosOccursOrLength(TKarteiExprToken& token) const;
    void EvaluateDurationPart(TKarteiExprToken& token) const;
    void EvaluateRoundingOrSign(TKarteiExprToken& token) const;
    void EvaluateMathematical(TKarteiExprToken& token) const;
    void EvaluateRand(TKarteiExprToken& token) const;
    void EvaluateCurrentTimeOrGUID(TKarteiExprToken& token) const;
    void EvaluateChoice(TKarteiExprToken& token) const;
    void EvaluateTextSearch(TKarteiExprToken& token) const;
    void Assign(TKarteiExprToken& token, TKarteiExprToken& source) const;

    // In CustomFunctionCall.cpp.
    void CallCustomFunction(TKarteiExprToken& token) const;

    // Not owned and not read here, only handed to FOnField for each column.
    const std::uint8_t* FRecordData;
    int FLocaleID;
    // A reference to the caller's function, which must outlive the evaluator. It may be empty if
    // the expression has no columns.
    const TKarteiEvaluateFieldEvent& FOnField;
};

} // namespace kartei
