#include "framework/config/CertificateFile.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"

QString GetCertificateFile() {
    return AppCfg().AppSettingsVerz + "Certificates.pem";
}

QString UntrustedServerText() {
    return MLText("Das Zertifikat des Web-Servers ist nicht vertrauenswuerdig") + ".\n" +
           MLText("Stimmen Datum und Uhrzeit dieses PCs? Das Zertifikat eines eigenen Servers "
                  "gehoert in diese Datei:") +
           '\n' + ToSystemPath(GetCertificateFile());
}
