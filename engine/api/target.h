#pragma once

#include "engine/data/target.h"  // which rows a call of the host means
