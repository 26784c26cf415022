#pragma once

class CompletionHandler;
struct ArticleReceiptDto;

// The form for a delivery of articles, with a line for each article.
void editStockReceipt(const ArticleReceiptDto &receipt, const CompletionHandler &saved);
