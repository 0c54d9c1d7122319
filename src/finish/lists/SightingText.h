// How lists say where and when a runner was seen: "11:23:10 Posten 47 (Bruecke)". Where its day or
// clock is in doubt, it is told as the clock had it: "Sa 26.12. 09:58 ? Check".
#pragma once

#include "finish/checks/Sightings.h"
#include "reports/window/ListFields.h"

class TSightingText {
public:
    explicit TSightingText(const TQVWKDaten& wk); // reads the names of the radio controls

    QString operator()(const TSighting& seen, const TListStyle& style) const;

private:
    QHash<int, QString> controls_; // by code
};
