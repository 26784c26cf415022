#pragma once

#include <QString>

// The log has one file per hour, in one folder per day. It also receives the messages of Qt's logging functions, under
// the name of their category.
namespace LogUtil {

inline constexpr QLatin1String LOG_MAX_TIME_TO_LIVE{"log_max_time_to_live"}; // stored setting: days to keep

// Writes the log to the folder "log" in `storageFolder`.
void start(const QString &storageFolder, int retentionDays);
// Accepts 1 to 10; any other value means 7.
void setRetentionDays(int days);
// Deletes the logs of days before the retention period.
void clean();

// Appends a line to the current hour's file whose name begins with the prefix, such as "kestrin_". Does nothing before
// start().
void write(const QString &filePrefix, const QString &line);

} // namespace LogUtil

// Writes to log files of its own, whose names begin with the category.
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
