#include "base/process.h"

#include <QByteArray>
#include <malloc.h>

void prepareProcess()
{
    // Else each date costs a look at that file.
    if (!qEnvironmentVariableIsSet("TZ"))
        qputenv("TZ", ":/etc/localtime");
    // Else a list that is read again gets its memory from the system anew, which takes longer than the reading.
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
}
