// Builds the XML document that lists the radio controls of each class and leg for a service.
#pragma once

#include <QString>

class TDataSet;

// `spKatDB` must be sorted by class. Radio controls without a class are left out.
QString RadioControlListXML(TDataSet& spKatDB, TDataSet& katDB, const QString& schema);

// Returns the XML namespace that the service expects, from the section "RadioControlSchemas" of
// "defaults.ini".
QString RadioXMLNamespace(const QString& service);
