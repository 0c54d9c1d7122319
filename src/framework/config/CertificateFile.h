// A club whose server has a certificate of the club's own making puts its authority into this file.
// All secure connections trust it besides the system's.
#pragma once

#include "framework/config/QVAppCfg.h"

inline QString GetCertificateFile() {
    return AppCfg().AppSettingsVerz + "Certificates.pem";
}
