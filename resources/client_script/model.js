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
    this.readsOtherRows = false;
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

// The control of an object for a row, or all radio buttons of one. Null when the page has none.
HTVX_OrvexClass.prototype.controlOf = function (gob, row) {
    var name = this.namePrefix + gob.name;
    if (gob.region == 0) name += "_" + (this.bXMLWeb ? this.placeOf(row) : row);
    // Where the browser assembles the page, its form may be a new one.
    var forms = [document[this.dataFormName]].concat(this.navLayerForms);
    for (var i = 0; i < forms.length; i++) {
        var elements = forms[i] && forms[i].elements;
        if (elements && (elements[name] || elements[this.name + "_" + name]))
            return elements[name] || elements[this.name + "_" + name];
    }
    var found = typeof document != "undefined" && document.getElementsByName ? document.getElementsByName(name) : [];
    return found.length > 0 ? found[0] : null;
};

// Where the browser sorts, rows are called by their place on the page. The element of a row has both numbers.
HTVX_OrvexClass.prototype.placeOf = function (row) {
    var band = document.getElementById ? document.getElementById(this.name + "_detail_" + row) : null;
    var place = band && this.sortCol ? /_(\d+)$$/.exec(band.className) : null;
    return place ? parseInt(place[1], 10) : row - this.firstRow;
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
    var text = write && format != null ? write(format, value, this.cols[gob.column]) : VX_GeneralText(value);
    return text == null ? "" : text;
};

HTVX_OrvexClass.prototype.showValue = function (gob, row, value) {
    var control = this.controlOf(gob, row);
    if (control) this.showIn(control, gob, row, value);
};

HTVX_OrvexClass.prototype.showIn = function (control, gob, row, value) {
    if (control.options) {
        for (var i = 0; i < control.options.length; i++)
            if (VX_IsSame(this.valueOf(gob, control.options[i].value), value)) control.selectedIndex = i;
    } else if (control.type == null && control.length) { // radio buttons, or a column that is shown twice
        for (var k = 0; k < control.length; k++) this.showIn(control[k], gob, row, value);
    } else if (control.type == "radio" || control.type == "checkbox") {
        control.checked = VX_IsSame(this.valueOf(gob, control.value), value);
    } else {
        control.value = this.textOf(gob, row, value, gob.displayFormat);
        if (control.style && VX_FormatColour != null) control.style.color = VX_FormatColour;
    }
};

HTVX_OrvexClass.prototype.valueOf = function (gob, text) {
    var col = this.cols[gob.column];
    return text === "" && !col.isText ? null : col.parse ? col.parse(text) : text;
};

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

HTVX_OrvexClass.prototype.acceptText = function () {
    return true;
};

#ifdef INPUTFORM
HTVX_OrvexClass.prototype.itemFocus = function (control, row, name, selects) {
    if (control == this.control) this.isRefused = false;
    if (control == this.control || !this.acceptText()) return;
    var gob = this.gobs[name];
    if (!gob || !this.rows[row]) return;
    var isOtherRow = row != this.currentRow, isOtherItem = isOtherRow || gob.column != this.currentCol;
    this.control = control;
    this.gob = gob;
    this.currentRow = row;
    this.currentCol = gob.column;
    if (this.isTyped(control) && gob.editFormat != gob.displayFormat)
        control.value = this.textOf(gob, row, this.rows[row][gob.column], gob.editFormat);
    if (selects && control.select) control.select();
    if (isOtherRow) this.tell("RowFocusChanged", row + 1);
    if (isOtherItem) this.tell("ItemFocusChanged", row + 1, this.cols[gob.column].name);
};

HTVX_OrvexClass.prototype.isTyped = function (control) {
    return !control.options && control.type != "radio" && control.type != "checkbox";
};

HTVX_OrvexClass.prototype.itemChange = function (control) {
    if (control != this.control) return;
    this.isChanged = true;
    this.isRefused = false;
};

HTVX_OrvexClass.prototype.itemBlur = function (control) {
    if (control != this.control) return;
    if (!this.acceptText()) return;
    if (this.isTyped(control)) this.showValue(this.gob, this.currentRow, this.rows[this.currentRow][this.gob.column]);
    this.control = null;
};

