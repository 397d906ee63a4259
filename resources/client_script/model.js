The client object of a report: its rows, columns and objects, what people do with them, and what goes back to the server.

The page creates one HTVX_OrvexClass, and in it
    rows[r]     a HTVX_RowClass for each row shown, from 0
    cols[c]     a HTVX_ColumnClass for each column, from 1
    gobs.name   a HTVX_ColumnGob or HTVX_ComputeGob for each object that shows a value

With client events, functions of the page's author are called when they are there. They are named after the client
object and the event, as htmlvx_ItemChanged(row, column, text), and answer 1 to refuse. For ItemError that means without a
message; 2, or 3 there, brings the old value back and lets people go on.

#s CommonClass
// What an expression is computed for: a row of the report, and the text that is being checked.
function HTVX_ExprContext(vx, row, text) {
    this.vx = vx;
    this.row = row;
    this.currentText = text == null ? null : text;
}

// Entry 0 tells about the row, the others are its values. The id is the key by which the server finds it.
function HTVX_RowClass(id, itemStatus) {
    this[0] = { id: id, itemStatus: itemStatus, modified: [], original: [] }; // 1 modified, 2 new, 3 both
    for (var i = 2; i < arguments.length; i++) this[i - 1] = this[0].original[i - 1] = arguments[i];
}

function HTVX_ColumnClass(number, name, parse, isType, validate, validateMsg, compute, displayObject) {
    this.number = number;
    this.name = name;
    this.parse = parse;
    this.isType = isType;
    this.isText = typeof VX_IsString != "undefined" && isType == VX_IsString;
    this.validate = validate;
    this.validateMsg = validateMsg;
    this.compute = compute;
    this.displayObject = displayObject;
    this.displayValue = []; // of its code table
    this.dataValue = [];
    this.dependents = [];
}
HTVX_ColumnClass.prototype.addDepend = function (dependent) {
    this.dependents[this.dependents.length] = dependent;
};

// Objects that show the changed value, or compute theirs from it.
function HTVX_DependColumn(gob) {
    this.gob = gob;
}
function HTVX_DependCompute(gob) {
    this.gob = gob;
}
HTVX_DependColumn.prototype.update = HTVX_DependCompute.prototype.update = function (vx, row) {
    var gob = this.gob;
    function show(row) {
        vx.showValue(gob, row, gob.compute(new HTVX_ExprContext(vx, row)));
    }
    if (gob.region == 4) return; // a group has no row of its own here: it stays as the server wrote it
    vx.readsOtherRows = false;
    show(gob.region == 0 ? row : gob.region == 1 ? vx.firstRow : vx.lastRow);
    for (var other = 0; vx.readsOtherRows && gob.region == 0 && other < vx.rows.length; other++)
        if (other != row && vx.rows[other]) show(other);
};

function HTVX_ColumnGob(name, column, region, required, nilIsNull, focusRectangle, calendar, format,
                        displayFormat, editFormat) {
    this.name = name;
    this.column = column;
    this.region = region; // 0 stands once in each row
    this.required = required;
    this.nilIsNull = nilIsNull;
    this.focusRectangle = focusRectangle;
    this.calendar = calendar;
    this.format = format;
    this.displayFormat = displayFormat;
    this.editFormat = editFormat;
}
// How texts are read that people type into it, and what does not fit: a length, decimal places, letters of one case.
HTVX_ColumnGob.prototype.rules = { read: null, format: null, isMask: false, isWhole: false, length: 0, places: -1,
    letterCase: 0 };
HTVX_ColumnGob.prototype.compute = function (exprCtx) {
    var row = exprCtx.vx.rows[exprCtx.row];
    return row ? row[this.column] : null;
};

