// Replaces the user in tests of rules without a window. Records all marks and questions.
//
//     TAnswers answers(false);                      // answers No to everything
//     EXPECT_EQ(answers.To([&] { CheckAndConfirmLaeufer(answers, …); }), "Jgg: …");
#pragma once

#include "base/Abort.h"
#include "framework/work/EingabeCheck.h"

class TAnswers : public IEingabeCheck {
public:
    explicit TAnswers(bool yes = true) : yes_(yes) {}

    // Runs the check and returns what it reported: "? question, Field: mark, ! refusal".
    template <class Check>
    QString To(const Check& check) {
        told_.clear();
        try {
            check();
        } catch (const EAbort&) {
            told_ += "aborted";
        }
        return told_.join(", ");
    }

    void SetFehler(const QString& field, const QString& text) override {
        told_ += field + ": " + text;
        isMarked_ = true;
    }
    void CheckFehler() override {
        if (std::exchange(isMarked_, false)) Abort();
    }
    bool Confirm(const QString& caption, const QString& text, bool) override {
        told_ += "? " + (caption.isEmpty() ? text : caption);
        return yes_;
    }
    [[noreturn]] void RejectAndAbort(const QString& text) override {
        told_ += "! " + text;
        Abort();
    }
    [[noreturn]] void FocusFieldAndAbort(const QString& field) override {
        told_ += "at " + field;
        Abort();
    }

private:
    bool yes_;
    bool isMarked_ = false;
    QStringList told_;
};