// Letters of one case: 1 upper, 2 lower.
HTVX_OrvexClass.prototype.itemKeyPress = function (control, event, letterCase) {
    this.itemChange(control);
    if (letterCase != 1 && letterCase != 2) return true;
    control.onkeyup = function () {
        var text = VX_LettersOf(control.value, letterCase), caret = control.selectionStart;
        if (text == control.value) return;
        control.value = text;
        if (control.setSelectionRange) control.setSelectionRange(caret, caret); // it would go to the end
    };
    return true;
};

// Letter by letter: some would become two.
function VX_LettersOf(text, letterCase) {
    var result = "";
    for (var i = 0; i < text.length; i++) {
        var c = text.charAt(i), other = letterCase == 1 ? c.toUpperCase() : letterCase == 2 ? c.toLowerCase() : c;
        result += other.length == 1 ? other : c;
    }
    return result;
}

// Not every browser gives the focus to what people choose from by mouse.
HTVX_OrvexClass.prototype.itemChoose = function (control, row, name, text) {
    this.itemFocus(control, row, name);
    if (this.control != control) return;
    this.itemChange(control);
    this.acceptText(text);
};

HTVX_OrvexClass.prototype.itemCheck = function (control, row, name, on, off) {
    this.itemChoose(control, row, name, control.checked ? on : off);
};

// Takes what was typed into its row. False when it was refused: then the focus goes back to it.
HTVX_OrvexClass.prototype.acceptText = function (text) {
    if (!this.control || !this.isChanged) return true;
    if (this.isRefused) return false;
    var control = this.control, gob = this.gob, row = this.currentRow;
    var chosen = control.options && control.options[control.selectedIndex];
    if (text == null) text = chosen ? chosen.value : control.options ? "" : this.lineBreaks(control.value, row, gob);
    this.isChanged = false;
    if (control.type == "password" && text == "") return this.leaveItem(row, gob.column);
    var checked = this.check(gob, row, text);
    if (checked.message == null && VX_IsSame(checked.value, this.rows[row][gob.column])) return true;
    var answer = 0, name = this.cols[gob.column].name;
    if (checked.message == null) answer = this.tell("ItemChanged", row + 1, name, text);
    if (answer == 1) checked.message = this.refusal(text);
    if (answer != 2 && checked.message == null) {
        this.setItem(row, gob.column, checked.value);
        return true;
    }
    if (answer != 2) answer = this.tell("ItemError", row + 1, name, text);
    if (answer >= 2) {
        this.showValue(gob, row, this.rows[row][gob.column]);
        return true;
    }
    this.isChanged = this.isRefused = true;
    if (answer != 1 && typeof alert != "undefined") alert(checked.message);
    setTimeout(function () {
        control.focus();
    }, 0);
    return false;
};

// Browsers write a line break as one character; rows have two, unless the value had only one before.
HTVX_OrvexClass.prototype.lineBreaks = function (text, row, gob) {
    var before = String(this.rows[row][gob.column]);
    var isShort = before.indexOf("\n") >= 0 && before.indexOf("\r") < 0;
    return isShort || text.indexOf("\r") >= 0 ? text : text.split("\n").join("\r\n");
};

// The page does not know what is there, so an empty field says that it stays.
HTVX_OrvexClass.prototype.leaveItem = function (row, column) {
    this.rows[row][column] = this.rows[row][0].original[column];
    this.rows[row][0].modified[column] = false;
    return true;
};

HTVX_OrvexClass.prototype.refusal = function (text) {
    if (this.control.type == "password") text = "********";
    return "Item '" + text + "' does not pass the validation test.";
};

