#include "remote/service.h"

namespace {

int outstanding = 0;

void later(std::function<void()> answer)
{
    QMetaObject::invokeMethod(Service::dispatcher(), std::move(answer), Qt::QueuedConnection);
}

} // namespace

bool Service::session_invalid = true;
QDateTime Service::lockTime;
std::function<QString()> Service::userText;
std::function<HotelIds()> Service::hotelIds;

HotelIds::HotelIds()
{
    if (Service::hotelIds)
        *this = Service::hotelIds();
}

Service *Service::dispatcher()
{
    static Service service;
    return &service;
}

void Service::send(RemoteCall call)
{
    Fault fault;
    fault.destination = call.destination;
    fault.operation = call.operation;
    if (session_invalid && !(call.options & (Forced | Bare)))
        fault.kind = Fault::Refused;
    else
        fault.faultCode = QStringLiteral("Channel.Call.Failed");
    later([fault, failure = call.failure] { failure(fault); });
}

void Service::clearChannelSet() { lockTime = {}; }

Busy Service::busy()
{
    if (++outstanding == 1)
        Q_EMIT dispatcher()->maskAdd();
    return {nullptr, [](void *) {
                if (--outstanding == 0)
                    Q_EMIT dispatcher()->maskRemove();
            }};
}

int Service::num() { return outstanding; }
