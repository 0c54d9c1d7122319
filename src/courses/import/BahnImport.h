// The common base of the importers for the different course formats. It has the steps that the
// formats share. These steps reject the line or throw if they fail.
#pragma once

#include "courses/import/BahnFindings.h"
#include "courses/import/BahnTables.h"
#include "courses/import/Varianten.h"
#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"

#include <QSet>

#include <set>

constexpr int MetresPerKm = 1000;

struct TBahnImportCounts {
    int Anz = 0; // lines, or courses if a course has several lines
    TImportCounts Bahnen, Teile, Posten, PosReserv;
    TImportCounts Kats, StartNrs; // that got a course or a variant
    int BahnNrFehler = 0;         // courses that got an automatic number
};

// References that an import needs. All of them must outlive the import.
struct TBahnImportContext {
    const TBahnTables& DBs;
    const TImportHandler& Handler;
    TBahnImportCounts& Counts;
    IImportProtokoll& Protokoll;
};

// Caches what it has read. Nobody else may change the tables while the import exists.
class TBahnImport : protected TBahnImportContext {
public:
    explicit TBahnImport(const TBahnImportContext& context);
    virtual ~TBahnImport() = default;

    using TRecord = QList<TImportLine>; // lines that belong together, at least one
    // Returns a record for each line that isn't blank. Formats with several lines for a course
    // override it.
    virtual QList<TRecord> ParseRecords(const QStringList& lines, const TCSVFormat& format) const;
    // Rejects a record that can't be imported as a course, also considering that old courses may be
    // deleted first. Changes nothing.
    virtual void CheckRecord(const TImportLine& first) = 0;
    // Called for all records before the first one is imported.
    virtual void CollectVarianten(const TRecord&) {}
    // Counts failures, and writes them into the protocol.
    virtual void ImportRecord(const TRecord& record) = 0;
    // Call it after the last record. `previous` is the state before the first one.
    //
    // Runners refer to variants by number. A new course may be the former course of a leg under
    // another name, if the file doesn't contain the former one. Then its variants keep their former
    // numbers, and variants that are missing in the new course are copied from the former one.
    void RestoreVarianteNumbers(const TBahnSnapshot& previous);
    // Call it after RestoreVarianteNumbers(). Variants that the file doesn't contain stay. Their
    // imported name is removed if another variant of the course has the same one, since
    // distributions find variants by name.
    void ClearDuplicateImportNames();

    static constexpr auto BahnNotImported = "Bahn wurde nicht importiert";

    // The parts that the file has contained so far. Other parts of the same courses are unchanged.
    const TBahnTeile& ImportedTeile() const { return importedTeile_; }

protected:
    // The text of a field. std::nullopt if the line doesn't have the field; the record then keeps
    // its value.
    using TOptionalText = std::optional<QString>;
    static TOptionalText TextIfPresent(const TImportLine& line, int field);

    static constexpr auto TeilNotImported = "Teilbahn wurde nicht importiert";
    static constexpr auto KatNotAssigned =
        "Kategorien konnten nicht auf die Bahn zugeordnet werden";

    // Like TryImport(), but after a failure it also cancels all edits, counts the failure in
    // `counts` and writes it into the protocol.
    bool TryOrLogError(const TImportLine& line, TImportCounts& counts, const QString& reason,
                       const std::function<void()>& work);

    // --- Controls ---

    // Stops at the first empty text, or when a part is full.
    static QList<int> ParsePosten(const QStringList& codes);
    // Adds those controls of the line that don't exist yet. Writes the codes for which a part has
    // no room into the protocol.
    QList<int> InsertPosten(const TImportLine& line, const QStringList& codes);
    bool HasPosten(int codeNr) const { return posten_.contains(codeNr); }

    // --- The course that the table stands on ---

    bool LocateBahn(const QString& bez);
    int AktBahnNr() const;
    QString AktBahnText() const;   // "3 Lang"
    int NextFreeBahnNr() const;    // for a course without a number
    void CheckSimpleModus() const; // rejects a forked course in normal mode
    void AppendSimpleBahn(const QString& bez, const TOptionalText& start,
                          const TOptionalText& ziel); // without variants
    void SetStartAndZiel(const TOptionalText& start,
                         const TOptionalText& ziel); // the record must be in edit mode
    // Assigns the current course to legs of a class. isStated: the file names the legs.
    //
    // A file that doesn't name the legs may give several courses to a class, and the user has to
    // choose. Legs that already had one of these courses keep it, and the others stay without a
    // course.
    void AssignTo(int katNr, const QList<int>& legs, bool isStated);
    // Adds a variant with the next number to the current course, and returns it.
    TVariante& AppendVariante();
    void MarkVarianteImported(int tbNr); // for a variant that is already stored as in the file

    // Writes into the current part.
    void StoreTeil(const TOptionalText& importVar, const TOptionalText& km, const TOptionalText& hm,
                   const std::optional<QList<int>>& posten);

    TVarianten Varianten;

private:
    // `former` is the number of the former course.
    void MergeFormerVarianten(int bahnNr, int former);

    QSet<int> posten_;
    TBahnTeile importedTeile_;
    // The courses of the legs: those of the file where it names the leg, otherwise those before the
    // import.
    TKatBahnenListe kats_;
    std::set<std::pair<int, int>> statedLegs_;
    // By class: the courses that the file gives it without naming legs.
    QHash<int, QSet<int>> candidateBahnen_;
};
