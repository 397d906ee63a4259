// Objects by name, names that the engine gives where nobody gave one, and those that a crosstab has for its columns.
#pragma once

#include "engine/model/instance.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct VX_GOB_CROSSTAB;

// The object that is called so, or null. Names are kept in lower case.
VX_GOB* objectNamed(const VX_INSTANCE& instance, const Text& name);

// A name that no object and no column has, "obj_7". The object takes it.
Text vxMakeUniqueObjectName(VX_INSTANCE& instance, VX_GOB* object = nullptr);

// The names of a definition that is being written.
class UniqueNames {
public:
    bool add(const Text& name) { return taken_.insert(name).second; }  // false: somebody has it
    // "total_1", or the next number that is free, with "_t" for the title above a column. Nobody else gets it.
    Text vxMakeUniqueName(std::u16string_view base, bool isTitle = false);

private:
    std::unordered_set<Text> taken_;
    std::unordered_map<Text, int> tried_;  // for each base, how far the numbers are used
};

// The name of a column object in a generated definition.
struct GeneratedName {
    std::u16string_view source;  // the column as the database names it, perhaps with its table
    int number = 0;              // of the column
    bool isComputed = false;
    bool isTitle = false;
    int tables = 1;                       // that the definition reads
    int occurrence = -1, rowsAcross = 1;  // a column is shown once for each row that stands beside others
};
Text vxGenTableName(const GeneratedName& name);

// The first crosstab object in the foreground of a crosstab, and the one that the crosstab is made from; or null.
const VX_GOB_CROSSTAB* crosstabOf(const VX_INSTANCE& instance);
const VX_GOB_CROSSTAB* vxGetCrosstabDef(const VX_INSTANCE& instance);
VX_GOB_CROSSTAB* vxGetCrosstabDef(VX_INSTANCE& instance);
// "a, b, c". Nothing when there is no name, or one is no name or stands twice.
std::optional<std::vector<Text>> vxGetCrosstabSourceList(std::u16string_view names);
// The columns of a table with the rows for a crosstab take these names when there are as many.
void vxApplyCrosstabSourceNames(const VX_INSTANCE& crosstab, VX_TABLE& table);
