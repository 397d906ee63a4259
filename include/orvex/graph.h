/**
 * @file
 * Charts: how to make a chart, fill it with data, change its style, and show it.
 *
 *     VX_HANDLE chart = BGR_CreateGraph(NULL, NULL, 0, 600, 400);
 *     BGR_SetTitle(chart, u"In stock");
 *     BGR_SetAxisLabel(chart, 1, u""); // the labels of a new chart are "(None)"
 *     BGR_SetAxisLabel(chart, 2, u"");
 *     int fruit = BGR_CreateSeries(chart, u"Fruit", 0);
 *     BGR_InsertItem(chart, fruit, 0, 30, u"Apples");
 *     BGR_InsertItem(chart, fruit, 0, 12, u"Plums");
 *     BGR_SetSeriesColor(chart, fruit, 0xFF8000); // light blue instead of red
 *
 *     VX_HANDLE file = vxOpenDevice(u"stock.png", 600, 400); // orvex/devices.h
 *     BGR_ShowGraph(chart, file, 0, 0, 600, 400);
 *     vxCloseDevice(file);
 *     BGR_DestroyGraph(chart);
 *
 * ## The charts of a report
 *
 * A report makes the charts of its graph objects itself. The attributes of an object say what its chart shows, and
 * vxModify() (orvex/properties.h) changes them. The object is called gr_1 if vxSyntaxFromSQL() (orvex/syntax.h) has
 * written the definition:
 *
 *     vxModify(report, u"gr_1.series=\"region\" gr_1.title=\"Sales\" gr_1.category.label=\"Year\"");
 *
 * vxDescribe(report, u"gr_1.attributes") lists all attributes. The most important ones are category, series and values,
 * which are expressions, and title, graphtype (see VX_GRAPH_TYPE), legend and backcolor.
 *
 * For everything else, such as the colours of the series, handle VX_EVENT_GRAPH_CREATED. If the report has no window:
 *
 *     void handle(VX_HANDLE report, unsigned message, uintptr_t event, VX_HANDLE sender, void *context) {
 *         if (event >> 16 != VX_EVENT_GRAPH_CREATED) return;
 *         VX_HANDLE chart = BGR_GetLastGraph();
 *         BGR_SetSeriesColor(chart, BGR_GetSeriesByName(chart, u"North"), 0xFF8000);
 *     }
 *
 *     DS_SetNotifyFunc(report, handle); // orvex/events.h, which also says how a window receives events
 *
 * A report makes a chart when the chart is drawn for the first time: in a window, on paper, in a file, or by
 * vxPaintDC() (orvex/paint.h). It makes the chart again after its rows or attributes have changed. The event is then
 * sent again. The old chart no longer exists, and your changes to it are lost.
 *
 * To work with a chart that has been drawn already, use orvex/graph_methods.h.
 *
 * Rows whose category is null are missing from the chart. To show them, too, use an expression as the category, such as
 * if(isnull(region), '?', region).
 *
 * ## A chart below a table
 *
 * This adds a chart to a report that shows its rows as a table. Sizes are in the units of the report, here pixels: see
 * orvex(units=1) in orvex/syntax.h.
 *
 *     vxModify(report, u"orvex.summary.height=320 "
 *                      u"create graph(band=summary name=gr_1 graphtype=\"7\" title=\"Sales\" category=\"year\" "
 *                      u"values=\"sum(amount for graph)\" x=\"10\" y=\"10\" width=\"500\" height=\"300\")");
 *
 * The summary is the part below the last row. Its height is 0 at first, so without the first statement, you see
 * nothing.
 *
 * The words "for graph" are always the same, whatever the name of the object. If an expression is wrong, vxModify()
 * does not say so here, and the chart is empty. Only vxDefinitionFaults() (orvex/report.h) lists the mistake.
 *
 * ## Series, categories and items
 *
 * An item is one value. It belongs to a series, which has a colour, and to a category, which has a position on the
 * axis. Item 2 of each series belongs to category 2. Only scatter charts have no categories: each item has two numbers.
 *
 * Series, categories and items are counted from 1. If you insert one at position 0, it is added at the end. However, in
 * a chart that your program has made, series and categories are sorted by their names, whatever the position, until you
 * call BGR_SetSeriesSort() or BGR_SetCategorySort() with 0. So when you have inserted one, others may have new
 * positions.
 *
 * In the chart of a report, series and categories have the order of the rows, unless the attributes series.sort or
 * category.sort are 1 (sorted by name) or 2 (in descending order). So find a series with BGR_GetSeriesByName().
 *
 * ## Colours
 *
 * A colour has red in its lowest byte, then green and blue: 0x0000FF is red, 0xFF0000 is blue. As a background,
 * 0x20000000 means transparent. You can also use a colour of the desktop: 0x40000000 for the background of windows,
 * 0x02000000 for their text. When you read such a colour, the lower bytes contain its present value.
 *
 * The attributes of a report, such as gr_1.backcolor, take decimal numbers instead: 255, and not 0x0000FF.
 *
 * ## Return values
 *
 * If there is no such chart, functions return -1. Those that return a colour, a handle or a double return 0, and those
 * that return a text return NULL. The same happens if a pointer is NULL that must not be.
 *
 * Texts that you get from a chart belong to it, so do not free them. One that a function returns is valid until the
 * next one is returned for this chart. Those in a VX_TEXT_LOOK or VX_AXIS_VALUES are valid until that text of the chart
 * changes.
 */
#ifndef ORVEX_GRAPH_H
#define ORVEX_GRAPH_H

#include "orvex/calls.h"
#include "orvex/export.h"
#include "orvex/import.h"
#include "orvex/types.h"
#include "orvex/values.h"

/**
 * The types of charts. In charts with 3D objects, the bars and columns are three-dimensional, but arranged as in a flat
 * chart. In 3D charts, each series has a row of its own, one behind the other.
 *
 * The attribute graphtype of a report's chart has other numbers: 1 for VX_GRAPH_AREA, and so on up to 14 for
 * VX_GRAPH_SCATTER; 15 for VX_GRAPH_AREA_3D, 16 for VX_GRAPH_LINE_3D, 17 for VX_GRAPH_PIE_3D.
 */
typedef enum VX_GRAPH_TYPE {
    VX_GRAPH_AREA,
    VX_GRAPH_BAR, /**< horizontal bars */
    VX_GRAPH_BAR_3D,
    VX_GRAPH_BAR_3D_OBJECTS,
    VX_GRAPH_BAR_STACKED,
    VX_GRAPH_BAR_STACKED_3D_OBJECTS,
    VX_GRAPH_COLUMN, /**< vertical bars; the type of a new chart */
    VX_GRAPH_COLUMN_3D,
    VX_GRAPH_COLUMN_3D_OBJECTS,
    VX_GRAPH_COLUMN_STACKED,
    VX_GRAPH_COLUMN_STACKED_3D_OBJECTS,
    VX_GRAPH_LINE,
    VX_GRAPH_PIE, /**< with several series, one ring for each */
    VX_GRAPH_SCATTER,
    VX_GRAPH_PIE_3D,
    VX_GRAPH_AREA_3D,
    VX_GRAPH_LINE_3D
} VX_GRAPH_TYPE;

/**
 * The style of one of the texts in a chart, and the expression that yields the text.
 *
 *     VX_TEXT_LOOK look;
 *     BGR_GetDisplayAttributes(chart, 9, &look); // the labels of a pie
 *     look.face = look.format = NULL;            // they stay as they are
 *     look.text = u"category + ' ' + string(percentofseries, '0%')";
 *     BGR_SetDisplayAttributes(chart, 9, &look);
 *
 * Expressions are written as in definitions of reports. They can use these names:
 * - in all texts: title, seriesaxislabel, categoryaxislabel, valuesaxislabel, seriescount, categorycount, sumforgraph,
 *   and graphtype, which has the numbers of definitions
 * - in texts for a series: series, seriesnumber, sumforseries, seriespercentofgraph
 * - in texts for a category: category, categorynumber, sumforcategory, categorypercentofgraph
 * - in the values of the value axis: value; in those of the horizontal axis of a scatter chart: category
 * - in the labels of a pie with one series: all of these, and percentofgraph, percentofseries, percentofcategory
 *
 * Percentages are fractions: 0.25 is 25 %. A text that is not a valid expression is shown as it is. In the result, ~n
 * begins a new line, and ~~ is a tilde.
 */
typedef struct VX_TEXT_LOOK {
    uint32_t textColor, backColor;
    int fill;       /**< the hatch of the legend's background, as in BGR_SetSeriesFill() */
    int autosize;   /**< 1 if the height follows the size of the chart. `height` is then 0, and is ignored. */
    int alignment;  /**< 0 left, 1 center, 2 right; only for the title and the labels of the axes, if not turned */
    int height;     /**< in pixels: if positive, of a line; if negative, of its characters */
    int escapement; /**< tenths of a degree, counter-clockwise */
    int weight;     /**< 400 normal, 700 bold */
    int italic, underline, strikeOut;
    const char16_t *face;   /**< the name of the font; NULL leaves it as it is */
    const char16_t *format; /**< a display format, as for columns: u"#,##0.00". NULL leaves it as it is. */
    const char16_t *text;   /**< the expression; NULL leaves it as it is */
} VX_TEXT_LOOK;

