// Calls exported functions by their names. For this, there is a table of functions. The macros of functions.h add most
// exported functions to this table, and this file adds the others. A test reports those that are missing.
#include "orvex/calls.h"

#include "engine/api/functions.h"
#include "orvex/accessible.h"
#include "orvex/automation.h"
#include "orvex/control.h"
#include "orvex/criteria.h"
#include "orvex/data_blob.h"
#include "orvex/database.h"
#include "orvex/devices.h"
#include "orvex/dialogs.h"
#include "orvex/expressions.h"
#include "orvex/functions.h"
#include "orvex/graph.h"
#include "orvex/graph_dialogs.h"
#include "orvex/graph_methods.h"
#include "orvex/graph_scripts.h"
#include "orvex/help.h"
#include "orvex/info.h"
#include "orvex/methods.h"
#include "orvex/paint.h"
#include "orvex/places.h"
#include "orvex/report.h"
#include "orvex/result_set.h"
#include "orvex/save.h"
#include "orvex/services.h"
#include "orvex/storage.h"
#include "orvex/syntax.h"
#include "orvex/templates.h"
#include "orvex/testing.h"
#include "orvex/web.h"
#include "orvex/web_script.h"
#include "orvex/windows.h"

int vxCallByName(const char* function, VX_HANDLE report, const VX_CALL_VALUE* values, int count, VX_CALL_ANSWER answer,
                 void* context) {
    const FunctionRow* row = FunctionRow::find(function ? function : "");
    if (!row) return 0;
    if (count < 0 || (count > 0 && !values)) return -1;
    CallArguments arguments(report, values, count);
    const VX_CALL_VALUE result = row->call(arguments);
    if (!arguments.matched()) return -1;
    CallArguments::tell(result, answer, context);
    arguments.give(answer, context);
    return 1;
}

// accessible.h
ORVEX_CALLABLE(KR_CreateOrvexAccessible)
ORVEX_CALLABLE(vxListenToAccessibles)

// automation.h
ORVEX_CALLABLE(vxCreateObjectStorage)
ORVEX_CALLABLE(vxDestroyObjectStorage)
ORVEX_CALLABLE(vxGetProperty)
ORVEX_CALLABLE(vxGetPropertyItem)
ORVEX_CALLABLE(vxSetProperty)
ORVEX_CALLABLE(vxSetPropertyItem)
ORVEX_CALLABLE(vxInvokeMethod)

// calls.h
ORVEX_CALLABLE(vxCallByName)

// control.h
ORVEX_CALLABLE(vxCreateWindow)
ORVEX_CALLABLE(vxCreateWindowEx)
ORVEX_CALLABLE(vxSetVureDirudHWndBehavior)
ORVEX_CALLABLE(vxSendMessage)
ORVEX_CALLABLE(vxWinProc)
ORVEX_CALLABLE(vxControlFlags)
ORVEX_CALLABLE(vxControlInfo)
ORVEX_CALLABLE(vxControlStyle)
ORVEX_CALLABLE(vxControlStyleDlgProc)
ORVEX_CALLABLE(WEP)

// criteria.h
ORVEX_CALLABLE(VX_RQXcritDlgProc)
ORVEX_CALLABLE(vxQryDlgProc)

// data_blob.h
ORVEX_CALLABLE(vxNewDataBlob)
ORVEX_CALLABLE(vxBlobPutByte)
ORVEX_CALLABLE(vxBlobPutBool)
ORVEX_CALLABLE(vxBlobPutShort)
ORVEX_CALLABLE(vxBlobPutLong)
ORVEX_CALLABLE(vxBlobPutNumber)
ORVEX_CALLABLE(vxBlobPutString)
ORVEX_CALLABLE(vxBlobPutDecimal)
ORVEX_CALLABLE(vxBlobPutDateTime)
ORVEX_CALLABLE(vxBlobPutBlock)
ORVEX_CALLABLE(vxBlobPutBytes)

// database.h
ORVEX_CALLABLE(vxTransConnect)
ORVEX_CALLABLE(vxTransCommit)
ORVEX_CALLABLE(vxTransRollback)
ORVEX_CALLABLE(vxTransDisconnect)
ORVEX_CALLABLE(vxTransError)

// devices.h
ORVEX_CALLABLE(vxOpenDevice)
ORVEX_CALLABLE(vxOpenPrinter)
ORVEX_CALLABLE(vxCloseDevice)

