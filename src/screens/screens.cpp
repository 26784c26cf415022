#include "screens/screens.h"

#include "hotel/constants.h"
#include "screens/home/home_client.h"

const QList<Screen> &screens()
{
    static const QList<Screen> table{
        {StaticConst::CLIENT_HOME, make<HomeClient>},
    };
    return table;
}
