#include "screens/reservation/booker_names.h"

#include "hotel/guest/name_split.h"

#include <QLineEdit>

BookerNames::BookerNames(ShownStay &stay)
    : QObject(&stay)
    , resrvName(new QLineEdit)
    , guestName(new QLineEdit)
    , stay(stay)
{
    // An answer for the record before
    connect(&stay, &ShownStay::replaced, this, [this] { latest.forget(); });
}

void BookerNames::bookerLeft()
{
    if (resrvName->text().isEmpty() || (!guestName->text().isEmpty() && guestName->text() != u"NoName"))
        return;
    guestName->setText(resrvName->text());
    splitName();
}

void BookerNames::splitName()
{
    const auto name = guestName->text();
    latest.forget();
    const auto &loaded = stay.loaded().masterGuest;
    if (name == loaded.name)
        stay->masterGuest.name2 = loaded.name2;
    else if (!name.isEmpty())
        NameSplitUtil::splitName(name, {this, latest([this](const TextInputEvent &split) {
                                            this->stay->masterGuest.name2 = split.name2().left(60);
                                        })});
}
