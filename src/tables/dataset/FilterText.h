// Conditions for TDataSet::SetFilter.
#pragma once

#include <QString>
#include <QVariant>

// Returns a condition such as "StIdNr=12", "Name='O''Brien'" or "Ort=NULL". Doubles the quotes in
// the value. Operators: = <> < <= > >=
QString FilterText(const QString& field, const QVariant& value, const QString& comparison = "=");
