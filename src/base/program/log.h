#pragma once

#include <QString>

// The program's log: one file an hour, a folder for each day. Everything that is told to Qt's message functions goes
// there, under the name of its logging category.
namespace LogUtil {

inline constexpr QLatin1String LOG_MAX_TIME_TO_LIVE{"log_max_time_to_live"}; // stored setting: days to keep

void start(const QString &storageFolder, int days);
// 1 to 10; anything else means 7.
void setRetentionDays(int days);
// Deletes the days that are too old.
void clean();

// Adds a line to this hour's file of a kind ("kestrin_"). Nothing is written before the start.
void write(const QString &kind, const QString &line);

} // namespace LogUtil

// A log with files of its own.
class SimpleLogger
{
public:
    explicit SimpleLogger(const QString &category)
        : category(category)
    {}
    void traceLog(const QString &text) const;

private:
    QString category;
};
