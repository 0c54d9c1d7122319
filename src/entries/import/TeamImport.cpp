#include "entries/import/TeamImport.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "tables/dataset/RecordReader.h"

// --- Teams ---

bool LocateKat(TDataSet& katDB, int katNr, const QString& katKurz) {
    if (katNr > 0) return katDB.Locate(Kat::KatNr, katNr);
    return !katKurz.isEmpty() && katDB.Locate(Kat::KatKurz, katKurz, loCaseInsensitive);
}

bool FindTeam(TKarteiTable& teilnDB, const QString& identField, int number, bool mustExist) {
    const bool isByEntry = identField == Teiln::EntryIdNr;
    const QString what = isByEntry ? "Melde Id" : "Startnummer";
    if (number < 1) Reject(what + " fehlt");

    teilnDB.SetIndexName(isByEntry ? Teiln::ByEntryIdNr : Teiln::ByStartNr);
    teilnDB.SetRange({number}, {number});
    QVariantList teams;
    for (TRecordReader team(teilnDB, QStringList{Teiln::IdNr, Teiln::ClubNr}); team.Next();) {
        if (team.Value(1) != BckClubNr) teams += team.Value(0);
    }
    teilnDB.SetIndexName({});

    if (teams.size() > 1) Reject(what + " nicht eindeutig");
    if (teams.isEmpty() && mustExist) Reject(what + " unbekannt");
    return !teams.isEmpty() && teilnDB.Locate(Teiln::IdNr, teams.front());
}

TTeamTarget FindTeamFor(TKarteiTable& teilnDB, const TImportHandler& settings,
                        const TImportLine& line) {
    const int action = settings.ImportAction;
    if (action == iaNeu || action == iaAddAlle) return ttNew;
    const QString& ident = settings.ImportIdentField;
    const int number =
        line.Int(ident == Teiln::EntryIdNr ? TeamFeld::EntryIdNr : TeamFeld::StartNr);
    if (!FindTeam(teilnDB, ident, number, action == iaUpdate)) return ttNew;
    return action == iaAdd ? ttUntouched : ttFound;
}

void EditTeam(TKarteiTable& teilnDB, bool isNew) {
    if (!isNew) return teilnDB.Edit();
    teilnDB.Append();
    InitTeilnRec(teilnDB);
}

void PostTeam(TKarteiTable& teilnDB) {
    if (teilnDB.State() == dsInsert) return PostNumbered(teilnDB);
    teilnDB.Post();
}

void SetTeamFields(TDataSet& teilnDB, const TImportLine& line, bool onlyGiven) {
    const auto counts = [&](int field) { return !onlyGiven || !line.Text(field).isEmpty(); };
    static const std::pair<const char*, int> numbers[]{
        {Teiln::StartNr, TeamFeld::StartNr}, {Teiln::EntryIdNr, TeamFeld::EntryIdNr},
        {Teiln::StBlock, TeamFeld::StBlock}, {Teiln::Num1, TeamFeld::Num1},
        {Teiln::Num2, TeamFeld::Num1 + 1},   {Teiln::Num3, TeamFeld::Num1 + 2},
    };
    for (const auto& [name, field] : numbers) {
        if (counts(field)) SetIntFeldFromStr(teilnDB, name, line.Text(field));
    }
    int field = TeamFeld::Text1;
    for (const char* name : {Teiln::Text1, Teiln::Text2, Teiln::Text3}) {
        if (counts(field)) teilnDB.FieldByName(name).SetValue(line.Text(field));
        ++field;
    }
    const QString stBez = line.Text(TeamFeld::StBez);
    if (!stBez.isEmpty()) teilnDB.FieldByName(Teiln::StBez).SetValue(stBez);
    if (counts(TeamFeld::AKKen))
        teilnDB.FieldByName(Teiln::AKKen).SetValue(line.IsX(TeamFeld::AKKen));
    if (counts(TeamFeld::Bezahlt))
        teilnDB.FieldByName(Teiln::Bezahlt).SetValue(line.IsX(TeamFeld::Bezahlt));
    SetCurrencyFieldFromText(teilnDB, Teiln::IstStartgeld, line.Text(TeamFeld::Startgeld), true);
}

// --- Runners ---

TRunnerFields::TRunnerFields(const TImportLine& line, int first) {
    enum { fLeg = 1, fXtraNr, fName, fVorname, fJgg, fSex, fStart, fZiel, fZeit, fNCKen };
    enum { fChip = 11, fMiet, fDBId, fIOFId };
    Leg = line.Int(first + fLeg);
    XtraNr = std::max(line.Int(first + fXtraNr), 1) - 1;
    Name = line.Text(first + fName);
    Vorname = line.Text(first + fVorname);
    DBIdNr = line.Text(first + fDBId);
    IOFIdNr = line.Text(first + fIOFId);
    Jgg = line.Int(first + fJgg);
    ChipNr = line.Int(first + fChip);
    Maennlich = !line.IsF(first + fSex);
    MietChip = line.IsX(first + fMiet);
    Start = line.Text(first + fStart);
    Ziel = line.Text(first + fZiel);
    Zeit = line.Text(first + fZeit);
    NCKen = line.Text(first + fNCKen);
    IsEnd = std::ranges::all_of(std::array<int, 5>{fLeg, fName, fVorname, fJgg, fChip},
                                [&](int field) { return line.Text(first + field).isEmpty(); });
}

TRunnerWriter::TRunnerWriter(TDataSet& katDB, TDataSet& teilnDB, TKarteiTable& teilnStDB)
    : katDB_(katDB), teilnStDB_(teilnStDB), team_(teilnDB.FieldByName(Teiln::IdNr).AsInteger()) {
    teilnStDB_.SetRange({team_}, {team_});
    Korrnamen(katDB, teilnDB, teilnStDB, false);
}

