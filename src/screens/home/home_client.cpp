#include "screens/home/home_client.h"

HomeClient::HomeClient() = default;

void HomeClient::opened() {}
