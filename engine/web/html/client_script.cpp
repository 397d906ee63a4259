#include "engine/web/html/client_script.h"

#include "engine/web/html/gen_args.h"
#include "engine/web/script/client_model.h"

namespace {

ClientPage pageFor(const ScriptPage& page) {
    const CvxHTMLGenArgs& settings = page.settings;
    ClientPage client = {.script = {.objectName = settings.objectName,
                                    .inputForm = settings.inputForm,
                                    .clientEvents = settings.clientEvents,
                                    .clientValidation = settings.clientValidation,
                                    .clientFormatting = settings.clientFormatting,
                                    .clientComputedFields = settings.clientComputedFields,
                                    .clientScriptable = settings.clientScriptable,
                                    .javaScript40 = settings.javaScript40,
                                    .fourGLWeb = settings.switches.fourGlWeb},
                         .html40 = settings.html40,
                         .disableDataContext = settings.switches.disableDataContext,
                         .generationId = settings.generationId,
                         .firstRow = page.firstRow,
                         .endRow = page.endRow,
                         .pageSize = settings.pageSize};
    const auto address = [&](const Text& file) { return Text(settings.JoinUrl(file).value_or(u"")); };
    client.libraryFiles = {address(settings.commonJSFile), address(settings.dateJSFile), address(settings.numberJSFile),
                           address(settings.stringJSFile)};
    client.userFile = address(settings.userJSFile);
    return client;
}

class ReportScript final : public ClientScript {
public:
    explicit ReportScript(const ScriptPage& page) : model_(page.instance, pageFor(page)) {}

    std::u16string WritePageScript() override { return model_.WritePageScript(); }
    std::u16string WriteRowCreation(int row) override { return model_.WriteRowCreation(row); }
    std::u16string WriteLayerFormControl(int number) override { return model_.WriteLayerFormControl(number); }
    std::u16string WriteControlCompletion() override { return model_.WriteControlCompletion(); }

    std::u16string eventsOf(const ClientElement& element) override { return model_.eventsOf(element); }

    bool computes(const VX_GOB& object) const override { return model_.isDefined(object); }
    bool knowsDates() const override { return model_.hasSection(u"DatetimeManagement"); }
    std::u16string WriteContext() override { return model_.WriteContext(); }

private:
    ClientModel model_;
};

}  // namespace

std::unique_ptr<ClientScript> clientScriptFor(const ScriptPage& page) {
    return page.settings.webOrvex ? std::make_unique<ReportScript>(page) : std::make_unique<ClientScript>();
}
