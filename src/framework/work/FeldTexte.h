// What a panel hands to the rules that store it: its texts by the names of their fields.
#pragma once

#include <QString>
#include <map>
#include <optional>

struct TFeldText {
    QString Text;
    std::optional<QString> ShownText; // as the panel showed it; none replaces whatever is stored

    bool IsGeaendert() const { return Text != ShownText; }
};
using TFeldTexte = std::map<QString, TFeldText>;
