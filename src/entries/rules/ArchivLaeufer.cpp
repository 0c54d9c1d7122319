#include "entries/rules/ArchivLaeufer.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

void CopyArchivLaeufer(const TDataSet& arTeilnDB, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                       TChipSystem chipSystem, bool rentsIfWithoutChip) {
    const std::pair<const char*, const char*> fields[]{
        {ArTeiln::Name, TeilnSt::Name},           {ArTeiln::Vorname, TeilnSt::Vorname},
        {ArTeiln::Maennlich, TeilnSt::Maennlich}, {ArTeiln::Jgg, TeilnSt::Jgg},
        {ArTeiln::DBIdNr, TeilnSt::DBIdNr},       {ArTeiln::IOFIdNr, TeilnSt::IOFIdNr},
        {ArTeiln::IdNr, TeilnSt::ArchivIdNr},
    };
    for (const auto& [from, to] : fields) {
        teilnStDB.FieldByName(to).SetValue(arTeilnDB.FieldByName(from).Value());
    }
    TField& chipNr = teilnStDB.FieldByName(TeilnSt::ChipNr);
    TField& mietChip = teilnStDB.FieldByName(TeilnSt::MietChip);
    const QVariant runner = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (chipNr.AsInteger() > 0 &&
        (mietChip.AsBoolean() || TTableCursor(chipDB).Locate(Chip::IdNr, runner))) {
        return;
    }
    const bool isSI = chipSystem == TChipSystem::SportIdent;
    chipNr.SetValue(arTeilnDB.FieldByName(isSI ? ArTeiln::ChipNr : ArTeiln::ChipNrDaze).Value());
    mietChip.SetValue(rentsIfWithoutChip && chipNr.IsNull());
}

bool IsMietChipInArchiv(const TKarteiTable& arTeilnDB, int chipNr, TChipSystem chipSystem) {
    TTableCursor runners(arTeilnDB);
    runners.SetIndexName(chipSystem == TChipSystem::SportIdent ? ArTeiln::ByChipNr
                                                               : ArTeiln::ByChipNrDaze);
    return runners.FindKey({chipNr}) && runners.FieldByName(ArTeiln::MietChip).AsBoolean();
}
