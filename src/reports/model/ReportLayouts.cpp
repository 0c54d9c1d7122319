/*
 * Keeps a report's numbered layouts in one ini file and moves one at a time between that file and
 * the members. ReadFromFile() checks the file, sets aktLayoutId and then reads the sections named
 * after that number; derived classes read and write their own parts through virtual functions. The
 * saving functions hand a callback to SaveToGivenOrOwnFile(), which opens the file, lets the
 * callback change it and stores it once. RelDatum, read from the user's file, decides which
 * shipped layouts count as new.
 */
#include "reports/model/ReportLayouts.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "reports/model/LayoutSettings.h"

#include <QFileInfo>

#include <algorithm>

namespace {

// Stands in for a missing "Ver" and is the one value that CheckVersion() accepts, so after a
// change here, files that store the old value are rejected.
const char FileVersion[] = "V120";
const char Names[] = "LayoutNames";
const char Dates[] = "LayoutDates";

QString LayoutKey(int id) {
    return 'L' + QString::number(id);
}

int LayoutIdOf(const QString& key) {
    bool isNumber;
    const int id = key.mid(1).toInt(&isNumber);
    return isNumber ? id : -1;
}

// At least 0, even for a file without names, so the next number is 1 or more and can't be that of
// the standard layout. With L0, L2 and L5 the result is 5; gaps aren't filled.
int HighestLayoutId(const IniFile& ini) {
    int last = 0;
    for (const QString& key : ini.Keys(Names)) last = std::max(last, LayoutIdOf(key));
    return last;
}

bool FileExists(const QString& fileName) {
    return !fileName.isEmpty() && QFileInfo::exists(PathAsOnDisk(fileName));
}

// Returns an unused name: an earlier backup may hold the only copy of the user's layouts.
QString NewBackupName(const QString& fileName) {
    QString name = fileName + ".bak";
    for (int number = 2; FileExists(name); ++number) {
        name = fileName + ".bak" + QString::number(number);
    }
    return name;
}

// Adds to the target section and overwrites equal keys; keys that are in the target alone stay, so
// the target must be empty for an exact copy.
void CopySections(const IniFile& from, const QString& fromKey, IniFile& to, const QString& toKey,
                  const QStringList& parts) {
    for (const QString& part : parts) {
        const QString source = fromKey + '_' + part;
        for (const QString& key : from.Keys(source)) {
            to.WriteString(toKey + '_' + part, key, from.ReadString(source, key));
        }
    }
}

} // namespace

TReportLayouts::TReportLayouts(QWidget* reportForm, const TKind& kind)
    : ReportForm(reportForm),
      aktLayoutName(MLText("rpt_Standard")),
      aktLayoutDatum(kind.StandardDate),
      Version(FileVersion),
      RelDatum(kind.StandardRelDate),
      kind_(kind) {}

TReportLayouts::~TReportLayouts() = default;

// --- Files ---

void TReportLayouts::SetReportId(int reportId) {
    ReportId = reportId;
    ReportIdStr = reportId > 0 ? QString::number(reportId).rightJustified(9, '0') : QString();
}

QString TReportLayouts::GetLayoutFileName() const {
    if (ReportId <= 0) return {};
    return AppCfg().GetAppSettingsSubVerz("Report") + 'L' + ReportIdStr + kind_.Extension;
}

QString TReportLayouts::GetDefaultLayoutFileName() const {
    if (ReportId <= 0) return {};
    const QString name = SharedDefaultName.isEmpty() ? 'L' + ReportIdStr : SharedDefaultName;
    return AppCfg().GetAppDefaultVerz() + name + kind_.Extension;
}

// An EFileError from opening, from the callback or from Save() gives false. Members that the
// callback has changed stay changed, so AddNewLayout() restores its own.
bool TReportLayouts::SaveToGivenOrOwnFile(const QString& fileName,
                                          const std::function<void(IniFile& ini)>& write) const {
    const QString name = fileName.isEmpty() ? GetLayoutFileName() : fileName;
    if (name.isEmpty()) return true;
    try {
        IniFile ini(name);
        write(ini);
        ini.Save();
        return true;
    } catch (const EFileError&) {
        return false;
    }
}

// The result follows aktLayoutId, so a function that changes the layout must set the id before it
// reads or writes sections.
QString TReportLayouts::SectionName(const QString& part) const {
    return LayoutKey(aktLayoutId) + '_' + part;
}

// --- Reading ---

bool TReportLayouts::CheckVersion() const {
    return Version == FileVersion;
}

