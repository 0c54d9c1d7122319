#include "reports/output/FormatOptions.h"

#include "framework/dialogs/ZNDateiEdit.h"
#include "reports/output/OutputFiles.h"

void TProposedFileName::Show(TZNDateiEdit& edit, const QString& extension,
                             const QString& lastFile) {
    QString name = edit.Dateiname();
    const bool stays = HasFileName(name) && (name != proposed_ || !HasFileName(lastFile));
    const QString former = edit.Extensions.value(0);
    edit.Extensions = {extension};
    if (!stays) {
        edit.SetDateinameOrDocuments(lastFile);
        proposed_ = edit.Dateiname();
        return;
    }
    if (name.endsWith(former, Qt::CaseInsensitive)) name.chop(former.size());
    edit.SetDateinameOrDocuments(name + extension);
}
