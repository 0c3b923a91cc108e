#pragma once

#include <complex>
#include <memory>
#include <vector>

#include "common/commands/publishcontainers.h"
#include "common/commands/valuetypes.h"
#include "common/containers/list.h"
#include "common/text/ktstring.h"

/// What a function gives, as far as its type tells that before a call.
enum class ktResultKind { kUnknown, kNothing, kCopy, kReference };

/// A typed handle of published values: one value, a list or a matrix. It either refers to data of an object, which it
/// must not outlive, or shares an owned copy with the handles copied from it. The empty handle stands for "nothing".
class KTCommandElt final : public PublishTable {
public:
    /// Becomes the handle of one value. An owned one must come from `new` (`new[]` for a char array), and an object
    /// must be given as a KTObject*. The makers below are safer.
    void Init(void* value, int type, bool owned, bool readOnly = false, int memSize = 0, KTObject* parent = nullptr,
              void* publisherData = nullptr, KTObject* fnOwner = nullptr);
    /// The handle of all values of a container. With a `copy`, which holds those values, it owns them.
    static KTCommandElt Of(const PublishContainer& container, std::shared_ptr<const void> copy = nullptr);

    bool IsEmpty() const { return type_ == kTypeNone; }
    /// Whether the cell [1][1] exists and holds a value.
    bool alloced() const { return getScalarPtr() != nullptr; }
    bool IsCopy() const { return copy_ != nullptr; }
    bool IsReadOnly() const { return readOnly_; }
    bool IsKindOf(int type) const { return type_ == type; }
    bool IsKindOf(const ktClassInfo* c) const;

    int getType() const { return type_; }
    int getNdims() const override { return ndims_; }
    void* getScalarPtr() const;
    const Array2d<void*>& getArray() const { return ptrs_; }
    /// Null unless this is the handle of a single object of that class.
    template <class T = KTObject>
    T* getObject() const {
        return type_ == kTypeObject && ndims_ == 0 ? dynamic_cast<T*>(static_cast<KTObject*>(getScalarPtr())) : nullptr;
    }

    const KTString& getName() const { return name_; }
    /// The four help texts are empty unless descriptions were asked for.
    const KTString& getDescription() const { return description_; }
    const KTString& getInsertFnName() const { return insertFnName_; }
    const KTString& getRemoveFnName() const { return removeFnName_; }
    const KTString& getExtraText() const { return extraText_; }
    /// The object that published the element.
    KTObject* getParent() const { return parent_; }
    void setParent(KTObject* parent) { parent_ = parent; }
    void* getPublisherData() const { return publisherData_; }
    /// For a char array: its size with the terminating NUL.
    int getMemSize() const { return memSize_; }

    /// Members of a single object; nothing for any other element.
    KTCommandElt getChildElt(const char* name, bool withDescription = false) const;
    void getChildList(List<KTCommandElt>& list, bool withDescription = false) const;

    /// Store into a single value, read-only or not. False, and no change, when the value does not fit its type.
    bool SetVal(double x);
    bool SetVal(const std::complex<double>& z);
    /// A text loses its quotes; a parameter keeps anything but a number as its expression.
    bool SetVal(const char* text);

    /// Calls a function and gives its result. Any other element gives itself, after its parent's OnGetParam.
    KTCommandElt ExecuteFn(const char* argText) const;
    /// Unknown for any element but a function.
    ktResultKind GetResultKind() const;

private:
    friend class KTCommandBase;
    friend class PublishQuery;

    int TypeCode() const override { return type_; }
    Bounds Rows() const override { return {ptrs_.rowLo(), ptrs_.rowHi()}; }
    Bounds Columns() const override { return {ptrs_.colLo(), ptrs_.colHi()}; }
    void* Cell(int row, int column) const override { return IsEmpty() ? nullptr : ptrs_[row][column]; }

    /// Designates what is left of another container when `indexCount` of its dimensions are fixed.
    void Select(const PublishContainer& container, int indexCount = 0, int i = 1, int j = 1);
    /// For an element that was found inside `outer`.
    void InheritFrom(const KTCommandElt& outer);
    void KeepAlive(std::shared_ptr<const void> holder);

    Array2d<void*> ptrs_;
    int type_ = kTypeNone;
    int ndims_ = 0;
    std::shared_ptr<const void> copy_;
    std::vector<std::shared_ptr<const void>> holders_;  // temporaries in which the values were found
    KTString name_;
    KTString description_;
    KTString extraText_;
    KTString insertFnName_;
    KTString removeFnName_;
    void* publisherData_ = nullptr;
    KTObject* fnOwner_ = nullptr;
    KTObject* parent_ = nullptr;
    int memSize_ = 0;
    bool readOnly_ = false;
};

/// A handle that refers to the object.
KTCommandElt KTCommandEltRef(KTObject& object);

/// A handle that owns the value or object; empty for null.
template <Publishable T>
KTCommandElt MakeCommandElt(std::unique_ptr<T> value) {
    if (!value) return {};
    const PublishContainerScalar<T> container(*value);
    return KTCommandElt::Of(container, std::move(value));
}

/// A handle that owns a copy of the value.
template <Publishable T>
KTCommandElt MakeCommandElt(T value) {
    return MakeCommandElt(std::make_unique<T>(std::move(value)));
}

/// A handle that owns a list of values.
template <Publishable T>
KTCommandElt MakeCommandElt(std::vector<T> values) {
    const auto copy = std::make_shared<std::vector<T>>(std::move(values));
    return KTCommandElt::Of(PublishContainerSequence(*copy), copy);
}

inline KTCommandElt MakeIntegerCommandElt(int value) {
    return MakeCommandElt(value);
}

/// One line of help: name, type and description.
KTString GetInfoString(const KTCommandElt& element);

/// SetVal that records a failure in `error`, naming the path.
void AssignOrReport(KTCommandElt& element, const char* value, const char* path);
