Data entry on a page: what people type or choose becomes the value of an item, or is refused as in a window of the report.

#s CommonClass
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
    this.isTypedAnew = false;
    this.correctedText = null;
    this.shownText = control.value;
    if (this.isTyped(control)) this.watchTyping(control);
    if (selects && control.select) control.select();
    if (isOtherRow) this.tell("RowFocusChanged", row + 1);
    if (isOtherItem) this.tell("ItemFocusChanged", row + 1, this.cols[gob.column].name);
};

HTVX_OrvexClass.prototype.isTyped = function (control) {
    return !control.options && control.type != "radio" && control.type != "checkbox";
};

// Whether nothing is left of the text that was there. Browsers tell of no change when somebody types the same text again.
HTVX_OrvexClass.prototype.watchTyping = function (control) {
    var vx = this, replacesAll = false;
    if (!control.addEventListener || control.isWatched) return;
    control.isWatched = true;
    control.addEventListener("beforeinput", function () {
        replacesAll = control.selectionStart == 0 && control.selectionEnd == control.value.length;
    });
    control.addEventListener("input", function (event) {
        if (control != vx.control) return;
        if (typeof VX_HideCalendar != "undefined") VX_HideCalendar();
        if (event.inputType == "historyUndo") vx.isTypedAnew = false;
        else if (control.value == "" || replacesAll || (event.inputType == "insertText" && event.data == control.value))
            vx.isTypedAnew = vx.isChanged = true;
        replacesAll = false;
        vx.correctedText = vx.isTypedAnew || !event.inputType ? null : vx.shownText; // programs type nothing
    });
};

HTVX_OrvexClass.prototype.itemChange = function (control, row, name) {
    if (control != this.control) return this.itemFill(control, row, name);
    this.isChanged = true;
    this.isRefused = false;
};

// Programs in the browser fill fields without giving them the focus, and on a slow line people do so before the rows of
// the page are there. What was filled in behind a wrong value waits until that is mended.
HTVX_OrvexClass.prototype.itemFill = function (control, row, name, text) {
    if (!this.gobs[name]) return;
    this.waiting.push([control, row, name, text == null ? control.value : text]);
    this.takeWaiting();
};

HTVX_OrvexClass.prototype.takeWaiting = function () {
    while (this.context != "" && this.acceptText() && this.waiting.length > 0) this.fill.apply(this, this.waiting.shift());
    return this.waiting.length == 0 && this.acceptText();
};

// The last line of a page whose rows come behind its fields.
HTVX_OrvexClass.prototype.rowsAreThere = function () {
    var control = document.activeElement;
    this.takeWaiting();
    if (control && VX_IsOfReport(control) && control.value == control.defaultValue && control.onfocus) control.onfocus();
};

// People stay where they are.
HTVX_OrvexClass.prototype.fill = function (control, row, name, text) {
    var gob = this.gobs[name], before = [this.control, this.gob, this.currentRow, this.isTypedAnew, this.correctedText];
    if (!this.rows[row]) return;
    this.control = control;
    this.gob = gob;
    this.currentRow = row;
    this.isChanged = true;
    this.isTypedAnew = false;
    this.correctedText = null;
    if (!this.acceptText(this.isTyped(control) ? this.lineBreaks(text, row, gob) : text)) return;
    if (!this.isTyped(control) || control.value == text) // or somebody types there again
        this.showValue(gob, row, this.rows[row][gob.column]);
    this.control = before[0];
    this.gob = before[1];
    this.currentRow = before[2];
    this.isTypedAnew = before[3];
    this.correctedText = before[4];
};

HTVX_OrvexClass.prototype.itemBlur = function (control) {
    if (typeof VX_LeaveCalendar != "undefined") VX_LeaveCalendar();
    if (control != this.control) return;
    if (!this.acceptText()) return;
    if (this.isTyped(control)) this.showValue(this.gob, this.currentRow, this.rows[this.currentRow][this.gob.column]);
    this.control = null;
    this.takeWaiting();
};

