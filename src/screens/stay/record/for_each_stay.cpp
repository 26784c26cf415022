#include "screens/stay/record/for_each_stay.h"

#include "hotel/staff/session.h"
#include "ui/panels/the_alert.h"

namespace {

struct Course
{
    QStringList open, faults{};
    std::function<void(Num id, const Done &, const Reply<Fault> &)> call;
    Done done;
};

void callNext(Course course)
{
    if (course.open.isEmpty()) {
        if (!course.faults.isEmpty())
            TheAlert::show(course.faults.join(u'\n'), Language::infoAlert());
        return course.done();
    }
    const auto id = course.open.takeFirst().toDouble();
    auto *login = UserManager::whileLoggedIn();
    const auto refused = [course](const Fault &fault) mutable {
        if (const auto text = faultText(fault); !course.faults.contains(text))
            course.faults.append(text);
        callNext(course);
    };
    course.call(id, Done(login, [course] { callNext(course); }), {login, refused});
}

} // namespace

void forEachStay(const QStringList &ids, const std::function<void(Num id, const Done &, const Reply<Fault> &)> &call,
                 const Done &done)
{
    callNext({.open = ids, .call = call, .done = done});
}
