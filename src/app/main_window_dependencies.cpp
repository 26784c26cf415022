#include "app/main_window_dependencies.h"

#include "base/text/language.h"
#include "ui/panels/the_alert.h"

MainWindowDependencies mainWindowDependencies;

void showMissingFeatureMessage(const QString &caption)
{
    TheAlert::show(Language::text("not_there_yet", Language::text(caption)));
}
