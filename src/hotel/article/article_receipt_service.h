/*
 * Describes the server requests for articles and stock receipts as typed constants. Each one joins
 * a destination and a method name with a signature that gives the arguments and the type of the
 * reply.
 */
#pragma once

#include "remote/remote.h"

struct ArticleReceiptDto;
struct ArticleReceiptMaster;
struct ArticleReceiptQueryDto;
struct CodeArticle;

namespace CodeArticleFacadeService {
inline constexpr auto destination = "codeArticleFacadeService";
inline constexpr Remote<std::optional<CodeArticle>(QString code, HotelIds)> findCodeArticleByCode{
    destination, "findCodeArticleByCode"};
inline constexpr Remote<void(CodeArticle)> saveOrUpdateCodeArticle{destination, "saveOrUpdateCodeArticle"},
    deleteCodeArticle{destination, "deleteCodeArticle"};
} // namespace CodeArticleFacadeService

// Requests for deliveries of goods, and for the remaining stock. `receipt` is the id of a delivery.
namespace ArticleReceiptFacadeService {
inline constexpr auto destination = "articleReceiptFacadeService";
// Callers pass only the id and the callbacks, as fetchReceiptOfRow() does, without giving the
// HotelIds.
inline constexpr Remote<std::optional<ArticleReceiptDto>(HotelIds, Num receipt)> findArticleReceiptDtoByAccnt{
    destination, "findArticleReceiptDtoByAccnt"};
// The reply is empty. Sending a new receipt twice could add it to the stock twice, so
// ArticleReceiptDto::save() sends new ones through SendOnce.
inline constexpr Remote<void(ArticleReceiptDto)> saveOrUpdateArticleReceiptDto{destination,
                                                                               "saveOrUpdateArticleReceiptDto"};
inline constexpr Remote<void(ArticleReceiptMaster)> deleteArticleReceiptMasterAndDetail{
    destination, "deleteArticleReceiptMasterAndDetail"};
inline constexpr Remote<QVariantList(HotelIds, ArticleReceiptQueryDto)> findArticleReceiptBalanceByQueryDto{
    destination, "findArticleReceiptBalanceByQueryDto"};
} // namespace ArticleReceiptFacadeService
