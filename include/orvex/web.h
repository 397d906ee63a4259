/* Reports as web pages.
 *
 * A program that answers a browser, CGI or a server of its own, compiles the report, retrieves and gives it these settings,
 * with a folder that browsers reach by an address:
 *
 *     vxModify(report, u"orvex.htmlgen.selflink='/titles' orvex.htmlgen.pagesize=20 orvex.xhtmlgen.browser='Mozilla/5.0' "
 *                      u"orvex.cssgen.publishpath='/srv/shop/files' orvex.cssgen.resourcebase='/files' "
 *                      u"orvex.jsgen.publishpath='/srv/shop/files' orvex.jsgen.resourcebase='/files'");
 *     page = vxDescribe(report, u"orvex.data.xhtml");
 *
 * The answer is what stands within a page: the program writes <!DOCTYPE html>, the title and the encoding around it.
 *
 * People type into that page, and its buttons send a form with the fields webVX_action and webVX_context to the self link.
 * The program does the same again, calls vxSetHTMLAction with both before it asks for the page, and commits. That is done by
 * scripts: the buttons do nothing where a Content-Security-Policy forbids those within a page, or within a form of the site.
 *
 * A request proves nothing about the page that it comes from: another site can send one in the name of somebody who is logged
 * in here. A site that knows people by a cookie gives the form a secret of the session, letters and digits, and looks for it in
 * the field "token" before it calls vxSetHTMLAction:
 *
 *     vxModify(report, u"orvex.htmlgen.selflinkargs=\"token='~\"k7Q2xW9pTb4~\"'\"");
 *
 * A request can also name any action, "DeleteRow" where no button deletes: pass on those that the page offers. Who saves when
 * her session has ended loses what she typed, unless the page of the login keeps webVX_action and webVX_context in hidden
 * fields and sends them again. Take them only where their token was one of hers: they may be forged, too.
 *
 * Nothing of a request belongs into vxModify as it came, such as the name of the browser: behind a quote in it stand other
 * statements.
 *
 * Dates and numbers are read as in the language of the server: in English 2.3.2021 is February 3rd. sShortDate, sDecimal and
 * sThousand in section "intl" of the settings say it otherwise. A field with room for two lines, 24 pixels with the usual
 * font, takes several: make those for names lower, or Enter puts a line end into them. A computed field follows what people
 * type only when it has a name; sums wait until the page is sent. A report with another one in it can only be read on a page,
 * so a form and its lines take a page each. In a validation write date(today()): today() alone is the day on a page, and this
 * moment on the server. What objects have for pages:
 *
 *     html.link="/person" html.linkargs="id='id'"       leads to /person?id=7; the column id is not one to type into
 *     html.link="javascript:webVX.Sort('name A')"       a heading that sorts, with orvex.htmlgen.clientscriptable=yes
 *     html.appendedhtml="aria-label='Name'"             the name of a field for screen readers
 *     expression="bitmap('/files/7.png')"               of a compute: a picture; a tableblob shows nothing
 *
 * Pages carry what is not stored yet, and what the program itself changed, under a seal. All processes of a person have the
 * same key for it, in a file beside the settings. Where several machines or persons answer for a report, or there is no home
 * folder, as for some servers, they need a secret of their own in the settings, as HTMLContextKey in section "VureDirud
 * Behavior": otherwise new rows and typed texts are lost with the next process. */
#ifndef ORVEX_WEB_H
#define ORVEX_WEB_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Makes an HTML form of a report: a field for every column that people can change, and its buttons. It is sent to
 * actionUrl; without one there are only the fields, for a form of the program.
 *
 * Rows and columns count from 1, and 0 is no limit: rows from firstRow to lastRow, in reports that are shown as a table
 * the columns from firstColumn to lastColumn. A first row of 0 gives all rows. The last parameter is not used.
 *
 * 0, and the page in markup; -5 and null when there is no report, or none that places objects in bands. The other text
 * holds two blanks. Both go back with vxStgFree. */
ORVEX_API int vxGenerateHTMLForm(VX_HANDLE report, const char16_t **markup, const char16_t **extra,
                                 const char16_t *actionUrl, int firstRow, int lastRow, int firstColumn, int lastColumn,
                                 int unused);

/* The answers of "orvex.data.xhtml" and "orvex.data.xmlweb" are pages whose style sheets, scripts and data lie in files;
 * the statements cssgen, jsgen, xmlgen and xsltgen say in which folders, and how browsers call these. When one cannot be
 * written none is, and vxGetMessageText tells why. Take "orvex.data.xhtml": the other one rests on XSLT, which browsers are
 * about to drop.
 *
 * Pages share style sheets and scripts that are the same. Anybody can guess the name of a shared script, and it holds the code
 * tables of fields that people can type into; with cssgen(sessionspecific="1") only the pages of one browser share theirs. The
 * files of a browser that did not come back go after a day, or after as many hours as XMLSessionHours says in section "VureDirud
 * Behavior" of the settings. */