// Not every browser tells of a change when a text is dragged from one field into another.
function VX_IsOfReport(control) {
    var name = control.getAttribute && /^(\w+)\.item/.exec(control.getAttribute("onchange"));
    return name != null && window[name[1]] instanceof HTVX_OrvexClass;
}
if (typeof document != "undefined" && document.addEventListener)
    document.addEventListener("input", function (event) {
        if (/Drop|Drag/.test(event.inputType) && VX_IsOfReport(event.target)) event.target.onchange();
    });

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

// Not every browser gives the focus to what people choose from by mouse. A script that asks for an entry which the field
// does not have leaves nothing chosen there, and that is no value.
HTVX_OrvexClass.prototype.itemChoose = function (control, row, name, text) {
    this.itemFocus(control, row, name);
    if (this.control != control) return this.itemFill(control, row, name, text);
    if (control.options && control.selectedIndex < 0) return this.showValue(this.gob, row, this.rows[row][this.gob.column]);
    this.itemChange(control);
    this.acceptText(text);
};

HTVX_OrvexClass.prototype.itemCheck = function (control, row, name, on, off) {
    this.itemChoose(control, row, name, control.checked ? on : off);
};

// Long lists. The page has each of them once, as values with their texts, and the field that was entered last holds all
// entries. The others hold what they show, and what only their row has.
HTVX_OrvexClass.prototype.openList = function (control, name) {
    var gob = this.gobs[name], list = gob && gob.list;
    if (!list || !control.options || gob.listHolder == control) return; // a template may make a plain field of it
    if (gob.listHolder) VX_CloseList(gob.listHolder);
    gob.listHolder = control;
    var chosen = control.options[control.selectedIndex], place = chosen ? VX_PlaceIn(list, chosen) : -1;
    var all = document.createDocumentFragment(), own = [], i;
    for (i = 0; i < control.options.length; i++)
        if (VX_PlaceIn(list, control.options[i]) < 0) own[own.length] = control.options[i];
    var isFirst = own.length > 0 && own[0].value == ""; // the empty line
    if (isFirst) all.appendChild(own[0]);
    for (i = 0; i < list.length; i += 2) all.appendChild(VX_EntryOf(list, i));
    for (i = isFirst ? 1 : 0; i < own.length; i++) all.appendChild(own[i]);
    VX_SetOptions(control, all, place < 0 ? chosen : all.childNodes[place / 2 + (isFirst ? 1 : 0)]);
};

function VX_CloseList(control) {
    var chosen = control.options[control.selectedIndex], kept = document.createDocumentFragment(), own = [], i;
    for (i = 0; i < control.options.length; i++)
        if (control.options[i] == chosen || !control.options[i].isOfList) own[own.length] = control.options[i];
    for (i = 0; i < own.length; i++) kept.appendChild(own[i]);
    VX_SetOptions(control, kept, chosen);
}

// Browsers look for another chosen one behind each option that goes, but in lists of several lines.
function VX_SetOptions(control, options, chosen) {
    control.size = 2;
    control.selectedIndex = -1;
    control.textContent = "";
    control.removeAttribute("size");
    control.appendChild(options);
    if (chosen) control.selectedIndex = chosen.index;
}

// The empty line of a field is none of the list, which may store an empty text under another name.
function VX_PlaceIn(list, option) {
    for (var i = 0; i < list.length; i += 2)
        if (list[i] == option.value && (option.text != "" || list[i + 1] == "")) return i;
    return -1;
}

function VX_EntryOf(list, place) {
    var option = new Option(list[place + 1], list[place]);
    option.isOfList = true;
    return option;
}

