#pragma once

#include "hotel/report/report_pages.h"
#include "hotel/system/hotel.h"

#include <set>

// A sheet of A4 that is filled from the top. What doesn't fit goes on the next page.
class PageLayout
{
public:
    // The hotel's name and address stand above each page.
    explicit PageLayout(const Hotel &hotel);

    // Stands below each page, too, with a note such as the number of the account.
    void title(const QString &chinese, const QString &english, const QString &note = {});
    // Captions with their values, two pairs a line.
    void fields(const QList<std::pair<QString, QString>> &pairs);
    // What a bill comes to, one below the other at the right.
    void addTotals(const QList<std::pair<QString, QString>> &pairs);

    struct Column
    {
        QString caption;
        double width;
        QString align = "left";
    };
    // Some rows stand out, such as the sums of a group.
    void table(const QList<Column> &columns, const QList<QStringList> &rows, const QStringList &totals = {},
               const std::set<int> &strong = {});
    void text(const QString &text);
    // With the picture of the signature, once there is one.
    void signature(const QVariantMap &parameters, const QByteArray &picture);

    // With the number of each page.
    ReportPages withPageNumbers();

private:
    void beginPage();
    void reserveHeight(double height);
    void addText(double x, double width, const QString &text, double size = 10, bool bold = false,
                 const QString &align = "left", double height = 16);
    void addRule(double above = 0);
    void addCells(const QList<Column> &columns, const QStringList &texts, bool bold);

    const Hotel hotel;
    QString footer;
    ReportPages report;
    double nextY = 0;
};

// The pages as a document, without pictures.
QByteArray toPdf(const ReportPages &report);
