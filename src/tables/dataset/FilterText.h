// Conditions for TDataSet::SetFilter.
#pragma once

#include <QString>
#include <QVariant>

// "StIdNr=12", "Name='O''Brien'", "Ort=NULL". The value can't change what the filter means,
// whatever it holds. Operators: = <> < <= > >=
QString FilterText(const QString& field, const QVariant& value, const QString& compare = "=");
