#include "hotel/rate/rate_categories.h"

#include "base/constants.h"
#include "base/text/language.h"
#include "hotel/shared/event_types.h"
#include "local/codes/code_lists.h"

namespace MivoUtil {

static QList<CodeBase> rateCategories() { return LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY); }

std::optional<CodeBase> getRatecodeCatagoryByFlag(const QString &flag)
{
    for (const auto &category : rateCategories())
        if (category.flag == flag)
            return category;
    if (flag != StaticConst::CODE_ZDF)
        EventLocator::dispatchEvent(EventTypes::CLIENT_ERROR_BIZ_MSG, Language::infoAlert(),
                                    Language::text("ratecode_category_missing", flag), "");
    return {};
}

std::optional<CodeBase> getRatecodeCatagoryByCode(const QString &code)
{
    return LocalDBUtil::getCodeBaseByKeyCode(StaticConst::RATECODE_CATEGROY, code);
}

QList<CodeBase> getRateCodeCategroy(bool individual, bool longStay)
{
    auto offered = rateCategories();
    offered.removeIf([=](const CodeBase &category) {
        const auto &flag = category.flag;
        if (!individual)
            return flag != StaticConst::CODE_TDJ;
        if (longStay)
            return flag != StaticConst::CODE_LBJ;
        return flag == StaticConst::CODE_TDJ || flag == StaticConst::CODE_LBJ || flag == StaticConst::CODE_ZDF;
    });
    return offered;
}

} // namespace MivoUtil
