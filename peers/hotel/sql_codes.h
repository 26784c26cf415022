#pragma once

#include <QString>

// SQL statements of the practice hotel can contain the names of codes: `sta = IN_HOUSE` means `sta = 'I'`. This
// function replaces the names by the codes, except within quoted texts and comments. The names are listed in
// sql_codes.cpp.
QString replaceCodeNames(const QString &sql);
