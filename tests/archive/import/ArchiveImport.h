// Runs the imports while no competition is open.
#pragma once

#include "archive/import/OLRptArchivImportClubs.h"
#include "archive/import/OLRptArchivImportKategorien.h"
#include "archive/import/OLRptArchivImportTeilnehmer.h"
#include "support/archive/Archive.h"
#include "support/imports/ImportRun.h"

class ArchiveImportTest : public ImportTest {
protected:
    ArchiveImportTest() { SetAktWK(nullptr); }

    using TOptions = std::vector<std::pair<const char*, int>>;
    static inline const TOptions KeepBoth{{"ClubNew", 0}, {"ClassNew", 0}};

    template <class Form = TOLRptArchivImportTeilnehmerForm>
    void ImportRunners(const QString& file, int action = iaAddUpdate, const QString& ident = {},
                       const TOptions& options = KeepBoth) {
        Import<Form>(Settings(8100001, file, "AM0009a"), action, ident, options);
    }
    void ImportClasses(const QString& file, int action = iaAddUpdate, const QString& ident = {}) {
        Import<TOLRptArchivImportKategorienForm>(Settings(8110001, file, "AM0011_V12"), action,
                                                 ident, {});
    }
    void ImportClubs(const QString& file, int action = iaAddUpdate, const QString& ident = {},
                     const TOptions& options = {}) {
        Import<TOLRptArchivImportClubsForm>(Settings(8120001, file, "AM0010"), action, ident,
                                            options);
    }

    static QString Example(const QString& name) {
        return qEnvironmentVariable("QV_OUTSIDE") + "/iof/" + name;
    }

    const Archive archiv{WK};

private:
    template <class Form>
    void Import(TImportHandler settings, int action, const QString& ident,
                const TOptions& options) {
        QFile::remove(settings.IniFilename);
        IniFile ini(settings.IniFilename);
        for (const auto& [key, value] : options) ini.WriteInteger("Import", key, value);
        ini.Save();
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        Run<Form>(settings);
    }
};
