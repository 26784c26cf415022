#include "code_fixtures.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/company/company_search.h"
#include "hotel/member/member.h"
#include "local/store/storage.h"
#include "remote/service.h"

#include <QTemporaryDir>
#include <QTest>

// Companies and members that decide the price of a stay.
class RatePartnersTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;

private Q_SLOTS:
    void initTestCase()
    {
        setStorageFolder(temporaryFolder.path());
        Service::hotelIdsProvider = [] { return HotelIds(2, 9); };
    }

    void companySearchBuildsCondition_data()
    {
        QTest::addColumn<QString>("kinds");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("begins");
        QTest::addRow("one kind") << "C"
                                  << ""
                                  << "a.sys_cat IN ('C') AND ( 1=1";
        QTest::addRow("several kinds") << "AS"
                                       << "0"
                                       << "a.sys_cat IN ('A','S') AND ( 1=1";
        QTest::addRow("any kind") << ""
                                  << "O'Neil"
                                  << "(b.id = 'O''Neil' OR b.name LIKE '%O''Neil%' OR a.manual_no LIKE '%O''Neil%') "
                                     "AND (";
        QTest::addRow("en_US") << ""
                               << "Green"
                               << "(b.id = 'Green' OR b.name LIKE '%Green%' OR a.manual_no LIKE '%Green%' OR b.name2 "
                                  "LIKE '%Green%') AND (";
    }
    void companySearchBuildsCondition()
    {
        QFETCH(QString, kinds);
        QFETCH(QString, typed);
        QFETCH(QString, begins);
        Language::setLocale(QString(QTest::currentDataTag()) == "en_US" ? "en_US" : "zh_CN");
        const auto condition = MivoUtil::companySearchCondition(kinds, typed, false);
        QVERIFY2(condition.startsWith(begins), qPrintable(condition));
        QVERIFY(condition.contains("a.hotel_id = 9"));
        QVERIFY(MivoUtil::companySearchCondition(kinds, typed, true).contains("a.hotel_id = 0"));
    }

    void invalidMemberCardIsRefused_data()
    {
        QTest::addColumn<QString>("sta");
        QTest::addColumn<int>("begins");
        QTest::addColumn<int>("ends");
        QTest::addColumn<QString>("fault");
        QTest::addRow("valid") << "I" << -10 << 10 << "";
        QTest::addRow("first day") << "I" << 0 << 10 << "";
        QTest::addRow("last day") << "Y" << -10 << 0 << "";
        QTest::addRow("lost") << "L" << -10 << 10 << "card_no_used";
        QTest::addRow("stopped") << "O" << -10 << 10 << "card_no_used";
        QTest::addRow("expired") << "I" << -10 << -1 << "list_mem_has_end";
        QTest::addRow("not valid yet") << "I" << 1 << 10 << "card_not_yet_valid";
    }
    void invalidMemberCardIsRefused()
    {
        QFETCH(QString, sta);
        QFETCH(int, begins);
        QFETCH(int, ends);
        QFETCH(QString, fault);
        const QDateTime now(QDate(2026, 12, 23), QTime(15, 0));
        const auto dayFromNow = [&](int days) { return now.date().addDays(days).startOfDay(); };
        const QVariantMap card{
            {"card_no", "V1"}, {"sta", sta}, {"date_begin", dayFromNow(begins)}, {"date_end", dayFromNow(ends)}};
        const auto expected = fault.isEmpty()
                                  ? QString()
                                  : Language::text(fault, QString("V1"), DateUtils::formatDate(dayFromNow(begins)));
        setHotelOption("member", "validate_card_date", "T");
        QCOMPARE(MivoUtil::memberCardUseError(card, now), expected);
        setHotelOption("member", "validate_card_date", "F");
        QCOMPARE(MivoUtil::memberCardUseError(card, now), fault == "list_mem_has_end" ? QString() : expected);
    }

    void rateCodesOfCardLevelAreJoined()
    {
        CardInfoDto card;
        for (const auto &[item, granted] : {std::pair("ratecode", "MEMB"), std::pair("Package", "BF1"),
                                            std::pair("RateCode", ""), std::pair("RateCode", "GOLD,SPA")})
            card.listCardLevelExtra.append(
                toRecord<CardLevelExtra>(QVariantMap{{"extraItem", item}, {"extraItemValue", granted}}));
        QCOMPARE(card.getExtraMutilValue("RateCode"), "MEMB,GOLD,SPA");
    }
};

QTEST_GUILESS_MAIN(RatePartnersTest)
#include "rate_partners.moc"
