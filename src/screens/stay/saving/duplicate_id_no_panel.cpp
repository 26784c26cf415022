#include "screens/stay/saving/duplicate_id_no_panel.h"

#include "app/window/notice_bar.h"
#include "base/constants.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_parts.h"
#include "local/options.h"
#include "ui/grids/grid.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QPushButton>

namespace {

QString stayStateText(const QVariant &stay)
{
    const auto sta = value(stay, "sta").toString();
    if (sta == StaySta::RESERVED)
        return Language::text("res");
    if (sta == StaySta::IN_HOUSE)
        return Language::text("on_live");
    return Language::text("now_sta_in_S"); // the guest has left without paying
}

// Lists stays with the same ID number. With `answer`, also asks whether to continue. Otherwise, the only button is OK.
struct DuplicateIdNoPanel : CalloutPanel
{
    DuplicateIdNoPanel(const char *title, const QVariantList &stays, const Callback<bool> &answer = {})
        : CalloutPanel(title)
        , answerCallback(answer)
    {
        auto *list = new Grid({{"rmno", "room_no", 90},
                               {"rmtype", "room_type", 100},
                               {"name", "name", 140},
                               {.title = "status", .width = 100, .text = stayStateText},
                               {"arr", "arr_date", 110},
                               {"dep", "dep_date", 130},
                               {"idNo", "id_card_no", 170}});
        list->setRows(stays);
        list->setMinimumSize(Theme::size(850), Theme::size(160));
        auto *closeButton =
            createPushButton(answer ? "cancelLabel" : "okLabel", this, [this] { closeAndAnswer(false); });
        setDefaultButton(closeButton);
        Row buttons{stretch};
        if (answer)
            buttons->addWidget(createPushButton("go_on_do", this, [this] { closeAndAnswer(true); }));
        buttons->addWidget(closeButton);
        Column{list, buttons}.attachTo(content());
    }

    void handleCloseRequest() override { closeAndAnswer(false); }
    void closeAndAnswer(bool proceed)
    {
        const auto answerOnce = std::exchange(answerCallback, {}); // a second click finds no callback
        dismiss();
        answerOnce(proceed); // does nothing if the panel only has an OK button
    }

    Callback<bool> answerCallback;
};

// In the server's list "list_master_cur_f", `a` is the stay and `b` is the guest.
QString addIdNoCondition(const QString &condition, const QString &idNo)
{
    return condition + bindSqlValues(u" AND b.id_no = ?", {idNo.trimmed()});
}

} // namespace

// Functions about other stays that contain the same ID number.
namespace MasterIdNoLiving {

void fetchStaysAndReservationsByIdNo(const MasterBase &ownStay, const QString &idNo,
                                     const Callback<QVariantList> &found)
{
    const QVariantList noStays;
    if (idNo.trimmed().isEmpty() || !isOptionOn("walkin", StaticConst::CHECK_SAME_IDNO))
        return found(noStays);
    auto condition = addIdNoCondition("a.sta IN ('R', 'I')", idNo); // reserved or in the house
    for (const auto id : {ownStay.id, ownStay.rsvId})
        if (id.orZero() > 0)
            condition += bindSqlValues(u" AND a.id <> ?", {id.toDouble()});
    FCommonFacadeService::listBySyslistMeta("list_master_cur_f", condition, found);
}

void confirmDuplicateIdNo(const MasterBase &ownStay, const QString &idNo, const Callback<bool> &answer)
{
    constexpr auto otherStaysTitle = "note_produce_rema";
    const auto askIfDuplicate = [answer](const QVariantList &stays) {
        if (stays.isEmpty())
            answer(true);
        else
            (new DuplicateIdNoPanel(otherStaysTitle, stays, answer))->openModal();
    };
    fetchStaysAndReservationsByIdNo(ownStay, idNo, {answer, askIfDuplicate}); // with the same owner as `answer`
}

void showDuplicateIdNoNotice(const char *title, const QString &idNo, const QVariantList &stays,
                             const QString &consequence)
{
    QStringList descriptions;
    for (const auto &stay : stays) {
        const QStringList parts{value(stay, "rmno").toString(), value(stay, "name").toString(), stayStateText(stay)};
        descriptions << parts.join(u' ').trimmed();
    }
    auto text = Language::text(title) + u' ' + TheAlert::abbreviateList(descriptions).join(", ");
    if (!consequence.isEmpty())
        text += u'\n' + consequence;
    const auto showList = [title, stays] { (new DuplicateIdNoPanel(title, stays))->openModal(); };
    const NoticeBar::Answer showListButton{"is_show", {UserManager::sessionContext(), showList}}, okButton{"okLabel"};
    NoticeBar::showNotice("sameId" + idNo, text, {showListButton, okButton}, NoticeBar::WaitingGuest);
}

void removeDuplicateIdNoNotice(const QString &idNo) { NoticeBar::removeNotice("sameId" + idNo); }

void fetchIsGuestInHouse(const QString &idNo, const Callback<bool> &answer)
{
    if (idNo.trimmed().isEmpty())
        return answer(false);
    constexpr auto inHouseCondition = "a.sta = 'I'";
    const auto assumeNotInHouse = [answer](const Fault &) { answer(false); };
    const LookupScope backgroundCallScope(UserManager::sessionContext());
    FCommonFacadeService::listBySyslistMeta("list_master_cur_f", addIdNoCondition(inHouseCondition, idNo),
                                            {answer, [answer](const QVariantList &stays) { answer(!stays.isEmpty()); }},
                                            {answer, assumeNotInHouse});
}

// Warns if the guest has left earlier stays without paying.
void checkStaByIdNo(const QString &idNo)
{
    const bool warnsAboutUnpaidStays = isOptionOn("walkin", "isShowStaInS");
    if (idNo.trimmed().isEmpty() || !warnsAboutUnpaidStays)
        return;
    constexpr auto unpaidStaysTitle = "note_exists_no_rema";
    const auto showNotice = [idNo](const QVariantList &unpaidStays) {
        if (!unpaidStays.isEmpty())
            showDuplicateIdNoNotice(unpaidStaysTitle, idNo, unpaidStays);
    };
    const auto unpaidStaysCondition = addIdNoCondition("a.sta = 'S'", idNo); // departed, but not paid
    FCommonFacadeService::listBySyslistMeta("list_master_cur_f", unpaidStaysCondition,
                                            {UserManager::sessionContext(), showNotice});
}

} // namespace MasterIdNoLiving
