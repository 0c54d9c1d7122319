// The part of TZNReportWriter that reads and writes its layout file.

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "platform/system/Library.h"
#include "reports/model/FormerColumns.h"
#include "reports/model/LayoutSettings.h"
#include "reports/model/ReportPreview.h"

#include <algorithm>

namespace {

// Returns false if a column can't be read, but adds all others.
bool ReadColumns(const IniFile& ini, const QString& section, TRptLabelListe& liste) {
    liste.Name = ini.ReadString(section, "Name");
    liste.SerienSpalten = ini.ReadString(section, "SerCol");
    // "Name" and "SerCol" don't begin with "Column", so the loop over the same section skips them.
    // The columns come in the order in which ini.Keys() gives the keys; the numbers in the keys
    // aren't evaluated.
    const bool ok = ReadLayoutItems<TRptLabel>(ini, section, "Column",
                                               [&](const TRptLabel& column) { liste.Add(column); });
    liste.ApplySerienSpalten();
    for (TRptLabel& column : liste) column.Caption = column.GetDisplayText();
    return ok;
}

} // namespace

// The grid, if there is one, gets a pointer to this writer; the destructor takes it back, so that
// the grid doesn't keep a pointer to a deleted object.
TZNReportWriter::TZNReportWriter(QWidget* reportForm, IReportPreview* reportGrid)
    : TReportLayouts(reportForm, Kind()), ReportGrid(reportGrid) {
    if (ReportGrid) ReportGrid->SetReportWriter(this);
}

TZNReportWriter::~TZNReportWriter() {
    if (ReportGrid) ReportGrid->SetReportWriter(nullptr);
}

// Static, because the constructor needs it before the object exists, and the base class keeps a
// reference to the result. The local static lives until the program ends, which keeps that
// reference valid.
const TReportLayouts::TKind& TZNReportWriter::Kind() {
    // A line section that isn't listed here would stay in the file when its layout is deleted or
    // moved. PDF and Pictures aren't listed; MoveStandardLayout() adds them itself.
    static const QStringList parts{"Printer", "Header", "Line1", "Line2",
                                   "Line3",   "Line4",  "Line5"};
    static const TKind kind{.Extension = ".znrpt",
                            .StandardDate = "20170101",
                            .MissingDate = "20100101",
                            .StandardRelDate = "00000000",
                            .ShippedRelDate = "99999999",
                            .NewName = "Neues Layout",
                            .Parts = parts,
                            .NewParts = parts};
    return kind;
}

// --- General ---

QString TZNReportWriter::ReadReleaseDate(const IniFile& ini) const {
    // Without a standard layout, returns a late date, so that no shipped layouts are inserted.
    return ini.SectionHasKeys("L0_Line1") ? TReportLayouts::ReadReleaseDate(ini) : "99999999";
}

void TZNReportWriter::ReadGeneralSettings(const IniFile& ini) {
    constexpr int defaultZoom = 75, maximum = 1000; // larger zooms make sizes overflow
    ZoomFaktor = ini.ReadInteger("General", "Zoom", defaultZoom);
    // A zoom outside the range isn't cut to the nearest limit but replaced: 0 and 1500 both become
    // 75.
    if (!IsInRange(ZoomFaktor, 1, maximum)) ZoomFaktor = defaultZoom;
}

void TZNReportWriter::WriteGeneralSettings(IniFile& ini) {
    if (ReportForm) ini.WriteString("General", "Name", 'T' + ReportForm->objectName());
    ini.WriteInteger("General", "Zoom", ZoomFaktor);
}

// --- Outputs ---

std::vector<TSetting> TZNReportWriter::CommonExportSettings() {
    // The entries point to fields of this object, so the list must not outlive it. Reading and
    // writing use the same list, which keeps keys and fields in step.
    return {
        LayoutSetting("ExportType", EnumField(ExportTyp, TExportTyp::XML3)),
        LayoutSetting("ExportToWeb", &ExportToWeb),
        LayoutSetting("ExportToDLL", &ExportToDLL),
        LayoutSetting("ExportUniqueFileNames", &ExportUniqueFileNames),
        LayoutSetting("ExportDLL", &ExportDLLFilename, {}, sfPath),
    };
}

std::vector<TSetting> TZNReportWriter::SettingsOfExportType(TExportTyp typ) {
    switch (typ) {
    case TExportTyp::CSV:
        return {LayoutSetting("CSV", &CSVFilename, {}, sfPath)};
    case TExportTyp::prtxt:
        return {LayoutSetting("PressExport", &PresseExportFilename, {}, sfPath)};
    default:
        return {LayoutSetting("XML", &XMLFilename, {}, sfPath),
                LayoutSetting("XMLUTF8", &XMLExportUtf8, true)};
    }
}

