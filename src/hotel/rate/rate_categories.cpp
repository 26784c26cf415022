#include "hotel/rate/rate_categories.h"

#include "base/text/language.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/shared/event_types.h"
#include "local/codes/code_lists.h"

namespace MivoUtil {

static QList<CodeBase> rateCategories() { return LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY); }

// If the hotel has no such category, also tells the user.
std::optional<CodeBase> getRatecodeCatagoryByFlag(const QString &flag)
{
    for (const auto &category : rateCategories())
        if (category.flag == flag)
            return category;
    if (flag != RateFlag::DAY_USE) // hotels may set the category for day uses in an option instead
        EventLocator::dispatchEvent(EventTypes::CLIENT_ERROR_BIZ_MSG, Language::infoAlert(),
                                    Language::text("ratecode_category_missing", flag), "");
    return {};
}

std::optional<CodeBase> getRatecodeCatagoryByCode(const QString &code)
{
    return LocalDBUtil::getCodeBaseByKeyCode(StaticConst::RATECODE_CATEGROY, code);
}

// Returns all categories that can be selected for a new stay.
QList<CodeBase> getRateCodeCategroy(bool individual, bool longStay)
{
    const auto isOffered = [=](const CodeBase &category) {
        const auto &flag = category.flag;
        if (!individual)
            return flag == RateFlag::GROUP;
        if (longStay)
            return flag == RateFlag::LONG_STAY;
        return flag != RateFlag::GROUP && flag != RateFlag::LONG_STAY && flag != RateFlag::DAY_USE;
    };
    QList<CodeBase> offered;
    std::ranges::copy_if(rateCategories(), std::back_inserter(offered), isOffered);
    return offered;
}

} // namespace MivoUtil
