#include "platform/server/application_server.h"

#include <dlfcn.h>

namespace {

constexpr int accepted = 1000;

class Library {
public:
    explicit Library(const char* file) : module_(dlopen(file, RTLD_NOW | RTLD_LOCAL)) {}
    ~Library() {
        if (module_) dlclose(module_);
    }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    bool isLoaded() const { return module_ != nullptr; }

    template <class Function>
    bool find(const char* name, Function*& function) const {
        function = module_ ? reinterpret_cast<Function*>(dlsym(module_, name)) : nullptr;
        return function != nullptr;
    }

private:
    void* const module_;
};

// Describes the format of a value for the library that converts values.
struct ValueFormat {
    char name[132] = {};
    std::int32_t nameLength = 0, type = 0, format = 0, longest = 0, scale = 0, precision = 0, status = 0, count = 1,
                 userType = 0;
    void* locale = nullptr;
};

}  // namespace

struct ApplicationServer::Calls {
    Library rows{"libquelrsd.so"}, values{"libquelsvc.so"};

    int (*isInside)();
    int (*begin)(int columnCount);
    int (*describe)(int column, int, const char16_t* name, int type, int length, int precision, int scale, int);
    int (*bind)(int column, int, int type, void* data, int size, std::int32_t* length, std::int16_t* indicator);
    int (*sendRow)();
    int (*end)(int rowCount);

    bool find() {
        return rows.find("QelInQuelan", isInside) && rows.find("QelBeginResults", begin) &&
               rows.find("QelDescribeCol", describe) && rows.find("QelBindCol", bind) &&
               rows.find("QelSendData", sendRow) && rows.find("QelEndResults", end);
    }
};

ApplicationServer::ApplicationServer() : calls_(std::make_unique<Calls>()) {
    if (!calls_->rows.isLoaded()) return;
    if (!calls_->find())
        state_ = State::incomplete;
    else if (calls_->isInside())
        state_ = State::ready;
}
ApplicationServer::~ApplicationServer() = default;

bool ApplicationServer::begin(int columnCount) { return calls_->begin(columnCount) == accepted; }

bool ApplicationServer::describe(int number, const Column& column) {
    return calls_->describe(number, 0, column.name, column.type, column.length, column.precision, column.scale, 1) ==
           accepted;
}

bool ApplicationServer::bind(int number, int type, Cell& cell) {
    return calls_->bind(number, 0, type, cell.data, cell.size, &cell.length, &cell.indicator) == accepted;
}

bool ApplicationServer::sendRow() { return calls_->sendRow() == accepted; }
bool ApplicationServer::end(int rowCount) { return calls_->end(rowCount) == accepted; }

std::optional<ApplicationServer::Numeric> ApplicationServer::vxServerDecimal(const std::string& number, int precision,
                                                                             int scale) const {
    constexpr int version = 1100, succeeded = 1, characters = 0, endsWithNull = 1, decimal = 17, longestNumber = 80;
    int (*contextFor)(std::int32_t version, void** context);
    int (*convert)(void* context, const ValueFormat* from, const void* value, const ValueFormat* to, void* result,
                   std::int32_t* length);
    void* context = nullptr;
    if (!calls_->values.find("cs_ctx_global", contextFor) || !calls_->values.find("cs_convert", convert)) return {};
    if (contextFor(version, &context) != succeeded) return {};
    const ValueFormat text = {.type = characters, .format = endsWithNull, .longest = longestNumber};
    const ValueFormat numeric = {.type = decimal, .scale = scale, .precision = precision};
    Numeric result = {};
    if (convert(context, &text, number.c_str(), &numeric, result.data(), nullptr) != succeeded) return {};
    return result;
}