std::vector<TSetting> TZNReportWriter::CommonPublishSettings() {
    return {
        LayoutSetting("PublishType", EnumField(PublishTyp, TPublishTyp::PDF), 1),
        LayoutSetting("PublishToWeb", &PublishToWeb),
        LayoutSetting("PublishUniqueFileNames", &PublishUniqueFileNames),
    };
}

std::vector<TSetting> TZNReportWriter::SettingsOfPublishType(TPublishTyp typ) {
    if (typ == TPublishTyp::TXT) {
        return {LayoutSetting("TxtTab", &TxtInsertTabs),
                LayoutSetting("TXT", &TXTFilename, {}, sfPath)};
    }
    // Reached for each type but TXT. With PDF chosen, SavePublishSettings() therefore writes these
    // HTML keys too; the PDF settings have their own lists in TReportLayouts.
    return {LayoutSetting("HTMLSepP", &HTMLSeitentrennen),
            LayoutSetting("HTMLColors", &HTMLColorEven, true),
            LayoutSetting("HTMLUTF8", &HTMLExportUTF8, true),
            LayoutSetting("HTML", &HTMLFileName, {}, sfPath)};
}

// Reads the file names of all types, although saving writes just that of the chosen one, so a
// change of type finds the name stored for it earlier. These sections have no layout number: the
// layouts of a file share them.
void TZNReportWriter::ReadOutputSettings(const IniFile& ini) {
    ReadLayoutSettings(ini, "Files", CommonExportSettings());
    // One type for each branch of SettingsOfExportType() is enough to read all its keys.
    for (const TExportTyp typ : {TExportTyp::CSV, TExportTyp::XML, TExportTyp::prtxt}) {
        ReadLayoutSettings(ini, "Files", SettingsOfExportType(typ));
    }
    ReadLayoutSettings(ini, "Files", CommonPublishSettings());
    for (const TPublishTyp typ : {TPublishTyp::TXT, TPublishTyp::HTML}) {
        ReadLayoutSettings(ini, "Files", SettingsOfPublishType(typ));
    }

    const auto startIn = [](QString& name, const QString& standard) {
        if (name.isEmpty()) name = standard;
    };
    for (QString* name : {&CSVFilename, &XMLFilename, &PresseExportFilename})
        startIn(*name, AppCfg().LastExportVerz);
    for (QString* name : {&HTMLFileName, &TXTFilename}) startIn(*name, AppCfg().LastPublishVerz);
    startIn(ExportDLLFilename, AppCfg().GetAppMiscVerz() + "ExportSample" + LibraryExtension());

    ExportHost.ReadFromIniString(ini.ReadString("Web", "ExportWebServer"));
    PublishHost.ReadFromIniString(ini.ReadString("Web", "PublishWebServer"));
    EMailBetreff = ini.ReadString("Web", "EMailSubject");
    ReadIniStringList(ini, "EMailText", EMailtext);
}

// Stores the export settings, with the file name for the chosen export type only.
bool TZNReportWriter::SaveExportSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        WriteLayoutSettings(ini, "Files", CommonExportSettings());
        WriteLayoutSettings(ini, "Files", SettingsOfExportType(ExportTyp));
        // With the upload off, a server stored earlier stays in the file.
        if (ExportToWeb) ini.WriteString("Web", "ExportWebServer", ExportHost.WritetoIniString());
    });
}

bool TZNReportWriter::SavePublishSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        WriteLayoutSettings(ini, "Files", CommonPublishSettings());
        WriteLayoutSettings(ini, "Files", SettingsOfPublishType(PublishTyp));
        if (PublishToWeb)
            ini.WriteString("Web", "PublishWebServer", PublishHost.WritetoIniString());
    });
}

bool TZNReportWriter::SaveEMailSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        ini.WriteString("Web", "EMailSubject", EMailBetreff);
        WriteIniStringList(ini, "EMailText", EMailtext);
    });
}

// --- Pages and columns ---

std::vector<TSetting> TZNReportWriter::PageSettings() {
    // These share the section "Printer" with PrinterAndPaperSettings() and the key "DefaultFont",
    // so a new key must differ from those.
    return {
        LayoutSetting("SP", &SeitenTrennen), LayoutSetting("LR", &LRand),
        LayoutSetting("OR", &ORand),         LayoutSetting("RR", &RRand),
        LayoutSetting("UR", &URand),         LayoutSetting("Copies", &Kopien, 1),
    };
}

QString TZNReportWriter::LineSectionName(int n) const {
    return SectionName(QString("Line%1").arg(n));
}

