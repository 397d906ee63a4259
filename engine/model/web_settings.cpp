#include "engine/model/web_settings.h"

#include "engine/model/instance.h"

void startWebSettings(VX_INSTANCE& instance) {
    WebState& web = instance.web ? *instance.web : instance.web.make();
    web.htmlTable.make();
    web.htmlGen.make();
    web.xhtmlGen.make();
    for (Block<PublishSettings>* files : {&web.cssGen, &web.xmlGen, &web.xsltGen, &web.jsGen}) files->make();
}
