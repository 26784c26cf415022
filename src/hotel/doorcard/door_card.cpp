#include "hotel/doorcard/door_card.h"

#include "moc_door_card.cpp"

RECORDS(DoorcardMakeDto, DoorcardMap, DoorcardMapDto, DoorcardLog, DoorcardBusiness, DoorcardReadMasterDto,
        DoorcardStation, DoorcardConfig, DoorcardFeatureNumControl, DoorcardManagerLog)

DoorcardMakeDto DoorcardMakeDto::doorcardCopy(const DoorcardMakeDto &source)
{
    DoorcardMakeDto card;
    card.rmno = source.rmno;
    card.rmnoSon = source.rmnoSon;
    card.name = source.name;
    card.arr = source.arr;
    card.dep = source.dep;
    card.id = source.id;
    card.num = 0; // existing cards are only counted in the source
    card.rsvId = source.rsvId;
    card.linkId = source.linkId;
    card.masterId = source.masterId;
    card.rmsta = source.rmsta;
    card.resrvRmnoId = source.resrvRmnoId;
    card.adult = source.adult;
    card.remark = source.remark;
    card.masterDep = source.masterDep;
    return card;
}
