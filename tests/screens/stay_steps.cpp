#include "code_fixtures.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/stay/new_stay_defaults.h"
#include "local/store/storage.h"
#include "screens/checkin/one_page/stay_page.h"
#include "screens/checkin/quick/quick_guest_step.h"
#include "screens/checkin/steps/guest_step.h"
#include "screens/checkin/steps/master_client.h"
#include "screens/checkin/steps/rate_step.h"
#include "screens/checkin/steps/room_step.h"
#include "screens/reservation/blocks_step.h"
#include "screens/reservation/booker_and_guest_names.h"
#include "screens/reservation/guest_step.h"
#include "screens/reservation/resrv_client.h"
#include "screens/reservation/sales_step.h"
#include "screens/stay/fields/daily_rates.h"
#include "screens/stay/fields/rate_fields.h"
#include "screens/stay/folio/deposit_step.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"

#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QTemporaryDir>
#include <QTest>

class StayStepsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    ShownStay stay;
    std::unique_ptr<Pricing> pricing;
    std::unique_ptr<MasterStepContainer1> roomStep;

    static FMasterDto makeStayInHouse()
    {
        FMasterDto stay;
        auto &base = stay.masterBase;
        base.id = 7;
        base.sta = StaySta::IN_HOUSE;
        base.arr = DateUtils::serverTime();
        base.dep = base.arr.addDays(1);
        base.rmtype = "SK";
        base.rmno = "301";
        base.realRate = base.negoRate = 388;
        return stay;
    }

    static bool isTextVisible(const char *text)
    {
        for (auto *widget : QApplication::allWidgets())
            if (auto *label = qobject_cast<QLabel *>(widget);
                label && label->isVisible() && label->text().contains(Language::text(text).section(u'{', 0, 0)))
                return true;
        return false;
    }

    // Returns the editable fields whose changes findEditedFields() overlooks. `partOf` returns the part of a stay that
    // contains the fields. `path` is the prefix of their names, such as "masterGuest.".
    template <class Part>
    static QString findFieldsWithUndetectedEdits(const QList<FieldTable *> &tables, const FMasterDto &loaded,
                                                 Part partOf, const QByteArray &path = {})
    {
        const auto isEditable = [&](const QByteArray &name) {
            return std::ranges::any_of(tables, [&](const FieldTable *table) {
                const auto *control = table->control(name);
                return control && !qobject_cast<const QLabel *>(control);
            });
        };
        QStringList ignoredFields;
        auto editedStay = loaded;
        for (const auto &field : RecordType::of(std::invoke(partOf, editedStay).staticMetaObject).fields) {
            if (!isEditable(path + field.name))
                continue;
            editedStay = loaded;
            auto &part = std::invoke(partOf, editedStay);
            if (!field.setValue(&part, 7))
                field.setValue(&part, DateUtils::serverTime().addYears(1));
            const auto edits = findEditedFields(editedStay, loaded).edits;
            if (edits.size() != 1 || edits[0].caption.isEmpty())
                ignoredFields << field.name;
        }
        return ignoredFields.join(u' ');
    }

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Service::hotelIdsProvider = [] { return HotelIds(1, 1); };
        setHotelOption("system", "use_full_date", "Y");
        pricing = std::make_unique<Pricing>([this]() -> FMasterDto & { return *stay; });
        roomStep = std::make_unique<MasterStepContainer1>(stay, *pricing);
        connect(&stay, &ShownStay::recordReplaced, this, [this] {
            pricing->resetForLoadedStay(stay.loadedRecord());
            roomStep->setPageValues();
        });
        roomStep->resize(800, 600);
        roomStep->show();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // Before a save overwrites a colleague's change of the same field, the program asks the user. So it has to compare
    // every field that the user can edit.
    void everyEditableFieldIsCompared()
    {
        RateFields rates(nullptr, stay, *pricing, "");
        BlocksStep blocks(stay, *pricing, &rates);
        const BookerAndGuestStep booking(stay, new BookerAndGuestNameFields(stay));
        const SalesStep sales(stay, &rates);
        const MasterStepContainer2 guests(stay);
        auto record = makeStayInHouse();
        const auto stayTables = roomStep->findChildren<FieldTable *>() + rates.findChildren<FieldTable *>() +
                                rates.rateCategoryFields.findChildren<FieldTable *>();
        QCOMPARE(findFieldsWithUndetectedEdits(stayTables, record, &FMasterDto::masterBase), "");
        const auto guestTables = guests.findChildren<FieldTable *>() + booking.findChildren<FieldTable *>();
        QCOMPARE(findFieldsWithUndetectedEdits(guestTables, record, &FMasterDto::masterBase, "masterBase."), "");
        QCOMPARE(findFieldsWithUndetectedEdits(guestTables, record, &FMasterDto::masterGuest, "masterGuest."), "");
        record.rsvSrcList = {RsvSrc()};
        const auto blockTables = blocks.findChildren<FieldTable *>() << rates.rateFieldTable;
        const auto firstBlock = [](FMasterDto &reservation) -> RsvSrc & { return reservation.rsvSrcList[0]; };
        QCOMPARE(findFieldsWithUndetectedEdits(blockTables, record, firstBlock), "");
    }

    // Depending on an option of the hotel, the user can type any date, or only select one of the next days.
    void dateEntryFollowsHotelOption()
    {
        for (const char *option : {"N", "Y"}) {
            setHotelOption("system", "use_full_date", option);
            const MasterStepContainer1 step(stay, *pricing);
            QCOMPARE(!step.findChildren<DateField *>().isEmpty(), *option == 'Y');
        }
    }

    // The previous stay has 200 nights, which is more than the page allows for a new stay. The next stay must not get
    // its room or its length.
    void nextStayDoesNotKeepPreviousRoom()
    {
        ShownStay shown;
        Pricing prices([&]() -> FMasterDto & { return *shown; }, Pricing::SelectGuestType);
        StayPage page(shown, prices);
        connect(&shown, &ShownStay::recordReplaced, &page, [&] {
            prices.resetForLoadedStay(shown.loadedRecord());
            page.setPageValues();
        });
        auto guest = DataUtil::generateInitFMasterDto();
        guest.masterBase.id = 7;
        guest.masterBase.rmno = "506";
        guest.masterBase.dep = guest.masterBase.arr.addDays(200);
        shown.replaceRecord(guest);
        shown.replaceRecord(DataUtil::generateInitFMasterDto());
        page.getPageValues();
        QCOMPARE(shown->masterBase.rmno, "");
        QCOMPARE(shown->masterBase.arr.daysTo(shown->masterBase.dep), 1);
    }

    // The step shows a sharer when another room is opened. It must then show the main guest of the new room.
    void nextStayDoesNotKeepPreviousGuest()
    {
        ShownStay shared;
        MasterQuickClieckStepContainer2 guests(shared);
        connect(&shared, &ShownStay::recordReplaced, &guests, [&] { guests.setPageValues(); });
        shared.replaceRecord(makeStayInHouse());
        Num summaryGuest; // shown beside the form
        connect(&shared, &ShownStay::recordChanged, &guests, [&] { summaryGuest = guests.selectedGuest().localId(); });
        guests.addGuest();
        QCOMPARE(summaryGuest, shared->masterLiveList[0].localId());
        shared->masterLiveList[0].masterGuest.name = "Ben Berg";
        FMasterDto next;
        next.masterGuest.name = "Anna Lin";
        shared.replaceRecord(next);
        QCOMPARE(guests.selectedGuest().masterGuest.name, "Anna Lin");
        // The step shows a sharer whom the server removes. It must then show the main guest.
        guests.addGuest();
        shared.applyServerChange([](FMasterDto &stay) { stay.masterLiveList.clear(); });
        QCOMPARE(guests.selectedGuest().masterGuest.name, "Anna Lin");
    }

    // A colleague adds a guest to the same room, and later replaces this guest by another one.
    void reloadKeepsShownGuest()
    {
        struct : FMasterClient
        {
            using FMasterClient::showRecord;
        } screen;
        const auto makeSharer = [](Num id, const char *name) {
            FMasterDto sharer;
            sharer.masterBase.id = id;
            sharer.masterGuest.name = name;
            return sharer;
        };
        auto record = makeStayInHouse();
        record.selectedStepName = StaticConst::MASTER_STEP2;
        record.masterLiveList = {makeSharer({}, "Ben Berg")};
        screen.showRecord(record);
        auto *guests = screen.findChild<MasterStepContainer2 *>();
        guests->showGuestOrBlockAtIndex(1);
        record.masterLiveList = {makeSharer(8, "Anna Lin"), makeSharer(9, "Ben Berg")};
        screen.showRecord(record);
        QCOMPARE(guests->selectedGuest().masterGuest.name, "Ben Berg");
        record.masterLiveList = {makeSharer(9, "Ben Berg"), makeSharer(10, "Eva Dahl")};
        screen.showRecord(record);
        QCOMPARE(guests->selectedGuest().masterGuest.name, "Ben Berg");
    }

    // The scanner replies while the user is selecting one of two previous guests with the same name.
    void lateScannerReplyKeepsSelectedGuest()
    {
        ShownStay shared;
        MasterStepContainer2 guests(shared);
        guests.show();
        QVERIFY(QTest::qWaitForWindowActive(&guests));
        auto *name = guests.findChild<SuggestDataInput *>();
        name->setFocus();
        QTest::keyClicks(QApplication::focusWidget(), "Li");
        name->setSuggestedRecords(
            QVariantList{QVariantMap{{"name", "Lin"}, {"idNo", "P1"}}, QVariantMap{{"name", "Lin"}, {"idNo", "P2"}}});
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
        Q_EMIT guests.findChild<DocumentScanner *>()->documentsFound({});
        QCOMPARE(value(name->panel()->selectedItems().value(0), "idNo").toString(), "P2");
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // The user has typed an invalid country, such as "Ger". The field stays marked when the user leaves the step and
    // comes back.
    void invalidGuestFieldStaysMarked()
    {
        ShownStay shared;
        MasterStepContainer2 guests(shared);
        connect(&shared, &ShownStay::recordReplaced, &guests, [&] { guests.setPageValues(); });
        shared.replaceRecord(makeStayInHouse());
        guests.setParent(roomStep.get());
        guests.setVisible(true);
        const auto codes = guests.findChildren<SuggestDataInput *>();
        auto *country = *std::find_if(codes.rbegin(), codes.rend(), [](const auto *code) { return code->isVisible(); });
        rejectFieldAfterLeaving(country, "qod_input_invalid");
        guests.setVisible(false);
        guests.setVisible(true);
        QVERIFY(!errorAfterLeavingField(country).isEmpty());
        guests.validateAndAddAnotherGuest();
        QVERIFY(shared->masterLiveList.isEmpty());
        clearFieldError(country);
        guests.validateAndAddAnotherGuest();
        QCOMPARE(shared->masterLiveList.size(), 1);
    }

    // The reservation contains only the guest's name, which is valid. When a passport number is added, the country and
    // the sex are required, too.
    void documentNumberRequiresSexAndCountry()
    {
        ShownStay named;
        MasterStepContainer2 guests(named);
        auto stay = makeStayInHouse();
        stay.masterBase.sta = StaySta::RESERVED;
        stay.masterGuest.name = "Nadia Berg";
        stay.masterGuest.idCode = "02";
        named.replaceRecord(stay);
        QVERIFY(guests.validate());
        named->masterGuest.idNo = "P1";
        QVERIFY(!guests.validate());
        named->masterGuest.nation = "SE";
        named->masterGuest.sex = StaticConst::SEX_FEMALE;
        QVERIFY(guests.validate());
    }

    // The user has mistyped the hour or the year of the departure.
    void invalidDepartureIsMarkedAtItsField_data()
    {
        QTest::addColumn<bool>("isTime");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("reason");
        QTest::addRow("before the arrival") << true << "1400"
                                            << "outhotel_no_lg_inlivetime";
        QTest::addRow("far away") << false << "40990101"
                                  << "nights_at_most";
    }
    void invalidDepartureIsMarkedAtItsField()
    {
        auto record = DataUtil::generateInitFMasterDto();
        record.masterBase.arr = QDateTime(QDate::currentDate(), QTime(19, 24));
        record.masterBase.dep = QDateTime(QDate::currentDate(), QTime(23, 59));
        stay.replaceRecord(record);
        roomStep->opened();
        QFETCH(bool, isTime);
        QFETCH(QString, typed);
        MaskedDateField *departureField = roomStep->findChildren<DateField *>().at(1);
        if (isTime)
            departureField = roomStep->findChildren<TimeField *>().at(1);
        departureField->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), typed);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QFETCH(QString, reason);
        QVERIFY(isTextVisible(qPrintable(reason)));
        QVERIFY(!roomStep->validate());
    }

    // The user types the invalid time 12:75. The stay keeps the previous time instead of midnight, at which the door
    // card would end.
    void invalidHourKeepsFormerValue()
    {
        const auto typeInvalidTime = [](StayScreenStep &step) {
            auto *endTime = step.findChildren<TimeField *>().at(1); // departure, or end of the time the room is held
            endTime->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), "12:75");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            step.getPageValues();
            return focusFirstInvalidField(&step);
        };
        auto record = DataUtil::generateInitFMasterDto();
        record.masterBase.dep = QDateTime(QDate::currentDate().addDays(1), QTime(14, 0));
        record.masterBase.cutoffDate = QDateTime(record.masterBase.arr.date(), QTime(20, 0));
        stay.replaceRecord(record);
        roomStep->opened();
        QVERIFY(typeInvalidTime(*roomStep));
        QCOMPARE(stay->masterBase.dep, record.masterBase.dep);

        BookerAndGuestStep guestStep(stay, new BookerAndGuestNameFields(stay));
        guestStep.setPageValues();
        guestStep.show();
        QVERIFY(QTest::qWaitForWindowActive(&guestStep));
        QVERIFY(typeInvalidTime(guestStep));
        QCOMPARE(stay->masterBase.cutoffDate, record.masterBase.cutoffDate);
        guestStep.hide();
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // The user changes the arrival time of a reservation with two blocks. The block that arrives on a later day at its
    // own time keeps this time.
    void arrivalHourAppliesToAllBlocks()
    {
        setHotelOption("ratemode", "morning_time_half_rmrate", "06:00");
        const auto tomorrow = QDate::currentDate().addDays(1);
        FMasterDto record;
        record.masterBase.sta = StaySta::RESERVED;
        record.masterBase.rsvMan = record.masterGuest.name = record.masterGuest.name2 = "Ada Berg";
        record.masterBase.arr = QDateTime(tomorrow, QTime(18, 0));
        record.masterBase.cutoffDate = QDateTime(tomorrow, QTime(20, 0));
        for (const auto &arrival : {QDateTime(tomorrow.addDays(2), QTime(12, 0)), record.masterBase.arr}) {
            RsvSrc block;
            block.rmnum = 1;
            block.rsvArrDate = arrival;
            record.rsvSrcList << block;
        }
        stay.replaceRecord(record);
        BookerAndGuestStep guestStep(stay, new BookerAndGuestNameFields(stay));
        guestStep.setPageValues();
        QVERIFY(guestStep.validate());
        const auto timeFields = guestStep.findChildren<TimeField *>();
        QDateTime summaryCutoff; // shown beside the form
        connect(&stay, &ShownStay::recordChanged, &guestStep, [&] { summaryCutoff = stay->masterBase.cutoffDate; });
        const auto enterTimes = [&](QTime arrival, QTime heldUntil) {
            timeFields[0]->setSelectedDate(QDateTime(tomorrow, arrival));
            timeFields[1]->setSelectedDate(QDateTime(tomorrow, heldUntil));
            guestStep.getPageValues();
            return guestStep.validate();
        };
        QVERIFY(enterTimes({23, 59}, {3, 0}));
        QCOMPARE(stay->masterBase.cutoffDate, QDateTime(tomorrow.addDays(1), QTime(3, 0)));
        QCOMPARE(summaryCutoff, stay->masterBase.cutoffDate);
        QCOMPARE(stay->rsvSrcList[0].rsvArrDate, record.rsvSrcList[0].rsvArrDate);
        QCOMPARE(stay->rsvSrcList[1].rsvArrDate, QDateTime(tomorrow, QTime(23, 59)));
        QVERIFY(!enterTimes({2, 0}, {3, 0}));
        QVERIFY(!enterTimes({21, 0}, {20, 0}));
        QVERIFY(enterTimes({19, 0}, {20, 0}));
        QCOMPARE(stay->masterBase.cutoffDate, record.masterBase.cutoffDate);
    }

    // A reservation with a single block shows its arrival time in two steps. The user can change it in either of them.
    void singleBlockSharesArrivalHour()
    {
        Pricing prices([this]() -> FMasterDto & { return *stay; });
        RateFields fields(nullptr, stay, prices, "");
        BlocksStep blocksStep(stay, prices, &fields);
        BookerAndGuestStep guestStep(stay, new BookerAndGuestNameFields(stay));
        const auto tomorrow = QDate::currentDate().addDays(1);
        FMasterDto record;
        record.masterBase.sta = StaySta::RESERVED;
        RsvSrc block;
        block.rsvArrDate = record.masterBase.arr = QDateTime(tomorrow, QTime(18, 0));
        block.rsvDepDate = record.masterBase.dep = QDateTime(tomorrow.addDays(1), QTime(12, 0));
        record.rsvSrcList = {block};
        stay.replaceRecord(record);
        prices.resetForLoadedStay(record, 0);
        blocksStep.setPageValues();
        guestStep.setPageValues();
        const auto typeArrivalTime = [&](QWidget &step, const char *hour) {
            step.show();
            QVERIFY(QTest::qWaitForWindowActive(&step));
            step.findChild<TimeField *>()->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), hour);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            step.hide();
            blocksStep.getPageValues();
            guestStep.getPageValues();
            QCOMPARE(stay->masterBase.arr.toString("HHmm"), hour);
            QCOMPARE(stay->rsvSrcList[0].rsvArrDate, stay->masterBase.arr);
        };
        typeArrivalTime(blocksStep, "2130");
        typeArrivalTime(guestStep, "1900");
        typeArrivalTime(blocksStep, "1800");
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // While the user is typing the departure date, a late reply about a member's card sets the departure time. The
    // digits that were already typed must be kept.
    void lateReplyKeepsTypedDate()
    {
        auto record = DataUtil::generateInitFMasterDto();
        const int year = QDate::currentDate().year() + 1;
        record.masterBase.dep = QDateTime(QDate(year, 5, 5), QTime(12, 0));
        stay.replaceRecord(record);
        roomStep->opened();
        const QDate departureDate(year, 12, 12);
        roomStep->findChildren<DateField *>().at(1)->setFocus(Qt::TabFocusReason);
        const auto typedText = departureDate.toString("yyyyMMdd");
        QTest::keyClicks(QApplication::focusWidget(), typedText.first(5));
        pricing->applyAllowedDepartureTime(QTime(14, 30));
        QTest::keyClicks(QApplication::focusWidget(), typedText.mid(5));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QCOMPARE(stay->masterBase.dep, QDateTime(departureDate, QTime(14, 30)));

        // The hourly price is for a minimum number of hours. The user enters more hours, and the price must not reduce
        // them.
        record.masterBase.rsvClass = StayClass::DAY_USE;
        stay.replaceRecord(record);
        roomStep->opened();
        QTest::keyClicks(QApplication::focusWidget(), "5");
        QCOMPARE(pricing->pricedFields().stayPeriod().hoursRoundedUp(), 5);
    }

    void invalidReservationIsMarkedAtItsField()
    {
        Pricing prices([this]() -> FMasterDto & { return *stay; });
        RateFields fields(nullptr, stay, prices, "");
        BlocksStep blocksStep(stay, prices, &fields);
        const SalesStep salesStep(stay, &fields);
        FMasterDto record;
        record.masterBase.sta = StaySta::RESERVED;
        RsvSrc block;
        block.rsvArrDate = QDateTime(DateUtils::serverTime().date(), QTime(18, 0));
        block.rsvDepDate = record.masterBase.dep = QDateTime(block.rsvArrDate.date().addDays(1), QTime(12, 0));
        record.rsvSrcList = {block};
        stay.replaceRecord(record);
        prices.resetForLoadedStay(record, 0);
        blocksStep.setPageValues();
        blocksStep.show();
        QVERIFY(QTest::qWaitForWindowActive(&blocksStep));
        const auto dateFields = blocksStep.findChildren<DateField *>();
        for (const auto &[index, reason] : {std::pair(0, "arrival_too_far"), {1, "nights_at_most"}}) {
            const auto previousDate = dateFields[index]->selectedDate();
            dateFields[index]->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), "40990101");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QVERIFY(isTextVisible(reason));
            blocksStep.getPageValues();
            QVERIFY(!blocksStep.validate());
            QVERIFY(isTextVisible(reason));
            dateFields[index]->setSelectedDate(previousDate);
        }
        // A reservation needs at least one night. Changing the nights sets the usual departure time.
        auto *nights = blocksStep.findChild<CusNumericStepper *>();
        nights->setValue(0);
        QVERIFY(!blocksStep.validate());
        nights->setValue(2);
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 2);
        QCOMPARE(prices.pricedFields().dep.time(), QTime(12, 0));
        // The nights are kept when the arrival is corrected afterwards.
        const auto typeArrival = [&](const QString &day) {
            dateFields[0]->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), day);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        };
        const auto laterArrival = prices.pricedFields().arr.date().addDays(30);
        typeArrival("27-1");
        nights->setValue(3);
        typeArrival(laterArrival.toString("yyyy-M-d"));
        QCOMPARE(prices.pricedFields().arr.date(), laterArrival);
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 3);
        // Correcting a mistyped arrival must not extend the stay.
        nights->setValue(1);
        typeArrival(laterArrival.addDays(20).toString("yyyyMMdd"));
        typeArrival(laterArrival.addDays(2).toString("yyyyMMdd"));
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 1);
        // The user types the number of nights that is already shown. This number is then kept when the arrival changes.
        const auto typeDeparture = [&](const QDate &day) {
            dateFields[1]->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), day.toString("yyyyMMdd"));
        };
        typeDeparture(laterArrival.addDays(5));
        nights->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(nights, "3");
        typeArrival(laterArrival.addDays(7).toString("yyyyMMdd"));
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 3);
        // A mistyped arrival that was copied to a new block can be corrected in both.
        typeDeparture(laterArrival.addDays(8));
        typeArrival(laterArrival.addDays(20).toString("yyyyMMdd"));
        stay->rsvSrcList.append(copyAsNewBlock(stay->rsvSrcList.first()));
        for (const int shown : {1, 0}) {
            blocksStep.showGuestOrBlockAtIndex(shown);
            typeArrival(laterArrival.addDays(2).toString("yyyyMMdd"));
            QCOMPARE(prices.pricedFields().stayPeriod().dep.date(), laterArrival.addDays(8));
        }
        // A long stay keeps its length when the arrival changes.
        insertCodeRow<CodeBase>(
            {{"parentCode", StaticConst::RATECODE_CATEGROY}, {"code", "L"}, {"flag", RateFlag::LONG_STAY}});
        blocksStep.findChildren<SingleChoiceButtonBar *>()[1]->button(2)->click();
        typeArrival(laterArrival.addDays(3).toString("yyyyMMdd"));
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 30);
        // A booking after midnight for the night before must not include a second night.
        const auto previousNight = DateUtils::serverTime().date().addDays(-1);
        DateUtils::bizDate = previousNight.startOfDay();
        const auto restore = qScopeGuard([] { DateUtils::bizDate = QDateTime(); });
        stay.replaceRecord(record);
        prices.resetForLoadedStay(record, 0);
        blocksStep.setPageValues();
        typeArrival(previousNight.toString("yyyyMMdd"));
        QCOMPARE(prices.pricedFields().arr.date(), previousNight);
        QCOMPARE(prices.pricedFields().stayPeriod().nights(), 1);
        // The user types the departure that is already shown. It is then kept when the arrival changes.
        stay.replaceRecord(record);
        prices.resetForLoadedStay(record, 0);
        blocksStep.setPageValues();
        const auto departure = prices.pricedFields().stayPeriod().dep.date();
        dateFields[1]->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), departure.toString("MMdd"));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        blocksStep.setPageValues();
        typeArrival(previousNight.toString("yyyyMMdd"));
        QCOMPARE(prices.pricedFields().stayPeriod().dep.date(), departure);
        blocksStep.hide();
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // The user clicks the button of a stay class or of a kind of payment twice. The second click must neither deselect
    // it nor move the focus back to the button.
    void clickOnChoiceMovesFocusToNextField()
    {
        Pricing prices([this]() -> FMasterDto & { return *stay; });
        RateFields fields(nullptr, stay, prices, "");
        BlocksStep blocksStep(stay, prices, &fields);
        AdvanceReceipt depositStep(stay);
        FMasterDto record;
        record.masterBase.id = 7;
        record.masterBase.sta = StaySta::RESERVED;
        RsvSrc block;
        record.masterBase.arr = block.rsvArrDate = DateUtils::serverTime();
        record.masterBase.dep = block.rsvDepDate = record.masterBase.arr.addDays(1);
        record.rsvSrcList = {block};
        for (const auto &[step, buttonText] : {std::pair<QWidget *, const char *>(roomStep.get(), "dayroom"),
                                               {&blocksStep, "long_package"},
                                               {&depositStep, "simple_m_prePay"}}) {
            stay.replaceRecord(record);
            prices.resetForLoadedStay(record, 0);
            blocksStep.setPageValues();
            step->show();
            step->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(step));
            const auto buttons = step->findChildren<QPushButton *>();
            const auto classButton = std::ranges::find(buttons, Language::text(buttonText), &QPushButton::text);
            QVERIFY(classButton != buttons.end());
            for (int press = 0; press < 2; ++press)
                QTest::mouseClick(*classButton, Qt::LeftButton);
            QVERIFY((*classButton)->isChecked());
            QVERIFY(QApplication::focusWidget() && !qobject_cast<QPushButton *>(QApplication::focusWidget()));
        }
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // If the prices are locked, the fields would ignore what the user types. So Tab must not move the focus into them.
    void lockedPriceIsSkippedByTab()
    {
        QList<RsvRate> nights(2);
        for (const bool mayChange : {true, false}) {
            ResrvEditRsvRateCalloutPanel panel({}, nights, mayChange);
            panel.open();
            QVERIFY(QTest::qWaitForWindowActive(&panel));
            QCOMPARE(bool(qobject_cast<NumericTextinput *>(QApplication::focusWidget())), mayChange);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QCOMPARE(bool(qobject_cast<NumericTextinput *>(QApplication::focusWidget())), mayChange);
            panel.dismiss();
        }
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // The user sets a price for all nights from a start date on, and types the date without the year. The first date
    // changes the last two nights. The second date is after the last night, and changes none.
    void priceRangeChangesOnlyItsNights()
    {
        QList<RsvRate> nights(5);
        const auto today = DateUtils::serverTime().date();
        for (int i = 0; i < nights.size(); ++i) {
            nights[i].rsvDate = today.addDays(i).startOfDay();
            nights[i].realRate = "388";
        }
        for (const auto &[from, count] : {std::pair(today.addDays(3), 2), {today.addDays(9), 0}}) {
            EditRsvRateForLBF panel({}, nights, true);
            panel.show();
            QVERIFY(QTest::qWaitForWindowActive(&panel));
            auto *startDateField = panel.findChildren<DateField *>().first();
            startDateField->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), from.toString("MMdd"));
            auto prices = panel.findChildren<NumericTextinput *>();
            const auto isNight = [&](const QWidget *price) {
                return panel.findChild<QScrollArea *>()->isAncestorOf(price);
            };
            (*std::ranges::find_if_not(prices, isNight))->setText("300");
            for (auto *button : panel.findChildren<QPushButton *>())
                if (button->text() == Language::text("set_nights_price"))
                    QTest::mouseClick(button, Qt::LeftButton);
            QCOMPARE(std::ranges::count_if(
                         prices, [&](const auto *price) { return isNight(price) && price->text() == u"300.00"; }),
                     count);
        }
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    void halfTypedCodeStaysWithItsGuest()
    {
        RateFields rates(nullptr, stay, *pricing, "");
        QWidget page;
        Column{rates.rateFieldTable->form(TwoFieldsPerLine), rates.salesFields->form(TwoFieldsPerLine)}.attachTo(&page);
        page.show();
        QVERIFY(QTest::qWaitForWindowActive(&page));
        const auto record = DataUtil::generateInitFMasterDto();
        for (const auto *name : {"ratecode", "market"}) {
            stay.replaceRecord(record);
            rates.setPageValues();
            auto *code = rates.codeInput(name);
            code->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), "CO");
            stay->masterBase.memberNo = "M1";
            stay->masterBase.ratecodeCategory = stay->masterBase.market = "M";
            pricing->applySelectedRatecode("MVC");
            QCOMPARE(code->text(), "CO");
            stay.replaceRecord(record);
            rates.setPageValues();
            QCOMPARE(code->text(), "");
        }
        page.hide();
        roomStep->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(roomStep.get()));
    }

    // The user deletes the guest's name and then types another one. The ID number of the former guest is removed.
    void renamedReservationReplacesGuest()
    {
        ShownStay reservation;
        auto *names = new BookerAndGuestNameFields(reservation);
        const BookerAndGuestStep step(reservation, names);
        FMasterDto record;
        record.masterBase.sta = StaySta::RESERVED;
        record.masterGuest.name = "Ada Berg";
        record.masterGuest.idNo = "P1";
        reservation.replaceRecord(record);
        for (const auto *name : {"", "Lin Xiao"}) {
            names->guestName->setText(name);
            names->handleGuestNameChanged();
        }
        QCOMPARE(reservation->masterGuest.idNo, "");

        // If nothing was known about the former guest, the defaults of the form are kept.
        record.masterGuest.idNo = "";
        record.masterGuest.sex = StaticConst::SEX_MALE;
        record.masterGuest.nation = "CN";
        reservation.replaceRecord(record);
        names->guestName->setText("Lin Xiao");
        names->handleGuestNameChanged();
        QCOMPARE(reservation->masterGuest.sex, StaticConst::SEX_MALE);
        QCOMPARE(reservation->masterGuest.nation, "CN");
    }

    // The user types the booker's name and corrects it repeatedly. The guest's name follows these corrections until the
    // guest has a different name.
    void correctedBookerNameCorrectsGuest()
    {
        ShownStay reservation;
        BookerAndGuestNameFields names(reservation);
        const BookerAndGuestStep step(reservation, &names);
        FMasterDto record;
        record.masterBase.sta = StaySta::RESERVED;
        reservation.replaceRecord(record);
        const auto enterBookerName = [&](const char *name) {
            names.resrvName->setText(name);
            names.handleBookerNameEdited();
            return names.guestName->text();
        };
        for (const auto *name : {"ada", "ada Brg", "Ada Brg"})
            QCOMPARE(enterBookerName(name), name);
        record.masterBase.id = 7; // after saving
        record.masterBase.rsvMan = record.masterGuest.name = "Ada Brg";
        reservation.replaceRecord(record);
        QCOMPARE(enterBookerName("Ada Berg"), "Ada Berg");
        QCOMPARE(enterBookerName("Lake Tours"), "Ada Berg");
        names.guestName->setText("Ada Borg");
        QCOMPARE(enterBookerName("Ada Burg"), "Ada Borg");

        names.guestName->clear();
        QCOMPARE(enterBookerName("Ada Brg"), "Ada Brg");
        ShownStay otherReservation; // another form
        BookerAndGuestNameFields otherNames(otherReservation);
        const BookerAndGuestStep otherStep(otherReservation, &otherNames);
        for (const auto &[id, guest, expectedGuestName] :
             {std::tuple(8, "Ada Brg", "Ada Brg"), {9, "", "Ada Berg"}, {7, "Ada Brg", "Ada Berg"}}) {
            record.masterBase.id = id;
            otherReservation.replaceRecord(record);
            otherNames.guestName->setText(guest);
            otherNames.resrvName->setText("Ada Berg");
            otherNames.handleBookerNameEdited();
            QCOMPARE(otherNames.guestName->text(), expectedGuestName);
        }
        record.masterBase.id = 8;
        reservation.replaceRecord(record);
        QCOMPARE(enterBookerName("Ada Berg"), "Ada Brg");
    }

    // If the booker is the guest, the form has a single phone number for both.
    void bookersPhoneFollowsGuestsPhone()
    {
        ShownStay reservation;
        BookerAndGuestStep step(reservation, new BookerAndGuestNameFields(reservation));
        for (const auto &[booker, expectedBookerPhone] : {std::pair("Ada Berg", "139"), {"Lake Tours", "138"}}) {
            FMasterDto record;
            record.masterBase.rsvMan = booker;
            record.masterGuest.name = "Ada Berg";
            record.masterBase.mobile = record.masterGuest.mobile = "138";
            reservation.replaceRecord(record);
            step.setPageValues();
            auto *phoneField = step.findChildren<QLineEdit *>()[2];
            QCOMPARE(phoneField->text(), "138");
            phoneField->setText("139");
            step.getPageValues();
            QCOMPARE(reservation->masterBase.mobile, expectedBookerPhone);
        }
    }

    // The central reservation system only controls the rate and the market.
    void centralOrderLocksOnlyRateAndMarket()
    {
        setHotelOption("reserve", "crs_reserve_type_modify", "F");
        MasterStepContainer3 rates(stay, *pricing);
        FMasterDto record;
        record.masterBase.id = 7;
        record.masterBase.sta = StaySta::IN_HOUSE;
        record.masterBase.crsNo = "C1";
        auto &base = record.masterBase;
        const std::pair<QString &, const char *> codes[] = {{base.ratecodeCategory, "category"},
                                                            {base.ratecode, "ratecode"},
                                                            {base.market, "market"},
                                                            {base.src, "src"},
                                                            {base.channel, "channel"},
                                                            {base.mktactCode, "activity"},
                                                            {base.packages, "packages"},
                                                            {base.cmscode, "cmscode"},
                                                            {base.promotion, "promotion"}};
        for (const auto &[field, name] : codes)
            field = name;
        stay.replaceRecord(record);
        rates.setPageValues();
        QStringList open;
        for (const auto *field : rates.findChildren<SuggestDataInput *>())
            if (field->editable() && !field->text().isEmpty())
                open.append(field->text());
        open.sort();
        QCOMPARE(open.join(' '), "cmscode packages promotion");
    }

    void externalReservationLocksItsCodes_data()
    {
        QTest::addColumn<QString>("crsNo");
        QTest::addColumn<QString>("locked");
        QTest::addColumn<QString>("open");
        QTest::addRow("the hotel's own") << ""
                                         << "F"
                                         << "activity channel cmscode market payment salesman src type";
        QTest::addRow("from the booking centre") << "C1"
                                                 << "F"
                                                 << "cmscode payment salesman";
        QTest::addRow("locked") << ""
                                << "T"
                                << "";
    }
    void externalReservationLocksItsCodes()
    {
        setHotelOption("reserve", "crs_reserve_type_modify", "F");
        ShownStay reservation;
        Pricing prices([&]() -> FMasterDto & { return *reservation; });
        RateFields fields(nullptr, reservation, prices, "resrv!ratechange");
        SalesStep sales(reservation, &fields);
        FMasterDto record;
        record.rsvSrcList.append(RsvSrc());
        auto &base = record.masterBase;
        base.id = base.rsvId = 7;
        base.sta = StaySta::RESERVED;
        QFETCH(QString, crsNo);
        QFETCH(QString, locked);
        base.crsNo = crsNo;
        record.locked = locked;
        const std::pair<QString &, const char *> codes[] = {{base.market, "market"},   {base.src, "src"},
                                                            {base.channel, "channel"}, {base.mktactCode, "activity"},
                                                            {base.payCode, "payment"}, {base.cmscode, "cmscode"},
                                                            {base.rsvType, "type"},    {base.salesman, "salesman"}};
        for (const auto &[field, name] : codes)
            field = name;
        reservation.replaceRecord(record);
        prices.resetForLoadedStay(record, 0);
        fields.setPageValues();
        QStringList open;
        for (const auto *field : sales.findChildren<SuggestDataInput *>())
            if (field->editable() && !field->text().isEmpty())
                open.append(field->text());
        open.sort();
        QTEST(open.join(' '), "open");
    }

    void foundMemberIsUsedByCurrentStep()
    {
        FMasterClient stays;
        ResrvClient reservations;
        const QString depositStep = "s4", roomsStep = "s5"; // of a reservation
        const std::tuple<StayScreen &, QString, QString> cases[] = {{stays, StaticConst::MASTER_STEP2, "use"},
                                                                    {stays, StaticConst::MASTER_STEP3, "list"},
                                                                    {stays, StaticConst::MASTER_STEP6, "account"},
                                                                    {reservations, depositStep, "account"},
                                                                    {reservations, roomsStep, "list"}};
        for (const auto &[screen, step, use] : cases) {
            FMasterDto record;
            record.masterBase.id = 7;
            record.selectedStepName = step;
            record.rsvSrcList.append(RsvSrc());
            screen.dealWithData(QVariant::fromValue(record));
            QCOMPARE(screen.memberSearchPurpose(), use);
        }
    }

    void viewingRatesKeepsMemberCard()
    {
        insertCodeRow<CodeBase>(
            {{"parentCode", StaticConst::RATECODE_CATEGROY}, {"code", "M"}, {"flag", RateFlag::MEMBER}});
        MasterStepContainer3 rates(stay, *pricing);
        auto record = makeStayInHouse();
        record.masterBase.ratecodeCategory = "M";
        record.masterBase.memberNo = "V1";
        for (const int look : {1, 2}) {
            stay.replaceRecord(record);
            rates.setPageValues();
            rates.getPageValues();
            QVERIFY2(stay->masterBase.memberNo == "V1", qPrintable(QString::number(look)));
        }
        stay->masterBase.memberNo = "V2"; // the new guest has another card
        stay.notifyRecordChanged();
        QCOMPARE(rates.findChild<MemberCardNumberInput *>()->text(), "V2");
    }

    // The room that the user has typed was refused. The message must give this reason, not claim that no room was
    // entered.
    void refusedRoomNamesReason()
    {
        auto record = makeStayInHouse();
        record.masterBase.rmno.clear();
        stay.replaceRecord(record);
        roomStep->opened();
        rejectFieldAfterLeaving(roomStep->findChildren<SuggestDataInput *>().at(1),
                                "room_taken"); // the field after the room type
        QVERIFY(!roomStep->validate());
        QVERIFY(isTextVisible("room_taken"));
    }

    // The guest arrived three days ago, and the user types "1" to add a night. But nights count from the arrival, so
    // the departure would be in the past.
    void departureCannotBeInThePast()
    {
        auto record = makeStayInHouse();
        record.masterBase.arr = DateUtils::serverTime().addDays(-3);
        record.masterBase.dep = DateUtils::serverTime().addDays(1);
        stay.replaceRecord(record);
        roomStep->opened();
        QVERIFY(roomStep->validate());
        QTest::keyClicks(QApplication::focusWidget(), "1");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        QVERIFY(!roomStep->validate());
        QVERIFY(isTextVisible("departure_past"));
        // A guest who should have left yesterday can still be viewed.
        record.masterBase.dep = DateUtils::serverTime().addDays(-1);
        stay.replaceRecord(record);
        QVERIFY(roomStep->validate());
    }

    // The walk-in has been in the tray since yesterday, and is charged from today.
    void walkInFromTrayArrivesNow()
    {
        auto record = DataUtil::generateInitFMasterDto();
        auto &base = record.masterBase;
        const auto arrivalNow = base.arr, departure = base.dep;
        base.arr = arrivalNow.addDays(-1);
        base.dep = departure.addDays(-1);
        record.isTray = true;
        FMasterClient stayScreen;
        HistroyClient &screen = stayScreen;
        screen.dealWithData(QVariant::fromValue(record));
        screen.opened();
        const auto &shownStay = StaticVar::masterClientData->masterBase;
        QCOMPARE(shownStay.arr.date(), arrivalNow.date());
        QCOMPARE(shownStay.dep, departure);
        screen.closed();
    }

    // For a walk-in, the user may type only the room number, which also fills in the room type.
    void enterSkipsRoomType()
    {
        stay.replaceRecord(DataUtil::generateInitFMasterDto());
        roomStep->opened();
        const auto codeInputs = roomStep->findChildren<SuggestDataInput *>();
        codeInputs[0]->setFocus(Qt::TabFocusReason);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QVERIFY(codeInputs[1]->isAncestorOf(QApplication::focusWidget()));
    }

    // The user selects a better room, and the program asks whether the guest has to pay for it. If the user presses
    // Esc, the guest keeps the previous room.
    void upgradeNeedsDecision()
    {
        setHotelOption("walkin", "rmno_upgrade_f", "T");
        const std::tuple<Qt::Key, const char *, const char *> answers[] = {{Qt::Key_Escape, "SK 301", ""},
                                                                           {Qt::Key_Return, "SU 801", "SK"}};
        for (const auto &[key, expectedRoom, expectedPaidType] : answers) {
            stay.replaceRecord(makeStayInHouse());
            roomStep->opened();
            auto *roomNumberInput = roomStep->findChildren<SuggestDataInput *>()[1];
            roomNumberInput->setSuggestedRecords(QVariantList{QVariantMap{{"code", "801"}, {"rmtype", "SU"}}});
            roomNumberInput->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), "801");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            QTRY_VERIFY(isTextVisible("house_price_no_define"));
            QTest::keyClick(QApplication::focusWidget(), key);
            QTRY_VERIFY(!isTextVisible("house_price_no_define"));
            const auto *expectedFocus =
                *expectedPaidType ? roomStep->findChildren<SuggestDataInput *>().last() : roomNumberInput;
            QVERIFY(expectedFocus->isAncestorOf(QApplication::focusWidget()));
            QVERIFY(!roomNumberInput->isDropDownOpen());
            roomStep->getPageValues();
            const auto &base = stay->masterBase;
            QCOMPARE(base.rmtype + ' ' + base.rmno, expectedRoom);
            QCOMPARE(base.upRmtype, expectedPaidType);
            QCOMPARE(base.realRate, Money(388));
        }
        setHotelOption("walkin", "rmno_upgrade_f", "F");
    }

    void roomChangeSavesReason()
    {
        stay.replaceRecord(makeStayInHouse());
        roomStep->opened();
        const auto codeInputs = roomStep->findChildren<SuggestDataInput *>();
        codeInputs[1]->setSuggestedRecords(QVariantList{QVariantMap{{"code", "302"}, {"rmtype", "SK"}}});
        codeInputs[1]->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), "302");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        auto *reasonInput = codeInputs.last();
        QVERIFY(reasonInput->isVisible());
        reasonInput->setText("NOISE");
        roomStep->getPageValues();
        QCOMPARE(stay->masterBase.rmno, "302");
        QCOMPARE(stay->masterBase.upReason, "NOISE");
        QCOMPARE(stay->valueMap["masterUpGrade"].toString(), "NOISE");
        QVERIFY(stay->valueMap["rmnoChanged"].toBool());
        reasonInput->setFocus(Qt::TabFocusReason);
        stay.replaceRecord(*stay); // after saving
        QVERIFY(codeInputs[1]->isAncestorOf(QApplication::focusWidget()));
    }
};

QTEST_MAIN(StayStepsTest)
#include "stay_steps.moc"
