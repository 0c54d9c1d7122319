// Lets the rules for entries mark the columns of a view, and ask questions in message boxes.
#pragma once

#include "framework/work/BaseWork.h"
#include "framework/work/EingabeCheck.h"

class TSpaltenCheck : public IEingabeCheck {
public:
    TSpaltenCheck(TBaseWorkForm& form, TZNGridView& view) : form_(form), view_(view) {}

    void SetFehler(const QString& field, const QString& text) override;
    void CheckFehler() override;
    bool Confirm(const QString& caption, const QString& text, bool beep = true) override;
    bool FrageNein(const QString& caption, const QString& text) override;
    [[noreturn]] void RejectAndAbort(const QString& text) override;
    [[noreturn]] void FocusFieldAndAbort(const QString& field) override;

private:
    TBaseWorkForm& form_;
    TZNGridView& view_;
};
