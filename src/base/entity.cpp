#include "base/entity.h"

#include "moc_entity.cpp"

RECORDS(BaseEntity, EntityInfo, OperationInfo, BaseDto, Container, ROResult, CompressedResult)
