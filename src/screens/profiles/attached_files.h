#pragma once

#include "base/reply.h"
#include "base/value.h"

#include <QLineEdit>

// The files that are kept with a stay, a company or another record, named by what it is: "MASTER".
namespace AttachedFiles {

void list(const QString &kind, Num id, const Reply<QVariantList> &files);
// Why a transfer failed, as a message.
Reply<QString> refused();

// In a window, which hears how many there are after each change.
void open(const QString &kind, Num id, const Reply<int> &counted);

// Chooses a file of this workstation.
class PathInput : public QLineEdit
{
public:
    PathInput();
};

} // namespace AttachedFiles
