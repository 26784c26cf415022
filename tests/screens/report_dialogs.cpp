#include "peers/hotel_fixture.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/staff/session.h"
#include "remote/service.h"
#include "screens/reports/param_dialogs.h"
#include "ui/input/type_ahead.h"

#include <QApplication>
#include <QPushButton>
#include <QTemporaryDir>

// Checks the parameters that each dialog passes to its report if the user changes nothing.
class ReportDialogsTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    std::unique_ptr<PracticeHotel> hotel;
    QWidget window;

    static QString formatParameterValue(const QVariant &value)
    {
        if (!value.isValid())
            return "none";
        const auto today = QDate::currentDate();
        if (value.typeId() == QMetaType::QString) {
            const auto text = value.toString();
            if (text.startsWith(today.toString(Qt::ISODate)))
                return "'now'";
            if (text.startsWith(today.addDays(-1).toString(Qt::ISODate)))
                return "'yesterday'";
            return '\'' + text + '\'';
        }
        if (value.typeId() != QMetaType::QDateTime)
            return value.toString();
        // Some dates come from the workstation's clock.
        const auto date = value.toDateTime();
        if (date.date() == today)
            return "today";
        if (date.date() == QDate(today.year(), today.month(), 1))
            return "this month";
        return date.toString(date.time() == QTime(0, 0) ? "yyyy-MM-dd" : "yyyy-MM-dd hh:mm");
    }
    // Returns the dialog's parameters as text. Empty if the dialog requires more input.
    using FieldValues = QList<std::pair<QByteArray, QVariant>>;
    QString describeAcceptedParameters(const QString &name, const ReportParamDescriptors &data = {},
                                       const FieldValues &fieldInputs = {})
    {
        const auto spec = ReportDialogRegistry::lookup(name, data);
        if (!spec)
            return "unknown";
        std::optional<QVariantMap> answer;
        promptForParams(*spec, {this, [&](const QVariantMap &values) { answer = values; }});
        auto *dialog = window.findChildren<FormDialog *>().last(); // closed dialogs are deleted later
        for (const auto &[field, value] : fieldInputs) {
            dialog->fields->set(field, value);
            dialog->fields->updateVisibility();
        }
        // Some defaults are loaded from the server.
        if (!data.isEmpty() && !QTest::qWaitFor([] { return Service::num() == 0; }, 20000))
            return "no answer";
        dialog->defaultButton()->click();
        // Some dialogs query the server before they close.
        (void)QTest::qWaitFor([&] { return answer || Service::num() == 0; }, 20000);
        Popup::closeAllPopups();
        QStringList texts;
        if (answer)
            for (auto i = answer->begin(); i != answer->end(); ++i)
                texts << i.key() + '=' + formatParameterValue(*i);
        return texts.join(' ');
    }