/**
 * The settings of an axis. The functions for axes explain them: BGR_SetAxisFrame() explains `frame`, and so on.
 *
 * `minimum` and `maximum` are for an axis of numbers, `minimumDate` and `maximumDate` for one of dates or times. They
 * only count if `autoScale` is 0.
 */
typedef struct VX_AXIS_VALUES {
    const char16_t *label; /**< NULL leaves it as it is */
    int autoScale;
    double minimum, maximum;
    double roundTo;
    int majorDivisions, minorDivisions;
    int valueType;
    int scaleType;
    int frame, primaryLine, secondaryLine, majorGridLine, minorGridLine, dropLines, originLine;
    int majorTic, minorTic;
    int shadeBackEdge;
    VX_TEXT_LOOK valueText, labelText; /**< of the names or values at the axis, and of its label */
    int dataType; /**< as in BGR_SetCategoryDataType(). Another type than before removes data, and so does 0. */
    int roundToUnit;
    int labelEveryN;
    VX_DATETIME minimumDate, maximumDate;
} VX_AXIS_VALUES;

/** A whole chart without its data, for BGR_ReCreateGraph(). For each member there is a function that explains it. */
typedef struct VX_GRAPH_DEFINITION {
    int usesDefaults; /**< If 1, only the window, the size, `color` and `backColor` count. */
    VX_HANDLE window;
    int type, width, height;
    const char16_t *title;
    uint32_t color, shadeColor, backColor;
    int border, plotsNulls;
    int overlap, gap, elevation, rotation, perspective, depth;
    VX_AXIS_VALUES series, category, values;
    VX_TEXT_LOOK titleText;
    int legend;
    VX_TEXT_LOOK legendText;
    int seriesSort, categorySort;
    VX_TEXT_LOOK pieText;
} VX_GRAPH_DEFINITION;

/**
 * Does nothing. Charts need no preparation.
 *
 * @return 1
 */
ORVEX_API int BGR_Init(void *module);

/**
 * Makes a chart without data: flat columns.
 *
 * @param context  any pointer. It is passed to the function that receives the events of the report of
 *                 BGR_GetExpressionAnchor(), if you set one.
 * @param heap     not used
 * @param window   a window that shows the chart, or 0. It needs the procedure GraphWindowProc().
 * @param width    the size in pixels. It changes with the place where the chart is shown.
 *
 * @return the chart, which exists until you call BGR_DestroyGraph()
 */
ORVEX_API VX_HANDLE BGR_CreateGraph(void *context, void *heap, VX_HANDLE window, int width, int height);

/**
 * Copies a chart with its data, also one of a report.
 *
 * @return the copy, to be ended with BGR_DestroyGraph(). The window of the chart goes on showing the old one.
 */
ORVEX_API VX_HANDLE BGR_CopyGraph(VX_HANDLE graph);

/**
 * Copies a chart; see BGR_CopyGraph().
 *
 * @param context  as for BGR_CreateGraph(); NULL for that of the old chart
 * @param heap     not used
 */
ORVEX_API VX_HANDLE BGR_CopyGraphAcrossStorage(VX_HANDLE graph, void *context, void *heap);

/** Makes a chart with these settings, and without data; see BGR_CreateGraph(). */
ORVEX_API VX_HANDLE BGR_ReCreateGraph(const VX_GRAPH_DEFINITION *definition, void *heap, void *context);

/**
 * Ends a chart that your program has made.
 *
 * @retval  0  success
 * @retval -1  there is no such chart, or it belongs to a report
 */
ORVEX_API int BGR_DestroyGraph(VX_HANDLE graph);

/**
 * Returns the chart that was made last, by your program or by a report; 0 if there was none. In VX_EVENT_GRAPH_CREATED
 * (orvex/events.h), this is the chart that the event is about.
 *
 * Other functions return -1 for it if it no longer exists.
 */
ORVEX_API VX_HANDLE BGR_GetLastGraph(void);

/**
 * The procedure of a window that shows a chart.
 *
 *     VX_HANDLE window = vxMakeWindow(u"Stock", 600, 400, GraphWindowProc); // orvex/windows.h
 *     VX_HANDLE chart = BGR_CreateGraph(NULL, NULL, window, 600, 400);
 *     vxShowWindow(window, 1);
 *
 * The chart is as large as the window. To handle messages yourself, give the window a procedure of your own, and pass
 * all messages on to this one.
 */
ORVEX_API intptr_t GraphWindowProc(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value);

/**
 * Draws a chart.
 *
 * @param device  a window, or a device of vxOpenDevice() (orvex/devices.h) or vxCreateDC() (orvex/paint.h)
 * @param x       the rectangle on the device, in pixels. The chart takes this size.
 *
 * @retval  0  success
 * @retval -1  there is no such chart or device, or the rectangle is empty
 */
ORVEX_API int BGR_ShowGraph(VX_HANDLE graph, VX_HANDLE device, int x, int y, int width, int height);

/** Does the same as BGR_ShowGraph(). The reference is not used. */
ORVEX_API int BGR_ShowGraphDirect(VX_HANDLE graph, VX_HANDLE reference, VX_HANDLE device, int x, int y, int width,
                                  int height);

/**
 * Shows the changes of a chart in its window, which is painted when messages are handled again. Call this after you
 * have changed the data or the style.
 *
 * @param device  not used
 *
 * @return 0
 */
ORVEX_API int BGR_UpdateGraph(VX_HANDLE graph, VX_HANDLE device);

/**
 * Copies a chart to the clipboard, as a picture.
 *
 * @retval  0  success
 * @retval -1  there is no such chart, or it has no size
 * @retval -2  there is no display, or its clipboard takes no picture
 */
ORVEX_API int BGR_Clipboard(VX_HANDLE graph);

/**
 * Removes data from a chart.
 *
 * @param mode  0 for everything; 1 for the series with their items; 2 for the items and the categories; 3 only for the
 *              items
 *
 * @retval  0  success
 * @retval -1  there is no such mode or chart
 */
ORVEX_API int BGR_Reset(VX_HANDLE graph, int mode);

/**
 * Replaces the data of a chart by examples: the categories A to E and three series, or one series in a pie.
 *
 * @return 0
 *
 * The examples are made again when you change the type, the colours or the order of the chart. So the colours of their
 * series are lost. Before you insert data of your own, call BGR_Reset(chart, 0).
 */
ORVEX_API int BGR_CreateTestData(VX_HANDLE graph);

/** Does the same as BGR_CreateTestData(), with other names. It makes three series, or one if `threeSeries` is 0. */
ORVEX_API int BGR_CreateSampleData(VX_HANDLE graph, int threeSeries);

/** Returns the type of a chart, a VX_GRAPH_TYPE. */
ORVEX_API int BGR_GetGraphType(VX_HANDLE graph);

/**
 * Sets the type of a chart.
 *
 * @param type  a VX_GRAPH_TYPE
 *
 * @retval  0  success
 * @retval  1  the chart already has this type
 * @retval -1  there is no such type or chart
 *
 * The data and the colours stay. These settings get the usual values of the new type, so change them after this call:
 * - how a 3D chart is seen: elevation, rotation, perspective and depth
 * - the position of the legend, and the expression of its text
 * - the alignment of the texts at the axes, and the direction of the labels
 * - the line styles and symbols of the series. Overlays become usual series if the new type has none.
 * - for VX_GRAPH_LINE, how lines treat missing values (BGR_SetNullDataPlotOption())
 */
ORVEX_API int BGR_SetGraphType(VX_HANDLE graph, int type);

/** Returns 1 if a chart is drawn in 3D, otherwise 0. */
ORVEX_API int BGR_Get3D(VX_HANDLE graph);

/**
 * Draws a 3D chart flat (0), or in 3D again (1).
 *
 * @retval  0  success
 * @retval -1  the chart cannot be drawn in 3D, because its type is not one of the 3D types; or there is no such chart
 */
ORVEX_API int BGR_Set3D(VX_HANDLE graph, int is3D);

/** Returns 1 if a flat chart has 3D bars or columns, otherwise 0. */
ORVEX_API int BGR_Get3DObjects(VX_HANDLE graph);

/**
 * Sets whether a flat chart has 3D bars or columns (1) or flat ones (0). The type of the chart stays the same.
 *
 * @return 0
 */
ORVEX_API int BGR_Set3DObjects(VX_HANDLE graph, int has3DObjects);

/** Returns 1 if the bars or columns of a category are stacked, otherwise 0. */
ORVEX_API int BGR_GetStacked(VX_HANDLE graph);

/**
 * Sets whether the bars or columns of a category are stacked (1) or side by side (0). The type of the chart stays the
 * same.
 *
 * @return 0
 *
 * Use this only for flat bars and columns. Other charts cannot be stacked; 1 would only make their scale too long.
 */
ORVEX_API int BGR_SetStacked(VX_HANDLE graph, int isStacked);

/** Returns 1 if there is a line around the chart, otherwise 0. */
ORVEX_API int BGR_GetBorder(VX_HANDLE graph);

/**
 * Sets whether there is a line around the chart (1) or not (0).
 *
 * @return 0
 */
ORVEX_API int BGR_SetBorder(VX_HANDLE graph, int hasBorder);

/** Returns the number that was stored with BGR_SetXisString(), or 0. */
ORVEX_API int BGR_GetXisString(VX_HANDLE graph);

/**
 * Stores 1 or 0 for your program. It has no effect on the chart.
 *
 * @return 0
 */
ORVEX_API int BGR_SetXisString(VX_HANDLE graph, int isText);

