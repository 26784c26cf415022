#pragma once

#include "base/entity.h"

// A file kept by the hotel's file service.
struct UploadFile : OperationInfo
{
    Q_GADGET
    FIELD(QString, serviceName) // kind of what the file belongs to
    FIELD(Num, serviceId)
    FIELD(QString, dirCode)
    FIELD(QString, dir)
    FIELD(QString, name)
    FIELD(QString, size)
    FIELD(QString, realName)
    FIELD(QString, remark)
    FIELD(QString, fileType)
    FIELD(QString, isHalt)
};

struct UploadFileLog : UploadFile
{
    Q_GADGET
};
