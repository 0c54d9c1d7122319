// The file for additional certificate authorities. All secure connections trust them besides the
// system's. A club whose server has a certificate that the club made itself adds its own authority
// here.
#pragma once

#include <QString>

QString GetCertificateFile();

// Returns the message that the server isn't trusted, and advice on what to do. It is translated and
// has several lines.
QString UntrustedServerText();
