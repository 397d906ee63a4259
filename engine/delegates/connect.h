// What the rooms below ask about a report that people see and edit (their delegates.h), answered in one place.
//
//     edit.cpp         the current item: for expressions, rows, items, painting and the window
//     window.cpp       the window: for events, the database and print jobs
//     properties.cpp   both: for Describe and Modify
//     documents.cpp    the report as a page or document: for Describe
//
// What a room knows by itself it answers itself: rows have the aggregates, the layout has the pages.
#pragma once

struct VX_INSTANCE;

// To be called for every new report, before its rows are shown or changed.
void connectDelegates(VX_INSTANCE& instance);

// Before it gets a window: Describe and Modify see that, and change what it shows.
void showPropertiesInWindow(VX_INSTANCE& instance);

// Steps of these
void connectEditDelegates(VX_INSTANCE& instance);
void connectWindowDelegates(VX_INSTANCE& instance);  // once it is there
void connectExportDelegates();                       // for all reports