/** Returns the position of the legend: 0 none, 1 left, 2 right, 3 top, 4 bottom. */
ORVEX_API int BGR_GetLegend(VX_HANDLE graph);

/**
 * Sets the position of the legend: 0 none, 1 left, 2 right, 3 top, 4 bottom.
 *
 * @return 0, also for other numbers, which mean none
 *
 * A chart with a single series has no legend, unless it is a pie.
 */
ORVEX_API int BGR_SetLegend(VX_HANDLE graph, int place);

/** Returns the space between the bars of two categories; see BGR_SetGap(). */
ORVEX_API int BGR_GetGap(VX_HANDLE graph);

/**
 * Sets the space between the bars of two categories. In a 3D chart, this is also the space between the series.
 *
 * @param percent  0 to 999, in percent of the width of a bar. At first it is 100.
 *
 * @retval  0  success
 * @retval  1  the number is not allowed; the nearest allowed one was set
 * @retval -1  there is no such chart
 */
ORVEX_API int BGR_SetGap(VX_HANDLE graph, int percent);

/** Returns how far the bars of a category overlap; see BGR_SetOverlap(). */
ORVEX_API int BGR_GetOverlap(VX_HANDLE graph);

/**
 * Sets how far the bars of a category overlap. The codes are those of BGR_SetGap().
 *
 * @param percent  0 to 100, in percent of the width of a bar
 *
 * @retval -1  the chart is neither VX_GRAPH_BAR nor VX_GRAPH_COLUMN
 */
ORVEX_API int BGR_SetOverlap(VX_HANDLE graph, int percent);

/** Returns the depth of a 3D chart; see BGR_SetDepth(). */
ORVEX_API int BGR_GetDepth(VX_HANDLE graph);

/**
 * Sets the depth of a 3D chart. The codes are those of BGR_SetGap().
 *
 * @param percent  10 to 500, in percent of its width
 */
ORVEX_API int BGR_SetDepth(VX_HANDLE graph, int percent);

/** Returns how far a 3D chart is tilted; see BGR_SetElevation(). */
ORVEX_API int BGR_GetElevation(VX_HANDLE graph);

/**
 * Tilts a 3D chart. The codes are those of BGR_SetGap().
 *
 * @param degrees  -90 to 90. You look at the chart from above if the number is positive; at a pie, if it is negative.
 */
ORVEX_API int BGR_SetElevation(VX_HANDLE graph, int degrees);

/** Returns how far a 3D chart is turned; see BGR_SetRotation(). */
ORVEX_API int BGR_GetRotation(VX_HANDLE graph);

/**
 * Turns a 3D chart to one side. The codes are those of BGR_SetGap().
 *
 * @param degrees  -90 to 90. The names of the series are usually on the left if the number is positive, otherwise on
 *                 the right.
 */
ORVEX_API int BGR_SetRotation(VX_HANDLE graph, int degrees);

/** Returns the perspective of a 3D chart; see BGR_SetPerspective(). */
ORVEX_API int BGR_GetPerspective(VX_HANDLE graph);

/**
 * Sets the perspective of a 3D chart. The codes are those of BGR_SetGap().
 *
 * @param value  1 to 100. The larger it is, the smaller is what is far away.
 */
ORVEX_API int BGR_SetPerspective(VX_HANDLE graph, int value);

/** Returns how lines treat missing values; see BGR_SetNullDataPlotOption(). */
ORVEX_API int BGR_GetNullDataPlotOption(VX_HANDLE graph);

/**
 * Sets how the lines of a line chart, and those of overlays, treat missing values.
 *
 * @param option  0 if the line is interrupted, 1 if it leads on to the next value
 *
 * @return 1
 */
ORVEX_API int BGR_SetNullDataPlotOption(VX_HANDLE graph, int option);

/** Returns the title, as it was set with BGR_SetTitle(). At first it is u"(None)". */
ORVEX_API const char16_t *BGR_GetTitle(VX_HANDLE graph);

/**
 * Sets the title. ~n begins a new line. If the text is NULL or empty, there is no title.
 *
 * @return 0
 */
ORVEX_API int BGR_SetTitle(VX_HANDLE graph, const char16_t *text);

/**
 * Reads the type of the names of series. It is always 1 (text).
 *
 * @return 0
 */
ORVEX_API int BGR_GetSeriesDataType(VX_HANDLE graph, int *type);

/**
 * Exists only for completeness: the names of series are always texts.
 *
 * @retval  0  The type was 0. All series have been removed.
 * @retval  1  The type was 1. Nothing has changed.
 * @retval -1  the type was another one, BGR_SetAllowDataTypeChange() has forbidden changes, or there is no such chart
 */
ORVEX_API int BGR_SetSeriesDataType(VX_HANDLE graph, int type);

/**
 * Reads the type of the categories.
 *
 * @param type  receives 1 for texts, 2 for numbers, 3 for dates with times, 4 for dates, 5 for times
 *
 * @return 0
 */
ORVEX_API int BGR_GetCategoryDataType(VX_HANDLE graph, int *type);

/**
 * Sets the type of the categories, or of the numbers x in a scatter chart. All items and categories are removed.
 *
 * @param type  as in BGR_GetCategoryDataType(). 0 means texts, or numbers in a scatter chart, and removes the data even
 *              if the type stays the same.
 *
 * @retval  0  success
 * @retval  1  the categories already have this type; nothing has changed
 * @retval -1  the chart does not take this type (a scatter chart takes no texts), BGR_SetAllowDataTypeChange() has
 *             forbidden changes, or there is no such chart
 *
 * You rarely need this function, because BGR_InsertItemObData() sets the type by itself.
 */
ORVEX_API int BGR_SetCategoryDataType(VX_HANDLE graph, int type);

/** Reads the type of the values; see BGR_GetCategoryDataType(). */
ORVEX_API int BGR_GetValueDataType(VX_HANDLE graph, int *type);

/**
 * Sets the type of the values; see BGR_SetCategoryDataType(). All items are removed, the categories stay. 0 means
 * numbers.
 *
 * Values cannot be texts. In a pie or a stacked chart, they can only be numbers.
 */
ORVEX_API int BGR_SetValueDataType(VX_HANDLE graph, int type);

/**
 * Sets whether the types of data may change (1, as at first) or not (0).
 *
 * @return 0
 *
 * With 0, BGR_InsertItemObData() refuses values of other types. Otherwise they change the type, and the old data is
 * removed.
 */
ORVEX_API int BGR_SetAllowDataTypeChange(VX_HANDLE graph, int isAllowed);

/**
 * Changes the type of the data at an axis, if the chart takes that type. Unless dates become dates with times, the old
 * data is removed.
 *
 * @param axis  0 for the series, 1 for the categories, 2 for the values
 * @param type  as in BGR_GetCategoryDataType()
 *
 * @retval  1  success; also if the axis already has this type. An axis of dates with times also takes dates, and stays
 *             as it is.
 * @retval  0  the chart does not take the type, BGR_SetAllowDataTypeChange() has forbidden changes, or there is no such
 *             axis
 * @retval -1  there is no such chart
 */
ORVEX_API int BGR_ValidItemDataType(VX_HANDLE graph, int axis, int type);

/**
 * Reads the order of the series.
 *
 * @param order  receives 0 if they are in the order in which they were inserted, 1 if they are sorted by name, 2 if
 *               they are sorted in descending order. At first it is 1 if your program has made the chart.
 *
 * @return 0
 */
ORVEX_API int BGR_GetSeriesSort(VX_HANDLE graph, int *order);

/**
 * Sets the order of the series, and sorts them.
 *
 * @param order  0 if new series are inserted at the position that you give, 1 for ascending order, 2 for descending
 *
 * @retval  0  success
 * @retval -1  there is no such order or chart
 *
 * If they already have this order, nothing is sorted again, not even after you have changed names.
 */
ORVEX_API int BGR_SetSeriesSort(VX_HANDLE graph, int order);

/** Reads the order of the categories; see BGR_GetSeriesSort(). */
ORVEX_API int BGR_GetCategorySort(VX_HANDLE graph, int *order);

/** Sets the order of the categories, and sorts them with their items; see BGR_SetSeriesSort(). */
ORVEX_API int BGR_SetCategorySort(VX_HANDLE graph, int order);

/**
 * Finds what is at a point of a chart. The chart must have been shown, or updated with BGR_UpdateGraph().
 *
 * @param x        the point in pixels, from the upper left corner of the chart
 * @param element  receives 1 for a series, 2 for an item, 3 for a category, 4 for the title, 5 to 7 for the label of
 *                 the series, category or value axis, 8 for the legend, 9 to 11 for one of these axes. If there is
 *                 nothing, it stays as it is.
 * @param series   receives the series, if it is element 1 or 2; otherwise 0
 * @param item     receives the item, if it is element 2, or the category, if it is element 3. Otherwise the number has
 *                 no meaning.
 *
 * @return 0
 *
 * The entries of the legend count as the series or the category that they stand for.
 */
ORVEX_API int BGR_GetClickedObject(VX_HANDLE graph, int x, int y, int *element, int *series, int *item);

/**
 * Finds which part was drawn at a point; see BGR_GetClickedObject(). An entry of the legend is a part of the legend
 * here, and the name of a category a part of its axis. The text beside a slice of a pie is element 12.
 */
ORVEX_API int BGR_GetPainterObject(VX_HANDLE graph, int x, int y, int *element);

