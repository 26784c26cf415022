#include "base/program/config.h"

#include <QTemporaryDir>
#include <QTest>

class ConfigTest : public QObject
{
    Q_OBJECT

    QTemporaryDir temporaryFolder;
    QString load(const QByteArray &text)
    {
        QFile configFile(temporaryFolder.filePath("config.xml"));
        if (!configFile.open(QFile::WriteOnly) || configFile.write(text) != text.size())
            qFatal("can't write config.xml");
        configFile.close();
        return LoadConfig::load(configFile.fileName());
    }

private Q_SLOTS:
    void shippedFileIsValid()
    {
        QCOMPARE(LoadConfig::load("assets/config.xml"), "");
        QCOMPARE(LoadConfig::varoContext, "varomivo");
        QCOMPARE(LoadConfig::requestTimeout, 600);
        QVERIFY(LoadConfig::varoPlatformURL.endsWith(":8082/"));
        QVERIFY(!LoadConfig::isTrain);
    }

    void missingValuesGetDefaults_data()
    {
        QTest::addColumn<QByteArray>("elements");
        QTest::addColumn<int>("timeout");
        QTest::addColumn<double>("speed");
        QTest::addColumn<bool>("train");
        QTest::addColumn<QString>("platform");
        using Text = QByteArray;
        QTest::addRow("no elements") << Text("<!-- -->") << 30 << 5.0 << false << "";
        QTest::addRow("empty elements") << Text("<requestTimeout/><minSpeed/><platformURL> </platformURL>") << 30 << 5.0
                                        << false << "";
        QTest::addRow("valid values") << Text("<requestTimeout>45.9</requestTimeout><minSpeed>7.5</minSpeed>"
                                              "<isTrain> yes </isTrain><platformURL>http://a/</platformURL><other/>")
                                      << 45 << 7.5 << true << "http://a/";
        QTest::addRow("invalid values") << Text("<requestTimeout>soon</requestTimeout><minSpeed>0</minSpeed>"
                                                "<isTrain>true</isTrain><platformURL>http://a</platformURL>")
                                        << 30 << 1.0 << false << "http://a/";
    }
    void missingValuesGetDefaults()
    {
        QFETCH(QByteArray, elements);
        QCOMPARE(load("<root>" + elements + "</root>"), "");
        QTEST(LoadConfig::requestTimeout, "timeout");
        QTEST(LoadConfig::defaultMinSpeed, "speed");
        QTEST(LoadConfig::isTrain.value(), "train");
        QTEST(LoadConfig::platformURL, "platform");
        QCOMPARE(LoadConfig::cardserver, "127.0.0.1");
    }

    void unreadableFileGivesDefaults()
    {
        for (const auto &problem :
             {load("<root><varoContext>x</varoContext>"), load(""), LoadConfig::load("/none.xml")}) {
            QVERIFY(problem.contains(".xml: "));
            QCOMPARE(LoadConfig::varoContext, "varomivo");
        }
    }
};

QTEST_GUILESS_MAIN(ConfigTest)
#include "config.moc"