// aktLayoutId must be set before, as SectionName() builds the section names from it;
// ReadFromFile() does this in SelectLayout(). A column that fails doesn't stop the others: the
// result becomes false, and the rest is still read.
bool TZNReportWriter::ReadLayout(const IniFile& ini) {
    ReadOutputSettings(ini);
    ReadDefaultFont(ini);
    ReadLayoutSettings(ini, SectionName("Printer"), PrinterAndPaperSettings());
    ReadLayoutSettings(ini, SectionName("Printer"), PageSettings());
    Kopien = std::max(1, Kopien);

    // ReadColumns() appends, so the old columns must go first.
    ClearReportLayout();
    bool ok = ReadColumns(ini, SectionName("Header"), HeaderLabelListe);
    for (int n = 1; n <= RptLabelListe.Anzahl; ++n) {
        const QString section = LineSectionName(n);
        RptLabelListe[n].HeaderAusgeben = ini.ReadBool(section, "ShowHeader", false);
        // ReadColumns() stands before && so that it runs even if ok is already false.
        ok = ReadColumns(ini, section, RptLabelListe[n]) && ok;
    }
    return ok;
}

bool TZNReportWriter::RereadLayout() {
    // Must be built before the base class reads the file, which replaces the columns. The lines
    // are adapted even if reading fails, as some columns may have been replaced by then.
    const TFormerColumns former(*this);
    const bool ok = TReportLayouts::RereadLayout();
    former.AdaptLinesToNewColumns();
    return ok;
}

void TZNReportWriter::WritePrinterSettings(IniFile& ini) {
    ini.EraseSection(SectionName("Printer"));
    WriteDefaultFont(ini);
    WriteLayoutSettings(ini, SectionName("Printer"), PrinterAndPaperSettings());
    WriteLayoutSettings(ini, SectionName("Printer"), PageSettings());
}

// Doesn't erase the section, so the caller must: if a list shrinks from five columns to three,
// Column3 and Column4 would stay and be read again.
void TZNReportWriter::WriteColumns(IniFile& ini, const QString& section,
                                   const TRptLabelListe& liste) const {
    ini.WriteString(section, "Name", liste.Name);
    ini.WriteString(section, "SerCol", liste.SerienSpalten);
    int number = 0;
    for (const TRptLabel& column : liste) {
        ini.WriteString(section, QString("Column%1").arg(number++), column.WriteToIniString());
    }
}

void TZNReportWriter::WriteLayout(IniFile& ini) {
    ini.EraseSection(SectionName("Header"));
    WriteColumns(ini, SectionName("Header"), HeaderLabelListe);
    for (int n = 1; n <= RptLabelListe.Anzahl; ++n) {
        const QString section = LineSectionName(n);
        ini.EraseSection(section);
        if (RptLabelListe[n].IsEmpty()) continue;
        ini.WriteBool(section, "ShowHeader", RptLabelListe[n].HeaderAusgeben);
        WriteColumns(ini, section, RptLabelListe[n]);
    }
    WritePictures(ini, GrafikListe);
}

// SelectLayout() takes a layout without a name in the file as missing, so one that isn't in the
// file yet needs withNameAndDate.
bool TZNReportWriter::SaveLayoutSettings(const QString& fileName, bool withNameAndDate) {
    return SaveToGivenOrOwnFile(fileName, [&](IniFile& ini) {
        if (withNameAndDate) WriteNameAndDate(ini);
        WriteLayout(ini);
        WritePrinterSettings(ini); // in the same step: a full disk must not leave half a layout
    });
}

// --- Clearing ---

void TZNReportWriter::Clear(bool layoutOnly) {
    ClearDruckerLayout();
    ClearReportLayout();
    if (!layoutOnly) ClearReport();
}

// Paper, bin, duplex, colour and copies get the same values as the standards in
// PrinterAndPaperSettings() and PageSettings(), so change both together. The printer's name in
// Drucker isn't touched.
void TZNReportWriter::ClearDruckerLayout() {
    Orientation = poPortrait;
    DmPaper = 9;
    DmBin = 7;
    DmDuplex = DmColor = -1;
    DefaultFont = CreateArialFont();
    SeitenTrennen = false;
    Kopien = 1;
    ORand = URand = LRand = RRand = 0;
}

// Empties GrafikListe too, so pictures must be read after ReadLayout(), which calls this. The
// header list isn't part of RptLabelListe and is cleared separately.
void TZNReportWriter::ClearReportLayout() {
    HTMLColorZeile = {};
    for (TRptLabelListe& liste : RptLabelListe) {
        liste.Clear();
        liste.HeaderAusgeben = false;
        liste.ClearSerienSpalten();
    }
    HeaderLabelListe.Clear();
    HeaderLabelListe.HeaderAusgeben = false;
    HeaderLabelListe.ClearSerienSpalten();
    GrafikListe.clear();
}