bool TReportLayouts::ReadFromFile(const QString& fileName, int layoutId, bool fallsBackToStandard) {
    const QString name = fileName.isEmpty() ? GetLayoutFileName() : fileName;
    FileOK = FileExists(name);
    if (!FileOK) return false;
    try {
        const IniFile ini(name);
        if (!IsLayoutFile(ini) || !ReadAndCheckVersion(ini)) return false;
        RelDatum = ReadReleaseDate(ini);
        if (layoutId < 0) ReadGeneralSettings(ini);
        if (!SelectLayout(ini, layoutId < 0 ? ini.ReadInteger("General", "LayoutId", 0) : layoutId,
                          fallsBackToStandard)) {
            return false;
        }
        ReadPdfSettings(ini);
        // ReadPictures() must follow ReadLayout(), because TZNReportWriter empties GrafikListe
        // there. It also stands before &&, so that the pictures are read even if a column couldn't
        // be.
        const bool layoutOK = ReadLayout(ini);
        return ReadPictures(ini) && layoutOK;
    } catch (const EFileError&) {
        return false;
    }
}

bool TReportLayouts::IsLayoutFile(const IniFile& ini) const {
    return ini.SectionHasKeys(Names);
}

// Version keeps the value found even if it is rejected, so that CheckVersion() tells the caller
// why reading failed. A file without "Ver" passes.
bool TReportLayouts::ReadAndCheckVersion(const IniFile& ini) {
    Version = ini.ReadString("General", "Ver", FileVersion);
    return CheckVersion();
}

QString TReportLayouts::ReadReleaseDate(const IniFile& ini) const {
    return ini.ReadString("General", "RelDate", kind_.StandardRelDate);
}

// The name decides whether a layout exists: a missing key gives an empty name and thus false. For
// layout 0 the standard name fills the gap. In a file with L0 and L2, asking for 5 with the
// fallback ends at layout 0.
bool TReportLayouts::SelectLayout(const IniFile& ini, int layoutId, bool fallsBackToStandard) {
    const auto read = [&](int id, const QString& standardName) {
        aktLayoutId = id;
        aktLayoutName = ini.ReadString(Names, LayoutKey(id), standardName);
        aktLayoutDatum = ini.ReadString(Dates, LayoutKey(id), kind_.MissingDate);
        return !aktLayoutName.isEmpty();
    };
    return read(layoutId, {}) || (fallsBackToStandard && read(0, MLText("rpt_Standard")));
}

bool TReportLayouts::SwitchLayout(int newIndex) {
    return newIndex == aktLayoutId || ReadFromFile({}, newIndex, false);
}

// Lists the names as stored, not the current one in aktLayoutName. Keys without a number are
// skipped; after a file error the list holds what was read before it.
std::vector<TLayoutName> TReportLayouts::ReadLayoutNamen() const {
    std::vector<TLayoutName> names;
    if (ReportId <= 0) return names;
    try {
        const IniFile ini(GetLayoutFileName());
        for (const QString& key : ini.Keys(Names)) {
            const int id = LayoutIdOf(key);
            if (id >= 0) names.push_back({ini.ReadString(Names, key), id});
        }
    } catch (const EFileError&) {
    }
    return names;
}

// --- PDF, printer and pictures ---

std::vector<TSetting> TReportLayouts::PdfFileSettings() {
    return {
        LayoutSetting("PdfToWeb", &PdfToWeb),
        LayoutSetting("PdfUniqueFileNames", &PdfUniqueFileNames),
        LayoutSetting("PDF", &PdfFileName, {}, sfPath),
        LayoutSetting("PdfSP", &PdfDateienTrennen),
    };
}

std::vector<TSetting> TReportLayouts::PdfPageSettings() {
    // Stored for each layout, unlike PdfFileSettings(), whose section "Files" is shared by the
    // layouts of the file. A margin of 70 is 7 mm.
    return {
        LayoutSetting("Orientation", EnumField(PdfOrientation, poLandscape)),
        LayoutSetting("Size", EnumField(PdfSize, psUserDefined)),
        LayoutSetting("SP", &PdfSeitenTrennen),
        LayoutSetting("LR", &PdfLRand, 70),
        LayoutSetting("OR", &PdfORand, 70),
        LayoutSetting("RR", &PdfRRand, 70),
        LayoutSetting("UR", &PdfURand, 70),
    };
}

std::vector<TSetting> TReportLayouts::PrinterAndPaperSettings() {
    return {
        LayoutSetting("Name", &Drucker),
        LayoutSetting("Orientation", EnumField(Orientation, poLandscape)),
        LayoutSetting("DMPaper", &DmPaper, 9),
        LayoutSetting("DMBin", &DmBin, 7),
        LayoutSetting("DMDuplex", &DmDuplex, -1),
        LayoutSetting("DMColor", &DmColor, -1),
    };
}

