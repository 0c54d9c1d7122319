// Runners of the archive in exports and on labels.
//
// A runner who isn't there gives the CSV line "???", else an empty text.
#pragma once

#include "data/competition/ExtraFelder.h"
#include "data/export/PersonExport.h"

// A text for each column.
struct TArchivTeilnExport : TPersonExport, TExtraFelder {
    bool TeilnOK = false; // the runner was found
    QString ClubNr, KatNr, KatKurz, KatLang;
    QString ChipNr, ChipNrDaze, MietChip;
    QString Rang, RangPunkte;
};
// Both tables stand on what was found.
TArchivTeilnExport LoadArTeilnExport(const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB);

QString LoadExportCSVLabelArTeiln();
QString LoadExportCSVArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB);
QString LoadExportCSVLabelArKat();

void DefineArTeilnLabelFields(ILabelFieldDefs& labelLayout);
// False when there is no such runner; the fields stay as they are then.
bool LoadLabelArTeiln(ILabelFields& label, const QVariant& idNr, TDataSet& teilnDB, TDataSet& katDB,
                      int nameLayout);

// IOF XML 2.0.3 and 3.0: a competitor.
QString LoadExportXMLArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                             TDataSet& clubDB, TDataSet& katDB);
QString LoadExportXMLV3ArTeiln(const QVariant& idNr, TDataSet& teilnDB, TDataSet& adressDB,
                               TDataSet& clubDB, TDataSet& katDB);
// 3.0: a class with its fees and ages.
QString LoadExportXMLV3ArKatExt(const QVariant& katNr, TDataSet& katDB);
