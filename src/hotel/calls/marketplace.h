#pragma once

#include "hotel/staff/session.h"
#include "remote/remote.h"

// What the marketplace refuses comes as an answer, and fails here.
template <class Request>
void askMarketplace(const Remote<Request(Request)> &method, const Request &request, const Reply<> &accepted,
                    const Reply<Fault> &failed)
{
    const auto answered = [=](const Request &answer) {
        if (answer.success)
            return accepted();
        failed(Fault::business(answer.getErrorMsg()));
    };
    method(request, {UserManager::whileLoggedIn(), answered}, failed);
}
