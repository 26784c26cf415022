#pragma once

#include "hotel/staff/session.h"
#include "remote/remote.h"

// What the marketplace refuses comes as an answer, and fails here.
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
