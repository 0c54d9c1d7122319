// Whom the runners of a list mean, on legs that several run. People change their records there, as
// soon as another one counts for the team (data/rules/Strecken.h), so a list finds the person and
// not the record: first all whom name, card, id or a part of the name tells, and then the others by
// the places that the list gives them, on those that are left.
#pragma once

#include "data/rules/Strecken.h"
#include "entries/import/TeamImport.h"

// Somebody who is here.
struct TRunnerHere : TLaeufer {
    int LNr;
    QString DBIdNr, IOFIdNr;

    static const QStringList Fields;
    static TRunnerHere Of(const std::function<QVariant(int field)>& value); // those of Fields
};

// Gives the runners of a team's line, with texts as they are stored, the places of those whom they
// mean in their team. Who counts for it is found in the leg's own record.
void KeepPlaces(std::span<TRunnerFields> runners, std::vector<TRunnerHere> here);
