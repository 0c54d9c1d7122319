// Which class of a competition or an archive the line of an import means, and what it may be
// called. What is refused raises ERejected (ImportLine.h).
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

// How every line of a class begins, behind its empty field.
struct TKatKey {
    // With the names as the table would hold them. One that is missing stays as the class with this
    // number has it, if wanted, else it is "IMP12".
    TKatKey(const TImportLine& line, TDataSet& katDB, bool keepsNames = false);

    int KatNr;
    QString KatKurz, KatLang;
    bool IsRenamed = false; // one of them isn't the line's
};

// The number that the class has so far, and the table stands on it; none for a new one. A short
// name that another class has is replaced: "IMP12 H21".
std::optional<int> MatchKat(TDataSet& katDB, const TImportHandler& settings, TKatKey& kat);

// The number of the class type with this name, in any letter case; Null for an empty name. A new
// one is made, and its name added to the list.
QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames);
