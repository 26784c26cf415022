#pragma once

#include "remote/fault.h"

// Shows an error message if a remote call fails and its caller doesn't handle that. If the session was lost, always
// locks the program until the user enters the password.
namespace ExceptUtil {

void startHandlingRemoteFaults();
void errorMessageHandler(const Fault &fault, bool showAlert = false);

struct ErrorText
{
    bool isBusinessError = false;
    QString faultString, faultDetail;
};
ErrorText errorText(const Fault &fault);

} // namespace ExceptUtil
