// The file of additional certificate authorities, which all secure connections trust. A club whose
// server has a self-made certificate adds its own authority here.
#pragma once

#include <QString>

QString GetCertificateFile();

// Returns the translated message that the server isn't trusted, with advice on several lines.
QString UntrustedServerText();
