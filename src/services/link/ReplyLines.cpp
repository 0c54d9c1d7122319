#include "services/link/ReplyLines.h"

#include "framework/basics/TextReader.h"
#include "framework/basics/XMLAllg.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"

void ShowWrongReplyAbort(QWidget* owner) {
    ShowFehlerAbort(owner, "Fehlerhafte oder falsche XML-Datei");
}

void RunFileReadOrAbort(QWidget* owner, const QString& fileName,
                        const std::function<void()>& read) {
    try {
        read();
    } catch (const EEncodingError&) {
        ShowWrongReplyAbort(owner);
    } catch (const EFileError&) {
        ShowFehlerAbort(owner, MLText("Datei konnte nicht geoeffnet werden:") + ' ' +
                                   ToSystemPath(fileName));
    }
}

std::vector<TImportLine> ReadReplyLinesOrAbort(QWidget* owner, TXMLImport& reader,
                                               const QString& fileName) {
    TZNXmlScanner scanner;
    RunFileReadOrAbort(owner, fileName, [&] {
        scanner.LoadFromFile(fileName);
        scanner.Execute(reader);
    });
    if (scanner.Stopped()) ShowWrongReplyAbort(owner);
    std::vector<TImportLine> lines;
    RunFileReadOrAbort(owner, reader.Tempfilename, [&] {
        reader.Finalize();
        for (TTextReader file(reader.Tempfilename); !file.AtEnd();) {
            lines.emplace_back(file.ReadLine());
        }
    });
    return lines;
}
