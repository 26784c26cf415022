#pragma once

#include "base/entity.h"
#include "base/record.h"

struct UploadFile : OperationInfo
{
    Q_GADGET
    FIELD(QString, serviceName) // type of the record that the file is attached to
    FIELD(Num, serviceId)
    FIELDS(QString, dirCode, dir, name, size, realName, remark, fileType, isHalt)
};

struct UploadFileLog : UploadFile
{
    Q_GADGET
};
