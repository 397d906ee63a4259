Pages that are assembled in the browser: a style sheet makes the content of an element from the data of the report.

What differs between browsers is how documents are loaded and transformed.

#s XMLTransform
var XMLVX_Pages = {}; // by the name of the client object

function XMLVX_Begin(name, browser, styleSheet, data, isInline) {
    if (typeof ActiveXObject == "undefined") browser = XMLVX_Mozilla;
    if (browser == XMLVX_Mozilla && typeof XSLTProcessor == "undefined") {
        document.getElementById(name).innerHTML = "This browser cannot show the page: it has no style sheets for XML.";
        return;
    }
    XMLVX_Pages[name] = { browser: browser, address: styleSheet, styleSheet: browser.load(styleSheet, true),
        data: isInline ? browser.parse(data) : browser.load(data, false) };
    XMLVX_DoTransform(name);
}

function XMLVX_DoTransform(name) {
    var page = XMLVX_Pages[name];
    var control = window[name], place = document.getElementById(name);
    page.browser.transform(page.data, page.styleSheet, place);
    if (control && control.sortCol) XMLVX_PlaceRows(control, place);
    if (control && control.showChanges) control.showChanges();
}

// Rows are as high as before, wherever they come, and between them is the same room for groups.
function XMLVX_PlaceRows(control, place) {
    var elements = place.getElementsByTagName("div"), start = control.name + "_detail_", bands = [];
    control.places = {};
    function lengthOf(band, property) {
        return parseFloat((window.getComputedStyle ? getComputedStyle(band, null) : band.currentStyle)[property]);
    }
    for (var i = 0; i < elements.length; i++) {
        if (elements[i].id.indexOf(start) != 0) continue;
        var row = elements[i].id.substring(start.length);
        control.places[row] = bands.length;
        bands[bands.length] = { style: elements[i].style, top: lengthOf(elements[i], "top"),
            height: lengthOf(elements[i], "height") };
    }
    var before = bands.slice(0).sort(function (a, b) { return a.top - b.top; });
    for (var k = 0, top = before.length > 0 ? before[0].top : 0; k < bands.length; k++) {
        bands[k].style.top = top + "px";
        top += bands[k].height;
        if (k + 1 < bands.length) top += before[k + 1].top - before[k].top - before[k].height;
    }
}

// Sorts by another element of the rows, and the other way round when it is asked for again.
function XMLVX_OrderBy(select, dataType, control) {
    var page = XMLVX_Pages[control.name], styleSheet = page.browser.load(page.address, true);
    var sort = page.browser.sortIn(styleSheet);
    if (!sort) return;
    control.sortAscending = control.sortCol != select || !control.sortAscending;
    control.sortCol = select;
    var byGroup = sort.parentNode.insertBefore(sort.cloneNode(false), sort); // in which rows stay
    byGroup.setAttribute("select", "@group");
    byGroup.setAttribute("order", "ascending");
    sort.setAttribute("select", "(" + select + "/@sortedby|" + select + "/text())[1]");
    sort.setAttribute("data-type", dataType);
    sort.setAttribute("order", control.sortAscending ? "ascending" : "descending");
    page.styleSheet = styleSheet;
    XMLVX_DoTransform(control.name);
}

var XMLVX_Mozilla = {
    load: function (address, isStyleSheet) {
        var request = new XMLHttpRequest();
        request.open("GET", address, false);
        if (isStyleSheet) request.overrideMimeType("text/xml");
        request.send(null);
        return request.responseXML;
    },
    parse: function (text) {
        return new DOMParser().parseFromString(text, "text/xml");
    },
    sortIn: function (styleSheet) {
        return styleSheet.getElementsByTagNameNS("http://www.w3.org/1999/XSL/Transform", "sort")[0];
    },
    transform: function (data, styleSheet, place) {
        var processor = new XSLTProcessor();
        processor.importStylesheet(styleSheet);
        var content = processor.transformToFragment(data, document);
        while (place.firstChild) place.removeChild(place.firstChild);
        place.appendChild(content);
    }
};

// The first of these objects that the browser has.
function XMLVX_Create(names) {
    for (var i = 0; i < names.length; i++)
        try {
            return new ActiveXObject(names[i]);
        } catch (missing) {
        }
    return null;
}

function XMLVX_ActiveX(documents, templates) {
    this.documents = documents;
    this.templates = templates;
}
XMLVX_ActiveX.prototype = {
    document: function () {
        var made = XMLVX_Create(this.documents);
        made.async = false;
        return made;
    },
    load: function (address) {
        var loaded = this.document();
        loaded.load(address);
        return loaded;
    },
    parse: function (text) {
        var parsed = this.document();
        parsed.loadXML(text);
        return parsed;
    },
    sortIn: function (styleSheet) {
        return styleSheet.getElementsByTagName("xsl:sort").item(0);
    },
    transform: function (data, styleSheet, place) {
        if (this.templates.length == 0) {
            place.innerHTML = data.transformNode(styleSheet);
            return;
        }
        var template = XMLVX_Create(this.templates);
        template.stylesheet = styleSheet;
        var processor = template.createProcessor();
        processor.input = data;
        processor.transform();
        place.innerHTML = processor.output;
    }
};
var XMLVX_MSXML25 = new XMLVX_ActiveX(["MSXML.FreeThreadedDOMDocument"], []);
var XMLVX_MSXML40 = new XMLVX_ActiveX(["Msxml2.FreeThreadedDOMDocument.4.0", "Msxml2.FreeThreadedDOMDocument.3.0",
    "Msxml2.FreeThreadedDOMDocument.2.6", "Msxml2.FreeThreadedDOMDocument", "MSXML.FreeThreadedDOMDocument"],
    ["Msxml2.XSLTemplate.4.0", "Msxml2.XSLTemplate.3.0", "Msxml2.XSLTemplate.2.6", "Msxml2.XSLTemplate"]);
#es XMLTransform

#s TransformMozilla
<DIV ID="$N">Orvex output goes here</DIV>
<SCRIPT LANGUAGE="JavaScript">
XMLVX_Begin("$N", XMLVX_Mozilla, "$A", "$B", false);
</SCRIPT>
#es TransformMozilla

#s TransformInlineMozilla
<DIV ID="$N">Orvex output goes here</DIV>
<SCRIPT LANGUAGE="JavaScript">
XMLVX_Begin("$N", XMLVX_Mozilla, "$A", "$B", true);
</SCRIPT>
#es TransformInlineMozilla

#s TransformMSXML40
<DIV ID="$N">Orvex output goes here</DIV>
<SCRIPT LANGUAGE="JavaScript">
XMLVX_Begin("$N", XMLVX_MSXML40, "$A", "$B", false);
</SCRIPT>
#es TransformMSXML40

#s TransformInlineMSXML40
<DIV ID="$N">Orvex output goes here</DIV>
<SCRIPT LANGUAGE="JavaScript">
XMLVX_Begin("$N", XMLVX_MSXML40, "$A", "$B", true);
</SCRIPT>
#es TransformInlineMSXML40

#s TransformMSXML25
<DIV ID="$N">Orvex output goes here</DIV>
<SCRIPT LANGUAGE="JavaScript">
XMLVX_Begin("$N", XMLVX_MSXML25, "$A", "$B", false);
</SCRIPT>
#es TransformMSXML25
