#pragma once

#include "courses/CourseData.h"
#include "courses/import/QVRptBahnImport.h"
#include "courses/import/QVRptBahnVerteilungImport.h"
#include "support/imports/ImportRun.h"

using testing::Contains, testing::IsSupersetOf, testing::Not;

class CourseImports : public ImportTest, protected CourseData {
protected:
    static constexpr int BahnCode = 3100001, VerteilungCode = 3110001;

    const Competition& Wettkampf() const override { return WK; }

    // Text files without a header are exports of OCAD.
    void ImportBahnen(const QString& file, int action = iaAddUpdate, const QString& ident = {}) {
        const bool isCSV = Content(file).startsWith("QV");
        options.BahnImportFormat = file.endsWith(".xml") ? TBahnImportOptions::XML
                                   : isCSV               ? TBahnImportOptions::CSV
                                                         : TBahnImportOptions::OCADTxt;
        options.OCADTxtFilename = file;
        options.Write(IniName(BahnCode));
        TImportHandler settings = Settings(BahnCode, file, isCSV ? "QV0015" : "");
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        Run<TQVRptBahnImportForm>(settings);
    }
    QString BahnCSV(const QByteArray& records) const { return CSV("QV0015;\n\n\n" + records); }
    void ImportVerteilung(const QString& file, const TVerteilungImportOptions& layout = {}) {
        layout.Write(IniName(VerteilungCode));
        const QString label = layout.IsKurzFormat ? "QV0022" : "QV0020";
        Run<TQVRptBahnVerteilungImportForm>(Settings(VerteilungCode, file, label));
    }
    QString RaceXML(const QByteArray& content) const {
        return XML(R"(<CourseData iofVersion="3.0"><RaceCourseData>)" + content +
                   "</RaceCourseData></CourseData>");
    }

    static QByteArray Content(const QString& fileName) {
        QFile file(fileName);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    // The protocol's remarks on single lines.
    QStringList Reasons() const {
        QStringList reasons;
        for (const TReportZeile& zeile : window->ReportWriter.ZeilenListe) {
            if (zeile.zTyp != ztListe + 1) continue;
            reasons +=
                window->ReportWriter.GetRptColumnText(1, zeile.Zeilentext, Feld::ImportGrund, 0);
        }
        return reasons;
    }
    // The combinations of all runners, by IdNr: "AB #2 -".
    QString Kombis() const {
        QStringList texts;
        for (QString kombi : Records("TeilnSt", {"Var", "TbNr"})) {
            texts += kombi == "|"          ? "-"
                     : kombi.endsWith('|') ? kombi.chopped(1)
                                           : kombi.replace("A|", "#");
        }
        return texts.join(' ');
    }
    QString KatBahnen() { return Stored("Kat", "KatKurz;BahnNr1;BahnNr2;BahnNr3"); }
    QStringList Everything() const {
        QStringList records;
        for (const char* table :
             {"Bahnen", "BahnTeil", "PosBes", "PosReserv", "Kat", "TeilnSt", "SpKat"}) {
            records += Records(table);
        }
        return records;
    }

    TBahnImportOptions options; // by default nothing is deleted
};
