// Exports the program's own lists and imports them again.
#pragma once

#include "entries/lists/Entries.h"
#include "entries/lists/QVRptMldMeldungenTeilnehmer.h"
#include "support/imports/ImportRun.h"

class RoundTripTest : public ImportTest {
protected:
    RoundTripTest() { AddEntries(WK); }

    // The exports return the file name.
    QString ExportTeams(TExportTyp typ = TExportTyp::CSV) {
        return Export(&TQVRptMldMeldungenBaseForm::miExportStandardFormat, typ);
    }
    QString ExportLegs() {
        return Export(&TQVRptMldMeldungenBaseForm::miExportLegs, TExportTyp::CSV);
    }

    void Empty(const QStringList& tableNames) const {
        for (const QString& name : tableNames) WK.Table(name).EmptyTable();
    }

private:
    QString Export(TZNMenuItem* TQVRptMldMeldungenBaseForm::*item, TExportTyp typ) {
        const QString file = typ == TExportTyp::CSV ? CSV({}) : XML({});
        QFile::remove(file);
        auto* list = CreateForm<TQVRptMldMeldungenTeilnehmerForm>(&Main);
        list->show();
        SendMsg(list, TAfterVisibleMsg());
        Settle();
        ExportList(*list, list->*item, typ, file);
        FreeForm(list);
        Settle();
        return file;
    }
};
