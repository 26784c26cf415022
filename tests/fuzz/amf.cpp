#include "remote/amf.h"
#include "remote/compress.h"
#include "remote/envelope.h"

struct Guest : Record
{
    Q_GADGET
    FIELD(QString, name)
    FIELD(Num, id)
    FIELD(Money, balance)
    FIELD(int, nights, 0)
    FIELD(bool, main, false)
    FIELD(QDateTime, arr)
    FIELD(QByteArray, photo)
    FIELD(QStringList, tags)
    FIELD(QVariant, extra)
    FIELD(QList<Guest>, sharers)
    PART(ROResult, answer)
};
RECORDS(Guest, ErrorMessage, AcknowledgeMessage)

// Decodes the input in every way that the program does. A decoded value must survive encoding and decoding.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    const QByteArrayView bytes(data, qsizetype(size));
    const auto first = amf::decode(bytes);
    if (first.error.isEmpty()) {
        const auto written = amf::encode(first.value);
        const auto second = amf::decode(written);
        if (!second.error.isEmpty() || amf::encode(second.value) != written)
            abort();
    }
    Guest guest;
    amf::Reader(bytes).read(QMetaType::fromType<Guest>(), &guest);
    amf::encode(QVariant::fromValue(guest));
    amf::unpack(bytes);
    amf::unpack(bytes, QVariant::fromValue(Guest()));
    SimpleBytesCompress::uncompress(bytes);
    try {
        CompressedUtil::decompressAmf(bytes);
    } catch (const std::runtime_error &) {
    }
    return 0;
}

#include "amf.moc"
