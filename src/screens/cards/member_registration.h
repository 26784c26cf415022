#pragma once

#include "base/reply.h"

struct MasterGuest;

// Makes somebody a member, and answers the number of their new card. The form begins with what is known of them.
void registerMember(const MasterGuest &person, const QString &salesman, const Reply<QString> &registered);
