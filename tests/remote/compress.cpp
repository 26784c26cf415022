#include "remote/compress.h"
#include "remote/amf.h"

#include <QTest>

class CompressTest : public QObject
{
    Q_OBJECT

    static ROResult makeCompressedReply(const QByteArray &data)
    {
        CompressedResult result;
        result.data = data;
        ROResult answer;
        answer.result.setValue(result);
        return answer;
    }

private Q_SLOTS:
    void compressedTextIsRestored()
    {
        QCOMPARE(SimpleBytesCompress::compressUtf8({}).toHex(), "789c030000000001");
        const QString text = QStringLiteral("旅客").repeated(10000);
        const auto bytes = SimpleBytesCompress::compressUtf8(text);
        QVERIFY(bytes.size() < 1000);
        QCOMPARE(QString::fromUtf8(SimpleBytesCompress::uncompress(bytes)), text);
        QCOMPARE(SimpleBytesCompress::uncompress(bytes.chopped(10)), QByteArray());
    }

    void compressedRepliesAreUnpacked()
    {
        const auto zlib = SimpleBytesCompress::compress(QStringLiteral("<page/>"));
        auto answer = makeCompressedReply(zlib.sliced(2).chopped(4)); // without zlib's header and checksum
        QVERIFY(CompressedUtil::tryDecompressROResult(answer));
        QCOMPARE(answer.result, "<page/>");
        QVERIFY(!CompressedUtil::tryDecompressROResult(answer));
        QCOMPARE(answer.result, "<page/>");

        for (const auto &damaged : {zlib, zlib.sliced(2).chopped(9), QByteArray("")}) {
            auto damagedReply = makeCompressedReply(damaged);
            try {
                CompressedUtil::tryDecompressROResult(damagedReply);
                QFAIL("damaged data was accepted");
            } catch (const std::runtime_error &error) {
                QVERIFY(QByteArray(error.what()).startsWith("IOError during decompressing: "));
            }
        }
    }
};

QTEST_GUILESS_MAIN(CompressTest)
#include "compress.moc"
