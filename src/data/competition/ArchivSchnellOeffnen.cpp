#include "data/competition/ArchivSchnellOeffnen.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen) {
    if (schnellOeffnen == (anzTeiln >= LargeArchivSize)) return true;
    const QString caption =
        MLText("Anzahl Teilnehmer im Archiv") + ": " + QString::number(anzTeiln);
    return !FrageNein(owner, caption,
                      schnellOeffnen
                          ? "Es wird empfohlen, fuer dieses Archiv die Option Schnell oeffnen zu "
                            "deaktivieren.\\\\nOption anpassen?"
                          : "Es wird empfohlen, fuer dieses Archiv die Option Schnell oeffnen zu "
                            "aktivieren.\\\\nOption anpassen?");
}
