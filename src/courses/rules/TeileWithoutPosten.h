// Finds course parts that occur in runners' forkings but have no controls. Only warn of them, since
// a fork may be empty on purpose. Ignores courses without any control.
//
//     TTeileWithoutPosten leer(bahnen, bahnTeilDB);
//     for (…) leer.Add(kat, laeufer); // every team
//     leer.Names();
#pragma once

#include "courses/rules/BahnDefs.h"
#include "data/rules/courses/StaffelKombis.h"

#include <set>

class TTeileWithoutPosten {
public:
    // Both parameters must outlive the object.
    TTeileWithoutPosten(const TBahnDefs& bahnen, TDataSet& bahnTeilDB);

    void Add(const TKatBahnen& kat, const TLaeuferKombis& laeufer);
    QStringList Names() const; // "1 Lang 2B", "3 Kurz #2"

    // German, not translated
    static constexpr auto WarningText = "Teilbahnen ohne Posten, die jemand laeuft";

private:
    using TTeil = std::tuple<int, int, QString>; // course, part and variant

    const TBahnDefs& bahnen_;
    TDataSet& bahnTeilDB_;
    std::set<TTeil> withoutPosten_, found_;
    std::set<std::tuple<int, int, QString>> checkedKombis_; // forkings as course, TbNr and Var
};
