#pragma once

#include <QString>

// The log has one file per hour, in one folder per day. It also receives the messages of Qt's logging functions, under
// the name of their category.
namespace LogUtil {

inline constexpr QLatin1String LOG_MAX_TIME_TO_LIVE{"log_max_time_to_live"}; // stored setting: days to keep

void start(const QString &storageFolder, int days);
// Accepts 1 to 10; any other value means 7.
void setRetentionDays(int days);
// Deletes expired folders.
void clean();

// Appends to the current hour's file of a kind, such as "kestrin_". Does nothing before start().
void write(const QString &kind, const QString &line);

} // namespace LogUtil

// A log with its own files.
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
