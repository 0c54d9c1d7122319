// The interface through which the rules for entries report errors in a record and ask questions.
//
// The rules mark wrong fields, and CheckFehler() aborts the save if there are any. The entry window
// marks its columns and asks in message boxes. Imports collect the marks and answer by themselves.
#pragma once

#include "tables/dataset/Dataset.h"

class IEingabeCheck {
public:
    // Marks a field as wrong. Pass untranslated texts to all functions.
    virtual void SetFehler(const QString& field, const QString& text) = 0;
    // If fields are marked as wrong, goes to the first one and throws EAbort.
    virtual void CheckFehler() = 0;

    // An empty caption stands for the title of the window.
    virtual bool Confirm(const QString& caption, const QString& text, bool beep = true) = 0;
    // Asks without a beep, with No as the default answer.
    virtual bool FrageNein(const QString& caption, const QString& text) {
        return Confirm(caption, text, false);
    }
    [[noreturn]] virtual void RejectAndAbort(const QString& text) = 0;
    // Focuses a field that the user wants to correct before the record is saved, and throws EAbort.
    [[noreturn]] virtual void FocusFieldAndAbort(const QString& field) = 0;

    // Marks those of the fields that are empty. `fields` is a list such as "KatNr;KatKurz".
    void CheckEingabe(const TDataSet& table, const QString& fields);

protected:
    ~IEingabeCheck() = default;
};