/**
 * Returns the name of an element: u"Series" for 1, and so on; see BGR_GetClickedObject().
 *
 * @return a text that is always valid; empty if there is no such element
 */
ORVEX_API const char16_t *BGR_GetClickedObjectTypeName(int element);

/**
 * Draws a frame around a part of a chart in a window. If the part already has one, it is removed.
 *
 * @param x        the position of the chart in the window, in pixels
 * @param element  4 to 11, as in BGR_GetClickedObject()
 *
 * @retval  0  success
 * @retval -1  the chart has no such part or has not been shown, or there is no such window or chart
 *
 * A window has one frame at most. The next one replaces it.
 */
ORVEX_API int BGR_InvertPainterObject(VX_HANDLE graph, VX_HANDLE window, int x, int y, int element);

/**
 * Finds the report that evaluates the texts of a chart. With it you can check an expression before you use it:
 *
 *     VX_HANDLE report = 0;
 *     BGR_GetExpressionAnchor(chart, &report);
 *     int isValid = vxExprValidate(report, u"upper(title)") == 0; // orvex/report.h
 *
 * @param report  receives the report
 *
 * @retval  0  success
 * @retval -1  there is no such chart, or the report cannot be made
 *
 * The columns of the report are the names that expressions can use (see VX_TEXT_LOOK). It has one row, and a computed
 * field for each text.
 *
 * The report ends when the chart is drawn after a change, or in another size. It also ends with BGR_SetGraphType() and
 * BGR_SetDisplayAttributes(), unless you hold it with BGR_SetExpressionAnchor(). This function then makes a new one.
 */
ORVEX_API int BGR_GetExpressionAnchor(VX_HANDLE graph, VX_HANDLE *report);

/**
 * Does the same as BGR_GetExpressionAnchor(), and holds the report: it only ends when the chart is drawn after a
 * change, or in another size. Until then, its computed fields get the expressions and formats that you set with
 * BGR_SetDisplayAttributes().
 *
 * @param parent  not used
 */
ORVEX_API int BGR_SetExpressionAnchor(VX_HANDLE graph, VX_HANDLE parent, VX_HANDLE *report);

/**
 * Does the same as BGR_SetExpressionAnchor(). If the report has to be made, it only gets the columns that have a value
 * in `text`. For example, the names of the categories have no `series`.
 *
 * @param text  as in BGR_GetDisplayAttributes(); 0 for all columns
 */
ORVEX_API int BGR_SetExpressionAnchorEx(VX_HANDLE graph, VX_HANDLE parent, VX_HANDLE *report, int text);

/**
 * Tells the chart that you do not need the report of BGR_SetExpressionAnchor() any more.
 *
 * @return 0
 */
ORVEX_API int BGR_ReleaseExpressionAnchor(VX_HANDLE graph);

/**
 * Ends the report of BGR_GetExpressionAnchor().
 *
 * @retval  0  success; also if there is none
 * @retval  1  you hold it; call BGR_ReleaseExpressionAnchor() first
 * @retval -1  there is no such chart
 */
ORVEX_API int BGR_DestroyExpressionAnchor(VX_HANDLE graph);

/**
 * Returns the number of the computed field that shows a text, in the report of BGR_GetExpressionAnchor().
 *
 * @param text  the text, as in BGR_GetDisplayAttributes()
 *
 * @return the number; 0 if there is no such text
 */
ORVEX_API int BGR_GetExpressionComputeColumnNumber(VX_HANDLE graph, int text);

/**
 * Reads the style and the expression of a text.
 *
 * @param text  1 for the title, 2 to 4 for the label of the series, category or value axis, 5 to 7 for the names or
 *              values at these axes, 8 for the legend, 9 for the labels of a pie
 *
 * @retval  0  success
 * @retval -1  there is no such text or chart
 *
 * The texts in `look` are valid until you call BGR_SetDisplayAttributes() for this text of the chart.
 */
ORVEX_API int BGR_GetDisplayAttributes(VX_HANDLE graph, int text, VX_TEXT_LOOK *look);

/**
 * Sets the style and the expression of a text; see BGR_GetDisplayAttributes(). VX_TEXT_LOOK has an example.
 *
 * A format that is not valid for the values leaves the old one. From now on, the text has its own colours, and does not
 * follow BGR_SetColor() any more.
 */
ORVEX_API int BGR_SetDisplayAttributes(VX_HANDLE graph, int text, const VX_TEXT_LOOK *look);

/**
 * Returns the height of a text; see BGR_GetDisplayAttributes(). It may be negative, as in VX_TEXT_LOOK.
 *
 * If the height follows the size of the chart, this is the one with which the chart was drawn last.
 */
ORVEX_API int BGR_GetFontHeight(VX_HANDLE graph, int text);

/**
 * Sets the height of a text; see BGR_GetDisplayAttributes(). This has an effect only if its height does not follow the
 * size of the chart (`autosize` in VX_TEXT_LOOK).
 */
ORVEX_API int BGR_SetFontHeight(VX_HANDLE graph, int text, int height);

/** Returns the colour of the axes, the texts and the border. */
ORVEX_API uint32_t BGR_GetColor(VX_HANDLE graph);

/**
 * Sets the colour of the axes, the texts and the border.
 *
 * @retval  0  success
 * @retval  1  the chart already has this colour
 * @retval -1  there is no such chart
 *
 * Texts that have colours of their own keep them. The bars and slices of series that you create later have outlines in
 * this colour, too.
 */
ORVEX_API int BGR_SetColor(VX_HANDLE graph, uint32_t color);

/** Does the same as BGR_SetColor(). */
ORVEX_API int BGR_SetAllColors(VX_HANDLE graph, uint32_t color);

/** Returns the colour of the background. */
ORVEX_API uint32_t BGR_GetBkColor(VX_HANDLE graph);

/** Sets the colour of the background, or 0x20000000 for none; see BGR_SetColor(). */
ORVEX_API int BGR_SetBkColor(VX_HANDLE graph, uint32_t color);

/** Does the same as BGR_SetBkColor(). */
ORVEX_API int BGR_SetAllBkColors(VX_HANDLE graph, uint32_t color);

/** Returns the colour of the walls in a 3D chart; see BGR_SetShadeColor(). */
ORVEX_API uint32_t BGR_GetShadeColor(VX_HANDLE graph);

/** Sets the colour of the walls that are filled in a 3D chart (BGR_SetAxisShadeBackEdge()); see BGR_SetColor(). */
ORVEX_API int BGR_SetShadeColor(VX_HANDLE graph, uint32_t color);

/** Returns the number that was stored with BGR_SetFill(), or 0. */
ORVEX_API int BGR_GetFill(VX_HANDLE graph);

/**
 * Stores a number for your program. It has no effect on the chart. For hatches, see BGR_SetSeriesFill().
 *
 * @retval  0  success
 * @retval  1  it was stored already
 */
ORVEX_API int BGR_SetFill(VX_HANDLE graph, int pattern);

/**
 * Returns the label of an axis, as it was set with BGR_SetAxisLabel(). At first it is u"(None)".
 *
 * @param axis  0 for the series (drawn only in 3D charts), 1 for the categories, 2 for the values. All functions for
 *              axes use these numbers.
 *
 * @return the label; NULL if there is no such axis or chart
 */
ORVEX_API const char16_t *BGR_GetAxisLabel(VX_HANDLE graph, int axis);

/**
 * Sets the label of an axis; see BGR_GetAxisLabel(). If the text is NULL or empty, there is no label.
 *
 * @retval  0  success
 * @retval -1  there is no such axis or chart
 *
 * For all functions for axes, a wrong axis is the same as a wrong chart.
 */
ORVEX_API int BGR_SetAxisLabel(VX_HANDLE graph, int axis, const char16_t *text);

/** Returns 1 if the chart chooses the ends of an axis, otherwise 0; see BGR_SetAxisAutoScale(). */
ORVEX_API int BGR_GetAxisAutoScale(VX_HANDLE graph, int axis);

/**
 * Sets who chooses the ends of an axis: 1 for the chart, which makes room for all values, or 0 for your program. Axes
 * are numbered as in BGR_GetAxisLabel().
 *
 * With 0, set the ends with BGR_SetAxisMinMaxVal() or BGR_SetAxisMinMaxValDateTime(). Otherwise they stay as the chart
 * has chosen them. Values beyond an end are drawn there.
 *
 * @return 0
 */
ORVEX_API int BGR_SetAxisAutoScale(VX_HANDLE graph, int axis, int value);

/** Returns the number of parts of an axis; see BGR_SetAxisMajorDivs(). */
ORVEX_API int BGR_GetAxisMajorDivs(VX_HANDLE graph, int axis);

/** Sets into how many parts an axis of numbers is divided; 0 if the chart chooses. See BGR_SetAxisAutoScale(). */
ORVEX_API int BGR_SetAxisMajorDivs(VX_HANDLE graph, int axis, int value);

/** Returns the number of smaller parts; see BGR_SetAxisMinorDivs(). */
ORVEX_API int BGR_GetAxisMinorDivs(VX_HANDLE graph, int axis);

/**
 * Sets into how many smaller parts each part of an axis is divided; 0 for none. See BGR_SetAxisAutoScale().
 *
 * To see them, also call BGR_SetAxisMinorTic() or BGR_SetAxisMinorGridLine(). Categories and the values of a bar chart
 * have no smaller parts.
 */
