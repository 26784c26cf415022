// Measures how long a folio (the account of a guest) takes to open. Also measures how long its buttons take to update
// if two thousand lines are selected.
#include "benchmark_window.h"

#include "app/records/actions.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/stay/stay_service.h"
#include "screens/cashier/payments/account_actions.h"
#include "ui/forms/step_form.h"

// Both measurements need a real stay: the lowest id among the in-house stays is queried from the
// practice hotel's own database, and the facade then fetches that stay into the folio. The client
// screen opens with it, and each timed round switches from the deposit step to the folio step. The
// second part needs no replies: it fills the folio with made-up lines, then repeatedly sums them
// and refreshes the actions.
int main(int argc, char **argv)
{
    // Qt reads this when the application object is constructed, so it must precede the
    // BenchmarkWindow.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    BenchmarkWindow desk(argc, argv);
    ShownFolio folio;
    // The practice hotel replaces the names of codes, such as IN_HOUSE, in its SQL.
    const double stayId =
        desk.hotel->database.queryValue("select min(id) from master_base where sta = IN_HOUSE").toDouble();
    // The reply arrives through the event loop, so the folio has its stay only after this returns.
    runUntilDone([&](auto done) {
        FMasterFacadeService::findByMasterId(stayId,
                                             {&desk.owner, [&folio, done](const std::optional<FMasterDto> &stay) {
                                                  folio.stay = *stay;
                                                  done();
                                              }});
    });
    Views::openClient(StaticConst::CLIENT_MASTER, QVariant::fromValue(folio.stay));
    auto *stepContainer = desk.view->findChild<StepContainer *>();
    constexpr auto depositStep = StaticConst::MASTER_STEP4, folioStep = StaticConst::MASTER_STEP6;
    for (const char *ordinal : {"first", "second", "third"}) {
        // Leaves the folio step outside the timed part, so that each round really switches to it.
        stepContainer->setSelected(depositStep);
        desk.view->grab();
        printDuration(QByteArray("account opens, " + QByteArray(ordinal) + " time"),
                      measureMilliseconds([&](auto done) {
                          stepContainer->setSelected(folioStep);
                          desk.view->grab();
                          done();
                      }));
    }

    for (int i = 0; i < 2000; ++i) {
        // Every fifth line is a payment without a charge: 400 payments, and 1600 charges of 12.5
        // that add up to 20,000.
        const bool isPayment = i % 5 == 0;
        AccountTransRmDto line;
        line.id = i;
        line.taCode = isPayment ? "9000" : "2020";
        line.arrangeCode = isPayment ? "98" : "20";
        line.charge = isPayment ? 0 : 12.5;
        folio.selectedLines.append(line);
    }
    QObject owner;
    ContextActionList<ShownFolio> actions(&owner, allFolioActions(), [&] { return folio; });
    constexpr int rounds = 100;
    const double totalDuration = measureMilliseconds([&](auto done) {
        for (int i = 0; i < rounds; ++i) {
            FolioLineTotals::sumOfLines(folio.selectedLines);
            actions.refresh();
        }
        done();
    });
    printDuration("actions and sums of 2000 lines", totalDuration / rounds);
}
