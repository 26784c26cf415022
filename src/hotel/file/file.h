#pragma once

#include "base/entity.h"
#include "base/record.h"

struct UploadFile : OperationInfo
{
    Q_GADGET
    FIELD(QString, serviceName)               // type of the record that the file is attached to
    FIELD(Num, serviceId)                     // id of that record
    FIELDS(QString, dirCode, dir, name, size) // where the server stores the file
    FIELD(QString, realName)                  // name of the file before the upload
    FIELDS(QString, remark, fileType, isHalt)
};

// An entry in the history of uploads.
struct UploadFileLog : UploadFile
{
    Q_GADGET
};