ORVEX_API int BGR_SetAxisMinorDivs(VX_HANDLE graph, int axis, int value);

/** Returns the number that was stored with BGR_SetAxisValueType(), or 0. */
ORVEX_API int BGR_GetAxisValueType(VX_HANDLE graph, int axis);

/**
 * Stores how your program wants to show the values: 0 actual, 1 cumulative, 2 percentage, 3 cumulative percentage. It
 * has no effect on the chart, which always shows the actual values.
 *
 * @return 0
 */
ORVEX_API int BGR_SetAxisValueType(VX_HANDLE graph, int axis, int value);

/** Returns the scale of an axis; see BGR_SetAxisScaleType(). */
ORVEX_API int BGR_GetAxisScaleType(VX_HANDLE graph, int axis);

/** Sets the scale of an axis: 0 linear, 1 logarithmic to base 10, 2 to base e. See BGR_SetAxisAutoScale(). */
ORVEX_API int BGR_SetAxisScaleType(VX_HANDLE graph, int axis, int value);

/** Returns the line style of a wall; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisFrame(VX_HANDLE graph, int axis);

/**
 * Sets the lines around the wall of a 3D chart that belongs to an axis: the back wall for the series, the floor for the
 * horizontal axis, the side wall for the vertical one. The axes are numbered as in BGR_GetAxisLabel().
 *
 * @param value  the line style: 0 solid, 1 dashes, 2 dots, 3 dash-dot, 4 dash-dot-dot, 5 none. Without lines, the wall
 *               is not filled either.
 *
 * @return 0
 */
ORVEX_API int BGR_SetAxisFrame(VX_HANDLE graph, int axis, int value);

/** Returns the line style of an axis; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisPrimaryLine(VX_HANDLE graph, int axis);

/**
 * Sets the line style of the axis itself; see BGR_SetAxisFrame(). Style 5 (none) also removes its ticks and the names
 * or values at it. Except for the series, its grid and the line opposite to it disappear, too.
 */
ORVEX_API int BGR_SetAxisPrimaryLine(VX_HANDLE graph, int axis, int value);

/** Returns the style of the line opposite to an axis; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisSecondaryLine(VX_HANDLE graph, int axis);

/** Sets the style of the line opposite to an axis; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_SetAxisSecondaryLine(VX_HANDLE graph, int axis, int value);

/** Returns the style of the grid lines; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisMajorGridLine(VX_HANDLE graph, int axis);

/** Sets the style of the grid lines, which begin at the parts of an axis; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_SetAxisMajorGridLine(VX_HANDLE graph, int axis, int value);

/** Returns the style of the grid lines between the main ones; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisMinorGridLine(VX_HANDLE graph, int axis);

/** Sets the style of the grid lines for the smaller parts (BGR_SetAxisMinorDivs()); see BGR_SetAxisFrame(). */
ORVEX_API int BGR_SetAxisMinorGridLine(VX_HANDLE graph, int axis, int value);

/** Returns the style of the lines from the items to an axis; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisDropLines(VX_HANDLE graph, int axis);

/** Sets the style of the lines from the items to an axis, in area, line and scatter charts; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_SetAxisDropLines(VX_HANDLE graph, int axis, int value);

/** Returns the style of the line at 0; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_GetAxisOriginLine(VX_HANDLE graph, int axis);

/** Sets the style of the line at 0 of an axis of numbers; see BGR_SetAxisFrame(). */
ORVEX_API int BGR_SetAxisOriginLine(VX_HANDLE graph, int axis, int value);

/** Returns where the ticks of an axis are; see BGR_SetAxisMajorTic(). */
ORVEX_API int BGR_GetAxisMajorTic(VX_HANDLE graph, int axis);

/** Sets where the ticks of an axis are: 0 none, 1 inside, 2 outside, 3 on both sides. See BGR_SetAxisAutoScale(). */
ORVEX_API int BGR_SetAxisMajorTic(VX_HANDLE graph, int axis, int value);

/** Returns where the smaller ticks are; see BGR_SetAxisMajorTic(). */
ORVEX_API int BGR_GetAxisMinorTic(VX_HANDLE graph, int axis);

/** Sets where the ticks of the smaller parts (BGR_SetAxisMinorDivs()) are; see BGR_SetAxisMajorTic(). */
ORVEX_API int BGR_SetAxisMinorTic(VX_HANDLE graph, int axis, int value);

/** Returns 1 if a wall is filled, otherwise 0; see BGR_SetAxisShadeBackEdge(). */
ORVEX_API int BGR_GetAxisShadeBackEdge(VX_HANDLE graph, int axis);

/**
 * Sets whether the wall of a 3D chart that belongs to an axis is filled (1) or not (0). Its colour is that of
 * BGR_SetShadeColor(). See BGR_SetAxisAutoScale().
 */
ORVEX_API int BGR_SetAxisShadeBackEdge(VX_HANDLE graph, int axis, int value);

/**
 * Reads which names or values at an axis are shown; see BGR_SetAxisLabelEveryN().
 *
 * @return 0
 */
ORVEX_API int BGR_GetAxisLabelEveryN(VX_HANDLE graph, int axis, int *n);

/**
 * Sets which names or values at an axis are shown: 1 for all, 2 for every second one, and so on; 0 for as many as there
 * is room for. See BGR_SetAxisAutoScale().
 */
ORVEX_API int BGR_SetAxisLabelEveryN(VX_HANDLE graph, int axis, int n);

/** Returns the step of an axis; see BGR_SetAxisRoundTo(). */
ORVEX_API double BGR_GetAxisRoundTo(VX_HANDLE graph, int axis);

/**
 * Sets the step to which the ends of an axis are rounded when the chart chooses them, such as 100; 0 if the chart also
 * chooses the step. See BGR_SetAxisAutoScale().
 *
 * An axis of dates or times also has its ticks at this distance. It needs the unit of the step: see
 * BGR_SetAxisRoundToUnit().
 */
ORVEX_API int BGR_SetAxisRoundTo(VX_HANDLE graph, int axis, double step);

/**
 * Reads the unit of the step; see BGR_SetAxisRoundToUnit(). For an axis of numbers it can be 8, for texts 9.
 *
 * @return 0
 */
ORVEX_API int BGR_GetAxisRoundToUnit(VX_HANDLE graph, int axis, int *unit);

/**
 * Sets the unit of BGR_SetAxisRoundTo() for an axis of dates or times.
 *
 * @param unit  1 years, 2 months, 3 days, 4 hours, 5 minutes, 6 seconds, 7 microseconds; 0 if the chart chooses the
 *              step
 *
 * @retval  0  success
 * @retval -1  the unit does not suit the type of the axis, or there is no such axis or chart
 */
ORVEX_API int BGR_SetAxisRoundToUnit(VX_HANDLE graph, int axis, int unit);

/** Returns the lower end of an axis of numbers. While the chart chooses the ends, it is the one that was drawn last. */
ORVEX_API double BGR_GetAxisMinVal(VX_HANDLE graph, int axis);

/** Sets the lower end of an axis of numbers; see BGR_SetAxisMinMaxVal(). It must be below the present upper end. */
ORVEX_API int BGR_SetAxisMinVal(VX_HANDLE graph, int axis, const double *minimum);

/** Returns the upper end of an axis of numbers; see BGR_GetAxisMinVal(). */
ORVEX_API double BGR_GetAxisMaxVal(VX_HANDLE graph, int axis);

/** Sets the upper end of an axis of numbers; see BGR_SetAxisMinMaxVal(). It must be above the present lower end. */
ORVEX_API int BGR_SetAxisMaxVal(VX_HANDLE graph, int axis, const double *maximum);

/**
 * Sets both ends of an axis of numbers.
 *
 *     double minimum = 0, maximum = 100;
 *     BGR_SetAxisAutoScale(chart, 2, 0); // otherwise the chart chooses the ends again
 *     BGR_SetAxisMinMaxVal(chart, 2, &minimum, &maximum);
 *
 * @retval  0  success
 * @retval  1  it is not an axis of numbers; nothing has changed
 * @retval -1  the minimum is not below the maximum, or there is no such axis or chart
 */
ORVEX_API int BGR_SetAxisMinMaxVal(VX_HANDLE graph, int axis, const double *minimum, const double *maximum);

/**
 * Reads the lower end of an axis of dates or times; see BGR_GetAxisMinVal().
 *
 * @retval  0  success
 * @retval -1  it has none yet, or there is no such axis or chart
 */
ORVEX_API int BGR_GetAxisMinValDateTime(VX_HANDLE graph, int axis, VX_DATETIME *minimum);

/**
 * Sets the lower end of an axis of dates or times. It only counts after BGR_SetAxisAutoScale(chart, axis, 0).
 *
 * @retval  0  success
 * @retval -1  there is no such axis or chart
 * @retval -2  there is no such date or time
 * @retval -3  it is not below the present upper end
 */
ORVEX_API int BGR_SetAxisMinValDateTime(VX_HANDLE graph, int axis, const VX_DATETIME *minimum);

/** Reads the upper end of an axis of dates or times; see BGR_GetAxisMinValDateTime(). */
ORVEX_API int BGR_GetAxisMaxValDateTime(VX_HANDLE graph, int axis, VX_DATETIME *maximum);