private Q_SLOTS:
    void initTestCase()
    {
        QVERIFY(hotel = startHotelAndLogIn(temporaryFolder.path()));
        window.resize(1024, 768);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        UserManager::setBizDate(QDate(2024, 3, 13).startOfDay(), "2024-03-13 00:00:00"); // a Wednesday
    }

    void enterAcceptsDefaults_data()
    {
        QTest::addColumn<QString>("values");
        // An empty text means that the dialog requires input or a report definition.
        const QList<std::pair<const char *, const char *>> dialogs{
            {"EditAccountBalanceSimpleAllDialog", "biz_date_begin=2024-03-12"},
            {"EditAccountCashier", ""},
            {"EditArAccountDialog", ""},
            {"EditAreaRepjourDialog", "BEGIN_DATE=2024-03-13 END_DATE=2024-03-13 hotelId='9'"},
            {"EditArticleBetwwenDateDialog",
             "BIZ_DATE_END=2024-03-13 23:59 BIZ_DATE_START=2024-03-12 CASHIER='' TA_CODE='' USER_CODE=''"},
            {"EditArticleDialog", "BIZ_DATE_END=2024-03-13 23:59 BIZ_DATE_START=2024-03-12 CASHIER='' USER_CODE=''"},
            {"EditArticleDialog2",
             "BIZ_DATE_END='now' BIZ_DATE_START='yesterday' CASHIER='' USER_CODE='LIN' USER_NAME='林晓'"},
            {"EditBeforeBizDateDialog", "BIZ_DATE=2024-03-12"},
            {"EditBeginAndEndDateSeleteDialog", "BEGIN_DATE=2024-03-01 END_DATE=2024-03-13"},
            {"EditBetweenDateAndHotelAndUserDialog",
             "BEGIN_DATE=none END_DATE=none HOTEL_DESCRIPT='湖畔练习酒店' USER_CODE='' USE_HOTEL='PRACTICE'"},
            {"EditBetweenShuDialog",
             "BIZ_DATE_END=2024-03-13 BIZ_DATE_START=2024-03-12 CASHIER='' STATION_ID=1 USER_CODE='' "
             "USER_NAME='' cashierUser='林晓'"},
            {"EditBizDateDialog", "BIZ_DATE=today"},
            {"EditBwtweenReportDialog", "BIZ_DATE_END=2024-03-13 BIZ_DATE_START=2024-03-12"},
            {"EditCardNoRangeAndIssHotel",
             "BEGIN_DATE=none CARD_TYPE='' CARD_TYPE_DESCRIPT='' END_DATE=none HOTEL_DESCRIPT='湖畔练习酒店' "
             "ISS_HOTEL='PRACTICE'"},
            {"EditCardParams_csm_det",
             "BEGIN_DATE=2024-03-12 CARD_TYPE='all cards' CARD_TYPE_DESCRIPT='' END_DATE=2024-03-12 "
             "HOTEL_DESCRIPT='湖畔练习酒店' USE_HOTEL_ID='9'"},
            {"EditCardParams_csm_det_blk",
             "BEGIN_DATE=2024-03-12 CARD_TYPE='' CARD_TYPE_DESCRIPT='' END_DATE=2024-03-12 "
             "HOTEL_DESCRIPT='湖畔练习酒店' USE_HOTEL_ID='9'"},
            {"EditCardParams_csm_sum",
             "BEGIN_DATE=2024-03-12 CARD_TYPE='all cards' CARD_TYPE_DESCRIPT='' END_DATE=2024-03-12 "
             "HOTEL_DESCRIPT='湖畔练习酒店' USE_HOTEL_ID='9'"},
            {"EditCardParams_csm_sum_blk",
             "BEGIN_DATE=2024-03-12 CARD_TYPE='' CARD_TYPE_DESCRIPT='' END_DATE=2024-03-12 "
             "HOTEL_DESCRIPT='湖畔练习酒店' USE_HOTEL_ID='9'"},
            {"EditCardPointExchangeDialog", "BEGIN_DATE=2024-03-13 CHANNEL='' END_DATE=2024-03-13"},
            {"EditCardProductionRep",
             "BEGIN_DATE=this month CARD_ISS='-1' CARD_ISS_DES='' CARD_LEVEL='' CARD_NO='' CARD_SALE='' "
             "CARD_SALE_DES='' CARD_SRC='' CARD_SRC_DES='' CARD_TYPE='' CHANNEL_DES='' END_DATE=today MARKET='' "
             "MARKET_DES='' RATECODE='' RATECODE_DES='' SALE_CHANNEL=-1 SRC='' SRC_DES=''"},
            {"EditCmsListInputDialog", "DATE_BEGIN=2024-03-12 DATE_END=2024-03-13"},
            {"EditCmsListInputDialog3", "PAY_DATE_BEGIN=2024-03-01 PAY_DATE_END=2024-03-13"},
            {"EditCompanyInputAreaDialog",
             "C_END_DATE=none C_START_DATE=none M_CMS_CODE='C' M_COMPANY_NAME='公司' M_END_DATE=2024-03-13 "
             "M_START_DATE=2024-03-01"},
            {"EditCompanyInputDialog",
             "M_CMS_CODE='C' M_COMPANY_NAME='公司' M_END_DATE=2024-03-13 M_START_DATE=2024-03-01"},
            {"EditCompanyInputDialogGroup",
             "M_CMS_CODE='C' M_COMPANY_NAME='公司' M_END_DATE=2024-03-20 M_START_DATE=2024-03-13"},
            {"EditCuiKaunDialog", "ROOM_DAY='1.00'"},
            {"EditCurrentRoomStaDialog", "VARO_BUILDING='*' VARO_FLAG='*' VARO_FLOOR='*' VARO_RMTYPE='*'"},
            {"EditDateAndHotel", "BEGIN_DATE=2024-03-13 END_DATE=2024-03-13 HOTEL_ID='9'"},
            {"EditDateAndHotelBeginDate", "BEGIN_DATE=2024-03-13 END_DATE=2024-03-13 HOTEL_ID='9'"},
            {"EditDateCustSeleteDialog", "BEGIN_DATE=2024-03-01 COUNT=1 END_DATE=2024-03-13"},
            {"EditExpArrDialog", "arrdate=2024-03-13"},
            {"EditExpBetweenDialog", "begindate=2024-03-12 enddate=2024-03-13"},
            {"EditFrontDeatailDialog", "BIZ_DATE=2024-03-12 CASHIER='' TA_CODE='' USER_CODE='' USER_NAME=''"},
            {"EditFrontDeatailDialog1", "DATE_END=2024-03-12 DATE_START=2024-03-06 TA_CODE=''"},
            {"EditFrontDeatailQuJianDialog",
             "BIZ_DATE=2024-03-12 BIZ_END_DATE=2024-03-12 CASHIER='' TA_CODE='' USER_CODE=''"},
            {"EditGuestTypeForm", "BIZ_DATE=2024-03-13 GUESTTYPE='' selUserName='林晓'"},
            {"EditMonthDialog", "MONTH='2024-03'"},
            {"EditParamDialog", ""},
            {"EditPaySumReportDialog1", "BEGIN_DATE=2024-03-13 END_DATE=2024-03-13"},
            {"EditPaySumReportDialog2", "BEGIN_DATE=2024-03-13 END_DATE=2024-03-13 SALEMAN=''"},
            {"EditPaySumtReportDialog", "BIZ_DATE=2024-03-12 CASHIER='' USER_CODE='' USER_NAME=''"},
            {"EditPaySumtReportDialog2", "DATE_BEGIN=2024-03-12 DATE_END=2024-03-13 USER_CODE='' USER_NAME=''"},
            {"EditReceiptDialog", "BILL_NO_E='ZZZZZZZZZZZ' BILL_NO_S='0'"},
            {"EditRemoteDialog", ""},
            {"EditRepPaySumDialog", "BIZ_DATE=2024-03-13"},
            {"EditRepRevenueType2Dialog", "beginDate=2024-03-12 endDate=2024-03-12 repType='MARKET'"},
            {"EditRepRevenueTypeDialog",
             "bizDate=2024-03-12 bizDateLastMonth=2023-03-12 dateLastMonth=2023-01-01 dateMonth=2024-03-01 "
             "dateYear=2024-01-01 repType='MARKET'"},
            {"EditRoomAccounttReportDialog", "BIZ_DATE=2024-03-12"},
            {"EditRoomBizBuildingDialog", "beginDate=2024-03-12 endDate=2024-03-12 repType='B'"},
            {"EditRoomBizDialog", "beginDate=2024-03-12 endDate=2024-03-12 repType='T'"},
            {"EditRoomBizFloorDialog", "beginDate=2024-03-12 endDate=2024-03-12 repType='F'"},
            {"EditRoomDayUseDialog", "BEGIN_DATE=2024-03-12 END_DATE=2024-03-13"},
            {"EditRoomOutOfOrderServiceDialog",
             "begin=2024-03-13 end=2024-03-13 inbegin=2024-03-13 inend=2024-03-13 reason=none type=''"},
            {"EditRoomStatusDialog", "floor=''"},
            {"EditRsvNoForm", "RSV_NO=''"},
            {"EditSalesmanInputDialog", "DATE_BEGIN=2024-03-01 DATE_END=2024-03-13 SALES_MAN_CODE=''"},
            {"EditShuReportDialog",
             "BIZ_DATE=2024-03-12 CASHIER='' STATION_ID=1 USER_CODE='' cashierUser='林晓' selUserName=''"},
            {"EditSuspendReportDialog",
             "ARR='2024-03-12 00:00:00' DEP='2024-03-13 00:00:00' SUS_TYPE='0' SUS_TYPE_STR='正常挂账'"},
            {"EditTrailBanlancetReportDialog", "BIZ_DATE=2024-03-12 DMY='D' STYLE_NAME='日报'"},
            {"EditUserBizDateForm", "BIZ_DATE=2024-03-13 CASHIER='' USER_CODE='LIN' selUserName='林晓'"},
            {"EditUserBizDateRangeForm",
             "CASHIER='' END_BIZ_DATE=2024-03-13 START_BIZ_DATE=2024-03-12 USER_CODE='LIN'"},
            {"EditYearDialog", "YEAR='2024'"},
            {"EditeCahierSumWnd", "BIZ_DATE=2024-03-12 CASHIER='' TA_CODE='' USER_CODE='' USER_NAME=''"},
            {"EditeRoomRateWnd", "BIZ_DATE=2024-03-12"},
        };
        for (const auto &[name, values] : dialogs)
            QTest::newRow(name) << values;
        QCOMPARE(dialogs.size() + 1, ReportDialogRegistry::names().size()); // plus the dialog with 65 values
    }
    void enterAcceptsDefaults()
    {
        QFETCH(QString, values);
        if (QDate::currentDate().day() == 1)
            values.replace("this month", "today");
        QStringList cards;
        for (const auto &type : callAndWait(FCommonFacadeService::listBySyslistMeta, "card_type_f", QString()))
            cards << value(type, "code").toString();
        QCOMPARE(describeAcceptedParameters(QTest::currentDataTag()), values.replace("all cards", cards.join(',')));
    }

    void selectedValuesBecomeParameters_data()
    {
        QTest::addColumn<FieldValues>("fieldInputs");
        QTest::addColumn<QString>("values"); // some of the parameters; empty if the dialog stays open
        const auto add = [](const char *dialog, const FieldValues &fieldInputs, const char *values) {
            QTest::addRow("%s", dialog) << fieldInputs << QString(values);
        };
        const auto day = [](int month, int day) { return QDate(2024, month, day).startOfDay(); };
        add("EditPaySumReportDialog1", {{"_analysis", "Y"}, {"_month", day(2, 15)}},
            "BEGIN_DATE=2024-02-01 END_DATE=2024-02-29");
        // Fields that appear later have defaults, too.
        add("EditPaySumReportDialog1", {{"_analysis", "Y"}}, "BEGIN_DATE=2024-03-01 END_DATE=2024-03-31");
        add("EditRoomBizDialog", {{"_mode", "interval"}}, "beginDate=2024-03-12 endDate=2024-03-12");
        add("EditRoomOutOfOrderServiceDialog", {{"_source", "history"}},
            "begin=2024-03-13 end=2024-03-13 inbegin=2024-03-13 inend=2024-03-13");
        add("EditRoomBizDialog", {{"_mode", "week"}, {"beginDate", day(3, 10)}}, // a Sunday
            "beginDate=2024-03-04 endDate=2024-03-10 repType='T'");
        add("EditRoomBizDialog", {{"_mode", "month"}}, "beginDate=2024-03-01 endDate=2024-03-12");
        add("EditRoomBizDialog", {{"_mode", "interval"}, {"endDate", day(3, 1)}},
            "beginDate=2024-03-12 endDate=2024-03-01 repType='T'");
        add("EditCardParams_csm_sum_blk", {{"BEGIN_DATE", day(1, 1)}, {"END_DATE", day(4, 9)}},
            "BEGIN_DATE=2024-01-01");
        add("EditCardParams_csm_sum_blk", {{"BEGIN_DATE", day(1, 1)}, {"END_DATE", day(4, 10)}}, "");
        add("EditCardParams_csm_sum_blk", {{"BEGIN_DATE", day(3, 13)}}, "");
        add("EditCompanyInputDialogGroup", {{"M_CMS_CODE", "G"}}, "GRP_ACCNT='' M_COMPANY_NAME='全部' M_END_DATE=");
        add("EditCurrentRoomStaDialog", {{"VARO_FLOOR", "2, 3"}}, "VARO_FLOOR=',2,3,'");
        add("EditGuestTypeForm", {{"GUESTTYPE", "all"}}, "GUESTTYPE=''");
        add("EditCmsListInputDialog", {{"STA", "ALL"}, {"IS_AUTO", "T"}, {"PAY_USER", "null"}, {"PAY_NO", " 7 "}},
            "DATE_END=2024-03-13 IS_AUTO='T' PAY_NO='7'");
        add("EditMonthDialog", {{"MONTH", "2024-1_"}}, "");
        add("EditAccountCashier", {{"BIZ_DATE_START", day(3, 1)}, {"BIZ_DATE_END", day(4, 1)}}, ""); // 31 days
        add("EditAccountCashier", {{"BIZ_DATE_START", day(3, 1)}, {"BIZ_DATE_END", day(3, 31)}},
            "BIZ_DATE_END='2024-03-31 00:00:00' BIZ_DATE_START='2024-03-01 00:00:00' USER_CODE='LIN' USER_NAME='林晓'");
    }
    void selectedValuesBecomeParameters()
    {
        QFETCH(FieldValues, fieldInputs);
        QFETCH(QString, values);
        const auto answer = describeAcceptedParameters(QTest::currentDataTag(), {}, fieldInputs);
        QVERIFY2(values.isEmpty() ? answer.isEmpty() : answer.contains(values), qPrintable(answer));
    }

    void dailyFiguresHaveAllParameters()
    {
        const auto answer = describeAcceptedParameters("EditJieDaiReportDialog");
        QCOMPARE(answer.count('='), 65);
        QVERIFY2(answer.contains("BIZ_DATE=2024-03-12") && answer.contains("DMY='D'") && !answer.contains("OP1"),
                 qPrintable(answer));
    }

    void definitionCreatesFields()
    {
        const ReportParamDescriptors data{
            {.paramName = "_num", .className = "java.lang.Integer"},
            {.paramName = "DAY", .className = "java.util.Date", .defaultValue = "2024-02-29"},
            {.paramName = "WHO",
             .className = "none",
             .defaultValue = " SELECT name from user where code = #USER_CODE#"},
            {.paramName = "HOTEL", .className = "java.lang.String", .defaultValue = "#HOTEL_ID#"},
            {.paramName = "SINCE", .className = "java.lang.String", .defaultValue = "select '2024-02-29 08:30:00' day"},
            {.paramName = "CODE",
             .className = "CodeInputEx",
             .properties = {{"text", "LIN"}, {"suggestDatas", "select code, name descript from user"}, {"x", "y"}}}};
        QCOMPARE(describeAcceptedParameters("com.hotel.EditParamDialog", data),
                 "CODE='LIN' DAY=2024-02-29 HOTEL='9' SINCE='2024-02-29 08:30:00' WHO='林晓' _num=0");

        const ReportParamDescriptors remote{
            {.paramName = "remoteUrl",
             .properties = {{"remoteUrl", "http://127.0.0.1/#HOTEL_ID#"},
                            {"remoteMode", "select 'HTTP' remoteMode from business_day"}}}};
        QCOMPARE(describeAcceptedParameters("EditRemoteDialog", remote),
                 "END_DATE='2024-03-13 23:59:00' PAGE_SIZE=none REMOTE_DATA_SOURCE='HTTP' "
                 "REMOTE_URL='http://127.0.0.1/#HOTEL_ID#' START_DATE='2024-03-12 00:00:00' hotelId='9'");
        QCOMPARE(describeAcceptedParameters("editbizdatedialog"), "unknown");
        QCOMPARE(describeAcceptedParameters("EditBizDateDialog."), "unknown");
    }

    // When the dialog opens, the OK button has the focus, because the defaults usually fit. If the user types digits,
    // they still have to reach the number field.
    void digitsGoToNumberField()
    {
        TypeAhead::start();
        const auto spec = ReportDialogRegistry::lookup("com.hotel.EditParamDialog",
                                                       {{.paramName = "_num", .className = "java.lang.Integer"}});
        QVariantMap answer;
        promptForParams(*spec, {this, [&](const QVariantMap &values) { answer = values; }});
        for (const auto key : {Qt::Key_4, Qt::Key_2, Qt::Key_Return})
            QTest::keyClick(QApplication::focusWidget(), key);
        QTRY_COMPARE(answer.value("_num").toInt(), 42);
    }

    // The user types a date without the year. Reports cover the past, so the latest such date before today is meant.
    void dateWithoutYearIsInThePast()
    {
        promptForParams(*ReportDialogRegistry::lookup("EditArticleDialog", {}), {this, [](const QVariantMap &) {}});
        const auto *dialog = window.findChildren<FormDialog *>().last();
        dialog->fields->control("BIZ_DATE_END")->setFocus();
        for (const auto key : {Qt::Key_0, Qt::Key_3, Qt::Key_1, Qt::Key_2})
            QTest::keyClick(QApplication::focusWidget(), key);
        QTest::mouseClick(dialog->defaultButton(), Qt::LeftButton);
        QVERIFY(dialog->isVisible());
        Popup::closeAllPopups();
    }

    void everyCaptionHasAText()
    {
        for (const auto &name : ReportDialogRegistry::names()) {
            const auto spec = ReportDialogRegistry::lookup(name, {});
            for (const auto &param : spec->params)
                QVERIFY2(!param.caption || !*param.caption || Language::hasText(param.caption), param.caption);
            QVERIFY2(Language::hasText(spec->title), spec->title);
        }
    }
};

QTEST_MAIN(ReportDialogsTest)
#include "report_dialogs.moc"
