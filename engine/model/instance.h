// One live report: its definition, the rows it shows, and what each room keeps with it.
//
// Here stands only what several rooms share. What one room needs alone is a type of its own, which the instance holds
// as a RoomState. Flags are members with names; stored files alone know bit positions.
#pragma once

#include "engine/model/band.h"
#include "engine/model/room_state.h"
#include "engine/model/settings.h"
#include "engine/model/table.h"

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

class RowSet;      // engine/rows: the rows
class RowView;     // engine/rows: what one instance knows of them
struct ExprState;  // engine/expr: names that expressions are compiled against
struct DataState;  // engine/data: besides the rows
struct RetrieveState;
struct LayoutState;  // engine/layout: what is known of places and sizes
struct GridState;    // engine/grid
struct NestState;
struct ItemsState;   // engine/items
struct WindowState;  // engine/window
struct EditState;
struct PaintState;
struct PrintState;
struct NotifyState;
struct WebState;
struct ExportState;
struct CrosstabState;
struct DocumentsState;  // engine/documents
struct GraphState;
struct RichTextSettings;
class RichTextView;    // engine/richtext: the documents of a report
struct PropertyState;  // engine/props
struct StorageState;   // engine/storage

// The kind of presentation, by the codes of definitions.
enum class Processing : std::uint8_t { form, grid, label, graph, crosstab, composite, ole, richText };

// What positions and sizes of a report are counted in.
enum class DisplayUnits : std::uint8_t { own, pixels, thousandthsOfInch, thousandthsOfCentimetre };

// The rows an instance shows. Sharing rows is pointing at another set; entering the child of a nested report is
// exchanging the pair.
struct ShownRows {
    std::shared_ptr<RowSet> set;
    std::shared_ptr<RowView> view;
};

struct LayoutScale;  // scale.h: whom it is laid out for

struct VX_INSTANCE {
    static constexpr std::uint32_t noColor = 0x40000000;

    VX_INSTANCE();
    ~VX_INSTANCE();
    VX_INSTANCE(const VX_INSTANCE&) = delete;
    VX_INSTANCE& operator=(const VX_INSTANCE&) = delete;

    // Definition
    Processing processing = Processing::form;
    DisplayUnits units = DisplayUnits::own;
    std::unique_ptr<VX_TABLE> table;
    VX_BAND header, detail, summary, footer;
    std::vector<std::unique_ptr<VX_BAND>> furtherHeaders;  // header[2] and on, in the order of their level
    std::unique_ptr<VX_BAND> background, foreground;       // made when an object is placed in them
    std::vector<std::unique_ptr<VX_GROUP>> groups;         // outermost first
    std::unordered_map<Text, VX_GOB*> objectNames;         // lower case
    Text sparseNames;                                      // columns whose repeated values stay blank
    std::uint32_t color = noColor;
    Attr pointer;
    Text title;
    int timerInterval = 0;  // milliseconds
    int rowsPerDetail = 1;
    int fontBias = 0, rowResize = 0;
    int gridColor = -1, gridLines = 0;
    bool gridColumnMove = true;
    bool selectedMouse = false, noUserPrompt = false, hideGrayLine = false, htmlRendering = false;
    int nextComputeNumber = 1000;
    PrintSettings print;
    LabelSettings label;
    HelpSettings help;
    RoomState<RichTextSettings> richText;
    RoomState<WebState> web;
    RoomState<ExportState> exports;

    // Facts about the definition that many places ask for
    bool hasRowDependentAttributes = false, hasPointers = false;
    bool hasGraphs = false, hasOleObjects = false, hasReports = false;
    int rightmostEdge = 0;  // of all objects, units of the report

    // Rows
    ShownRows rows;
    int evaluationRow() const { return evaluationRow_; }  // that attributes are evaluated for, from 0
    bool queryMode = false;
    RoomState<DataState> data;
    RoomState<RetrieveState> retrieval;

    // Where it is shown. Without a screen these are its values.
    bool isDataStore = false, redrawOff = false, syntaxModified = false;
    int characterWidth = 16, characterHeight = 10;
    int pixelsPerInchAcross = 96, pixelsPerInchDown = 96;              // of the printer that the preview stands for
    int devicePixelsPerInchAcross = 96, devicePixelsPerInchDown = 96;  // of the screen
    int zoom = 100, previewZoom = 100;
    bool readOnly = false, showsDefinition = false, scrollsByPage = false, replacesTabs = false;
    bool showsBackColor = false;  // of items under a themed look

    // The host
    void* hostContext = nullptr;
    bool hostWantsNoMessages = false;
    Text entryName;    // by which it was found in a library
    Text messageText;  // what went wrong last in a call whose answer cannot tell it

    // What the rooms keep
    RoomState<ExprState> expressions;
    RoomState<LayoutState> layout;
    RoomState<GridState> grid;
    RoomState<NestState> nest;  // the child of a nested report: whose, and for which row
    RoomState<NotifyState> notify;
    RoomState<ItemsState> items;
    RoomState<WindowState> window;
    RoomState<EditState> edit;
    RoomState<PaintState> paint;
    RoomState<PrintState> printing;
    RoomState<CrosstabState> crosstab;
    RoomState<GraphState> graphs;
    RoomState<DocumentsState> documents;
    std::unique_ptr<RichTextView> richTextView;  // null: the report has bands
    RoomState<PropertyState> properties;
    RoomState<StorageState> storage;

    // Life; see life.h
    std::uintptr_t handle = 0;
    bool isAlive = true;
    int pins = 0;

    bool isTabular() const { return processing == Processing::grid || processing == Processing::crosstab; }
    bool suppressesMessages() const { return noUserPrompt || hostWantsNoMessages || isDataStore; }
    VX_GROUP* group(int number) {  // from 1, or none
        return number >= 1 && number <= static_cast<int>(groups.size()) ? groups[number - 1].get() : nullptr;
    }
    void closeStates();  // ends at once what can be seen of it

private:
    friend class EvaluationRow;
    friend class TemporaryLayoutScale;
    friend struct LayoutScale;
    int evaluationRow_ = 0;
    const LayoutScale* laidOutFor_ = nullptr;  // none: its window
};

template <class Visit>  // every band in drawing order of the definition: background to foreground
void forEachBand(VX_INSTANCE& instance, Visit visit) {
    if (instance.background) visit(*instance.background);
    visit(instance.header);
    for (auto& band : instance.furtherHeaders) visit(*band);
    for (auto& group : instance.groups) visit(group->header);
    visit(instance.detail);
    for (auto& group : instance.groups) visit(group->trailer);
    visit(instance.summary);
    visit(instance.footer);
    if (instance.foreground) visit(*instance.foreground);
}

template <class Visit>
void forEachObject(VX_INSTANCE& instance, Visit visit) {
    forEachBand(instance, [&](VX_BAND& band) {
        for (auto& object : band.objects) visit(*object);
    });
}
