#include "hotel/article/article_receipt.h"

#include "base/date_utils.h"

#include "moc_article_receipt.cpp"

RECORDS(ArticleReceiptMaster, ArticleReceiptDetail, ArticleReceiptDto, ArticleReceiptQueryDto)

ArticleReceiptQueryDto ArticleReceiptQueryDto::ofToday()
{
    ArticleReceiptQueryDto query;
    query.bizDate = DateUtils::bizDate;
    return query;
}
