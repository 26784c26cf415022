#include "hotel/article/article_receipt.h"

#include "base/rows.h"
#include "hotel/article/article_receipt_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"

#include "moc_article_receipt.cpp"

RECORDS(ArticleReceiptMaster, ArticleReceiptDetail, ArticleReceiptDto, ArticleReceiptQueryDto)

void ArticleReceiptDto::mergeLineEdits(const QList<ArticleReceiptDetail> &before,
                                       const QList<ArticleReceiptDetail> &edited)
{
    const auto findLine = [](auto &lines, const QString &article) {
        const auto line = std::ranges::find(lines, article, &ArticleReceiptDetail::articleCode);
        return line == lines.end() ? nullptr : &*line;
    };
    const auto hasSameContents = [](const ArticleReceiptDetail &a, const ArticleReceiptDetail &b) {
        return a.articleCode == b.articleCode && a.num == b.num && a.price == b.price;
    };
    auto &currentLines = articleReceiptDetails;
    const bool hasColleagueChangedLines = !std::ranges::equal(currentLines, before, hasSameContents);
    if (!hasColleagueChangedLines) {
        currentLines = edited;
        return;
    }
    // The form allows only one line for each article, so lines with the same article are the same line.
    const auto hasUserDeletedLine = [&](const ArticleReceiptDetail &line) {
        return findLine(before, line.articleCode) && !findLine(edited, line.articleCode);
    };
    currentLines.removeIf(hasUserDeletedLine);
    for (const auto &line : edited) {
        const auto *lineBeforeEdit = findLine(before, line.articleCode);
        const bool isUnedited = lineBeforeEdit && hasSameContents(*lineBeforeEdit, line);
        if (isUnedited)
            continue;
        if (auto *current = findLine(currentLines, line.articleCode)) {
            current->num = line.num;
            current->price = line.price;
        } else { // the line is new, or a colleague has deleted it
            currentLines << line;
        }
    }
}

static void fetchSimilarReceipts(const PendingRequest &sent, const Callback<QVariantList> &receipts,
                                 const Callback<Fault> &failed)
{
    const auto head = toRecord<ArticleReceiptDto>(sent.what).articleReceiptMaster;
    const auto filterMatching = [=](const QVariantList &rows) {
        receipts(filterRows(rows, [&](const QVariant &row) {
            return value(row, "num").toDouble() == head.num.toDouble() && value(row, "taNo").toString() == head.taNo &&
                   value(row, "lotNo").toString() == head.lotNo;
        }));
    };
    // In the server's query, `a` is the table of receipts.
    FCommonFacadeService::listBySyslistMeta("list_article_receipt_f", bindSqlValues(u"a.descript = ?", {head.descript}),
                                            {UserManager::sessionContext(), filterMatching}, failed);
}

// Accepts every row, because fetchSimilarReceipts() has already compared them. SendOnce also compares the user who has
// entered the receipt. The rows don't contain this user, so the whole receipt is fetched.
static void fetchReceiptOfRow(const PendingRequest &, const QVariant &row,
                              const Callback<std::optional<ArticleReceiptDto>> &found, const Callback<Fault> &failed)
{
    const auto receiptId = value(row, "id").toDouble(); // not an account, in spite of the method's name
    ArticleReceiptFacadeService::findArticleReceiptDtoByAccnt(receiptId, found, failed);
}

void ArticleReceiptDto::save(ArticleReceiptDto receipt, const QDateTime &startedAt, const Callback<> &saved,
                             const Callback<Fault> &failed)
{
    auto &head = receipt.articleReceiptMaster;
    auto &lines = receipt.articleReceiptDetails;
    double quantity = 0;
    for (int i = 0; i < lines.size(); ++i) {
        lines[i].listOrder = i + 1;
        lines[i].totalPrice = lines[i].calculateLineTotal().toDouble();
        quantity += lines[i].num.orZero();
    }
    head.num = quantity;
    head.taCode = lines.value(0).taCode; // the receipt gets the transaction code of its first article
    const auto sendRequest = [receipt](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        ArticleReceiptFacadeService::saveOrUpdateArticleReceiptDto(receipt, requestDone, requestFailed);
    };
    if (!receipt.isNew()) // if the reply gets lost, the user can save the same changes again
        return sendRequest(saved, failed);
    PendingRequest request;
    request.subject = "stock receipt " + head.descript; // separate subjects, because several receipts may be pending
    request.key = head.taNo + ' ' + head.lotNo;
    for (const auto &line : lines)
        request.key += QStringList{"", line.articleCode, line.num.toString(), line.price.toString()}.join(' ');
    request.begun = startedAt;
    request.text = head.descript;                // for messages to the user
    request.what = QVariant::fromValue(receipt); // for fetchSimilarReceipts()
    auto *login = UserManager::sessionContext();
    // SendOnce passes on the saved receipt. The server's reply is empty, so the sent receipt is used instead.
    const auto sendAndPassReceipt = [=](const Callback<ArticleReceiptDto> &requestDone,
                                        const Callback<Fault> &requestFailed) {
        sendRequest({login, [=] { requestDone(receipt); }}, requestFailed);
    };
    const SendOnce<ArticleReceiptDto> sendReceiptOnce{.request = request,
                                                      .send = sendAndPassReceipt,
                                                      .fetchSimilarRecords = fetchSimilarReceipts,
                                                      .matchRowWithRequest = fetchReceiptOfRow};
    sendReceiptOnce({login, [saved](const ArticleReceiptDto &) { saved(); }}, failed);
}
