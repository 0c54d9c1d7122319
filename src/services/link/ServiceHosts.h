// Where the online services are: the section "Services" of "defaults.ini".
#pragma once

#include <QString>

#include <functional>

QString GetServiceHost(const QString& key); // a bare host name; empty when none is known
// Without a function it is the file again.
void SetServiceHostsForTests(std::function<QString(const QString& key)> hostOf);
