#include "FilledCompetition.h"
#include "base/Abort.h"

namespace {

class Repair : public FilledCompetition {
protected:
    TQVRptWKReparierenForm* Open() {
        Choose("miWKReparieren");
        return dynamic_cast<TQVRptWKReparierenForm*>(Main->OpenForms().at(0).data());
    }
    static QString Log(TQVRptWKReparierenForm* form) {
        QString log;
        for (const TReportZeile& line : form->ReportWriter.ZeilenListe) log += line.Zeilentext;
        return log;
    }
    // The program starts on the damage, and says so.
    void RestartAfter(const std::function<void()>& damage) {
        Stop();
        damage();
        SetErrorHandler(ShowInternalError);
        Register<TQVRptWKReparierenForm>("TQVRptWKReparierenForm");
        AnswerNextBox("OK");
        Start();
        ASSERT_FALSE(AktWK());
    }
};

TEST_F(Repair, BringsEveryRecordBackAndOpensTheCompetition) {
    const QStringList before = Contents(Verz);
    for (const char* file : {"/TeilnSt.idx", "/WKCfg.idx"}) {
        RestartAfter([&] {
            ReplaceFile(Verz + file, QByteArray(5000, 'x'));
            QFile::remove(Verz + "/Kat.idx");
            ReplaceFile(Verz + "/Teiln~12.dat", "x");
        });
        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), testing::AllOf(Has("war beschaedigt"), testing::Not(Has("***"))));
        EXPECT_EQ(form->Progressbar->value(), 38);
        ASSERT_TRUE(AktWK());
        EXPECT_EQ(Contents(Verz), before);
        EXPECT_THAT(SubFolders(Verz), IsEmpty());
        EXPECT_FALSE(QFile::exists(Verz + "/Teiln~12.dat"));
    }
}

TEST_F(Repair, MakesAMissingTableAndSaysSo) {
    RestartAfter([&] { QFile::remove(Verz + "/SpKat.dat"); });
    auto* form = Open();
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), Has("SpKat fehlt"));
    AppCfg().ReadAppCfg(); // as the next start would, also after a crash
    EXPECT_EQ(AppCfg().LAstWKVerz, Verz);
    ASSERT_TRUE(AktWK());
    EXPECT_EQ(Wk.Count("TeilnSt"), 2);
}

TEST_F(Repair, MakesATableAnewThatEndsWithinItsHeader) {
    for (const auto& [table, size] : {std::pair("SpKat", 0), {"Chip", 100}, {"WKCfg", 0}}) {
        RestartAfter([&] { ASSERT_TRUE(QFile::resize(Verz + '/' + table + ".dat", size)); });
        EXPECT_THAT(ShownBoxes().last(), Has(table + QString(" ist beschaedigt")));
        auto* form = Open();
        Click(form->btn_Start);
        EXPECT_THAT(Log(form), Has(table + QString(" fehlt")));
        ASSERT_TRUE(AktWK());
        EXPECT_EQ(Wk.Count("TeilnSt"), 2);
    }
}

TEST_F(Repair, GivesTheTablesTheChosenOrder) {
    auto* form = Open();
    const int swedish = 1053;
    form->fld_LocaleId->setCurrentText(GetDefaultEngine().ConvertIDToLocaleConstant(swedish));
    const QScopedValueRollback locale(DBLocaleId);
    Click(form->btn_Start);
    EXPECT_EQ(Wk.Table("TeilnSt").LocaleID(), swedish);
}

TEST_F(Repair, KeepsWhatWasEnteredMeanwhile) {
    TReparatur repair(Verz);
    CreateNeuenWK(Verz + "/Temp");
    for (const char* name : {"Kat", "Teiln"}) {
        repair.CopyTableData(name, Verz + "/Temp", [](TDataSet&) {});
    }
    Wk.Set("Teiln", 1, {{"Ziel2", 9000}});
    const QStringList before = Contents(Verz);
    AnswerNextBox("OK");
    EXPECT_THROW(repair.TakeOver(Verz + "/Temp"), EAbort);
    EXPECT_THAT(ShownBoxes(), ElementsAre(Has("exclusiver Zugriff")));
    EXPECT_EQ(Contents(Verz), before);
}

TEST_F(Repair, FailedTakeOverLeavesOldDataAndNamesTheNew) {
    const QStringList before = Contents(Verz);
    auto* form = Open();
    ReplaceFile(Verz + "/Temp.upgrade", "in the way of the new files");
    AnswerNextBox("OK");
    Click(form->btn_Start);
    EXPECT_THAT(Log(form), testing::AllOf(Has(Verz + "/Temp"), Has("reparieren abgebrochen")));
    EXPECT_TRUE(QFile::exists(Verz + "/Temp/Teiln.dat"));
    EXPECT_EQ(Contents(Verz), before);
}

} // namespace
