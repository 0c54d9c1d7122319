// Base of the importers for the course formats.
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
    TImportCounts Kats, StartNrs; // classes and runners that got a course
    int BahnNrFehler = 0;         // courses that got an automatic number
};

// All references must outlive the import.
struct TBahnImportContext {
    const TBahnTables& DBs;
    const TImportHandler& Handler;
    TBahnImportCounts& Counts;
    IImportProtokoll& Protokoll;
};

// Caches the tables. Nobody else may change them while the import exists.
class TBahnImport : protected TBahnImportContext {
public:
    explicit TBahnImport(const TBahnImportContext& context);
    virtual ~TBahnImport() = default;

    using TRecord = QList<TImportLine>; // lines that belong together, at least one
    // Makes each non-blank line a record. Formats with several lines for a course override it.
    virtual QList<TRecord> ParseRecords(const QStringList& lines, const TCSVFormat& format) const;
    // Called before the import deletes old courses. Rejects a record that the import couldn't
    // store.
    virtual void CheckRecord(const TImportLine& first) = 0;
    // Called for all records before the first one is imported.
    virtual void CollectVarianten(const TRecord&) {}
    // Counts failures, and writes them into the protocol.
    virtual void ImportRecord(const TRecord& record) = 0;
    // Gives the variants of renamed courses their previous numbers, since runners refer to variants
    // by number. Also adds the variants that only the previous course has. A course counts as
    // renamed if the import has replaced it on a leg by a new course.
    //
    // Call this after the last record. `previous` is the state before the import.
    void MergeVariantenOfRenamedBahnen(const TBahnSnapshot& previous);
    // Call this after MergeVariantenOfRenamedBahnen(). If two variants of a course have the same
    // imported name, clears the name of the variant that the file lacks.
    void ClearImportVarsReusedByFile();

    static constexpr auto BahnNotImported = "Bahn wurde nicht importiert";

    const TBahnTeile& ImportedTeile() const { return importedTeile_; }

protected:
    // std::nullopt if the line doesn't have the field. The record then keeps its value.
    using TOptionalText = std::optional<QString>;
    static TOptionalText TextIfPresent(const TImportLine& line, int field);

    static constexpr auto TeilNotImported = "Teilbahn wurde nicht importiert";
    static constexpr auto KatNotAssigned =
        "Kategorien konnten nicht auf die Bahn zugeordnet werden";

    // If `work` fails, cancels all edits, counts the failure and writes it into the protocol.
    bool TryOrLogError(const TImportLine& line, TImportCounts& counts, const QString& reason,
                       const std::function<void()>& work);

    // --- Controls ---

    // Returns the codes before the first empty text, at most MaxTeilPosten. Rejects the line if a
    // code is wrong.
    static QList<int> ParsePostenOrReject(const QStringList& codes);
    // Stores the new controls. Ignores and reports codes after the first MaxTeilPosten.
    QList<int> InsertPosten(const TImportLine& line, const QStringList& codes);
    bool HasPosten(int codeNr) const { return posten_.contains(codeNr); }

    // --- The current course ---

    bool LocateBahn(const QString& bez);
    int AktBahnNr() const;
    QString AktBahnText() const; // "3 Lang"
    int NextAutoBahnNr() const;
    void RejectUnlessSimpleBahn() const; // rejects a forked course that isn't in simple mode
    // Adds a course in simple mode, still without variants.
    void AppendSimpleBahn(const QString& bez, const TOptionalText& start,
                          const TOptionalText& ziel);
    void SetStartAndZiel(const TOptionalText& start,
                         const TOptionalText& ziel); // the record must be in edit mode
    // Assigns the current course to legs of a class. If the file lists several courses for the
    // class without naming legs (areLegsStated is false), no leg gets a new course: a leg keeps its
    // course if the file lists it, otherwise it gets none.
    void AssignTo(int katNr, const QList<int>& legs, bool areLegsStated);
    // Adds a variant with the next number to the current course.
    TVariante& AppendSimpleVariante();
    void MarkVarianteImported(int tbNr); // for a variant stored exactly as in the file

    void StoreTeil(const TOptionalText& importVar, const TOptionalText& km, const TOptionalText& hm,
                   const std::optional<QList<int>>& posten);

    TVarianten Varianten;

private:
    void MergeFormerVarianten(int bahnNr, int formerBahnNr);

    QSet<int> posten_;
    TBahnTeile importedTeile_;
    // The courses of the classes' legs, from the file or else from before the import.
    TKatBahnenListe kats_;
    std::set<std::pair<int, int>> statedLegs_;
    // The courses that the file assigns to each class without naming a leg.
    QHash<int, QSet<int>> candidateBahnen_;
};
