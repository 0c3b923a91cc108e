/*
 * Builds shapes from definition texts, publishes what the kinds have in common to commands, and
 * manages the single shape that a container owns. A text is split into keyword and arguments; the
 * keyword selects a default object, whose own ParseString then fills it. Containers copy through
 * the virtual newCopy, so they need not know the kind they hold.
 */
#include "common/geometry/shape.h"

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "common/text/splittext.h"

KT_IMPLEMENT_CLASS(KTShape, KTObject)

namespace {

std::unique_ptr<KTShape> CreateShape(std::string_view keyword) {
    // The match is exact, so case counts and a space between keyword and parenthesis makes the
    // keyword unknown.
    if (keyword == KTRectangle::kKeyword) return std::make_unique<KTRectangle>();
    if (keyword == KTEllipse::kKeyword) return std::make_unique<KTEllipse>();
    if (keyword == KTPolygon::kKeyword) return std::make_unique<KTPolygon>();
    if (keyword == KTRegularPolygon::kKeyword) return std::make_unique<KTRegularPolygon>();
    return nullptr;
}

/// The text up to the parenthesis that closes one opened before it; all of it when there is none.
std::string_view UpToClosingParenthesis(std::string_view text) {
    // Starts at 1 for the parenthesis already passed: "2,(w+1)*2) rest" gives "2,(w+1)*2".
    // Parentheses inside quotes are counted too.
    int depth = 1;
    for (std::size_t i = 0; i < text.size(); ++i) {
        depth += (text[i] == '(') - (text[i] == ')');
        if (depth == 0) return text.substr(0, i);
    }
    return text;
}

}  // namespace

KTShape& KTShape::operator=(const KTShape& other) {
    KTObject::operator=(other);
    type = other.type;
    return *this;
}

std::unique_ptr<KTShape> KTShape::ParseShape(ktNameSpace* ns, const char* text) {
    const TextView line(text);
    const std::size_t open = line.find('(');
    if (open == line.npos) return nullptr;
    // Always found, since the opening parenthesis is itself no space.
    const std::size_t start = line.find_first_not_of(' ');
    const KTString arguments = UpToClosingParenthesis(line.substr(open + 1));

    std::unique_ptr<KTShape> shape = CreateShape(line.substr(start, open - start));
    if (!shape || arguments.Empty()) return nullptr;
    // Must come before ParseString, which may meet expressions that need the name space.
    shape->SetNameSpace(ns);
    return shape->ParseString(arguments) ? std::move(shape) : nullptr;
}

void KTShape::OnPublish() {
    KTObject::OnPublish();
    PublishVar("type", type, "type of shape", kReadOnly);
    const auto resize = [this](KTCommandArgList& call) {
        if (!ktCheckCount(call, 2)) return;
        const double width = call[1].to_double();
        const double height = call[2].to_double();
        // An argument that fails to evaluate sets error, and the shape then keeps its size.
        if (!error) setSize(width, height);
    };
    PublishFunction("setSize", resize, "( width, height ): set size of the shape");
}

CheckSum KTShape::StartCheckSum() const {
    CheckSum sum;
    // The class name separates kinds whose numbers are equal.
    sum.Append(getClassName());
    return sum;
}

KTShapeContainer& KTShapeContainer::operator=(const KTShapeContainer& other) {
    if (this != &other) CopyFrom(other.nameSpace_, other);
    return *this;
}

void KTShapeContainer::CopyFrom(ktNameSpace* ns, const KTShapeContainer& other) {
    // Markers are resolved first, so that the shape is copied into the name space recorded here.
    // The copy keeps the original's parent, unlike one made by SetShape.
    if (ns != kQueryNameSpace) nameSpace_ = ns == kNoNameSpace ? nullptr : ns;
    shape_ = other.shape_ ? other.shape_->newCopy(nameSpace_) : nullptr;
}

void KTShapeContainer::SetShape(const KTShape& shape) {
    // The copy is complete before the old shape is released, so passing the held shape itself
    // works.
    shape_ = shape.newCopy(nameSpace_);
    shape_->SetParent(nullptr);
}

int KTShapeContainer::SetShape(ktNameSpace* ns, const char* text) {
    // The name space stays set even when the text turns out to be wrong, and the former shape is
    // gone by then.
    nameSpace_ = ns;
    shape_ = KTShape::ParseShape(ns, text);
    if (shape_) return parsefunc(text, nullptr, nullptr, 0);
    lprintf("syntax error in line %s\n", TextView(text).data());
    return 0;
}