// dialogs.h
ORVEX_CALLABLE(vxFilterDlgProc)
ORVEX_CALLABLE(VX_SortDlgProc)
ORVEX_CALLABLE(vxSelectArgDlgProc)
ORVEX_CALLABLE(VX_ImportDlgProc)
ORVEX_CALLABLE(vxCrosstabDlgProc)
ORVEX_CALLABLE(vxMessageBoxDlgProc)
ORVEX_CALLABLE(vxPrtAbortDlg)
ORVEX_CALLABLE(VX_SubClassArgEditProc)
ORVEX_CALLABLE(VX_Print_Filename_Proc)
ORVEX_CALLABLE(vxPrtAbortProc)

// expressions.h
ORVEX_CALLABLE(vxModifyExprDlgProc)

// functions.h
ORVEX_CALLABLE(vxRegisterFunction)

// graph.h
ORVEX_CALLABLE(BGR_Init)
ORVEX_CALLABLE(BGR_CreateGraph)
ORVEX_CALLABLE(BGR_ReCreateGraph)
ORVEX_CALLABLE(BGR_DestroyGraph)
ORVEX_CALLABLE(BGR_GetLastGraph)
ORVEX_CALLABLE(GraphWindowProc)
ORVEX_CALLABLE(BGR_GetClickedObjectTypeName)
ORVEX_CALLABLE(BGR_ForceNoCoprocessor)

// graph_dialogs.h
ORVEX_CALLABLE(BGR_GraphDefDlg)
ORVEX_CALLABLE(BGR_Graph3DDlg)
ORVEX_CALLABLE(BGR_GraphGalleryDlg)
ORVEX_CALLABLE(BGR_GraphAXDlg)
ORVEX_CALLABLE(BGR_GraphTextDlg)
ORVEX_CALLABLE(BGR_GetPropertyPages)
ORVEX_CALLABLE(BGR_FreePropertyPages)
ORVEX_CALLABLE(BGR_OpenPropertyPage)
ORVEX_CALLABLE(KRBGraphDefDlgProc)
ORVEX_CALLABLE(KRBGraphAXDlgProc)
ORVEX_CALLABLE(KRBGraphTextDlgProc)
ORVEX_CALLABLE(BGR_TextSampleWindowProc)
ORVEX_CALLABLE(BGR_EnableChildWindowProc)

// graph_methods.h
ORVEX_CALLABLE(CreateGraphFunctions)

// graph_scripts.h
VX_GRAPH_SCRIPT_LIST(ORVEX_CALLABLE)

// help.h
ORVEX_CALLABLE(vxSetHelpFunc)

// info.h
ORVEX_CALLABLE(vxInfoBegin)
ORVEX_CALLABLE(vxInfoEnd)
ORVEX_CALLABLE(vxInfoRegionFirst)
ORVEX_CALLABLE(vxInfoRegionNext)
ORVEX_CALLABLE(vxInfoGetFirstObject)
ORVEX_CALLABLE(vxInfoGetNextObject)
ORVEX_CALLABLE(vxInfoGetObjectType)
ORVEX_CALLABLE(vxInfoGetFirstColumn)
ORVEX_CALLABLE(vxInfoGetNextColumn)
ORVEX_CALLABLE(vxInfoBitmap)
ORVEX_CALLABLE(vxInfoColumn)
ORVEX_CALLABLE(vxInfoCompute)
ORVEX_CALLABLE(vxInfoOval)
ORVEX_CALLABLE(vxInfoRect)
ORVEX_CALLABLE(vxInfoRoundRect)
ORVEX_CALLABLE(vxInfoLine)
ORVEX_CALLABLE(vxInfoText)
ORVEX_CALLABLE(vxInfoGroupBox)
ORVEX_CALLABLE(vxInfoButton)
ORVEX_CALLABLE(vxInfoReport)
ORVEX_CALLABLE(vxInfoOle)
ORVEX_CALLABLE(vxInfoBlob)
ORVEX_CALLABLE(vxInfoInkpic)
ORVEX_CALLABLE(vxInfoGraph)
ORVEX_CALLABLE(vxInfoCrosstab)
ORVEX_CALLABLE(vxInfoOrvex)
ORVEX_CALLABLE(vxInfoTable)
ORVEX_CALLABLE(vxInfoSparse)
ORVEX_CALLABLE(vxInfoTableExtract)
ORVEX_CALLABLE(vxInfoVerifyCompute)
ORVEX_CALLABLE(vxInfoVerifyFilter)
ORVEX_CALLABLE(vxInfoVerifyStmt)
ORVEX_CALLABLE(vxInfoParseStmt)
ORVEX_CALLABLE(vxInfoFunctions)
ORVEX_CALLABLE(vxDefaultArgs)
ORVEX_CALLABLE(vxDefaultArgsFree)
ORVEX_CALLABLE(vxInfoResourceNames)
ORVEX_CALLABLE(vxInfoSetVXRFileName)