function HTVX_ComputeGob(name, region, expression, format, displayFormat) {
    this.name = name;
    this.region = region;
    this.expression = expression;
    this.format = format;
    this.displayFormat = displayFormat;
    this.isComputed = false;
}
// A field that is met while it is being computed is null, and so is what is no number or no day of the calendar.
HTVX_ComputeGob.prototype.compute = function (exprCtx) {
    if (this.isComputed || !exprCtx.vx.rows[exprCtx.row]) return null;
    this.isComputed = true;
    var value = this.expression(exprCtx);
    this.isComputed = false;
    if (typeof value == "number" && !isFinite(value)) return null;
    return value != null && value.isReal && !value.isReal() ? null : value;
};

function HTVX_OrvexClass(name, submitForm, actionField, contextField) {
    this.name = name;
    this.submitForm = submitForm;
    this.actionField = actionField;
    this.contextField = contextField;
    this.context = ""; // the state of the server when it made the page
    this.dataFormName = "";
    this.namePrefix = ""; // of controls
    this.navLayerForms = [];
    this.rows = [];
    this.cols = [];
    this.gobs = {};
    this.rowCount = this.deletedCount = this.filteredCount = this.modifiedCount = 0;
    this.comparedColumns = []; // with what somebody else may have stored since
    this.sortString = "";
    this.newSort = null;
    this.firstRow = 0;
    this.lastRow = -1;
    this.currPage = this.pageCount = 1;
    this.rowHeight = 0;
    this.currentRow = this.currentCol = -1;
    this.control = null; // that has the focus, and its object
    this.gob = null;
    this.isChanged = false; // by typing, and not accepted yet
    this.isRefused = false; // and people know it
    this.waiting = []; // what was filled in, and cannot be accepted yet
    this.isTypedAnew = false; // nothing is left of the text that was there,
    this.correctedText = null; // or people changed a part of this one
    this.readsOtherRows = false;
    this.places = null; // of rows that people have sorted, by their number
    this.toldClick = null;
}
HTVX_OrvexClass.isNav4 = typeof document != "undefined" && !!document.layers;

// Rows

// For expressions, whose row may not be there.
HTVX_OrvexClass.prototype.rowAt = function (row) {
    this.readsOtherRows = true;
    return this.rows[row] || new HTVX_RowClass("", 0);
};

// Of the context's row, or the one that a number counts from 1.
HTVX_OrvexClass.prototype.isRowModified = function (exprCtx, number) {
    return this.rowAt(number == null ? exprCtx.row : number - 1)[0].itemStatus % 2 == 1;
};

HTVX_OrvexClass.prototype.isRowNew = function (exprCtx, number) {
    return this.rowAt(number == null ? exprCtx.row : number - 1)[0].itemStatus >= 2;
};

HTVX_OrvexClass.prototype.setItem = function (row, column, value) {
    var header = this.rows[row][0];
    if (header.itemStatus % 2 == 0) {
        header.itemStatus++;
        this.modifiedCount++;
    }
    header.modified[column] = true;
    this.rows[row][column] = value;
    var dependents = this.cols[column].dependents;
    for (var i = 0; i < dependents.length; i++) dependents[i].update(this, row);
};

// Elements

// Pages that are documents do not have their forms as members.
function VX_ElementNamed(name) {
    if (!document.getElementsByName) return document[name] || null;
    return document.getElementsByName(name)[0] || null;
}

// The control of an object for a row, or all radio buttons of one. Null when the page has none.
HTVX_OrvexClass.prototype.controlOf = function (gob, row) {
    var name = this.namePrefix + gob.name;
    if (gob.region == 0) name += "_" + (this.bXMLWeb ? this.placeOf(row) : row);
    // Where the browser assembles the page, its form may be a new one.
    var forms = [VX_ElementNamed(this.dataFormName)].concat(this.navLayerForms);
    for (var i = 0; i < forms.length; i++) {
        var elements = forms[i] && forms[i].elements;
        if (elements && (elements[name] || elements[this.name + "_" + name]))
            return elements[name] || elements[this.name + "_" + name];
    }
    return typeof document != "undefined" && document.getElementsByName ? VX_ElementNamed(name) : null;
};