/**
 * Sets the upper end of an axis of dates or times; see BGR_SetAxisMinValDateTime().
 *
 * @retval  0  success
 * @retval -1  there is no lower end yet, or no such axis or chart
 * @retval -3  there is no such date or time
 * @retval -4  it is not above the lower end
 */
ORVEX_API int BGR_SetAxisMaxValDateTime(VX_HANDLE graph, int axis, const VX_DATETIME *maximum);

/**
 * Sets both ends of an axis of dates or times; see BGR_SetAxisMinValDateTime().
 *
 * @retval  0  success
 * @retval -1  the minimum does not exist as a date or time, or there is no such axis or chart
 * @retval -2  the maximum does not exist as a date or time
 * @retval -3  the minimum is not below the maximum
 *
 * The axis consists of whole steps, so it may begin a little earlier and end a little later.
 */
ORVEX_API int BGR_SetAxisMinMaxValDateTime(VX_HANDLE graph, int axis, const VX_DATETIME *minimum,
                                           const VX_DATETIME *maximum);

/**
 * Writes the lower end of an axis as a text, in the format of the values at this axis.
 *
 * @param text  receives the text. What does not fit is cut.
 * @param size  the size of `text` in characters
 *
 * @return `text`; NULL if it is an axis of texts, or if there is no such axis or chart
 */
ORVEX_API char16_t *BGR_GetAxisMinValString(VX_HANDLE graph, int axis, char16_t *text, int size);

/** Writes the upper end of an axis as a text; see BGR_GetAxisMinValString(). */
ORVEX_API char16_t *BGR_GetAxisMaxValString(VX_HANDLE graph, int axis, char16_t *text, int size);

/**
 * Sets both ends of an axis of numbers, dates or times. They only count after BGR_SetAxisAutoScale(chart, axis, 0).
 *
 * @param minimum  a text as users type it in their region: u"1,000" or u"5/1/2026"
 *
 * @retval  0  success
 * @retval -1  the minimum is not valid, it is an axis of texts, or there is no such axis or chart
 * @retval -2  the maximum is not valid
 * @retval -3  the minimum is not below the maximum
 */
ORVEX_API int BGR_SetAxisMinMaxValString(VX_HANDLE graph, int axis, const char16_t *minimum, const char16_t *maximum);

/** Reads all settings of an axis. If the chart chooses the ends, they are not included. Returns 0. */
ORVEX_API int BGR_GetAxisValues(VX_HANDLE graph, int axis, VX_AXIS_VALUES *values);

/**
 * Sets all settings of an axis. Read them with BGR_GetAxisValues() before, and change what you need.
 *
 * @return 0, even if a setting is not valid. If the minimum is not below the maximum, a chart with numbers shows no
 * items, and an axis of dates or times gets its ends from the chart.
 *
 * The texts of the axis get colours of their own, as with BGR_SetDisplayAttributes().
 */
ORVEX_API int BGR_SetAxisValues(VX_HANDLE graph, int axis, const VX_AXIS_VALUES *values);

/** Returns the number of categories. */
ORVEX_API int BGR_GetCategoryCount(VX_HANDLE graph);

/** Returns the name of a category, or NULL if there is none at this position. Numbers and dates have their format. */
ORVEX_API const char16_t *BGR_GetCategoryLabel(VX_HANDLE graph, int position);

/**
 * Renames a category. It keeps its position, whatever the order of the categories is.
 *
 * @param position  the category, counted from 1. If there are fewer, a new one is added at the end.
 *
 * @return the position
 * @retval  0  the position is not above 0
 * @retval -1  the text is NULL, or there is no such chart
 */
ORVEX_API int BGR_SetCategoryLabel(VX_HANDLE graph, int position, const char16_t *text);

/**
 * Finds a category by its name, which must have the same upper and lower case.
 *
 * @return its position, or -1 if there is no such category or chart
 */
ORVEX_API int BGR_FindCategory(VX_HANDLE graph, const char16_t *text);

/**
 * Inserts a category. The items of all series that belong to later categories move with these.
 *
 * @param position  where it is inserted, or 0 for the end. This only counts after BGR_SetCategorySort(chart, 0).
 *
 * @return the position of the category. If it exists already, nothing is inserted.
 * @retval -1  the position is below 0, the text is NULL, or there is no such chart
 *
 * You need this only for categories without items: BGR_InsertItem() inserts the category of its item.
 */
ORVEX_API int BGR_InsertCategory(VX_HANDLE graph, int position, const char16_t *text);

/**
 * Deletes a category, with the items that belong to it.
 *
 * @retval  0  success
 * @retval -1  there is no such category or chart
 */
ORVEX_API int BGR_DeleteCategory(VX_HANDLE graph, const char16_t *text);

/**
 * Finds a category that may be a number, a date or a time; see BGR_FindCategory().
 *
 *     VX_CALL_VALUE year = {.kind = VX_CALL_NUMBER, .number = 2026}; // orvex/calls.h
 *     int position = BGR_FindCategoryObData(chart, &year);
 *
 * @retval -2  the value is null, or cannot be a category, such as a handle
 */
ORVEX_API int BGR_FindCategoryObData(VX_HANDLE graph, const VX_CALL_VALUE *value);

/**
 * Inserts a category that may be a number, a date or a time; see BGR_InsertCategory() and BGR_FindCategoryObData().
 *
 * The type of the categories stays the same, so set it first with BGR_SetCategoryDataType().
 */
ORVEX_API int BGR_InsertCategoryObData(VX_HANDLE graph, int position, const VX_CALL_VALUE *value);

/** Deletes a category of any type, with its items; see BGR_DeleteCategory() and BGR_FindCategoryObData(). */
ORVEX_API int BGR_DeleteCategoryObData(VX_HANDLE graph, const VX_CALL_VALUE *value);

/** Returns the number of series. */
ORVEX_API int BGR_GetSeriesCount(VX_HANDLE graph);

/** Returns the position that you give if there is such a series, otherwise 0. */
ORVEX_API int BGR_GetSeriesBySequence(VX_HANDLE graph, int series);

/**
 * Finds a series by its name, which must have the same upper and lower case.
 *
 * @return its position, or -1 if there is no such series or chart
 */
ORVEX_API int BGR_GetSeriesByName(VX_HANDLE graph, const char16_t *name);

/**
 * Inserts a series.
 *
 * @param name      If it begins with u"@OVERLAY\t", the series is an overlay (see BGR_SetSeriesOverlay()), and its name
 *                  is what follows. If it is NULL, the series has no name.
 * @param position  where it is inserted, or 0 for the end. This only counts after BGR_SetSeriesSort(chart, 0).
 *
 * @return the position of the series. If one has this name already, nothing is inserted.
 * @retval -1  the position is below 0, or there is no such chart
 *
 * Set colours, line styles and symbols when all series exist. They are lost when a series is inserted before others, or
 * when one is removed. Only hatches and the colours of BGR_SetSeriesLineColor() stay.
 */
ORVEX_API int BGR_CreateSeries(VX_HANDLE graph, const char16_t *name, int position);

/**
 * Removes a series with its items. The other series get the usual colours, line styles and symbols again; see
 * BGR_CreateSeries().
 *
 * @retval  0  success
 * @retval -1  there is no such series or chart
 */
ORVEX_API int BGR_DestroySeries(VX_HANDLE graph, int series);

/** Returns the name of a series; NULL if it has none, or if there is no such series. */
ORVEX_API const char16_t *BGR_GetSeriesName(VX_HANDLE graph, int series);

/**
 * Sets the name by which BGR_GetSeriesByName() finds a series. The chart goes on showing the old one until you call
 * BGR_SetSeriesLabel().
 *
 * @retval  0  success
 * @retval -1  the name is NULL, or there is no such series or chart
 */
ORVEX_API int BGR_SetSeriesName(VX_HANDLE graph, int series, const char16_t *name);

/**
 * Sets the text that the chart shows for a series. Its name stays the same.
 *
 * @retval  0  success
 * @retval -1  there is no such series or chart
 */
ORVEX_API int BGR_SetSeriesLabel(VX_HANDLE graph, int series, const char16_t *label);

/**
 * Reads whether a series is an overlay; see BGR_SetSeriesOverlay().
 *
 * @param isOverlay  receives 1 or 0
 *
 * @retval  0  success
 * @retval -1  there is no such chart
 * @retval -2  there is no such series
 */
ORVEX_API int BGR_GetSeriesOverlay(VX_HANDLE graph, int series, int *isOverlay);

/**
 * Sets whether a series is an overlay: a line over the areas, bars or columns of the other series.
 *
 * @retval  0  success
 * @retval  1  the chart has another type, so it has no overlays
 * @retval -1  there is no such series or chart
 */
ORVEX_API int BGR_SetSeriesOverlay(VX_HANDLE graph, int series, int isOverlay);

/**
 * Reads the colour of a series: of its bars, areas and symbols.
 *
 * @retval  0  success
 * @retval -1  there is no such series or chart
 */
ORVEX_API int BGR_GetSeriesColor(VX_HANDLE graph, int series, uint32_t *color);

/**
 * Sets the colour of a series: of its bars, areas and symbols; also of its line, until you call
 * BGR_SetSeriesLineColor().
 *
 * @retval  0  success
 * @retval  1  the series already has this colour
 * @retval -1  there is no such series or chart
 *
 * In a pie, each slice has a colour of its own: see BGR_SetItemColor(). If bars have sides, also set their colour with
 * BGR_SetSeriesShadeColor().
 */
