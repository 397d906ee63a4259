// A live report: its definition, the rows that it shows, and the state that each subsystem of the engine keeps for it.
//
// Only state that several subsystems share is a member here. The state of a single subsystem has a type of its own,
// which the instance holds as a RoomState. Flags are named members; only code for stored files knows their bit
// positions.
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
class RowView;     // engine/rows: what one instance adds to the rows, such as the selection
struct ExprState;  // engine/expr: names that expressions can use
struct DataState;  // engine/data
struct RetrieveState;
struct LayoutState;  // engine/layout: positions and sizes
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

// The presentation style. Definitions contain these numbers.
enum class Processing : std::uint8_t { form, grid, label, graph, crosstab, composite, ole, richText };

// The unit `own` is 7/3072 inch for horizontal lengths, and 1/384 inch for vertical ones.
enum class DisplayUnits : std::uint8_t { own, pixels, thousandthsOfInch, thousandthsOfCentimetre };

// The rows that an instance shows. If it shares the rows of another instance, `set` points to the same rows. A nested
// report has another ShownRows for each row of its parent.
struct ShownRows {
    std::shared_ptr<RowSet> set;
    std::shared_ptr<RowView> view;
};

struct LayoutScale;  // scale.h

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
    // The headers that a definition calls header[2], header[3] and so on, in the order of these numbers.
    std::vector<std::unique_ptr<VX_BAND>> furtherHeaders;
    std::unique_ptr<VX_BAND> background, foreground;  // created when they are first needed
    std::vector<std::unique_ptr<VX_GROUP>> groups;    // outermost first
    std::unordered_map<Text, VX_GOB*> objectNames;    // lower case
    Text sparseNames;                                 // objects whose repeated values stay blank, separated by tabs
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

    // Facts about the objects and expressions of the definition
    bool hasRowDependentAttributes = false, hasPointers = false;
    bool hasGraphs = false, hasOleObjects = false, hasReports = false;
    int rightmostEdge = 0;  // the width that the objects need, in units of the report

    // Rows
    ShownRows rows;
    int evaluationRow() const { return evaluationRow_; }  // the row for which attributes are evaluated, from 0
    bool queryMode = false;
    RoomState<DataState> data;
    RoomState<RetrieveState> retrieval;

    // Settings and state of a live report that definitions do not contain
    bool isDataStore = false, redrawOff = false, syntaxModified = false;
    int characterWidth = 16, characterHeight = 10;
    int pixelsPerInchAcross = 96, pixelsPerInchDown = 96;              // of the printer that the preview simulates
    int devicePixelsPerInchAcross = 96, devicePixelsPerInchDown = 96;  // of the screen
    int zoom = 100, previewZoom = 100;
    bool readOnly = false, showsDefinition = false, scrollsByPage = false, replacesTabs = false;
    bool showsBackColor = false;  // stored and returned to programs, but not used

    // The program
    void* hostContext = nullptr;
    bool hostWantsNoMessages = false;
    Text entryName;    // the name of the report in its library
    Text messageText;  // what vxGetMessageText() returns, such as why the report could not be saved

    // State of other subsystems
    RoomState<ExprState> expressions;
    RoomState<LayoutState> layout;
    RoomState<GridState> grid;
    RoomState<NestState> nest;  // the report around this one, and those within it
    RoomState<NotifyState> notify;
    RoomState<ItemsState> items;
    RoomState<WindowState> window;
    RoomState<EditState> edit;
    RoomState<PaintState> paint;
    RoomState<PrintState> printing;
    RoomState<CrosstabState> crosstab;
    RoomState<GraphState> graphs;
    RoomState<DocumentsState> documents;
    std::unique_ptr<RichTextView> richTextView;  // only for rich text reports; see startRichText()
    RoomState<PropertyState> properties;
    RoomState<StorageState> storage;

    // Life; see life.h
    std::uintptr_t handle = 0;
    bool isAlive = true;
    int pins = 0;

    bool isTabular() const { return processing == Processing::grid || processing == Processing::crosstab; }
    bool suppressesMessages() const { return noUserPrompt || hostWantsNoMessages || isDataStore; }
    VX_GROUP* group(int number) {  // counted from 1; null if there is none
        return number >= 1 && number <= static_cast<int>(groups.size()) ? groups[number - 1].get() : nullptr;
    }
    void closeStates();  // ends everything that the report is doing, and closes its window

private:
    friend class EvaluationRow;
    friend class TemporaryLayoutScale;
    friend struct LayoutScale;
    int evaluationRow_ = 0;
    const LayoutScale* laidOutFor_ = nullptr;  // null if the report is laid out for its window
};

// Visits every band, from background to foreground.
template <class Visit>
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
