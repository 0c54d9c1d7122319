// Formats where and when a runner was seen, e.g. "11:23:10 Posten 47 (Bruecke)". If the day or the
// clock is in doubt, shows the date and time of the device's clock: "Sa 26.12. 09:58 ? Check".
#pragma once

#include "finish/checks/Sightings.h"
#include "reports/window/ListFields.h"

class TSightingText {
public:
    explicit TSightingText(const TQVWKDaten& wk); // reads the names of the radio controls

    QString operator()(const TSighting& seen, const TListFormats& formats) const;

private:
    QHash<int, QString> controls_; // by code
};
