// The texts of a panel's fields, by field name. The panel passes them to functions that store them.
#pragma once

#include <QString>
#include <map>
#include <optional>

struct TFeldText {
    QString Text;
    // The text before the user's changes. If std::nullopt, Text always counts as changed.
    std::optional<QString> ShownText;

    bool IsGeaendert() const { return Text != ShownText; }
};
using TFeldTexte = std::map<QString, TFeldText>;