// Where the browser makes the page, rows are called by their place on it, which changes when it sorts them.
HTVX_OrvexClass.prototype.placeOf = function (row) {
    return this.places ? this.places[row] : row - this.firstRow;
};

// The page was made anew from the data that came with it.
HTVX_OrvexClass.prototype.showChanges = function () {
    for (var row = 0; row < this.rows.length; row++)
        for (var column = 1; this.rows[row] && column < this.cols.length; column++)
            if (this.rows[row][0].modified[column])
                for (var i = 0; i < this.cols[column].dependents.length; i++)
                    this.cols[column].dependents[i].update(this, row);
};

HTVX_OrvexClass.prototype.textOf = function (gob, row, value, format) {
    var read = gob.rules && format == gob.rules.format ? gob.rules.read : null;
    var write = (read && read.write) || gob.format;
    if (typeof format == "function") format = format(new HTVX_ExprContext(this, row, null));
    VX_FormatColour = null;
    if (gob.compute && value != null && value.year != null && value.hour == null && typeof format == "string" &&
        format.toLowerCase() == "[shortdate] [time]") format = "[shortdate]"; // the usual one, for a day alone
    var text = write && format != null ? write(format, value, this.cols[gob.column]) : VX_GeneralText(value);
    return text == null ? "" : text;
};

HTVX_OrvexClass.prototype.showValue = function (gob, row, value) {
    var control = this.controlOf(gob, row);
    if (control) this.showIn(control, gob, row, value);
};

HTVX_OrvexClass.prototype.showIn = function (control, gob, row, value) {
    if (control.options) {
        if (gob.list && gob.listHolder != control) this.addEntry(control, gob, value);
        for (var i = 0; i < control.options.length; i++)
            if (VX_IsSame(this.valueOf(gob, control.options[i].value), value)) control.selectedIndex = i;
    } else if (control.type == null && control.length) { // radio buttons, or a column that is shown twice
        for (var k = 0; k < control.length; k++) this.showIn(control[k], gob, row, value);
    } else if (control.type == "radio" || control.type == "checkbox") {
        control.checked = VX_IsSame(this.valueOf(gob, control.value), value);
    } else {
        var text = this.textOf(gob, row, value, gob.displayFormat);
        control.value = gob.expression && control.type == "text" ? text.replace(/\r\n?|\n/g, " ") : text;
        if (control.style && VX_FormatColour != null) control.style.color = VX_FormatColour;
    }
};

HTVX_OrvexClass.prototype.valueOf = function (gob, text) {
    var col = this.cols[gob.column];
    if (VX_IsNullWord(text) || (text === "" && !col.isText)) return null;
    return col.parse ? col.parse(text) : text;
};

// What a list has as the value of an entry that stands for none.
function VX_IsNullWord(text) {
    return text.toLowerCase() == "null!";
}

// Dates are equal when they say the same.
function VX_IsSame(a, b) {
    if (a == null || b == null) return a == b;
    return a.plainText && b.plainText ? a.plainText() == b.plainText() : a === b;
}

// Events

HTVX_OrvexClass.prototype.tell = function (event, first, second, third) {
#ifdef CLIENTEVENTS
    var handler = typeof window == "undefined" ? null : window[this.name + "_" + event];
    if (typeof handler == "function") return handler(first, second, third);
#endif
    return 0;
};

// A click in an element is one in all that hold it, too: the innermost tells of it.
HTVX_OrvexClass.prototype.isNewClick = function () {
    var event = typeof window == "undefined" ? null : window.event, isNew = !event || event != this.toldClick;
    this.toldClick = event;
    return isNew;
};

HTVX_OrvexClass.prototype.clicked = function (control, row, name, region) {
    return !this.isNewClick() || this.tell("Clicked", row + 1, name, region) != 1;
};

HTVX_OrvexClass.prototype.buttonPress = function (control, row, name, region, action) {
    this.isNewClick();
    if (this.tell("ButtonClicking", row + 1, name) == 1) return false;
    if (region == 0 && row >= 0) this.currentRow = row;
    if (action != "") this.performAction(action);
    this.tell("ButtonClicked", row + 1, name);
    return false;
};