ORVEX_API int BGR_SetSeriesColor(VX_HANDLE graph, int series, uint32_t color);

/** Reads the colour of the outlines and the hatch of a series; see BGR_GetSeriesColor(). */
ORVEX_API int BGR_GetSeriesBkColor(VX_HANDLE graph, int series, uint32_t *color);

/** Sets the colour of the outlines and the hatch of a series; see BGR_SetSeriesColor(). */
ORVEX_API int BGR_SetSeriesBkColor(VX_HANDLE graph, int series, uint32_t color);

/** Reads the colour of the sides of 3D bars, areas and slices; see BGR_GetSeriesColor(). */
ORVEX_API int BGR_GetSeriesShadeColor(VX_HANDLE graph, int series, uint32_t *color);

/** Sets the colour of the sides of 3D bars, areas and slices; see BGR_SetSeriesColor(). */
ORVEX_API int BGR_SetSeriesShadeColor(VX_HANDLE graph, int series, uint32_t color);

/**
 * Reads the colour of the line of a series.
 *
 * @retval  0  success
 * @retval -1  there is no such chart
 * @retval -2  there is no such series
 */
ORVEX_API int BGR_GetSeriesLineColor(VX_HANDLE graph, int series, uint32_t *color);

/** Sets the colour of the line of a series; see BGR_SetSeriesColor(). */
ORVEX_API int BGR_SetSeriesLineColor(VX_HANDLE graph, int series, uint32_t color);

/** Reads the hatch of a series; see BGR_SetSeriesFill() and BGR_GetSeriesColor(). */
ORVEX_API int BGR_GetSeriesFill(VX_HANDLE graph, int series, int *pattern);

/**
 * Sets the hatch of a series. The codes are those of BGR_SetSeriesColor().
 *
 * @param pattern  0 none, 1 horizontal lines, 2 vertical lines, 3 falling lines, 4 rising lines, 5 a grid, 6 a diagonal
 *                 grid
 *
 * The lines have the colour of BGR_SetSeriesBkColor(). The areas of VX_GRAPH_AREA have no hatch, only their legend.
 */
ORVEX_API int BGR_SetSeriesFill(VX_HANDLE graph, int series, int pattern);

/** Reads the style of the line of a series, without its width; see BGR_GetSeriesLineTypeEx(). */
ORVEX_API int BGR_GetSeriesLineType(VX_HANDLE graph, int series, int *style);

/** Sets the line of a series; see BGR_SetSeriesLineTypeEx(). `line` is the style plus 256 times the width. */
ORVEX_API int BGR_SetSeriesLineType(VX_HANDLE graph, int series, int line);

/** Reads the style and the width of the line of a series. The codes are those of BGR_GetSeriesLineColor(). */
ORVEX_API int BGR_GetSeriesLineTypeEx(VX_HANDLE graph, int series, int *style, int *width);

/**
 * Sets the line of a series, in a flat line chart or a scatter chart, or of an overlay.
 *
 * @param style  0 solid, 1 dashes, 2 dots, 3 dash-dot, 4 dash-dot-dot, 5 none
 * @param width  in pixels of a screen; 0 for a thin line
 *
 * @retval  0  success
 * @retval -1  there is no such series or chart
 */
ORVEX_API int BGR_SetSeriesLineTypeEx(VX_HANDLE graph, int series, int style, int width);

/** Reads the symbol of a series; see BGR_SetSeriesBitmapEnum(). The codes are those of BGR_GetSeriesLineColor(). */
ORVEX_API int BGR_GetSeriesBitmapEnum(VX_HANDLE graph, int series, int *symbol);

/**
 * Sets the symbol that marks the items of a series, in a flat line chart or a scatter chart, or of an overlay.
 *
 * @param symbol  0 none, 1 to 13 for a symbol
 *
 * @retval  0  success
 * @retval -1  there is no such series or chart
 * @retval -2  there is no such symbol; the items have none now
 */
ORVEX_API int BGR_SetSeriesBitmapEnum(VX_HANDLE graph, int series, int symbol);

/** Returns the number of items of a series, including null and missing ones; -1 if there is no such series or chart. */
ORVEX_API int BGR_GetItemCount(VX_HANDLE graph, int series);

/**
 * Inserts a number into a series. For a scatter chart, use BGR_InsertItemDouble().
 *
 * @param position  where it is inserted, or 0 for the end. If you name a category, this is the position at which a new
 *                  category is inserted, and it only counts after BGR_SetCategorySort(chart, 0).
 * @param category  the name of its category, which is inserted if it does not exist. If the series already has an item
 *                  there, that item gets the new value. If it is NULL or empty, the item belongs to the category with
 *                  the same position, which you can insert later.
 *
 * @return the position of the item
 * @retval -1  it is a scatter chart, the position is below 0 or above 1,000,000, or there is no such series or chart
 *
 * If you insert an item before others without naming a category, the others of this series move to the next categories.
 */
ORVEX_API int BGR_InsertItem(VX_HANDLE graph, int series, int position, double value, const char16_t *category);

/**
 * Changes an item; see BGR_InsertItem().
 *
 * @param position  the item, counted from 1
 * @param category  NULL, or the name of a category. If it exists, its item is changed instead. Otherwise, the category
 *                  at this position gets this name.
 *
 * @retval  0  success
 * @retval -1  it is a scatter chart, the position is not valid, or there is no such series or chart
 */
ORVEX_API int BGR_SetItem(VX_HANDLE graph, int series, int position, double value, const char16_t *category);

/**
 * Inserts an item into a scatter chart.
 *
 *     double point[] = {2.5, 10}; // x and y
 *     BGR_InsertItemDouble(chart, series, 0, point, 2);
 *
 * @param position  0 for the end
 * @param numbers   x and y
 * @param count     2
 *
 * @return the position of the item
 * @retval -1  the position is below 0, a number is not finite, or there is no such series or chart
 * @retval -2  the count is neither 2 nor 3
 * @retval -3  the count is 3
 */
ORVEX_API int BGR_InsertItemDouble(VX_HANDLE graph, int series, int position, const double *numbers, int count);

/**
 * Changes an item of a scatter chart; see BGR_InsertItemDouble().
 *
 * @retval  0  success
 * @retval -1  the position is not above 0, a number is not finite, or there is no such series or chart
 * @retval -2  the count is neither 2 nor 3. A third number has no effect.
 */
ORVEX_API int BGR_SetItemDouble(VX_HANDLE graph, int series, int position, const double *numbers, int count);

/**
 * Inserts an item whose category and value may be of any type.
 *
 *     VX_CALL_VALUE values[] = {{.kind = VX_CALL_DATETIME, .datetime = day}, {.kind = VX_CALL_NUMBER, .number = 30}};
 *     BGR_InsertItemObData(chart, series, 0, values, 2);
 *
 * @param position  as in BGR_InsertItem()
 * @param values    the category and the value, or only the value; x and y for a scatter chart
 * @param count     2 or 1
 *
 * @return the position of the item
 * @retval  0  A value is null. Nothing was inserted, but the item at this position, if there is one, is null now.
 * @retval -1  the position is below 0, or is 0 and a value is null; or there is no such series or chart
 * @retval -2  `values` is NULL, or the count is neither 1 nor 2
 * @retval -3  the first value cannot be in a chart, such as a handle
 * @retval -4  the second value cannot be in a chart
 * @retval -5  the chart does not take values of this type
 *
 * If the category or the value has another type than before, the chart takes over the new type, and all old items are
 * removed. To prevent this, call BGR_SetAllowDataTypeChange(chart, 0): such values are then refused with -5.
 */
ORVEX_API int BGR_InsertItemObData(VX_HANDLE graph, int series, int position, const VX_CALL_VALUE *values, int count);

/**
 * Changes the item at a position, or that of the category which you name; see BGR_InsertItemObData().
 *
 * @retval  0  Success. If a value is null, the item at the position is null now, even if you name another category.
 */
ORVEX_API int BGR_SetItemObData(VX_HANDLE graph, int series, int position, const VX_CALL_VALUE *values, int count);

/**
 * Makes an item null. It keeps its position, but the chart does not show it.
 *
 * @retval  0  success; also if there is no item at this position
 * @retval -1  the position is not above 0, or there is no such series or chart
 */
ORVEX_API int BGR_SetItemNull(VX_HANDLE graph, int series, int item);

/**
 * Removes an item. The later items of the series move up, so they belong to the previous categories from now on.
 *
 * To keep them in their categories, call BGR_SetItemNull() instead, or BGR_DeleteCategory().
 *
 * @retval  0  success
 * @retval -1  there is no such item, series or chart
 */
ORVEX_API int BGR_DeleteItem(VX_HANDLE graph, int series, int item);

/** Returns 1 if an item is null or missing, 0 if it has a value, -1 if there is no such chart. */
ORVEX_API int BGR_ItemIsNull(VX_HANDLE graph, int series, int item);

/**
 * Returns a part of an item as a number.
 *
 * @param part  0 for the category, or x in a scatter chart; 1 for the value; 2 for the series
 *
 * @return the number; for a text, a date or a time the position of the item; for the series its position; 0 if the item
 * is null or missing, or was inserted without a category
 */
ORVEX_API double BGR_GetItemNumber(VX_HANDLE graph, int series, int item, int part);

/**
 * Returns the name of an item's category (part 0) or series (part 2).
 *
 * @return the text; NULL for the value (part 1), or if there is no such item
 */
