#pragma once

#include "hotel/staff/session.h"
#include "remote/remote.h"

// Sends a request to the online marketplace. `failed` is also called if the marketplace replies, but refuses the
// request.
template <class Request>
void sendMarketplaceRequest(const Remote<Request(Request)> &method, const Request &request, const Callback<> &accepted,
                            const Callback<Fault> &failed)
{
    const auto answered = [=](const Request &answer) {
        if (answer.success)
            return accepted();
        failed(Fault::businessFault(answer.getErrorMsg()));
    };
    method(request, {UserManager::sessionContext(), answered}, failed);
}