void TReportLayouts::ReadPdfSettings(const IniFile& ini) {
    ReadLayoutSettings(ini, "Files", PdfFileSettings());
    if (PdfFileName.isEmpty()) PdfFileName = AppCfg().LastPublishVerz;
    PdfHost.ReadFromIniString(ini.ReadString("Web", "PdfWebServer"));
    ReadLayoutSettings(ini, SectionName("PDF"), PdfPageSettings());
}

bool TReportLayouts::SavePdfSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        WriteLayoutSettings(ini, "Files", PdfFileSettings());
        if (PdfToWeb) ini.WriteString("Web", "PdfWebServer", PdfHost.WritetoIniString());
        WriteLayoutSettings(ini, SectionName("PDF"), PdfPageSettings());
        WriteSheetSettings(ini);
    });
}

void TReportLayouts::ReadDefaultFont(const IniFile& ini) {
    const QString font = ini.ReadString(SectionName("Printer"), "DefaultFont");
    if (!font.isEmpty()) StrToFont(font, DefaultFont);
}

void TReportLayouts::WriteDefaultFont(IniFile& ini) const {
    ini.WriteString(SectionName("Printer"), "DefaultFont", FontToStr(DefaultFont));
}

bool TReportLayouts::ReadPictures(const IniFile& ini) {
    GrafikListe.clear();
    return ReadLayoutItems<TGrafikFeld>(
        ini, SectionName("Pictures"), {},
        [this](const TGrafikFeld& picture) { GrafikListe.push_back(picture); });
}

void TReportLayouts::WritePictures(IniFile& ini, const TGrafikFeldListe& pictures) const {
    const QString section = SectionName("Pictures");
    // Without this, pictures beyond the new count would be read again: after a change from three
    // to one, Pic1 and Pic2 would remain.
    ini.EraseSection(section);
    int number = 0;
    for (const TGrafikFeld& picture : pictures) {
        ini.WriteString(section, QString("Pic%1").arg(number++), picture.WritetoIniString());
    }
}

// --- Saving ---

void TReportLayouts::WriteNameAndDate(IniFile& ini) const {
    ini.WriteString(Names, LayoutKey(aktLayoutId), aktLayoutName);
    ini.WriteString(Dates, LayoutKey(aktLayoutId), aktLayoutDatum);
}

bool TReportLayouts::SavePrinterSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        // The font in the file stays: the layout editor may have changed it in another window.
        const QString font = ini.ReadString(SectionName("Printer"), "DefaultFont");
        WritePrinterSettings(ini);
        if (!font.isEmpty()) ini.WriteString(SectionName("Printer"), "DefaultFont", font);
    });
}

bool TReportLayouts::SaveGeneralSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        if (ReportForm) ini.WriteString("General", "Title", ReportForm->windowTitle());
        ini.WriteString("General", "Ver", Version);
        ini.WriteInteger("General", "LayoutId", aktLayoutId);
        WriteGeneralSettings(ini);
    });
}

// Writes the members, so unsaved changes go into the copy, while the source layout in the file
// stays as it was. With L0 and L2 in the file, the copy becomes layout 3. For a report without a
// file the callback doesn't run: the current layout stays, and the result is true.
bool TReportLayouts::AddNewLayout() {
    const auto before = std::tuple(aktLayoutId, aktLayoutName, aktLayoutDatum);
    const bool saved = SaveToGivenOrOwnFile({}, [this](IniFile& ini) {
        aktLayoutId = HighestLayoutId(ini) + 1;
        aktLayoutName = MLText(kind_.NewName) + ' ' + QString::number(aktLayoutId);
        aktLayoutDatum = RelDatum;
        WriteNameAndDate(ini);
        WriteLayout(ini);
        WritePrinterSettings(ini);
    });
    // The callback changes them before Save() can fail.
    if (!saved) std::tie(aktLayoutId, aktLayoutName, aktLayoutDatum) = before;
    return saved;
}

bool TReportLayouts::DeleteLayout(int index) {
    const int id = index < 0 ? aktLayoutId : index;
    if (id == 0 || ReportId <= 0) return false;
    const bool saved = SaveToGivenOrOwnFile({}, [&](IniFile& ini) {
        ini.DeleteKey(Names, LayoutKey(id));
        ini.DeleteKey(Dates, LayoutKey(id));
        for (const QString& part : kind_.Parts) ini.EraseSection(LayoutKey(id) + '_' + part);
    });
    ReadFromFile({}, 0, true);
    return saved;
}

