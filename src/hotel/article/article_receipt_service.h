#pragma once

#include "remote/remote.h"

struct ArticleReceiptDto;
struct ArticleReceiptMaster;
struct ArticleReceiptQueryDto;

namespace ArticleReceiptFacadeService {
inline constexpr auto destination = "articleReceiptFacadeService";
inline constexpr Remote<std::optional<ArticleReceiptDto>(HotelIds, Num receipt)> findArticleReceiptDtoByAccnt{
    destination, "findArticleReceiptDtoByAccnt"};
inline constexpr Remote<void(ArticleReceiptMaster)> deleteArticleReceiptMasterAndDetail{
    destination, "deleteArticleReceiptMasterAndDetail"};
inline constexpr Remote<QVariantList(HotelIds, ArticleReceiptQueryDto)> findArticleReceiptBalanceByQueryDto{
    destination, "findArticleReceiptBalanceByQueryDto"};
} // namespace ArticleReceiptFacadeService