/* The scripts of a page hold all columns of its rows, also those that no object shows, but for passwords. Whoever retrieves
 * a cost price only to compute with it gives it away: a computed column of the select tells less. */

/* Makes the page of one row for people who restyle it: the last row, or how a new one would look. It goes back into the
 * report with its statement "export.xhtml", and "orvex.data.xhtml" then has the looks and controls from there. The style
 * sheet is a document of rules, each with selectors and declarations.
 *
 * 0; -5 and null when there is no report, or none that places objects in bands. Both texts go back with vxStgFree. */
ORVEX_API int vxBuildXHTMLTemplate(VX_HANDLE report, const char16_t **page, const char16_t **styleSheet);

/* Carries out what a person asked for on the page of a web report: "Retrieve", "Update", "PageFirst", "PagePrior",
 * "PageNext", "PageLast", "AppendRow", "InsertRow", "DeleteRow" or "Sort", in any case. The context is the text that the
 * page sent with it: what was changed there is brought into the rows first. The next page shows the result. Event
 * VX_EVENT_HTML_ACTION lets the program refuse the action.
 *
 * 0 or more, as the action answers; -1 a row is gone, somebody else changed what was to be stored, or the database refused
 * it; -2 rows or a column cannot be changed; -4 the program refused the action; -5 no such action, no report, what nobody
 * can have entered on the page, or values from a page with other columns, as after a new version of the definition. Then the
 * request changes nothing, but for -4; what was entered before it stays. Its other values stand on the next page as if they
 * had just been typed there.
 *
 * "Sort" answers 0 and sorts nothing by passwords, or with fill() and space(): right('00000' + code, 5) puts 2 before 10, too.
 *
 * When an "Update" answers -1, vxTransError tells people why until the program commits: what the database said, such as
 * "UNIQUE constraint failed: customers.mail", or -3 where somebody else changed the row. Where one that they changed was gone
 * before the rows were read, it answers 0 and no text. Nothing is stored then, and each save ends so until people correct it.
 * Two things only the program can: VX_EVENT_DATABASE_ERROR names buffer and row, and behind the action a row that was deleted
 * goes back from buffer 1 with vxRowsMove, and one that somebody else changed is read again with vxOpReselectRow. Only that one,
 * since what was typed there is lost. Without this a page needs a button that reads all rows again, and all that was typed is
 * lost.
 *
 * A program may keep the report of a person, or make one for each request: compile, retrieve, call this, ask for the
 * page. The page brings along what is not stored yet, passwords unreadably, with the order that people gave the rows.
 *
 * "Update" and "Retrieve" commit, for all reports on the transaction; an update that fails rolls back.
 *
 * In query mode people type on the page what the rows shall be like. An empty action brings these conditions in; when the
 * program has left query mode, the next retrieve uses them. Where one cannot be read, the answer is -5, and the page shows
 * all of them again as they were typed.
 *
 * A request that comes twice is carried out once. When its answer got lost, the page sends all of its changes with the next
 * one; those that are stored already are no conflict, unless the field was changed again since.
 *
 * People also go back to an older page. A new row that it sends again as it was is the one that was stored, and when that was
 * deleted since, it doesn't come back. Where they have typed something else it is another one, and so it is where the browser
 * shows the row empty again, as most do, and they fill it: they can enter the next one there. Who corrects a new row although
 * the answer to its save got lost has both, or is told that the key is taken.
 *
 * Where several processes answer, they don't know of each other's requests: pages with scripts send one at a time, but new
 * rows are added once more when somebody reloads the page that came after them and says yes to the question of the browser,
 * or saves again because there was no answer. A reload stores nothing where the save was answered with 303 and the
 * address of the page, which shows its first rows then. */
ORVEX_API int vxSetHTMLAction(VX_HANDLE report, const char16_t *action, const char16_t *context);

/* Pages have charts when "orvex.htmlgen.rendergraph" is yes. For each this function is asked to put its picture where
 * browsers find it: the pixels lie line by line from the top, each is 0xFFRRGGBB. It writes the address into the buffer; 0
 * when there is none. Without this function charts stay empty. Rows count from 0, -1 is none; a chart in the summary
 * has the last one. */
typedef int (*VX_WEB_RENDER_FUNC)(VX_HANDLE report, const uint32_t *pixels, int width, int height, const char16_t *object,
                                  int row, char16_t *address, int size);
ORVEX_API int vxSetWebRenderCallback(VX_HANDLE report, VX_WEB_RENDER_FUNC function);

#endif
