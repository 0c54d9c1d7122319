// The layouts of a report. There are two kinds, each in a file of its own: those of its lines
// (TZNReportWriter) and those of its labels (TZNLabelLayout).
//
// One layout is in use and stands in the fields; layout 0 is always there. The user's file lies in
// the settings folder. When it is missing or can't be read it is made from the one that ships
// beside the program, and what was there before stays beside it as ".bak", ".bak2" and so on.
#pragma once

#include "framework/basics/FontText.h"
#include "reports/model/GrafikFeld.h"
#include "reports/model/UploadFiles.h"
#include "reports/model/WebServer.h"

#include <QPointer>
#include <QStringList>
#include <QWidget>

#include <functional>
#include <vector>

class IniFile;
struct TSetting;

enum TOrientation : quint8 { poPortrait, poLandscape };
enum TPDFPaperSize : quint8 {
    psA4,
    psA5,
    psA3,
    psA2,
    psA1,
    psA0,
    psLetter,
    psLegal,
    psUserDefined
};

struct TLayoutName {
    QString Name;
    int Id;
};

class TReportLayouts {
public:
    virtual ~TReportLayouts();
    TReportLayouts(const TReportLayouts&) = delete;

    const QPointer<QWidget> ReportForm; // null for a report without a window

    // The number of the report names the files. Without one (0 or below) nothing is stored.
    int ReportId = 0;
    QString ReportIdStr; // with nine digits
    void SetReportId(int reportId);
    QString GetLayoutFileName() const;
    QString GetDefaultLayoutFileName() const; // ships beside the program
    QString SharedDefaultName; // of one that ships for several reports, without its extension

    // --- The layout in use ---

    int aktLayoutId = 0;
    QString aktLayoutName;
    QString aktLayoutDatum; // "20240131"

    QString Drucker; // empty: the system's usual printer
    TOrientation Orientation = poPortrait;
    int DmPaper = 9; // the system's number of the paper, 9 is A4; -1: the printer has no list
    int DmBin = 7;   // the same for the paper source, 7 is automatic
    int DmDuplex = -1, DmColor = -1; // both sides, colour; -1 is the printer's own choice
    TZNFont DefaultFont = CreateArialFont();
    TGrafikFeldListe GrafikListe;

    TOrientation PdfOrientation = poPortrait;
    TPDFPaperSize PdfSize = psA4;
    bool PdfSeitenTrennen = false;
    int PdfORand = 70, PdfURand = 70, PdfLRand = 70, PdfRRand = 70; // tenths of a millimetre

    // --- For all layouts of the report ---

    QString PdfFileName;
    bool PdfDateienTrennen = false;
    bool PdfUniqueFileNames = false; // with the time in front
    bool PdfToWeb = false;
    TWebServer PdfHost;

    TUploadFiles UploadFiles; // what the last output wrote

    // --- Reading. An empty file name means the user's file. Nothing here raises. ---

    // Layout -1 is the one that was in use when the window was closed. A layout that isn't there is
    // refused, or with autoreset replaced by layout 0. False also when a part of the layout can't
    // be read; the rest is in the fields then.
    virtual bool ReadFromFile(const QString& fileName, int layoutId, bool autoreset);
    bool SwitchLayout(int newIndex); // nothing to do when it is in use
    // The one in use as the file has it now: another window may have changed it.
    virtual bool RefreshLayout() { return ReadFromFile({}, aktLayoutId, false); }
    std::vector<TLayoutName> ReadLayoutNamen() const;

    // Why reading failed: without the file FileOK is false, and with another program's format
    // CheckVersion.
    bool FileOK = false;
    QString Version;
    bool CheckVersion() const;

    // --- Saving. False when the file can't be written; it is as it was then. ---

    bool SavePrinterSettings(const QString& fileName = {});
    bool SavePdfSettings(const QString& fileName = {});
    bool SaveGeneralSettings(const QString& fileName = {}); // which layout is in use

    bool AddNewLayout(); // a copy of the one in use, and in use from then on
    // Index -1 is the one in use. Layout 0 is never deleted, and in use afterwards.
    bool DeleteLayout(int index = -1);

    // --- The layouts that ship with the program ---

    // Replaces all of the user's layouts.
    bool ResetToDefault();
    QString BackupFileName; // where it has kept them; empty when there were none
    // False when there are newer ones than the user's file has seen.
    bool CheckRelDatum() const;
    int InsertNewShippedLayouts();  // returns how many; read the layout again afterwards
    bool IsLayoutAvailable() const; // some ship for this report

    QString RelDatum; // of the user's file

protected:
    // What makes the two kinds of layouts different. A layout's sections are "L<number>_<part>".
    struct TKind {
        const char* Extension;
        const char* StandardDate; // before anything is read
        const char* MissingDate;  // of a layout without one
        const char* StandardRelDate;
        const char* ShippedRelDate; // of a shipped file without one
        const char* NewName;
        QStringList Parts;    // go with the layout when it is moved or deleted
        QStringList NewParts; // come with one that ships
    };
    TReportLayouts(QWidget* reportForm, const TKind& kind); // keeps the reference

    QString SectionName(const QString& part) const; // of the layout in use
    bool Save(const QString& fileName, const std::function<void(IniFile& ini)>& write) const;

    virtual bool IsLayoutFile(const IniFile& ini) const;
    virtual QString ReadReleaseDate(const IniFile& ini) const;
    virtual void ReadGeneralSettings(const IniFile& ini) {
    } // only with the layout that was in use last
    virtual void WriteGeneralSettings(IniFile& ini) {}
    // Columns or fields, and the settings of printer and files. False when something was left out.
    virtual bool ReadLayout(const IniFile& ini) = 0;
    virtual void WriteLayout(IniFile& ini) = 0;
    virtual void WritePrinterSettings(IniFile& ini) = 0;
    virtual void WriteSheetSettings(IniFile& ini) {} // what PDF and printer share

    void WriteNameAndDate(IniFile& ini) const;
    void ReadFont(const IniFile& ini);
    void WriteFont(IniFile& ini) const;
    std::vector<TSetting> PaperSettings();
    void WritePictures(IniFile& ini, const TGrafikFeldListe& pictures) const;

private:
    bool ReadVersion(const IniFile& ini);
    bool SelectLayout(const IniFile& ini, int layoutId, bool autoreset);
    void ReadPdfSettings(const IniFile& ini);
    bool ReadPictures(const IniFile& ini);
    std::vector<TSetting> PdfFileSettings();
    std::vector<TSetting> PdfPageSettings();
    void MoveStandardLayout(IniFile& ini, const QString& target) const;

    const TKind& kind_;
};
