/*
 * Turns the downloaded information file into a list of update items, each with the server's date
 * and the date of what is installed. IsNewer compares the two, and an invalid local date sorts
 * before every valid one, so a file that isn't installed counts as outdated. The translator's
 * language list decides which help sections are read and supplies the language names shown.
 */
#include "shell/update/UpdateList.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "framework/web/ZNHttpNeu.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QFileInfo>
#include <QRegularExpression>

static QStringList ProgramLanguageNames() {
    const TMLTranslator* const translator = TMLTranslator::Instance();
    return translator ? translator->LanguageList() : QStringList();
}

QString TUpdateItem::Name() const {
    const QString title = ProgramName() + ' ';
    if (Kind == wuSetup) return title + MLText("wu_Setup");
    return title + MLText(Kind == wuHelp ? "wu_ChmHelp" : "wu_PdfHandbook") + ' ' +
           ProgramLanguageNames().value(HelpIndex);
}

QString TUpdateItem::FileName() const {
    return GetUrlFileName(Address);
}

bool TUpdateItem::HasSafeFileName() const {
    // The first and last character must be a word character, and slashes, backslashes and colons
    // match nowhere. "\z" also refuses a line break at the end, which "$" would let through.
    static const QRegularExpression plain(R"(\A\w[\w .+()-]*\w\z)",
                                          QRegularExpression::UseUnicodePropertiesOption);
    if (!plain.match(FileName()).hasMatch()) return false;
    return Kind == wuSetup ||
           FileName().endsWith(Kind == wuHelp ? ".html" : ".pdf", Qt::CaseInsensitive);
}

std::vector<TUpdateItem> ReadUpdateList(const QString& infoFile) {
    const IniFile ini(infoFile);
    std::vector<TUpdateItem> items;
    const auto add = [&](TUpdateKind kind, int index, const QString& section, const char* address,
                         const char* size) {
        TUpdateItem item{kind,
                         index,
                         ini.ReadString(section, address),
                         ini.ReadString(section, "version"),
                         ini.ReadString(section, size),
                         DatumStrToDate(ini.ReadString(section, "date")),
                         GetBuildDate()};
        if (item.Address.isEmpty()) return;
        if (kind != wuSetup) {
            // Help files and handbooks are dated by the installed file of the same name, the setup
            // by this program's build date.
            const QFileInfo installed(PathAsOnDisk(AppCfg().AppInstallVerz + item.FileName()));
            item.LocalDate = installed.isFile() ? installed.lastModified().date() : QDate();
        }
        items.push_back(item);
    };
    add(wuSetup, -1, "setup", "url", "size");
    // Starts at 1, so the first language gets no help items. Language 3 has HelpIndex 2 and
    // section "help2".
    for (int i = 1; i < ProgramLanguageNames().size(); ++i) {
        const QString section = "help" + QString::number(i);
        if (ini.ReadString(section, "date").isEmpty()) continue;
        add(wuHelp, i, section, "chm", "chmsize");
        add(wuHandbook, i, section, "pdf", "pdfsize");
    }
    return items;
}
