#pragma once

#include "base/callback.h"

class DocumentScanner;
struct MasterGuest;

// Makes somebody a member, and answers the number of their new card. The form begins with what is known of them. Where
// documents are read, theirs completes it.
void registerMember(const MasterGuest &person, const QString &salesman, const Callback<QString> &registered,
                    const DocumentScanner *scanner = nullptr);
