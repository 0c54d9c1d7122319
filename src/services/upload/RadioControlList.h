// The document that tells a service which controls of each class and leg are radio controls.
#pragma once

#include <QString>

class TDataSet;

// The radio controls come in the order of their classes. Those without a class are left out.
QString RadioControlListXML(TDataSet& spKatDB, TDataSet& katDB, const QString& schema);

// The namespace that the service expects: the section "RadioControlSchemas" of "defaults.ini".
QString GetRadioSchema(const QString& service);
