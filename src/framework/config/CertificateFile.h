// A club whose server has a certificate of the club's own making puts its authority into this file.
// All secure connections trust it besides the system's.
#pragma once

#include <QString>

QString GetCertificateFile();

// That a server isn't trusted, and what helps; translated, in several lines.
QString UntrustedServerText();
