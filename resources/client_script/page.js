What a page itself says: short statements and attributes, into which its names and values go.

$N is the name of the page's client object, $G that of an object of the report, $R a row from 0, $C a column from 1.

The client object and its state
-------------------------------

#s ControlCreation
var $N = new HTVX_OrvexClass("$N"#ifNOT4GLWEB, VX_ElementNamed("$N_submitForm"), VX_ElementNamed("$N_submitForm")["$N_action"], VX_ElementNamed("$N_submitForm")["$N_context"]#eif);
#es ControlCreation

#s NestedControlCreation
var $A = new HTVX_OrvexClass("$A", $N.submitForm, $N.actionField, $N.contextField);
#es NestedControlCreation

#s ControlState
$N.rowCount = $0;
#ifdef CLIENTSCRIPTABLE
$N.deletedCount = $1;
$N.filteredCount = $2;
$N.modifiedCount = $3;
$N.sortString = "$A";
$N.bStylePositioning = $B;
#endif
$N.b4GLWeb = $D;
$N.bXMLWeb = $5;
$N.namePrefix = "$E";
$N.comparedColumns = [$S];
#es ControlState

#s ControlCompletion
$N.firstRow = $0;
$N.lastRow = $1 - 1;
$N.bSingleRow = $N.firstRow == $N.lastRow;
$N.currPage = $2;
$N.pageCount = $3;
#ifdef NOT4GLWEB
$N.dataFormName = "$A";
#endif
#es ControlCompletion

#s RowsAreThere
$N.rowsAreThere();
#es RowsAreThere

#s NSLayerFormCtrl
$N.navLayerForms[$4] = document.$N_dataForm;
#es NSLayerFormCtrl

#s AssignContext
$N.context = "$A";
#es AssignContext

#s IntlDateFormats
VX_Intl.shortDate = "$A";
VX_Intl.longDate = "$B";
VX_Intl.time = "$D";
#es IntlDateFormats

#s IntlNumberFormats
VX_Intl.currency = "$A";
VX_Intl.negativeCurrency = "$B";
VX_Intl.decimal = "$D";
VX_Intl.thousands = "$E";
#es IntlNumberFormats

#s IntlNames
VX_Intl.dateOrder = $0;
VX_Intl.firstWeekday = $1;
VX_Intl.months = [$A];
VX_Intl.shortMonths = [$B];
VX_Intl.weekdays = [$D];
VX_Intl.shortWeekdays = [$E];
#es IntlNames

Rows, columns and objects
-------------------------

#s RowCreation $N.rows[$R] = new HTVX_RowClass( #es
#s ColumnCreation $N.cols[$C] = new HTVX_ColumnClass($C, #es

#s DefineColumnGob
$N.gobs.$G = new HTVX_ColumnGob('$G',$C, $1, $5, $6, $7, $8, $S, $D, $E, $N.cols[$C]);
#es DefineColumnGob

#s EntryRules
$N.gobs.$G.rules = { read: $S, format: $E, isMask: $5, isWhole: $6, length: $0, places: $1, letterCase: $2 };
#es EntryRules

#s DependentColumn
$N.cols[$C].addDepend(new HTVX_DependColumn($N.gobs.$G));
#es DependentColumn

#s ColumnClassDisplayAndDataValues
$N.cols[$C].displayValue[$0] = "$D";
$N.cols[$C].dataValue[$0] = "$E";
#es ColumnClassDisplayAndDataValues

#s CodeTableFunctions
$N.gobs.$G.usesCodeTable = true;
$N.gobs.$G.format = VX_ShowCodeTableDisplayValue;
$N.gobs.$G.displayFormat = $N.gobs.$G.editFormat = "";
$N.gobs.$G.isValid = $D;
#es CodeTableFunctions

#s LongList
$N.gobs.$G.list = [$B];
if ($N.gob == $N.gobs.$G) $N.openList($N.control, '$G');
#es LongList

#s DefineComputeGob
$N.gobs.$G = new HTVX_ComputeGob('$G', $1, $B, $S, $D);
#es DefineComputeGob

#s DependentCompute
$N.cols[$C].addDepend(new HTVX_DependCompute($N.gobs.$G));
#es DependentCompute

#s ExprFunction
function $S(exprCtx) {
    var result;
$B    return result;
}
#es ExprFunction

Attributes that connect elements with the client object
-------------------------------------------------------

Where a page is assembled in the browser, $R is an expression: its style sheet serves all rows.

#s InputEvents  onFocus="$N.itemFocus(this, $R, '$G'#ifAUTOSELECT, true#eif);" onChange="$N.itemChange(this, $R, '$G');" onBlur="$N.itemBlur(this);"#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s InputEventsEdit  onFocus="$N.itemFocus(this, $R, '$G'#ifAUTOSELECT, true#eif);" onKeyPress="return $N.itemKeyPress(this, event, $0);" onChange="$N.itemChange(this, $R, '$G');" onBlur="$N.itemBlur(this);"#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s InputEventsWithAcceptText  onFocus="$N.itemFocus(this, $R, '$G');" onChange="$N.itemChoose(this, $R, '$G');" onBlur="$N.itemBlur(this);"#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s InputEventsLongList  onMouseDown="$N.openList(this, '$G');" onFocus="$N.openList(this, '$G'); $N.itemFocus(this, $R, '$G');" onChange="$N.itemChoose(this, $R, '$G');" onBlur="$N.itemBlur(this);"#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s InputEventsRadio  onFocus="$N.itemFocus(this, $R, '$G');" onClick="$N.itemChoose(this, $R, '$G', this.value);#ifCLIENTEVENTS return $N.clicked(this, $R, '$G', $1);#eif" onBlur="$N.itemBlur(this);"#es
#s InputEventsCheckbox  onFocus="$N.itemFocus(this, $R, '$G');" onClick="$N.itemCheck(this, $R, '$G', $S);#ifCLIENTEVENTS return $N.clicked(this, $R, '$G', $1);#eif" onBlur="$N.itemBlur(this);"#es
#s InputEventsCalendar  onFocus="$N.itemFocus(this, $R, '$G'#ifAUTOSELECT, true#eif);" onClick="$N.showCalendar(this);#ifCLIENTEVENTS return $N.clicked(this, $R, '$G', $1);#eif" onChange="$N.itemChange(this, $R, '$G');" onBlur="$N.itemBlur(this);"#es

#s TextEvents#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s TextEventsSort  onClick="XMLVX_OrderBy('$A', '$S', $N);#ifCLIENTEVENTS return $N.clicked(this, $R, '$G', $1);#eif"#es
#s AnchorEvents#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s ImgEvents#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s ComputeEvents  onFocus="this.blur();"#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es
#s RegionEvents#ifCLIENTEVENTS onClick="return $N.clicked(this, $R, '$G', $1);"#eif#es

#s ButtonEvents  onClick="return $N.buttonPress(this, $R, '$G', $1, '$A');"#es
#s ImageButtonEvents  onClick="return $N.buttonPress(this, $R, '$G', $1, '$A');"#es
