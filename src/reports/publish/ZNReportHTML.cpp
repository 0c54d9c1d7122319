#include "reports/publish/ZNReportHTML.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/model/PageControl.h"
#include "reports/output/OutputFiles.h"
#include "reports/output/ZNFilePrintBox.h"
#include "reports/publish/HTMLGroups.h"
#include "reports/publish/PublishedFields.h"

TZNReportHTML::TZNReportHTML(TZNReportWriter& reportWriter, TReportHead head)
    : ReportWriter(reportWriter),
      Zeilen(reportWriter.ZeilenListe),
      HTMLWriter(reportWriter, std::move(head)) {
    ReportWriter.UploadFiles.clear();
}

void TZNReportHTML::Print() {
    if (Zeilen.empty()) return;
    const TWaitCursor wait;
    const TFormPtr box(CreateForm<TZNFilePrintBox>(
        ReportWriter.ReportForm, ReportWriter.HTMLFileName, ReportWriter.ListTitel));
    box->InitBar(1, static_cast<int>(Zeilen.size()));
    box->Show();
    CollectGroupsAndLinks();
    WritePages(*box.get());
    ReportWriter.UploadFiles = Written;
}

QString TZNReportHTML::PageFileName(int page) const {
    return NumberedFileName(HTMLWriter.HTMLMainDateiName, page);
}

// Call it before the first page is written, because every page has links to all groups.
void TZNReportHTML::CollectGroupsAndLinks() {
    const bool split = ReportWriter.HTMLSeitentrennen;
    const TReportZeile* lastLine = nullptr; // the last line with content
    for (int i = 0; i < std::ssize(Zeilen); ++i) {
        const TReportZeile& zeile = Zeilen[i];
        if (zeile.zTyp == ztLeer || IsPageControl(zeile.zTyp)) continue;
        const TReportZeile* const previousLine = std::exchange(lastLine, &zeile);
        if (zeile.zTyp != ztHeader) continue;

        TGroup& group = Groups[i];
        group.Page = static_cast<int>(Groups.size());
        // Of two successive header lines of the same group, only the first is shown.
        group.IsShown = !previousLine || previousLine->zTyp != ztHeader ||
                        (zeile.IdNr >= 0 && zeile.IdNr != previousLine->IdNr);
        if (!HasGroupLinks(ReportWriter)) {
            Links.push_back({zeile.Zeilentext, PageFileName(group.Page)});
        } else if (group.IsShown) {
            THTMLLink link = GetGroupLink(ReportWriter, zeile.Zeilentext);
            if (split) link.Target = PageFileName(group.Page);
            if (!split) group.Anchor = link.Target;
            if (!link.Target.isEmpty()) Links.push_back(link);
        }
    }
    IsSplit = split && !Groups.empty();
}

// Writes the main page after all others, so that a browser never finds a missing page.
void TZNReportHTML::WritePages(TZNFilePrintBox& box) {
    HTMLWriter.PrintDateiAnfang(HTMLWriter.HTMLMainDateiName);
    if (ReportWriter.HeaderLabelListe.IsEmpty()) {
        WriteCaptionTables();
        HTMLWriter.PrintBlankLine();
    }
    for (int i = 0; i < std::ssize(Zeilen); ++i) {
        box.StepStatus(false);
        WriteLine(i);
    }
    EndPage();
    if (IsSplit) WriteMainPage();
    Written.Add(HTMLWriter.HTMLMainDateiName);
    if (!HTMLWriter.CSSDateiName.isEmpty()) {
        HTMLWriter.WriteCSSDatei();
        Written.Add(HTMLWriter.CSSDateiName);
    }
    DeleteNumberedFiles(HTMLWriter.HTMLMainDateiName,
                        IsSplit ? static_cast<int>(Groups.size()) + 1 : 1);
}

void TZNReportHTML::WriteLine(int index) {
    const TReportZeile& zeile = Zeilen[index];
    if (IsPageControl(zeile.zTyp)) return;
    if (zeile.zTyp == ztLeer) {
        if (OpenTable != 0) {
            HTMLWriter.PrintBlankRecord(OpenTable);
        } else if (!AfterHeader) {
            HTMLWriter.PrintBlankLine();
        }
        return;
    }

    AfterHeader = zeile.zTyp == ztHeader;
    if (zeile.zTyp > ztListe) {
        int n = zeile.zTyp - ztListe;
        if (n > ReportWriter.RptLabelListe.Anzahl) n = 1;
        if (n != OpenTable) {
            EndTable();
            HTMLWriter.PrintTableStart(n, false);
            OpenTable = n;
        }
        return HTMLWriter.PrintRecord(n, zeile);
    }

    EndTable();
    if (zeile.zTyp == ztHeader) {
        WriteHeader(index);
    } else if (zeile.zTyp == ztStrich) {
        HTMLWriter.PrintLine();
    } else if (zeile.zTyp == ztLog && TrimField(zeile.Zeilentext).isEmpty()) {
        HTMLWriter.PrintBlankLine();
    } else if (zeile.zTyp == ztLog) {
        HTMLWriter.PrintLog(zeile.Zeilentext);
    }
}

void TZNReportHTML::WriteHeader(int index) {
    const TGroup& group = Groups.at(index);
    if (IsSplit) {
        // Ends the previous group's page. Before page 1 there is none.
        if (group.Page > 1) EndPage();
        HTMLWriter.PrintDateiAnfang(PageFileName(group.Page));
        Written.Add(PageFileName(group.Page), index);
    }
    if (!group.Anchor.isEmpty()) HTMLWriter.PrintAnchor(group.Anchor);
    if (group.IsShown) HTMLWriter.PrintHeader(Zeilen[index].Zeilentext);
    if (!ReportWriter.HeaderLabelListe.IsEmpty() && WriteCaptionTables() >= 2)
        HTMLWriter.PrintBlankLine();
}

// Writes a table for each layout that shows captions, and returns their number.
int TZNReportHTML::WriteCaptionTables() {
    int count = 0;
    for (int n = 1; n <= ReportWriter.RptLabelListe.Anzahl; ++n) {
        const TRptLabelListe& liste = ReportWriter.RptLabelListe[n];
        if (!liste.HeaderAusgeben || !liste.IsVisible()) continue;
        HTMLWriter.PrintTableStart(n, true);
        HTMLWriter.PrintTableEnd();
        ++count;
    }
    return count;
}

void TZNReportHTML::EndTable() {
    if (std::exchange(OpenTable, 0) != 0) HTMLWriter.PrintTableEnd();
}

void TZNReportHTML::EndPage() {
    EndTable();
    if (HasGroupLinks(ReportWriter)) {
        HTMLWriter.PrintLinkLeiste(IsSplit, GetNavigationCaption(ReportWriter), Links);
    } else if (IsSplit) {
        HTMLWriter.PrintBackLink();
    }
    HTMLWriter.PrintDateiEnde();
}

void TZNReportHTML::WriteMainPage() {
    if (HasGroupLinks(ReportWriter)) return HTMLWriter.PrintAutoLink(PageFileName(1));
    HTMLWriter.PrintDateiAnfang(HTMLWriter.HTMLMainDateiName);
    HTMLWriter.PrintLinkTable(Links);
    HTMLWriter.PrintDateiEnde();
}