// For a field that is to show another value without being entered.
HTVX_OrvexClass.prototype.addEntry = function (control, gob, value) {
    var chosen = control.options[control.selectedIndex] || null;
    for (var i = 0; i < gob.list.length; i += 2)
        if (VX_IsSame(this.valueOf(gob, gob.list[i]), value)) {
            for (var k = 0; k < control.options.length; k++) if (VX_PlaceIn(gob.list, control.options[k]) == i) return;
            var isBehind = chosen && chosen.value == "";
            control.insertBefore(VX_EntryOf(gob.list, i), isBehind ? chosen.nextSibling : chosen);
            return;
        }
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
    // Who leaves the text as it was means the value, with all that the field does not show of it. Who types the number that
    // stands there means that one.
    var before = this.rows[row][gob.column], isNew = this.isTypedAnew && this.holdsNumbers(gob);
    if (before != null && !isNew && this.isTyped(control) && text == this.textOf(gob, row, before, gob.editFormat))
        return true;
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
    this.rows[row][column] = null;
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
    // Who goes back to the empty line of a list means the null that it stood for.
    var isBack = !this.isTyped(this.control) && this.rows[row][0].original[gob.column] == null;
    var isNull = VX_IsNullWord(gob.usesCodeTable ? VX_DataValueOf(col, text) : text);
    var emptyIsNull = gob.nilIsNull || gob.rules.isMask || isBack || !col.isText || isNull;
    if (isNull) text = "";
    if (gob.usesCodeTable) {
        if (gob.isValid && !(text == "" && emptyIsNull) && !gob.isValid(col, text)) return refused;
        text = VX_DataValueOf(col, text);
    } else {
        text = this.typedText(gob, row, text);
    }
    if (text == null) return refused;
    if (text == "" && emptyIsNull) {
        if (gob.required) return { message: "Value required for this item." };
    } else {
        if (col.isType && !col.isType(text)) return refused;
        value = this.fitting(gob.rules, col.parse ? col.parse(text) : text, text);
        if (value == null) return refused;
    }
    var exprCtx = new HTVX_ExprContext(this, row, text);
    if (!col.validate || col.validate(exprCtx)) return { value: value };
    return { message: (col.validateMsg && col.validateMsg(exprCtx)) || refused.message };
};

HTVX_OrvexClass.prototype.holdsNumbers = function (gob) {
    var isType = this.cols[gob.column].isType;
    return isType != null && (isType == VX_IsNumber || isType == VX_IsNonNegativeNumber);
};

// A text without what the format of its field adds. Null when nobody could type it there.
HTVX_OrvexClass.prototype.typedText = function (gob, row, text) {
    var rules = gob.rules, format = rules.format;
    if (this.holdsNumbers(gob)) {
        if (this.correctedText != null && VX_LeavesPoint(this.correctedText, text)) return null;
        text = VX_WithoutThousands(text);
    }
    if (typeof format == "function") format = format(new HTVX_ExprContext(this, row, null));
    // Masks are read as numbers, which would lose digits.
    if (rules.isMask && rules.places >= 0 && text.replace(/^[^1-9]+|[^0-9]/g, "").length > 15) return null;
    if (rules.read && format && text != "")
        text = rules.read(format, text, rules.isMask, this.cols[gob.column], this.rows[row][gob.column], this.correctedText);
    return text == null ? null : VX_LettersOf(text, rules.letterCase);
};

HTVX_OrvexClass.prototype.fitting = function (rules, value, text) {
    if (rules.length > 0 && value.length > rules.length) return null;
    if (rules.isWhole && (value < -2147483648 || value > 2147483647)) return null;
    return rules.places >= 0 && value != null ? VX_DecimalIn(text, rules.places) : value;
};

// The number in a text with so many places at most, and all of its digits.
function VX_DecimalIn(text, places) {
    var plain = VX_NumberIn(text).plain, number = VX_DigitsOf(new VX_LongDecimal(plain));
    number = VX_RoundDigits(number, number.point + places);
    var digits = number.digits, point = number.point;
    for (; point < 1; point++) digits = "0" + digits;
    while (digits.length < point) digits += "0";
    digits = digits.substring(0, point) + (digits.length > point ? "." + digits.substring(point) : "");
    if (plain.charAt(0) == "-") digits = "-" + digits;
    return number.digits.length > 15 ? new VX_LongDecimal(digits) : parseFloat(digits);
}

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
#endif
#es CommonClass
