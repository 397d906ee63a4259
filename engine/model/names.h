// Finds objects by name, and makes names for objects that have none. Also finds the definition of a crosstab, and the
// names of its source columns.
#pragma once

#include "engine/model/instance.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

struct VX_GOB_CROSSTAB;

// Returns null if there is no such object. Names are stored in lower case, so `name` must be in lower case, too.
VX_GOB* objectNamed(const VX_INSTANCE& instance, const Text& name);

// Makes a name such as "obj_7", which no object and no column has. If `object` is not null, it gets this name.
Text vxMakeUniqueObjectName(VX_INSTANCE& instance, VX_GOB* object = nullptr);

// The names that are already used in a definition while it is generated.
class UniqueNames {
public:
    bool add(const Text& name) { return taken_.insert(name).second; }  // false if it is already used
    // Returns `base` with a number that makes it unique, such as "total_1", and marks this name as used. The name of
    // the title above a column ends with "_t".
    Text vxMakeUniqueName(std::u16string_view base, bool isTitle = false);

private:
    std::unordered_set<Text> taken_;
    std::unordered_map<Text, int> tried_;  // the last number that was tried, by `base`
};

// From this, vxGenTableName() makes the name of a column or its object in a generated definition.
struct GeneratedName {
    std::u16string_view source;  // the column as the database names it, perhaps with its table
    int number = 0;              // the number of the column, for names such as "compute_0001"
    bool isComputed = false;
    bool isTitle = false;
    // How many tables the select reads.
    int tables = 1;
    // If several rows are side by side, each column has an object for each of them. `occurrence` is the number of this
    // object, from 0.
    int occurrence = -1, rowsAcross = 1;
};
Text vxGenTableName(const GeneratedName& name);

// crosstabOf() returns the first crosstab object in the foreground of a crosstab report. vxGetCrosstabDef() returns the
// one from which the crosstab is generated. That object has the attribute `crosstabOnly`. Both functions return null if
// there is no such object.
const VX_GOB_CROSSTAB* crosstabOf(const VX_INSTANCE& instance);
const VX_GOB_CROSSTAB* vxGetCrosstabDef(const VX_INSTANCE& instance);
VX_GOB_CROSSTAB* vxGetCrosstabDef(VX_INSTANCE& instance);
// Splits "a, b, c". Returns std::nullopt if there is no name, or if one is not valid or occurs twice.
std::optional<std::vector<Text>> vxGetCrosstabSourceList(std::u16string_view names);
// Renames the columns of `table`, which has the source rows of a crosstab. The new names are the source names of the
// crosstab. Changes nothing if there are not as many names as columns. Computed and removed columns do not count.
void vxApplyCrosstabSourceNames(const VX_INSTANCE& crosstab, VX_TABLE& table);
