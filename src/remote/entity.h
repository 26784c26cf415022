#pragma once

#include "base/entity.h"
