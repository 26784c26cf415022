#include "hotel/cashier/card_terminal.h"

#include "base/language.h"
#include "device/commands.h"
#include "hotel/cashier/pos_util.h"

#include <QTimer>

#include "moc_card_terminal.cpp"

RECORDS(PosSt)

namespace {

// A terminal behind the device gateway, spoken to in plain fields:
//     301|consumeLow|202401151200000001|388.00|card|holder|authorisation|reference|valid until|held since
//     301|SUCCESS|trace|amount|card|valid until|holder|date|time|reference|authorisation|signed slip
//     301|FAILED|return code|why
class GatewayTerminal : public IPosMisService
{
public:
    explicit GatewayTerminal(QLatin1String channel)
        : name(channel)
        , channel(
              channel, nullptr, [this](const DeviceReply &reply) { answered(reply); },
              [this](const QString &error) { finish(left ? Unknown : Refused, {}, error); })
    {
        late.setSingleShot(true);
        QObject::connect(&late, &QTimer::timeout, &late,
                         [this] { finish(Unknown, {}, Language::text("card_terminal_silent")); });
    }

    void operate(const QString &operation, const PosSt &asked, const Answer &answer) override
    {
        this->answer = answer;
        trace = asked.creditNo;
        late.start(patience);
        const QStringList fields{operation,    trace,         asked.amount,    asked.cardNo, asked.name,
                                 asked.authNo, asked.referNo, asked.validDate, asked.oldDate};
        left = operation == u"retry"; // then an earlier one may have done its work
        if (!channel.send({name, fields}, [this] { left = true; }))
            finish(Refused, {}, Language::text("kestrin_order_check"));
    }
    void retry(const PosSt &asked, const Answer &answer) override { operate("retry", asked, answer); }

private:
    void answered(const DeviceReply &reply)
    {
        PosSt result;
        if (!reply.isSuccess()) {
            // The gateway itself says only why.
            const bool hasCode = !reply.field(3).isEmpty();
            result.returnCode = hasCode ? reply.field(2) : QString("XX");
            return finish(Refused, result, reply.field(hasCode ? 3 : 2));
        }
        if (reply.field(2) != trace)
            return; // of an earlier operation
        result.creditNo = trace;
        QString *const fields[] = {&result.amount,  &result.cardNo,    &result.validDate,
                                   &result.name,    &result.transDate, &result.transTime,
                                   &result.referNo, &result.authNo,    &result.signId};
        for (int i = 0; auto *field : fields)
            *field = reply.field(3 + i++);
        finish(Done, result, {});
    }
    void finish(Outcome outcome, const PosSt &result, const QString &why)
    {
        late.stop();
        if (const auto answer = std::exchange(this->answer, nullptr))
            answer(outcome, result, why);
    }

    const QLatin1String name;
    DeviceChannel channel;
    QTimer late;
    Answer answer;
    QString trace;
    bool left = false; // the terminal has the order
};

} // namespace

std::unique_ptr<IPosMisService> IPosMisService::of(const QString &taCode)
{
    if (PosUtil::posType(taCode) == PosUtil::HSMIS)
        return std::make_unique<GatewayTerminal>(IntSocketUtil::POS301);
    return nullptr;
}