// Pages that take input say more about these.
HTVX_OrvexClass.prototype.takeWaiting = HTVX_OrvexClass.prototype.isComplete = function () {
    return true;
};

HTVX_OrvexClass.prototype.showCalendar = function (control) {
    if (typeof VX_ShowCalendar != "undefined" && control == this.control) VX_ShowCalendar(this, control);
};

// What goes back to the server

// Asks the server for an action, which answers with another page.
// One request at a time: what the first one stores, a second click must not store again. Nothing tells the page when its
// answer is a file, or when somebody stops the loading, so after a while it takes clicks again. What is typed meanwhile would
// be lost where another page is sure to come, so nobody can. Sites also have actions of their own, which answer with files.
HTVX_OrvexClass.prototype.performAction = function (action) {
    var patience = 10000, now = new Date().getTime(), fields = VX_ElementNamed(this.dataFormName) || {};
    if (this.sentAt && now - this.sentAt >= 0 && now - this.sentAt < patience) return false;
    if (this.context == "" && action != "Retrieve") return false; // it needs nothing of the page, or of a report within one
    if (!this.takeWaiting() || (action == "Update" && !this.isComplete())) return false;
    var context = this.fullContext(action);
    if (this.b4GLWeb) return this.tell("Action", action, context) != 1; // the page around the report sends it
    this.actionField.value = action;
    this.contextField.value = context;
    this.sentAt = now;
    var page = this;
    function goOn() {
        page.sentAt = 0;
        fields.inert = false;
    }
    if (window.addEventListener) window.addEventListener("pageshow", goOn); // somebody came back to it
    this.submitForm.submit();
    fields.inert = /^(Update|Retrieve|Sort|Page\w+|\w+Row)\b/i.test(action); // the server knows them in any case
    setTimeout(goOn, patience);
    return true;
};

// The state that the server wrote into the page, and what changed since. An action for a row names it by its key: on the
// server it may stand elsewhere by now.
HTVX_OrvexClass.prototype.fullContext = function (action) {
    var entries = "", turns = "", isForRow = action == "DeleteRow" || action == "InsertRow";
    for (var row = 0; row < this.rows.length; row++) {
        if (!this.rows[row]) continue;
        var changes = this.changesOf(row);
        entries += changes;
        turns += this.turnOf(row, changes);
    }
    if (this.currentRow >= 0 && this.rows[this.currentRow])
        entries += "(Row " + this.currentRow + (isForRow ? " (" + this.rows[this.currentRow][0].id + ")" : "") +
            (action == "DeleteRow" ? this.seenIn(this.currentRow) : "") + ")(CurrentRow " + this.currentRow + ")";
    if (this.currentCol > 0) entries += "(CurrentCol " + this.currentCol + ")";
    if (this.newSort != null) entries += "(SortString '" + VX_StateText(this.newSort) + "')";
    return this.context + " (" + entries + VX_Visitor() + ")" + turns;
};

// People go back to enter the next one in the same new row, which may be like one that they entered there before. As long as
// nobody types something else it is still the one that was sent. Browsers make the answer to a form anew then, with an empty
// row: what is typed there is another one, too, unless the tab got no answer to the first.
HTVX_OrvexClass.prototype.turnOf = function (row, changes) {
    var header = this.rows[row][0], page = "vx" + this.context.slice(-20); // no other page ends like this
    if (header.itemStatus < 2 || changes == "") return "";
    var last = +VX_KeptInTab(page) || 0;
    if (!header.sent) header.turn = last;
    else if (header.sent != changes && ++header.turn > last) VX_KeptInTab(page, header.turn);
    header.sent = changes;
    VX_KeptInTab("vxAsked", page);
    return header.turn > 0 ? "(" + row + " " + header.turn + ")" : "";
};

