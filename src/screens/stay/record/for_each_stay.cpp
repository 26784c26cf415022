#include "screens/stay/record/for_each_stay.h"

#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

void forEachStay(const QStringList &ids, const std::function<void(Num id, const Done &, const Reply<Fault> &)> &call,
                 const Done &done)
{
    struct Left
    {
        qsizetype open;
        QStringList faults;
    };
    const auto left = std::make_shared<Left>(Left{ids.size(), {}});
    auto *login = UserManager::whileLoggedIn();
    const auto answered = [left, done] {
        if (--left->open > 0)
            return;
        if (!left->faults.isEmpty())
            TheAlert::show(left->faults.join(u'\n'), Language::infoAlert());
        done();
    };
    for (const auto &id : ids)
        call(id.toDouble(), Done(login, answered), {login, [left, answered](const Fault &fault) {
                                                        const auto text = faultText(fault);
                                                        if (!left->faults.contains(text))
                                                            left->faults.append(text);
                                                        answered();
                                                    }});
}