// --- What ships with the program ---

bool TReportLayouts::IsLayoutAvailable() const {
    return FileExists(GetDefaultLayoutFileName());
}

bool TReportLayouts::ResetToDefault() {
    const QString fileName = GetLayoutFileName();
    const QString defaultFile = GetDefaultLayoutFileName();
    // With no shipped file, FileOK is false while CheckVersion() still returns true, so the caller
    // sees which problem it was.
    Version = FileVersion;
    FileOK = FileExists(defaultFile);
    if (!FileOK) return false;
    try {
        // Checks the shipped file first, so that one with a wrong format doesn't replace the
        // user's.
        const IniFile shipped(defaultFile);
        if (!IsLayoutFile(shipped) || !ReadAndCheckVersion(shipped)) return false;
        BackupFileName = FileExists(fileName) ? NewBackupName(fileName) : QString();
        if (!BackupFileName.isEmpty()) CopyFileSafely(fileName, BackupFileName);
        CopyFileSafely(defaultFile, fileName);

        IniFile ini(fileName);
        // Shipped names go through MLText() once and are stored as the result, since
        // ReadLayoutNamen() and SelectLayout() use them as they stand.
        for (const QString& key : ini.Keys(Names)) {
            ini.WriteString(Names, key, MLText(ini.ReadString(Names, key)));
        }
        ini.Save();
    } catch (const EFileError&) {
        return false;
    }
    return ReadFromFile({}, -1, true);
}

// Dates are text in the form "20240131", so comparing them as text gives their order in time. A
// shipped file without a date counts as ShippedRelDate; a read error gives false, as if that file
// were newer.
bool TReportLayouts::CheckRelDatum() const {
    if (!IsLayoutAvailable()) return true;
    try {
        const IniFile shipped(GetDefaultLayoutFileName());
        return RelDatum >= shipped.ReadString("General", "RelDate", kind_.ShippedRelDate);
    } catch (const EFileError&) {
        return false;
    }
}

// RelDatum must come from the user's file, so ReadFromFile() has to run before. Example with
// RelDatum 20200101 and L4 as the user's last layout: shipped L0 of 20210101 takes L0 after the
// old one has moved to L5, L1 of 20190101 is skipped, and L2 of 20220101 becomes L6.
int TReportLayouts::InsertNewShippedLayouts() {
    if (!IsLayoutAvailable()) return 0;
    int count = 0;
    const bool saved = SaveToGivenOrOwnFile({}, [&](IniFile& ini) {
        const IniFile shipped(GetDefaultLayoutFileName());
        int last = HighestLayoutId(ini);
        for (const QString& key : shipped.Keys(Dates)) {
            if (shipped.ReadString(Dates, key, "00000000") <= RelDatum) continue;
            ++count;
            QString target = LayoutKey(++last);
            if (key == LayoutKey(0)) {
                MoveStandardLayout(ini, target);
                target = key;
            }
            ini.WriteString(Names, target,
                            '*' + MLText("Neu") + "* " + MLText(shipped.ReadString(Names, key)));
            ini.WriteString(Dates, target, shipped.ReadString(Dates, key));
            CopySections(shipped, key, ini, target, kind_.NewParts);
        }
        // Takes over the shipped file's date. RelDatum itself changes when ReadFromFile() runs, so
        // a second call before that would insert the same layouts again.
        ini.WriteString("General", "RelDate",
                        shipped.ReadString("General", "RelDate", kind_.ShippedRelDate));
    });
    return saved ? count : 0;
}

// Moves the standard layout to `targetKey`, to make room for a new standard layout. Both
// layouts get the user's pictures, paper and PDF margins.
void TReportLayouts::MoveStandardLayout(IniFile& ini, const QString& targetKey) const {
    const QString standard = LayoutKey(0);
    ini.WriteString(Names, targetKey, MLText(ini.ReadString(Names, standard)));
    ini.WriteString(Dates, targetKey, ini.ReadString(Dates, standard, RelDatum));
    const QStringList shared{"PDF", "Pictures"};
    // Erases sections that a deleted layout may have left.
    for (const QString& part : shared) ini.EraseSection(targetKey + '_' + part);
    // Copies before the next step erases the source. PDF and Pictures stay in layout 0 as well,
    // unless kind_.Parts names them, so the new standard layout finds them there.
    CopySections(ini, standard, ini, targetKey, kind_.Parts + shared);
    for (const QString& part : kind_.Parts) ini.EraseSection(standard + '_' + part);
}
