#include "remote/envelope.h"
#include "remote/amf.h"

#include <QTest>

class EnvelopeTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void callAndReplySurviveRoundTrip()
    {
        RemotingMessage call;
        call.messageId = QStringLiteral("A1");
        call.destination = QStringLiteral("bedFacade");
        call.operation = QStringLiteral("listBeds");
        call.body = QVariantList{7, "double"};
        const auto request = amf::parsePacket(amf::packRequest(QVariant::fromValue(call)));
        QCOMPARE(request.error, QString());
        QCOMPARE(request.message.value<RemotingMessage>(), call);

        AcknowledgeMessage expected;
        expected.body = QVariant(QMetaType::fromType<QStringList>());
        const auto answer =
            amf::parsePacket(amf::packReply(request, QVariantList{"one", "two"}), QVariant::fromValue(expected));
        QCOMPARE(answer.error, QString());
        QVERIFY(!answer.isErrorReply());
        QCOMPARE(answer.target, "/1/onResult");
        const auto receivedReply = answer.message.value<AcknowledgeMessage>();
        QCOMPARE(receivedReply.correlationId, "A1");
        QCOMPARE(receivedReply.body, QVariant(QStringList{"one", "two"}));
        QVERIFY(receivedReply.timestamp > 0);

        ErrorMessage error;
        error.faultCode = QStringLiteral("Server.Processing");
        error.extendedData = {{"from", "VY"}};
        const auto fault = amf::parsePacket(amf::packReply(request, QVariant::fromValue(error)));
        QVERIFY(fault.isErrorReply());
        QCOMPARE(fault.message.value<ErrorMessage>().faultCode, "Server.Processing");
        QCOMPARE(fault.message.value<ErrorMessage>().extendedData, error.extendedData);
    }

    void serverPacketsAreParsed()
    {
        // A header of unknown length, followed by a reply of unknown length.
        const auto packet = QByteArray::fromHex("0003 0001 0003616263 00 ffffffff 0200026869 0001") +
                            QByteArray("\0\x0b/1/onResult", 13) + QByteArray::fromHex("00046e756c6c ffffffff 11 0407");
        const auto receivedReply = amf::parsePacket(packet);
        QCOMPARE(receivedReply.error, QString());
        QCOMPARE(receivedReply.message, 7);
        for (qsizetype size = 0; size < packet.size(); ++size)
            QVERIFY(!amf::parsePacket(packet.first(size)).error.isEmpty());
        QVERIFY(!amf::parsePacket("<html>Please log in</html>").error.isEmpty());
    }
};

QTEST_GUILESS_MAIN(EnvelopeTest)
#include "envelope.moc"
