// The layouts of a report's lines (TZNReportWriter) or of its labels (TZNLabelLayout). Each kind
// has its own file.
//
// The members of TReportLayouts hold the current layout. Layout 0 always exists. The user's file is
// in the settings folder. If it is missing or unreadable, a copy of the shipped file replaces it,
// and the former file is kept as ".bak", ".bak2" and so on.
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

    // Part of the layout file's name. If it is 0 or less, there is no file.
    int ReportId = 0;
    QString ReportIdStr; // nine digits
    void SetReportId(int reportId);
    QString GetLayoutFileName() const;
    QString GetDefaultLayoutFileName() const; // the shipped file
    // Name without extension of a default file that several reports share.
    QString SharedDefaultName;

    // --- The layout in use ---

    int aktLayoutId = 0;
    QString aktLayoutName;
    QString aktLayoutDatum; // "20240131"

    QString Drucker; // empty: the system's default printer
    TOrientation Orientation = poPortrait;
    int DmPaper = 9; // the system's paper number; 9: A4, -1: the printer has no list of papers
    int DmBin = 7;   // the system's number of the paper source; 7: automatic
    int DmDuplex = -1, DmColor = -1; // -1: the printer's default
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

    TUploadFiles UploadFiles; // written by the last output

    // --- Reading ---

    // If the file name is empty, these functions read the user's file. They don't throw.

    // Reads a layout (-1: the last used one). If the layout is missing and fallsBackToStandard is
    // set, reads layout 0. Returns false if the layout or a part of it can't be read.
    virtual bool ReadFromFile(const QString& fileName, int layoutId, bool fallsBackToStandard);
    bool SwitchLayout(int newIndex);
    // Reads the current layout again, since another window may have changed it.
    virtual bool RereadLayout() { return ReadFromFile({}, aktLayoutId, false); }
    std::vector<TLayoutName> ReadLayoutNamen() const;

    // After a failed ReadFromFile: FileOK is false if the file doesn't exist. CheckVersion()
    // returns false if the file has another program's format.
    bool FileOK = false;
    QString Version;
    bool CheckVersion() const;

    // --- Saving ---

    // If the file can't be written, these functions return false and leave it unchanged.

    bool SavePrinterSettings(const QString& fileName = {});
    bool SavePdfSettings(const QString& fileName = {});
    bool SaveGeneralSettings(const QString& fileName = {}); // saves which layout is current

    bool AddNewLayout(); // copies the current layout and switches to the copy
    // Deletes a layout, by default the current one, and switches to layout 0, which can't be
    // deleted.
    bool DeleteLayout(int index = -1);

    // --- The layouts that ship with the program ---

    // Replaces the user's layouts by the shipped ones.
    bool ResetToDefault();
    QString BackupFileName; // the user's former file; empty if there was none
    // Returns false if the shipped layouts are newer than the user's.
    bool CheckRelDatum() const;
    int InsertNewShippedLayouts();  // returns their number; call ReadFromFile() afterwards
    bool IsLayoutAvailable() const; // whether layouts for this report ship with the program

    QString RelDatum; // release date of the user's file

protected:
    // What differs between the layouts of lines and of labels. A layout's sections are named
    // "L<number>_<part>".
    struct TKind {
        const char* Extension;
        const char* StandardDate; // date of the layout before a file is read
        const char* MissingDate;  // date of a layout without a date
        const char* StandardRelDate;
        const char* ShippedRelDate; // release date of a shipped file without a date
        const char* NewName;
        QStringList Parts;    // sections that are moved or deleted with the layout
        QStringList NewParts; // sections that are copied from a shipped layout
    };
    TReportLayouts(QWidget* reportForm, const TKind& kind); // stores a reference to `kind`

    QString SectionName(const QString& part) const; // of the current layout
    // Uses the layouts' own file if `fileName` is empty. If the layouts have no file, saves nothing
    // and returns true. Returns false if writing fails.
    bool SaveToGivenOrOwnFile(const QString& fileName,
                              const std::function<void(IniFile& ini)>& write) const;

    virtual bool IsLayoutFile(const IniFile& ini) const;
    virtual QString ReadReleaseDate(const IniFile& ini) const;
    // ReadGeneralSettings() is only called when the last used layout is read.
    virtual void ReadGeneralSettings(const IniFile& ini) {}
    virtual void WriteGeneralSettings(IniFile& ini) {}
    // Returns false if a part couldn't be read.
    virtual bool ReadLayout(const IniFile& ini) = 0;
    virtual void WriteLayout(IniFile& ini) = 0;
    virtual void WritePrinterSettings(IniFile& ini) = 0;
    virtual void WriteSheetSettings(IniFile& ini) {} // settings for both PDF and printer

    void WriteNameAndDate(IniFile& ini) const;
    void ReadDefaultFont(const IniFile& ini);
    void WriteDefaultFont(IniFile& ini) const;
    std::vector<TSetting> PrinterAndPaperSettings();
    void WritePictures(IniFile& ini, const TGrafikFeldListe& pictures) const;

private:
    bool ReadAndCheckVersion(const IniFile& ini);
    bool SelectLayout(const IniFile& ini, int layoutId, bool fallsBackToStandard);
    void ReadPdfSettings(const IniFile& ini);
    bool ReadPictures(const IniFile& ini);
    std::vector<TSetting> PdfFileSettings();
    std::vector<TSetting> PdfPageSettings();
    void MoveStandardLayout(IniFile& ini, const QString& targetKey) const;

    const TKind& kind_;
};