ORVEX_API const char16_t *BGR_GetItemString(VX_HANDLE graph, int series, int item, int part);

/**
 * Reads the category (part 0) or the value (part 1) of an item as a date, a time, or both.
 *
 * @retval  0  success
 * @retval -1  it is not a date or time, or there is no such item, series or chart
 */
ORVEX_API int BGR_GetItemDateTime(VX_HANDLE graph, int series, int item, int part, VX_DATETIME *moment);

/**
 * Reads the colour of an item: that of its series, unless it has its own. The slices of a pie have different colours.
 *
 * @retval  0  success
 * @retval -1  there is no such item, series or chart
 */
ORVEX_API int BGR_GetItemColor(VX_HANDLE graph, int series, int item, uint32_t *color);

/**
 * Sets the colour of an item: of its bar, slice or symbol; also of the line that leads to it, until you call
 * BGR_SetItemLineColor().
 *
 * @retval  0  success
 * @retval  1  the item already has this colour
 * @retval -1  there is no such item, series or chart
 *
 * From now on the item keeps all its colours and its hatch, even if those of its series change.
 *
 * In a pie, do not use the colour that BGR_GetSeriesColor() reads: the slice would keep its usual colours.
 */
ORVEX_API int BGR_SetItemColor(VX_HANDLE graph, int series, int item, uint32_t color);

/** Reads the colour of the outline and the hatch of an item; see BGR_GetItemColor(). */
ORVEX_API int BGR_GetItemBkColor(VX_HANDLE graph, int series, int item, uint32_t *color);

/** Sets the colour of the outline and the hatch of an item; see BGR_SetItemColor(). */
ORVEX_API int BGR_SetItemBkColor(VX_HANDLE graph, int series, int item, uint32_t color);

/** Reads the colour of the sides of a 3D item; see BGR_GetItemColor(). */
ORVEX_API int BGR_GetItemShadeColor(VX_HANDLE graph, int series, int item, uint32_t *color);

/** Sets the colour of the sides of a 3D item; see BGR_SetItemColor(). */
ORVEX_API int BGR_SetItemShadeColor(VX_HANDLE graph, int series, int item, uint32_t color);

/**
 * Reads the colour of the line that leads to an item.
 *
 * @param color  receives the colour; 0 if there is no such item
 *
 * @retval  0  success; also if there is no such item
 * @retval -1  there is no such chart
 * @retval -2  there is no such series
 */
ORVEX_API int BGR_GetItemLineColor(VX_HANDLE graph, int series, int item, uint32_t *color);

/** Sets the colour of the line that leads to an item from the previous one; see BGR_SetItemColor(). */
ORVEX_API int BGR_SetItemLineColor(VX_HANDLE graph, int series, int item, uint32_t color);

/**
 * Gives an item the colours that its series has now. The line that leads to it gets the colour of BGR_SetSeriesColor(),
 * too. The hatch stays the same.
 *
 * @retval  0  success
 * @retval -1  there is no such item, series or chart
 */
ORVEX_API int BGR_ResetItemColors(VX_HANDLE graph, int series, int item);

/** Reads the hatch of an item; see BGR_SetSeriesFill() and BGR_GetItemColor(). */
ORVEX_API int BGR_GetItemFill(VX_HANDLE graph, int series, int item, int *pattern);

/** Sets the hatch of an item; see BGR_SetSeriesFill() and BGR_SetItemColor(). */
ORVEX_API int BGR_SetItemFill(VX_HANDLE graph, int series, int item, int pattern);

/** Reads the style of the line that leads to an item, without its width; see BGR_GetItemLineTypeEx(). */
ORVEX_API int BGR_GetItemLineType(VX_HANDLE graph, int series, int item, int *style);

/** Sets the line that leads to an item; see BGR_SetItemLineTypeEx(). `line` is the style plus 256 times the width. */
ORVEX_API int BGR_SetItemLineType(VX_HANDLE graph, int series, int item, int line);

/**
 * Reads the style and the width of the line that leads to an item; see BGR_SetSeriesLineTypeEx(). The codes are those
 * of BGR_GetItemLineColor().
 *
 * @param style  receives 99 if there is no such item
 */
ORVEX_API int BGR_GetItemLineTypeEx(VX_HANDLE graph, int series, int item, int *style, int *width);

/**
 * Sets the line that leads to an item from the previous one; see BGR_SetSeriesLineTypeEx(). Style 88 means the line of
 * the series.
 */
ORVEX_API int BGR_SetItemLineTypeEx(VX_HANDLE graph, int series, int item, int style, int width);

/**
 * Reads the symbol of an item; see BGR_SetSeriesBitmapEnum(). The codes are those of BGR_GetItemLineColor().
 *
 * @param symbol  receives 99 if there is no such item
 */
ORVEX_API int BGR_GetItemBitmapEnum(VX_HANDLE graph, int series, int item, int *symbol);

/** Sets the symbol of an item; see BGR_SetSeriesBitmapEnum(). 88 means the symbol of the series. */
ORVEX_API int BGR_SetItemBitmapEnum(VX_HANDLE graph, int series, int item, int symbol);

/**
 * Reads how far a slice is pulled out of its pie; see BGR_SetItemPieExplodePercent().
 *
 * @retval  0  success
 * @retval -1  there is no such item or chart
 * @retval -2  there is no such series
 */
ORVEX_API int BGR_GetItemPieExplodePercent(VX_HANDLE graph, int series, int item, int *percent);

/**
 * Pulls a slice out of its pie.
 *
 * @param percent  0 to 500, in percent of the radius
 *
 * @retval  0  success
 * @retval -1  the number is not allowed, or there is no such item, series or chart
 */
ORVEX_API int BGR_SetItemPieExplodePercent(VX_HANDLE graph, int series, int item, int percent);

/**
 * Saves the data of a chart as a file, with a row for each item that has a value: series, category and value.
 *
 * @param fileName  the file. If it is NULL or empty, the user is asked for the file, its format and its encoding.
 * @param format    1 Excel 2, 2 text with tabs, 3 CSV, 4 SYLK, 5 WKS, 6 WK1, 7 DIF, 8 dBASE II, 9 dBASE III, 10 SQL, 11
 *                  Excel 5, 12 XML, 13 Excel 8. 15 copies the data to the clipboard as a text, and needs no name.
 * @param headings  If it is negative, a row with the labels of the axes comes first.
 * @param encoding  a VX_ENCODING (orvex/save.h), for text files
 *
 * @retval  1  success; also if the user has cancelled
 * @retval -1  The file cannot be written, or there is no such format or chart. Or the name is missing, and the user
 *             cannot be asked, because there is no display or the window of the chart is hidden.
 */
ORVEX_API int BGR_SaveAs(VX_HANDLE graph, const char16_t *fileName, int format, int headings, int encoding);

/** What BGR_Import() reads. */
typedef struct VX_GRAPH_IMPORT {
    const char16_t *source; /**< the name of the file, or the text itself */
    int format;             /**< VX_IMPORT_BY_ENDING, or others of orvex/import.h */
    int firstRow, lastRow;  /**< counted from 1; 0 for all rows */
    int firstColumn;        /**< the column with the names of the series; 0 for the first one */
} VX_GRAPH_IMPORT;

/**
 * Adds data to a chart, from a file, a text or the clipboard. Each row has three columns: series, category and value.
 *
 *     VX_GRAPH_IMPORT request = {.source = u"stock.csv", .format = VX_IMPORT_BY_ENDING};
 *     int rows = BGR_Import(chart, &request);
 *
 * @return the number of rows
 * @retval  -1  there is no such chart, the source is empty, or it has fewer rows than `firstRow`
 * @retval  -2  the source cannot be read, or the chart does not take a value; the rows before it stay in the chart
 * @retval  -3  there is no such format, or the last row is before the first
 * @retval  -4  a series would get more than 1,000,000 items; the rows before it stay in the chart
 * @retval  -5  there is no such dBASE file
 * @retval  -7  the file is damaged
 * @retval  -8  the name of the file has another ending than .txt, .csv, .dbf or .xml
 * @retval -10  it is not a dBASE file
 * @retval -11  it is not an XML file, or there is none
 *
 * Set the types first, with BGR_SetCategoryDataType() and BGR_SetValueDataType(), unless the categories are texts and
 * the values numbers.
 */
ORVEX_API int BGR_Import(VX_HANDLE graph, const VX_GRAPH_IMPORT *request);

/**
 * Saves a chart of a report as a PDF file, on a page of its size.
 *
 * @param object  the name of the graph object, in any letter case
 *
 * @retval  0  success
 * @retval -1  there is no such report or object, the file cannot be written, or the chart has no size yet
 *
 * A chart that fills its report, as with type=graph in vxSyntaxFromSQL() (orvex/syntax.h), only has a size after the
 * report has been shown in a window or painted. So call vxPaintDC() (orvex/paint.h) first. vxOpSaveAs() (orvex/save.h)
 * does not need this.
 *
 * If the object is shown several times, such as in each row, this is the chart for the first row.
 */
ORVEX_API int vxGraphSaveAsPdf(VX_HANDLE report, const char16_t *object, const char16_t *fileName);

/**
 * Does nothing.
 *
 * @return 0
 */
ORVEX_API int BGR_DumpStorage(VX_HANDLE graph, int argument);

/** Does nothing. Returns 0. */
ORVEX_API int BGR_ForceNoCoprocessor(int argument);

#endif
