#pragma once

class CompletionHandler;
struct ArticleReceiptDto;

// The form for a delivery of articles, with a line for each article.
void openStockReceiptForm(const ArticleReceiptDto &receipt, const CompletionHandler &saved);
