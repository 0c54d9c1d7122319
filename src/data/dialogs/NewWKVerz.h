// The folder of a new competition or archive, in the dialog that makes it: its name follows what
// people call the new one, is checked, and is cleared of what it held.
#pragma once

#include "data/competition/DatenVerz.h"

#include <functional>

class TBaseDlgForm;
class TZNTextEdit;

class TNewWKVerz {
public:
    // The edit has the folder's name within the present root folder.
    TNewWKVerz(TBaseDlgForm& dialog, const TDataKind& art, TZNTextEdit& ordner)
        : dialog_(dialog), art_(art), ordner_(ordner) {}

    void ProposeName(const QString& bez); // until the user gives the folder a name of its own

    // For ValidateData: marks, asks and aborts. The dialog's other fields are checked in between.
    void Check(const std::function<void()>& checkOthers);
    // For SaveData: has the tables made in the checked folder, which is the present one afterwards.
    // When that fails, a folder that wasn't there goes again.
    void Create(const std::function<void(const QString& verz)>& createTables);

private:
    TBaseDlgForm& dialog_;
    const TDataKind& art_;
    TZNTextEdit& ordner_;
    QString proposed_;
    QString verz_;
};
