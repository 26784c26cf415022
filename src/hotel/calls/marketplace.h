#pragma once

#include "hotel/staff/session.h"
#include "remote/remote.h"

// Sends a request to the online marketplace, which returns it with an added result. `failed` is also called if this
// result is a refusal. `Request` is a record such as OfflineCreditExtend.
template <class Request>
void sendMarketplaceRequest(const Remote<Request(Request)> &method, const Request &request, const Callback<> &accepted,
                            const Callback<Fault> &failed)
{
    const auto handleReply = [=](const Request &reply) {
        if (reply.success)
            return accepted();
        failed(Fault::createLocalBusinessFault(reply.getErrorMsg()));
    };
    method(request, {UserManager::sessionContext(), handleReply}, failed);
}
