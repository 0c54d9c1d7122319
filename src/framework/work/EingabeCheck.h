// The interface through which the rules for entries report errors in a record and ask questions.
//
// The rules work on datasets and know no window. They mark fields, and CheckFehler() ends the save
// if there are marks. The entry window marks its columns and asks in message boxes. Imports answer
// by themselves and collect the marks.
#pragma once

#include "tables/dataset/Dataset.h"

class IEingabeCheck {
public:
    // The texts of all functions are native.
    virtual void SetFehler(const QString& field, const QString& text) = 0;
    // Goes to the first mark and throws EAbort. Does nothing if there is no mark.
    virtual void CheckFehler() = 0;

    // An empty caption stands for the title of the window.
    virtual bool Confirm(const QString& caption, const QString& text, bool beep = true) = 0;
    // Asks without a beep, with No as the default answer.
    virtual bool FrageNein(const QString& caption, const QString& text) {
        return Confirm(caption, text, false);
    }
    // Shows why the record is rejected, and throws EAbort.
    [[noreturn]] virtual void RejectAndAbort(const QString& text) = 0;
    // Moves the focus to a field that the user wants to change first, and throws EAbort.
    [[noreturn]] virtual void FocusFieldAndAbort(const QString& field) = 0;

    // Marks the fields of the current record that are empty. `fields` is a list such as
    // "KatNr;KatKurz".
    void CheckEingabe(const TDataSet& table, const QString& fields);

protected:
    ~IEingabeCheck() = default;
};
