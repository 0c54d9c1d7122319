// Handles the folder of a new competition or archive in the dialog that creates it. Proposes a name
// for the folder, checks it, and deletes tables that are already there.
#pragma once

#include "data/competition/DatenVerz.h"

#include <functional>

class TBaseDlgForm;
class TZNTextEdit;

class TNewWKVerz {
public:
    // `ordner` is the input control for the name of the folder within the present root folder.
    TNewWKVerz(TBaseDlgForm& dialog, const TDataKind& art, TZNTextEdit& ordner)
        : dialog_(dialog), art_(art), ordner_(ordner) {}

    void ProposeName(const QString& bez); // until the user types another name

    // Call this in ValidateData. Marks errors, asks the user, and throws EAbort if the folder can't
    // be used. checkOthers checks the dialog's other fields before the user is asked.
    void Check(const std::function<void()>& checkOthers);
    // Call this in SaveData. Creates the tables in the checked folder, which is the current one
    // afterwards. If that fails, deletes the folder again, unless it existed before.
    void Create(const std::function<void(const QString& verz)>& createTables);

private:
    TBaseDlgForm& dialog_;
    const TDataKind& art_;
    TZNTextEdit& ordner_;
    QString proposed_;
    QString verz_;
};
