// Writes runners of the archive into exports and labels. If a runner doesn't exist, the CSV line is
// "???", and other texts are empty.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/export/PersonExport.h"

struct TArchivTeilnExport : TPersonExport, TExtraFelder {
    bool TeilnOK = false; // the runner was found
    QString ClubNr, KatNr, KatKurz, KatLang;
    QString ChipNr, ChipNrDaze, MietChip;
    QString Rang, RangPunkte;
};
// Makes the runner and his class the tables' current records.
TArchivTeilnExport LoadArTeilnExport(const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB);

QString LoadExportCSVLabelArTeiln();
QString LoadExportCSVArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB);
QString LoadExportCSVLabelArKat();

void DefineArTeilnLabelFields(ILabelFieldDefs& labelLayout);
// Returns false if there is no such runner.
bool LoadLabelArTeiln(ILabelFields& label, const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB,
                      int nameLayout);

// Return a runner in IOF XML 2.0.3 and 3.0.
QString LoadExportXMLArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB);
QString LoadExportXMLV3ArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                               TDataSet& clubDB, TDataSet& katDB);
// Returns a class in IOF XML 3.0.
QString LoadExportXMLV3ArKatExt(const QVariant& katNr, TDataSet& katDB);