// Only the next page can tell that there was an answer. One that is there because people went back is none.
function VX_CountAnswer() {
    var asked = VX_KeptInTab("vxAsked"), isBack = typeof performance != "undefined" && (performance.navigation || {}).type == 2;
    if (asked && !isBack) VX_KeptInTab(asked, (+VX_KeptInTab(asked) || 0) + 1);
}
VX_CountAnswer();

// A site may give the same page to many people, and each of them enters rows of her own. Only browsers can tell who is who.
function VX_Visitor() {
    var visitor = VX_KeptInTab("vxVisitor") || VX_KeptInTab("vxVisitor", "p" + Math.random().toString(36).substring(2));
    return visitor ? "(" + visitor + ")" : "";
}

// Some browsers keep nothing.
function VX_KeptInTab(name, value) {
    try {
        if (value) sessionStorage[name] = value;
        return sessionStorage[name];
    } catch (ignored) {
        return null;
    }
}

HTVX_OrvexClass.prototype.changesOf = function (row) {
    var values = this.rows[row], modified = values[0].modified, items = "";
    for (var column = 1; column < modified.length; column++)
        if (modified[column]) items += VX_StateItem(column, values[column]);
    return items == "" ? "" : "(ModifyRow " + row + " " + values[0].id + " (" + items + ")" + this.seenIn(row) + ")";
};

// What the database held when the page was made.
HTVX_OrvexClass.prototype.seenIn = function (row) {
    var header = this.rows[row][0], items = "";
    for (var i = 0; header.itemStatus < 2 && i < this.comparedColumns.length; i++)
        items += VX_StateItem(this.comparedColumns[i], header.original[this.comparedColumns[i]]);
    return items == "" ? "" : " (" + items + ")";
};

function VX_StateItem(column, value) {
    if (value == null) return "(" + column + " 1 )";
    return "(" + column + " 0 '" + VX_StateText(value.plainText ? value.plainText() : String(value)) + "')";
}

function VX_StateText(text) {
    var result = "";
    for (var i = 0; i < text.length; i++) {
        var c = text.charAt(i), place = "\n\r\"'~".indexOf(c);
        result += place < 0 ? c : "~" + "nr\"'~".charAt(place);
    }
    return result;
}

#ifdef CLIENTSCRIPTABLE
// For scripts of the page's author. Rows and columns count from 1; a column may also be named.

HTVX_OrvexClass.prototype.columnNumber = function (column) {
    for (var i = 1; i < this.cols.length; i++)
        if (i == column || this.cols[i].name == String(column).toLowerCase()) return i;
    return 0;
};

HTVX_OrvexClass.prototype.GetItem = function (row, column) {
    var value = this.rowAt(row - 1)[this.columnNumber(column)];
    return value == null ? null : value;
};

HTVX_OrvexClass.prototype.SetItem = function (row, column, value) {
    var number = this.columnNumber(column);
    if (number == 0 || !this.rows[row - 1]) return -1;
    this.setItem(row - 1, number, value);
    return 1;
};

HTVX_OrvexClass.prototype.Sort = function (criteria) {
    this.newSort = criteria;
    return this.performAction("Sort") ? 1 : -1;
};
#endif
#es CommonClass

#s VX_ShowCodeTableDisplayValue
function VX_ShowCodeTableDisplayValue(format, value, col) {
    for (var i = 0; i < col.dataValue.length; i++)
        if (value != null && VX_IsSame(col.parse(col.dataValue[i]), value)) return col.displayValue[i];
    return VX_GeneralText(value);
}

function VX_DataValueOf(col, text) {
    for (var i = 0; i < col.displayValue.length; i++)
        if (col.displayValue[i] == text) return col.dataValue[i];
    return text;
}

function VX_IsValidDisplayOrDataValue(col, text) {
    for (var i = 0; i < col.displayValue.length; i++)
        if (col.displayValue[i] == text || col.dataValue[i] == text) return true;
    return false;
}
#es VX_ShowCodeTableDisplayValue
