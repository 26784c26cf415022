#pragma once

class CompletionHandler;
struct ArticleReceiptDto;

// Goods that came into stock: a form with a line for each article. The caller hears of it when it is saved.
void editStockReceipt(const ArticleReceiptDto &receipt, const CompletionHandler &saved);
