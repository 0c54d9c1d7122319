#include "reports/model/ZNLabelLayout.h"

#include "platform/devices/Printers.h"
#include "platform/files/IniFile.h"
#include "reports/model/LayoutSettings.h"
#include "reports/model/Rounded.h"

#include <algorithm>

namespace {

constexpr int SameRow = 1; // mm, largest difference between baselines of one row

// Sorts fields or pictures by rows, and each row from left to right. Items at almost the same
// height form a row. Series are numbered in this order.
template <class Items>
Items Sorted(Items items) {
    using Item = Items::value_type;
    std::ranges::stable_sort(items, {}, &Item::YPos);
    const auto isGap = [](const Item& a, const Item& b) { return b.YPos - a.YPos > SameRow; };
    for (auto row = items.begin(); row != items.end();) {
        auto end = std::adjacent_find(row, items.end(), isGap);
        if (end != items.end()) ++end;
        // A row normally ends at a vertical gap. But fields that are each slightly lower than the
        // one before (0, 1, 2, 3 mm) leave no gap. So a row that gets too tall ends at the first
        // field that is more than SameRow below its top field.
        if (std::prev(end)->YPos - row->YPos > 2 * SameRow) {
            end = std::find_if(row, end, [&](const Item& a) { return isGap(*row, a); });
        }
        std::stable_sort(row, end, [](const Item& a, const Item& b) { return a.XPos < b.XPos; });
        row = end;
    }
    return items;
}

} // namespace

TZNLabelLayout::TZNLabelLayout(QWidget* reportForm) : TReportLayouts(reportForm, Kind()) {}

const TReportLayouts::TKind& TZNLabelLayout::Kind() {
    static const TKind kind{.Extension = ".znlbl",
                            .StandardDate = "20100000",
                            .MissingDate = "20100000",
                            .StandardRelDate = "20100000",
                            .ShippedRelDate = "20100000",
                            .NewName = "Neues Etikett",
                            .Parts = {"Printer", "FieldList"},
                            .NewParts = {"Printer", "FieldList", "Pictures"}};
    return kind;
}

void TZNLabelLayout::InsertFeldDef(const QString& feldname, int feldId) {
    DefListe.push_back({feldname, feldId});
}

void TZNLabelLayout::InsertCommonFeldDef() {
    InsertFeldDef("Wettkampfbezeichnung", lfWettkampf);
    InsertFeldDef("Text", lfText);
    InsertFeldDef("Linie", lfLinie);
}

void TZNLabelLayout::ClearLayout() {
    AnzSpalten = AnzReihen = 1;
    DefaultFont = CreateArialFont();
    Orientation = poPortrait;
    DmPaper = 9;
    DmBin = 7;
    DmDuplex = DmColor = -1;
    ORandMM = URandMM = LRandMM = RRandMM = 0;
    FeldListe.clear();
    GrafikListe.clear();
}

// --- Sizes ---

void TZNLabelLayout::CalcLabelSize() {
    const TPrinterPage page = GetPrinterPage();
    HorzFaktor = page.HorzFaktor;
    VertFaktor = page.VertFaktor;

    // Subtracts the area that the printer can't reach, since the margins include it.
    const QRect& area = page.Printable;
    const auto margin = [](int mm, double factor, int unreached) {
        return std::max(0, Rounded(mm * factor) - unreached);
    };
    LRand = margin(LRandMM, HorzFaktor, area.x());
    ORand = margin(ORandMM, VertFaktor, area.y());
    RRand = margin(RRandMM, HorzFaktor, page.Paper.width() - area.width() - area.x());
    URand = margin(URandMM, VertFaktor, page.Paper.height() - area.height() - area.y());
    DruckBreite = area.width() - LRand - RRand;
    Druckhoehe = area.height() - ORand - URand;
    LabelBreite = DruckBreite / AnzSpalten;
    LabelHoehe = Druckhoehe / AnzReihen;
}

// --- The layout file ---

std::vector<TSetting> TZNLabelLayout::SheetSettings() {
    return {LayoutSetting("Rows", &AnzReihen, 1), LayoutSetting("Cols", &AnzSpalten, 1)};
}

std::vector<TSetting> TZNLabelLayout::MarginSettings() {
    return {LayoutSetting("LR", &LRandMM), LayoutSetting("OR", &ORandMM),
            LayoutSetting("RR", &RRandMM), LayoutSetting("UR", &URandMM)};
}

bool TZNLabelLayout::ReadFromFile(const QString& fileName, int layoutId, bool fallsBackToStandard) {
    if (fileName.isEmpty() && ReportId <= 0) {
        FeldListe.clear();
        return true;
    }
    const bool ok = TReportLayouts::ReadFromFile(fileName, layoutId, fallsBackToStandard);
    if (!FileOK) return false;
    SetPrinterOptions(Drucker, Orientation == poLandscape, DmPaper, DmBin);
    CalcLabelSize();
    return ok;
}

bool TZNLabelLayout::IsLayoutFile(const IniFile& ini) const {
    // Also accepts a label without fields, which still has printer settings.
    return TReportLayouts::IsLayoutFile(ini) &&
           (ini.SectionHasKeys("L0_FieldList") || ini.SectionHasKeys("L0_Printer"));
}

bool TZNLabelLayout::ReadLayout(const IniFile& ini) {
    const QString printer = SectionName("Printer");
    ReadLayoutSettings(ini, printer, SheetSettings());
    ReadLayoutSettings(ini, printer, MarginSettings());
    ReadLayoutSettings(ini, printer, PrinterAndPaperSettings());
    ReadDefaultFont(ini);
    AnzReihen = std::clamp(AnzReihen, 1, 99);
    AnzSpalten = std::clamp(AnzSpalten, 1, 99);

    FeldListe.clear();
    return ReadLayoutItems<TLabelFeld>(
        ini, SectionName("FieldList"), {},
        [this](const TLabelFeld& feld) { FeldListe.push_back(feld); });
}

void TZNLabelLayout::WriteSheetSettings(IniFile& ini) {
    WriteLayoutSettings(ini, SectionName("Printer"), SheetSettings());
    WriteLayoutSettings(ini, SectionName("Printer"), MarginSettings());
}

void TZNLabelLayout::WritePrinterSettings(IniFile& ini) {
    const QString printer = SectionName("Printer");
    ini.EraseSection(printer);
    WriteLayoutSettings(ini, printer, SheetSettings());
    WriteDefaultFont(ini);
    WriteLayoutSettings(ini, printer, PrinterAndPaperSettings());
    WriteLayoutSettings(ini, printer, MarginSettings());
}

void TZNLabelLayout::WriteLayout(IniFile& ini) {
    WriteDefaultFont(ini);
    const QString fields = SectionName("FieldList");
    ini.EraseSection(fields);
    int number = 0;
    for (const TLabelFeld& feld : Sorted(FeldListe)) {
        ini.WriteString(fields, QString("Field%1").arg(number++), feld.WritetoIniString());
    }
    WritePictures(ini, Sorted(GrafikListe));
}

bool TZNLabelLayout::SaveLayoutSettings(const QString& fileName) {
    return SaveToGivenOrOwnFile(fileName, [this](IniFile& ini) {
        WriteNameAndDate(ini);
        WriteLayout(ini);
        WritePrinterSettings(ini); // in the same step: a full disk must not leave half a layout
    });
}
