#include "screens/reservation/resrv_client.h"

#include "app/records/actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "screens/profiles/company_input.h"
#include "screens/reservation/blocks_step.h"
#include "screens/reservation/guest_step.h"
#include "screens/reservation/rooms_step.h"
#include "screens/reservation/sales_step.h"
#include "screens/reservation/summaries.h"
#include "screens/stay/fields/rate_fields.h"
#include "screens/stay/folio/deposit_step.h"
#include "screens/stay/folio/folio_step.h"
#include "screens/stay/record/summaries.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

using namespace StaticConst;

namespace {

// These names are stored in the record, so that it opens on the same step again. The sixth step is called "s7".
constexpr QLatin1String blocksStepName{"s1"}, bookerStepName{"s2"}, salesStepName{"s3"}, depositStepName{"s4"},
    roomsStepName{"s5"}, folioStepName{"s7"};

} // namespace

ResrvClient::ResrvClient()
    : ReservationScreen(CLIENT_RESRV)
    , pricing([this]() -> FMasterDto & { return *stay; })
{
    // Pricing has to load the record before the steps show it.
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        bookingCompanyName.clear();
        constexpr int firstBlock = 0;
        pricing.resetForLoadedStay(stay.loadedRecord(), firstBlock);
    });
    createSteps();
    connectSteps();
    connectRateFields();
    connect(detail, &QPushButton::clicked, this, &ResrvClient::openOtherView);
    bindShortcut(this, Qt::ALT | Qt::Key_F2,
                 [this] { stepContainer->showStepAndRun(roomsStepName, [this] { roomsStep->showChangeLog(); }); });
    bindShortcut(this, Qt::ALT | Qt::Key_E, [this] { openChargeForm(); });
}

void ResrvClient::createSteps()
{
    rateFields = new RateFields(this, stay, pricing, "resrv!ratechange");
    blocksStep = new BlocksStep(stay, pricing, rateFields);
    salesStep = new SalesStep(stay, rateFields);
    roomsStep = new ResrvList(stay);
    folioStep = new CheckinInfo(stay);
    auto *bookerAndGuestStep = new BookerAndGuestStep(stay, bookerAndGuestNameFields);
    // The numbers are shortcuts, together with Alt.
    setPages({{blocksStepName, "resrv_step_rooms", '1', blocksStep, createBlocksStepSummaryPanel(stay)},
              {bookerStepName, "resrv_step_guest", '2', bookerAndGuestStep, createBookerStepSummaryPanel(stay)},
              {salesStepName, "market_sale_3", '3', salesStep, createSalesStepSummaryPanel(stay)},
              {depositStepName, "advance_info_4", '4', new AdvanceReceipt(stay), new StepReciveMoney(stay)},
              // This step also has the actions with which the user enters messages and other notices.
              {roomsStepName, "resrv_step_lines", '5', roomsStep,
               new StayFieldSummary(stay, noticeSummaryLineDefinitions())},
              {folioStepName, "account_info_6", '6', folioStep}},
             {detail, printBtn, closeBtn, saveBtn});
}

void ResrvClient::connectSteps()
{
    connect(salesStep, &SalesStep::completed, this, [this] {
        if (stay->isNew())
            save(RequiredStepsCompleted);
    });
    connect(roomsStep, &ResrvList::reservationChanged, this, &ResrvClient::refresh);
    connect(roomsStep, &ResrvList::chargePostingRequested, this, &ResrvClient::openChargeForm);
}

void ResrvClient::connectRateFields()
{
    connect(rateFields, &RateFields::nightPricesSaved, this, &ResrvClient::refresh);
    connect(rateFields, &RateFields::cardHolderConfirmedAsGuest, this, &ResrvClient::applyMemberCardHolder);
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, &ResrvClient::excludePricesFromUnsavedChanges);
    // The company counts as the booker until the user enters another name or removes the company.
    connect(rateFields->rateCategoryFields.companyInput, &DropField::changedByUser, this,
            &ResrvClient::applySelectedCompany);
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, &ResrvClient::removeUnselectedCompanyFromBooker);
}

void ResrvClient::openOtherView()
{
    // Some hotels prefer another screen for editing reservations. If this one is preferred, opens the overview.
    const auto preferredScreen = Views::screenPreferredByHotel(CLIENT_RESRV);
    if (preferredScreen == CLIENT_RESRV)
        Views::openClient(CLIENT_RESRV_DETAIL, QVariant::fromValue(*stay));
    else
        Views::openClient(preferredScreen, returnHistroyData()); // this reservation, with its unsaved edits
}