// methods.h
ORVEX_CALLABLE(CreateSemanticFunctions)

// paint.h
ORVEX_CALLABLE(vxCreateDC)
ORVEX_CALLABLE(vxGetDCPixels)
ORVEX_CALLABLE(vxDeleteDC)
ORVEX_CALLABLE(vxSetWebLoadCallback)

// places.h
ORVEX_CALLABLE(vxDragObjectCreate)
ORVEX_CALLABLE(vxDragObjectDestroy)

// report.h
ORVEX_CALLABLE(vxCompile)

// result_set.h
ORVEX_CALLABLE(vxCreateFromResultSet)
ORVEX_CALLABLE(vxSetResultServer)

// save.h
ORVEX_CALLABLE(vxXMLGetDefaultEncoding)

// services.h
ORVEX_CALLABLE(CreateExternalFunctions)

// storage.h
ORVEX_CALLABLE(vxSaveFile)
ORVEX_CALLABLE(vxSaveStorage)
ORVEX_CALLABLE(vxSaveObjects)
ORVEX_CALLABLE(vxSaveOle)
ORVEX_CALLABLE(vxLoadFile)
ORVEX_CALLABLE(vxLoadStorage)
ORVEX_CALLABLE(vxLoadVX)
ORVEX_CALLABLE(vxLoadLibrary)
ORVEX_CALLABLE(vxLoadMemory)
ORVEX_CALLABLE(vxSaveData)
ORVEX_CALLABLE(vxSaveDataStorage)
ORVEX_CALLABLE(vxSaveDataCopy)
ORVEX_CALLABLE(vxSaveDataCopyStorage)
ORVEX_CALLABLE(vxLoadData)
ORVEX_CALLABLE(vxLoadDataProg)
ORVEX_CALLABLE(vxLoadDataStorage)
ORVEX_CALLABLE(vxLoadDataOle)
ORVEX_CALLABLE(vxGetVxrDataVersion)
ORVEX_CALLABLE(vxSetFullState)
ORVEX_CALLABLE(KRStgCreateDocfile)
ORVEX_CALLABLE(KRStgOpenStorage)
ORVEX_CALLABLE(vxStgCreateInMemory)
ORVEX_CALLABLE(vxStgOpenFromMemory)
ORVEX_CALLABLE(vxStgSaveToMemory)

// syntax.h
ORVEX_CALLABLE(vxSyntaxFromSQL)
ORVEX_CALLABLE(vxSyntaxFromDesc)
ORVEX_CALLABLE(vxGenTableName)
ORVEX_CALLABLE(vxSyntaxFree)

// templates.h
ORVEX_CALLABLE(CreateExportDataList)
ORVEX_CALLABLE(CreateImportDataList)
ORVEX_CALLABLE(CreateXMLTemplate)
ORVEX_CALLABLE(CreateXHTMLTemplate)

// testing.h
ORVEX_CALLABLE(orvexStandAlone)
ORVEX_CALLABLE(orvexWait)
ORVEX_CALLABLE(orvexPressKey)
ORVEX_CALLABLE(orvexType)
ORVEX_CALLABLE(orvexMouse)
ORVEX_CALLABLE(orvexHoldKey)
ORVEX_CALLABLE(orvexPointer)
ORVEX_CALLABLE(orvexAnswerBox)
ORVEX_CALLABLE(orvexShownBoxes)
ORVEX_CALLABLE(orvexDrawnTexts)
ORVEX_CALLABLE(orvexPixel)
ORVEX_CALLABLE(orvexSavePicture)
ORVEX_CALLABLE(orvexCallNames)

// web.h
ORVEX_CALLABLE(vxGenerateHTMLForm)
ORVEX_CALLABLE(vxBuildXHTMLTemplate)
ORVEX_CALLABLE(vxSetWebRenderCallback)

// web_script.h
ORVEX_CALLABLE(vxGenJSFile)

// windows.h
ORVEX_CALLABLE(vxDefaultProcedure)
ORVEX_CALLABLE(vxMakeWindow)
ORVEX_CALLABLE(vxDestroyWindow)
ORVEX_CALLABLE(vxShowWindow)
ORVEX_CALLABLE(vxSetTitle)
ORVEX_CALLABLE(vxMoveWindow)
ORVEX_CALLABLE(vxSetFocus)
ORVEX_CALLABLE(vxGetFocus)
ORVEX_CALLABLE(vxSend)
ORVEX_CALLABLE(vxPost)
ORVEX_CALLABLE(vxRunMessages)
ORVEX_CALLABLE(vxQuit)
ORVEX_CALLABLE(vxHasDisplay)
ORVEX_CALLABLE(vxAskPerson)
