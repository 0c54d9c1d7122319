#pragma once

#include "framework/basics/ZNML.h"
#include "framework/controls/edits/ZNCustomEdit.h"

class TZNSpinEdit : public TZNCustomEdit, public IMLTexts {
public:
    explicit TZNSpinEdit(QWidget* parent = nullptr);

    void SetRange(double min, double max, double increment = 1); // the default is 0 to 100
    double MinValue() const { return min_; }
    double MaxValue() const { return max_; }

    double Value() const; // also while it is being typed; the minimum if the edit is empty
    int IntValue() const { return qRound(Value()); }
    void SetValue(double value);
    void Step(int count); // adds `count` increments

    bool IsFloat = false; // with two decimals; otherwise whole numbers
    // Allows changes only by the buttons and the arrow keys.
    void SetStepOnly(bool stepOnly);

    // Sets a word beside the number: "Strecke 3", "100 %". MLTranslateForm translates it.
    void SetWordBesideNumber(const QString& word, bool behind = false);
    // Shows both buttons at the right, one above the other, instead of one at each end.
    void SetButtonsStacked(bool stacked);

    TEvent<> OnLeftButtonClick; // called after the step
    TEvent<> OnRightButtonClick;

    void ClearValue() override;
    void ShowValue() override;
    std::vector<Text> MLTexts() override;

protected:
    QChar MapTypedChar(QChar c) const override;
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QString DisplayText() const override;
    void AlignButtons() override;
    bool ShowsDisplayText() const override { return stepOnly_ || !hasFocus(); }
    bool ReadOnly() const override { return isReadOnly() && !stepOnly_; }
    void KeyPressEvent(QKeyEvent* e) override;

private:
    double min_ = 0, max_ = 100, increment_ = 1;
    double value_ = 0;
    QString word_;
    bool isWordBehind_ = false;
    bool stepOnly_ = false;
    bool upDown_ = false;
};
