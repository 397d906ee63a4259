/*
 * Lets programs describe and modify a report through texts. A null request counts as an empty one,
 * and each answer is copied into host memory, which the program gives back with vxStgFree().
 */
#include "orvex/properties.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/props/describe.h"
#include "engine/props/modify.h"

namespace {

const char16_t* describe(VX_INSTANCE& instance, const char16_t* request) {
    return copyForHost(instance, vxDescribeInstance(instance, request ? request : u""));
}

const char16_t* modify(VX_INSTANCE& instance, const char16_t* text) {
    return copyForHost(instance, vxModifyInstance(instance, text ? text : u""));
}

int giveBack(VX_INSTANCE&, const void* text) { return freeForHost(text); }

}  // namespace

ORVEX_FUNCTION(const char16_t*, vxDescribe, nullptr, describe, (const char16_t* request), (request))
ORVEX_FUNCTION(const char16_t*, vxModify, nullptr, modify, (const char16_t* text), (text))
ORVEX_FUNCTION(int, vxStgFree, 0, giveBack, (const void* text), (text))
