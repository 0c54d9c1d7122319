#include "data/competition/WKMount.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/Mounts.h"

#include <set>

static QString MountAdviceText() {
    return MLText("Binden Sie die Freigabe so ein:") +
           "\nmount -t cifs //server/share /mnt/wk -o nolease\nmount -t nfs4 server:/share /mnt/wk";
}

bool HasLocalLocksOnly(const QString& verz) {
    return MountOf(verz).Risk == TMount::LocalLocks;
}

void CheckMount(const QString& verz) {
    static std::set<QString> warnedOf;
    const TMount mount = MountOf(verz);
    const QString folder = "\n" + ToSystemPath(mount.Folder) + "\n\n";
    if (mount.Risk == TMount::LocalLocks) {
        ShowFehlerAbort(nullptr,
                        MLText("In diesem Netzwerk-Ordner sehen die PCs ihre Sperren nicht. Die "
                               "Daten wuerden zerstoert.") +
                            folder + MountAdviceText() + "\n" +
                            MLText("Nicht ueber den Dateimanager, und ohne nobrl, nolock oder "
                                   "local_lock."));
    }
    if (mount.Risk == TMount::Leases && warnedOf.insert(mount.Folder).second) {
        ShowMeldung(nullptr, "Netzwerk-Ordner",
                    MLText("Dieser Netzwerk-Ordner ist ohne nolease eingebunden. Arbeitet auch der "
                           "Server selbst darin, gehen Daten verloren.") +
                        folder + MountAdviceText());
    }
}
