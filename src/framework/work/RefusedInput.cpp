#include "framework/work/RefusedInput.h"

#include "framework/work/BaseWork.h"

// There is one at most, for its box has held up everything else.
static QPointer<TBaseWorkForm> marked;

void MarkRefused(TBaseWorkForm& form, TZNGridColumn& column) {
    form.ClearFehler();
    form.SetSpalteFehler(column,
                         "Nicht uebernommen. Klicken Sie in die Zelle, die Sie meinen, oder "
                         "druecken Sie F2.");
    marked = &form;
}

void ForgetRefused(TBaseWorkForm& form) {
    if (marked != &form) return;
    marked = nullptr;
    form.ClearFehler();
}
