// Proposes, checks and creates the folder of a new competition or archive.
#pragma once

#include "data/competition/DatenVerz.h"

#include <functional>

class TBaseDlgForm;
class TZNTextEdit;

class TNewWKVerz {
public:
    TNewWKVerz(TBaseDlgForm& dialog, const TDataKind& art, TZNTextEdit& ordner)
        : dialog_(dialog), art_(art), ordner_(ordner) {}

    void ProposeName(const QString& bez); // until the user types another name

    // Call this in ValidateData. Checks the folder's name, and lets `checkOthers` check the other
    // fields. If the folder exists, asks whether to overwrite it. Throws EAbort if a check fails or
    // the user declines.
    void CheckAndConfirmOverwrite(const std::function<void()>& checkOthers);
    // Call this in SaveData. Creates the tables in the folder that CheckAndConfirmOverwrite() has
    // accepted, and stores it as the last one used. On failure, deletes the folder if it is new.
    void Create(const std::function<void(const QString& verz)>& createTables);

private:
    TBaseDlgForm& dialog_;
    const TDataKind& art_;
    TZNTextEdit& ordner_;
    QString proposed_;
    QString verz_;
};
