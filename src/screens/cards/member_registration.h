#pragma once

#include "base/callback.h"

class DocumentScanner;
struct MasterGuest;

// Opens a form that registers `person` as a member. The form is prefilled with the known data, and the user can scan an
// identity document to fill in the rest. `registered` receives the number of the new member card.
void openMemberRegistration(const MasterGuest &person, const QString &salesman, const Callback<QString> &registered,
                            const DocumentScanner *scanner = nullptr);
