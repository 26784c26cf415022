#pragma once

#include "remote/fault.h"

// Shows an error message if a remote call fails and its caller doesn't handle the failure. If the session was lost,
// always locks the program until the user enters the password.
namespace ExceptUtil {

void startHandlingRemoteFaults();
// Called for every fault. If `showAlert` is false, the caller of the remote call handles the fault. This function then
// shows no message, and only locks the program if the session was lost.
void errorMessageHandler(const Fault &fault, bool showAlert = false);

struct ErrorText
{
    QString faultString; // the main text
    QString faultDetail;
    bool isNotice = false; // see Fault::isNotice()
};
ErrorText errorText(const Fault &fault);

} // namespace ExceptUtil