void ResrvClient::openChargeForm()
{
    stepContainer->showStepAndRun(folioStepName, [this] { folioStep->openChargeForm(); });
}

void ResrvClient::applySelectedCompany()
{
    const auto company = rateFields->rateCategoryFields.companyInput->selectedItem();
    useCompanyNameAsBooker(value(company, "name").toString());
    // Until the guest's name is entered, `name2` contains the company's contact person instead of a Latin name. The
    // user then needn't enter a booker.
    const auto contactPerson = value(company, "linkman1").toString();
    if (!contactPerson.isEmpty() && stay->masterGuest.name.isEmpty())
        stay->masterGuest.name2 = contactPerson;
    stay.notifyRecordChanged();
}

void ResrvClient::removeUnselectedCompanyFromBooker()
{
    const auto &base = stay->masterBase;
    const bool hasCompany = base.companyId.orZero() != 0 || base.agentId.orZero() != 0 || base.sourceId.orZero() != 0;
    if (bookingCompanyName.isEmpty() || hasCompany)
        return;
    useCompanyNameAsBooker({});
    stay.notifyRecordChanged();
}

void ResrvClient::useCompanyNameAsBooker(const QString &name)
{
    auto &booker = stay->masterBase.rsvMan;
    if (booker.isEmpty() || booker == bookingCompanyName)
        booker = name;
    bookingCompanyName = name;
}

QString ResrvClient::initialStepName() const
{
    if (stay.editedRecord()->isNew())
        return blocksStepName;
    // Other screens request the folio under the name that it has in the form for a single stay.
    const bool isFolioRequested = stay.loadedRecord().selectedStepName == MASTER_STEP6;
    return isFolioRequested ? folioStepName : roomsStepName;
}

void ResrvClient::checkPricesBeforeSave(const Callback<> &allowed)
{
    const auto checkPromotion = [this, allowed] {
        getStepValues(); // writes the fields into the record
        salesStep->runSaveChecks(allowed);
    };
    blocksStep->runSaveChecks({contextWhileOpen(), checkPromotion});
}

void ResrvClient::handleSaved(const FMasterDto &answer, SaveTrigger trigger)
{
    auto record = answer;
    if (trigger == RequiredStepsCompleted)
        record.selectedStepName = depositStepName; // the next step of the new reservation
    else if (stepContainer->selectedStepName() == folioStepName)
        record.selectedStepName = folioStepName;
    else
        record.selectedStepName = roomsStepName; // the user can now assign the rooms
    showRecord(record);
    showSaveResult(Language::text("comm_save_success") + ' ' + answer.masterBase.rsvNo);
    if (trigger == SaveRequestedByUser)
        warnOfUnpricedNights(answer);
}

void ResrvClient::warnOfUnpricedNights(const FMasterDto &answer)
{
    // Sends a request for each block. Shows the warnings of all blocks together after the last reply.
    struct Warning
    {
        int pendingReplies = 0;
        QString text;
    };
    const auto warning = std::make_shared<Warning>();
    const IgnoreFailuresScope backgroundCallScope;
    for (const auto &block : answer.rsvSrcList) {
        const auto &rate = RateKind::forCategoryCode(block.ratecodeCategory);
        const bool isZeroPriceAllowed = rate.isGroup() || rate.isFree();
        if (isZeroPriceAllowed)
            continue;
        ++warning->pendingReplies;
        const StayPeriod days{block.rsvArrDate, block.rsvDepDate};
        const auto checkNights = [warning, rmtype = block.rmtype, days](const QVariantList &nights) {
            const auto unpricedNight = firstUnpricedNight(nights, days, DateUtils::bizDate.value().date());
            if (unpricedNight.isValid()) // such as "Room type ST 05-01 has a rate of 0;"
                warning->text += Language::text("rmtype_gridColumn") + rmtype + ' ' +
                                 DateUtils::format(unpricedNight, DateUtils::MM_DD) +
                                 Language::text("day_house_price_is_0") + '\n';
            --warning->pendingReplies;
            if (warning->pendingReplies == 0 && !warning->text.isEmpty())
                TheAlert::show(warning->text.trimmed(), Language::infoAlert());
        };
        constexpr auto ratesOfNights = "list_rsvrate_f";
        FCommonFacadeService::listBySyslistMeta(ratesOfNights,
                                                bindSqlValues(u"a.rsv_src_id = ?", {block.id.toDouble()}),
                                                {UserManager::sessionContext(), checkNights});
    }
}
