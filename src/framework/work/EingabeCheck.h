// Whom the rules of entries tell what is wrong with a record, and ask.
//
// Rules work on datasets and know no window. They mark fields, and CheckFehler ends the save when
// they did. The entry window puts the marks at its columns and asks in boxes; imports answer by
// themselves and note the marks.
#pragma once

#include "tables/dataset/Dataset.h"

class IEingabeCheck {
public:
    // Texts are native, here and below.
    virtual void SetFehler(const QString& field, const QString& text) = 0;
    // Goes to the first mark and aborts; nothing without one.
    virtual void CheckFehler() = 0;

    // Without a caption it is the window's.
    virtual bool Confirm(const QString& caption, const QString& text, bool beep = true) = 0;
    // Without a beep, and No is the usual answer.
    virtual bool FrageNein(const QString& caption, const QString& text) {
        return Confirm(caption, text, false);
    }
    // Says why not, and aborts.
    [[noreturn]] virtual void RejectAndAbort(const QString& text) = 0;
    // The user wants to change the field first.
    [[noreturn]] virtual void FocusFieldAndAbort(const QString& field) = 0;

    // Marks those fields of the active record that are empty: "KatNr;KatKurz".
    void CheckEingabe(const TDataSet& table, const QString& fields);

protected:
    ~IEingabeCheck() = default;
};
