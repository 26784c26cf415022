#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A file kept by the hotel's file service.
struct UploadFile : OperationInfo
{
    Q_GADGET
    FIELD(QString, serviceName) // kind of what the file belongs to
    FIELD(Num, serviceId)
    FIELDS(QString, , dirCode, dir, name, size, realName, remark, fileType, isHalt)
};

struct UploadFileLog : UploadFile
{
    Q_GADGET
};
