#pragma once

#include "remote/fault.h"

// What the user hears of a fault that nobody else handles. A lost session locks the program in any case.
namespace ExceptUtil {

void start();
void errorMessageHandler(const Fault &fault, bool showAlert = false);

// What the error dialog says.
struct ErrorText
{
    bool isBusinessError = false;
    QString faultString, faultDetail;
};
ErrorText errorText(const Fault &fault);

} // namespace ExceptUtil
