#include "startlists/rules/StartPlan.h"

#include "data/rules/LegResult.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

int DefaultVakant(int teams, int value, TVakantUnit unit) {
    if (unit == vuCount || value <= 0) return value;
    const auto [whole, rest] = std::div(teams * value, 100);
    const bool isUp = rest > 50 || (rest == 50 && whole % 2 == 1);
    return std::max(1, whole + (isUp ? 1 : 0));
}

void SetStartZ1(TKarteiTable& katDB, int startZ1, std::optional<int> vakant) {
    const TKatStartChange change(katDB);
    TTableTransaction transaction(katDB);
    katDB.Edit();
    katDB.FieldByName(Kat::StartZ1).SetValue(startZ1);
    if (vakant) katDB.FieldByName(Kat::Vakant).SetValue(*vakant);
    katDB.Post();
    transaction.Commit();
    change.Tell();
}

void MoveStartZ1(TKarteiTable& katDB, int from, int to) {
    if (from == to) return;
    TTableTransaction transaction(katDB);
    while (katDB.Locate(Kat::StartZ1, from)) SetStartZ1(katDB, to);
    transaction.Commit();
}