// The value of a text, or the message why it is none.
HTVX_OrvexClass.prototype.check = function (gob, row, text) {
    var col = this.cols[gob.column], value = null, refused = { message: this.refusal(text) };
    if (gob.usesCodeTable) {
        if (gob.isValid && text != "" && !gob.isValid(col, text)) return refused;
        text = VX_DataValueOf(col, text);
    } else {
        text = this.typedText(gob, row, text);
    }
    if (text == null) return refused;
    // Who goes back to the empty line of a list means the null that it stood for.
    var isBack = !this.isTyped(this.control) && this.rows[row][0].original[gob.column] == null;
    if (text == "" && (gob.nilIsNull || gob.rules.isMask || isBack || !col.isText)) {
        if (gob.required) return { message: "Value required for this item." };
    } else {
        if (col.isType && !col.isType(text)) return refused;
        value = this.fitting(gob.rules, col.parse ? col.parse(text) : text);
        if (value == null) return refused;
    }
    var exprCtx = new HTVX_ExprContext(this, row, text);
    if (!col.validate || col.validate(exprCtx)) return { value: value };
    return { message: (col.validateMsg && col.validateMsg(exprCtx)) || refused.message };
};

// A text without what the format of its field adds. Null when nobody could type it there.
HTVX_OrvexClass.prototype.typedText = function (gob, row, text) {
    var rules = gob.rules, format = rules.format;
    if (typeof format == "function") format = format(new HTVX_ExprContext(this, row, null));
    if (rules.read && format && text != "")
        text = rules.read(format, text, rules.isMask, this.cols[gob.column], this.rows[row][gob.column]);
    return text == null ? null : VX_LettersOf(text, rules.letterCase);
};

HTVX_OrvexClass.prototype.fitting = function (rules, value) {
    if (rules.length > 0 && value.length > rules.length) return null;
    if (rules.isWhole && (value < -2147483648 || value > 2147483647)) return null;
    return rules.places >= 0 ? VX_Round(value, rules.places) : value;
};
#endif
HTVX_OrvexClass.prototype.showCalendar = function (control) {
    if (typeof VX_ShowCalendar != "undefined" && control == this.control) VX_ShowCalendar(this, control);
};

// New rows are only stored with what they must have. The server would not say what is missing.
HTVX_OrvexClass.prototype.isComplete = function () {
    for (var row = 0; row < this.rows.length; row++)
        for (var name in this.gobs) {
            var gob = this.gobs[name], control;
            if (!this.rows[row] || !gob.required || gob.region != 0) continue;
            if (this.rows[row][0].itemStatus < 2 || this.rows[row][gob.column] != null) continue;
            if (!(control = this.controlOf(gob, row))) continue;
            if (this.tell("ItemError", row + 1, this.cols[gob.column].name, "") != 1 && typeof alert != "undefined")
                alert("Value required for this item.");
            if (control.focus) control.focus();
            return false;
        }
    return true;
};

// What goes back to the server

// Asks the server for an action, which answers with another page.
HTVX_OrvexClass.prototype.performAction = function (action) {
    if (!this.acceptText() || (action == "Update" && !this.isComplete())) return false;
    var context = this.fullContext(action);
    if (this.b4GLWeb) return this.tell("Action", action, context) != 1; // the page around the report sends it
    this.actionField.value = action;
    this.contextField.value = context;
    this.submitForm.submit();
    return true;
};

// The state that the server wrote into the page, and what changed since. An action for a row names it by its key: on the
// server it may stand elsewhere by now.
HTVX_OrvexClass.prototype.fullContext = function (action) {
    var entries = "", isForRow = action == "DeleteRow" || action == "InsertRow";
    for (var row = 0; row < this.rows.length; row++)
        if (this.rows[row]) entries += this.changesOf(row);
    if (this.currentRow >= 0 && this.rows[this.currentRow])
        entries += "(Row " + this.currentRow + (isForRow ? " (" + this.rows[this.currentRow][0].id + ")" : "") +
            ")(CurrentRow " + this.currentRow + ")";
    if (this.currentCol > 0) entries += "(CurrentCol " + this.currentCol + ")";
    if (this.newSort != null) entries += "(SortString '" + VX_StateText(this.newSort) + "')";
    return this.context + " (" + entries + ")";
};

HTVX_OrvexClass.prototype.changesOf = function (row) {
    var values = this.rows[row], modified = values[0].modified, items = "";
    for (var column = 1; column < modified.length; column++)
        if (modified[column]) items += VX_StateItem(column, values[column]);
    return items == "" ? "" : "(ModifyRow " + row + " " + values[0].id + " (" + items + "))";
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