TRunnerWriter::~TRunnerWriter() {
    TryChanges(teilnStDB_, [this] {
        teilnStDB_.Cancel();
        for (const auto& [leg, lNr] : highestXtra_) CheckXtras(teilnStDB_, leg, lNr);
        teilnStDB_.CancelRange();
    });
}

void TRunnerWriter::SetFields(const TRunnerFields& runner, bool onlyGiven) {
    const auto field = [this](const char* name) -> TField& { return teilnStDB_.FieldByName(name); };
    const auto isStored = [&](const char* name, const QString& text) {
        return text.isEmpty() || field(name).AsString() == AsStored(field(name), text);
    };
    const bool keeps = onlyGiven && isStored(TeilnSt::Name, runner.Name) &&
                       isStored(TeilnSt::Vorname, runner.Vorname);
    if (!runner.Name.isEmpty()) field(TeilnSt::Name).SetValue(runner.Name);
    if (!runner.Vorname.isEmpty()) field(TeilnSt::Vorname).SetValue(runner.Vorname);
    if (!keeps || !runner.DBIdNr.isEmpty()) field(TeilnSt::DBIdNr).SetValue(runner.DBIdNr);
    if (!keeps || !runner.IOFIdNr.isEmpty()) field(TeilnSt::IOFIdNr).SetValue(runner.IOFIdNr);
    if (!keeps || runner.Jgg >= 0) {
        field(TeilnSt::Jgg).SetValue(runner.Jgg < 0 ? QVariant() : ExpandYear2(runner.Jgg));
    }
    field(TeilnSt::Maennlich).SetValue(runner.Maennlich);
    // A rented card has a number once it was handed out.
    const bool saysChip =
        runner.ChipNr > 0 || (runner.MietChip && !field(TeilnSt::MietChip).AsBoolean());
    if (keeps && !saysChip) return;
    field(TeilnSt::MietChip).SetValue(runner.MietChip);
    field(TeilnSt::ChipNr).SetValue(IntToVar(runner.ChipNr));
}

bool TRunnerWriter::Write(const TRunnerFields& runner, bool onlyGiven) {
    const int anzL = std::min(katDB_.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
    if (!IsInRange(runner.Leg, 1, anzL)) Reject("Fehler Laeufernummer");
    const bool isXtra = runner.XtraNr > 0;
    if (isXtra &&
        (!katDB_.FieldByName(Kat::Xtra(runner.Leg)).AsBoolean() || runner.XtraNr >= LNrsPerLeg)) {
        Reject("Fehler Xtra-Laeufer");
    }
    const int lNr = isXtra ? XtraLNr(runner.Leg, runner.XtraNr) : runner.Leg;
    if (teilnStDB_.FindKey({team_, lNr})) {
        teilnStDB_.Edit();
    } else if (isXtra) {
        AppendTeilnSt(teilnStDB_, team_, lNr);
    } else {
        Reject("Laeufer wurde nicht importiert");
    }

    SetFields(runner, onlyGiven);
    // Without a name of its own the place would count as free.
    if (isXtra && TeilnStLeer(teilnStDB_)) {
        teilnStDB_.FieldByName(TeilnSt::Name).SetValue("N.N. - " + MLText("Xtra"));
    }
    const bool isNew = teilnStDB_.State() == dsInsert;
    if (isNew) {
        PostNumbered(teilnStDB_);
    } else {
        teilnStDB_.Post();
    }
    if (isXtra) highestXtra_[runner.Leg] = std::max(highestXtra_[runner.Leg], lNr);
    return isNew;
}

// A read card is one record or several.
static void RenumberCard(TKarteiTable& chipDB, int runner, int chipNr) {
    if (!chipDB.Locate(Chip::IdNr, runner)) return;
    for (; !chipDB.Eof() && chipDB.FieldByName(Chip::IdNr).AsInteger() == runner; chipDB.Next()) {
        if (chipDB.FieldByName(Chip::ChipNr).Value() == chipNr) continue;
        chipDB.Edit();
        chipDB.FieldByName(Chip::ChipNr).SetValue(chipNr);
        chipDB.Post();
    }
}

void UpdateChipNr(TKarteiTable& chipDB, const TDataSet& teilnStDB) {
    const int runner = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr).AsInteger();
    if (chipNr <= 0) return;
    const QString failure =
        TryImport("Fehlerhafte Chipnr.", [&] { RenumberCard(chipDB, runner, chipNr); });
    if (!failure.isEmpty()) Reject(failure);
}

// --- Afterwards ---

QStringList Duplicates(std::vector<int> numbers) {
    std::ranges::sort(numbers);
    QStringList duplicates;
    for (std::size_t i = 1; i < numbers.size(); ++i) {
        if (numbers[i] > 0 && numbers[i] == numbers[i - 1])
            duplicates += QString::number(numbers[i]);
    }
    return duplicates;
}

QStringList DuplicateStartNrs(TDataSet& teilnDB) {
    std::vector<int> numbers;
    for (TRecordReader team(teilnDB, QStringList{Teiln::StartNr, Teiln::ClubNr}); team.Next();) {
        if (team.Value(1) != BckClubNr) numbers.push_back(team.Value(0).toInt());
    }
    return Duplicates(std::move(numbers));
}

QStringList DuplicateChipNrs(TDataSet& teilnStDB) {
    std::vector<int> numbers;
    for (TRecordReader runner(teilnStDB, QStringList{TeilnSt::ChipNr}); runner.Next();) {
        numbers.push_back(runner.Value(0).toInt());
    }
    return Duplicates(std::move(numbers));
}
