#include "entries/rules/ArchivLaeufer.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

void CopyArchivLaeufer(const TDataSet& arTeilnDB, TDataSet& teilnStDB, TChipSystem chipSystem,
                       bool setGemietet) {
    const std::pair<const char*, const char*> fields[]{
        {ArTeiln::Name, TeilnSt::Name},
        {ArTeiln::Vorname, TeilnSt::Vorname},
        {ArTeiln::Maennlich, TeilnSt::Maennlich},
        {ArTeiln::Jgg, TeilnSt::Jgg},
        {ArTeiln::DBIdNr, TeilnSt::DBIdNr},
        {ArTeiln::IOFIdNr, TeilnSt::IOFIdNr},
        {ArTeiln::IdNr, TeilnSt::ArchivIdNr},
        {chipSystem == TChipSystem::SportIdent ? ArTeiln::ChipNr : ArTeiln::ChipNrDaze,
         TeilnSt::ChipNr},
    };
    for (const auto& [from, to] : fields) {
        teilnStDB.FieldByName(to).SetValue(arTeilnDB.FieldByName(from).Value());
    }
    const bool hasChip = !teilnStDB.FieldByName(TeilnSt::ChipNr).IsNull();
    teilnStDB.FieldByName(TeilnSt::MietChip).SetValue(setGemietet && !hasChip);
}

bool IsLeihchip(const TKarteiTable& arTeilnDB, int chipNr, TChipSystem chipSystem) {
    TOwnTable runners(arTeilnDB);
    runners.SetIndexName(chipSystem == TChipSystem::SportIdent ? ArTeiln::ByChipNr
                                                               : ArTeiln::ByChipNrDaze);
    return runners.FindKey({chipNr}) && runners.FieldByName(ArTeiln::MietChip).AsBoolean();
}
