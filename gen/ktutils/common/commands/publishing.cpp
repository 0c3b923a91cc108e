// The operations of KTObject through which the command language reaches its members.

#include <utility>

#include "common/commands/ktcommand.h"
#include "common/commands/pathelement.h"
#include "common/commands/publishedparameters.h"
#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"

/// A question that an object answers by running OnPublish: which member has a name, which members there are, or which
/// of them are parameters.
class PublishQuery {
public:
    using ParameterVisitor = std::function<bool(const ktPublishedParameter&)>;

    /// The arguments of one publish call.
    struct Member {
        // PublishObj fills these fields by position, so a change of their order must be made there
        // too.
        const char* name;
        // Used only while the publish call runs, and never stored, because callers pass
        // temporaries.
        const PublishContainer& container;
        const char* description;
        bool readOnly = false;
        void* publisherData = nullptr;
        // Null stands for the object that publishes the member.
        KTObject* fnOwner = nullptr;
        int memSize = 0;
        const char* insertFnName = nullptr;
        const char* removeFnName = nullptr;
        const char* extraText = nullptr;
        // Shares ownership of a container that would otherwise die after the publish call, as a
        // bound function does.
        std::shared_ptr<const void> holder = nullptr;
    };

    static KTCommandElt Find(KTObject& object, const char* path, bool withDescription, const KTCommandElt* way);
    static void ListMembers(KTObject& object, List<KTCommandElt>& list, bool withDescription);
    static bool VisitParameters(KTObject& object, const ParameterVisitor& visit);

    static bool IsVisitingParameters(const KTObject& object) {
        return object.publishQuery_ && object.publishQuery_->visitor_;
    }
    bool AsksFor(TextView name) const;
    void Offer(KTObject& parent, const Member& member);
    void Visit(const ktPublishedParameter& parameter);

private:
    /// Objects may publish one another in a circle, and a path may run round it for ever.
    static constexpr int kMaxDepth = 200;

    /// A function in the middle of a path may change or destroy the objects before it. So the search ends at the
    /// function, and the call is made when no OnPublish is running any more.
    struct Finding {
        KTCommandElt element;
        // When set, `element` is the function still to be called, and this holds its arguments,
        // its indices and the rest of the path.
        std::optional<PathElement> pendingCall;
    };

    PublishQuery(bool withDescription, int depth) : withDescription_(withDescription), depth_(depth) {}

    static Finding Search(KTObject& object, const char* path, bool withDescription, int depth);
    static Finding Follow(KTCommandElt member, const PublishContainer& values, const PathElement& path,
                          bool withDescription, int depth);
    static Finding FollowCall(KTCommandElt function, const PathElement& path, bool withDescription, int depth);

    void Ask(KTObject& object);
    void AskUnnamed(const Member& member);
    void VisitIfParameter(const Member& member);
    void AppendToList(KTObject& parent, const Member& member);
    void TakeAsFound(KTObject& parent, const Member& member);
    KTCommandElt Describe(const Member& member) const;

    bool withDescription_;
    // Rises by one for each OnPublish nested in this search, and starts at the depth of the search
    // around it.
    int depth_;
    List<KTCommandElt>* list_ = nullptr;         // null unless members are listed
    const ParameterVisitor* visitor_ = nullptr;  // null unless parameters are visited
    bool visitorWantsMore_ = true;
    // Scratch space for VisitIfParameter, reused from member to member.
    Array2d<void*> visited_;
    // Only a search by name sets it. Its views point into the caller's path, which must outlive
    // the query.
    PathElement path_;
    Finding found_;
};

KTCommandElt PublishQuery::Find(KTObject& object, const char* path, bool withDescription, const KTCommandElt* way) {
    Finding found = Search(object, path, withDescription, 0);
    // This comes before any call, so a function that is still pending already carries what it
    // inherits from the way to the object.
    if (way && !found.element.IsEmpty()) found.element.InheritFrom(*way);
    // Each round makes one call and may end at the next function in the path. The number of calls
    // is the starting depth of the search behind it, so a chain of calls also runs into kMaxDepth:
    // the third call goes on at depth 3.
    for (int calls = 1; found.pendingCall && !error; ++calls)
        found = FollowCall(std::move(found.element), *found.pendingCall, withDescription, calls);
    // An error anywhere discards even an element that was found.
    if (error) return {};
    return std::move(found.element);
}

void PublishQuery::ListMembers(KTObject& object, List<KTCommandElt>& list, bool withDescription) {
    // One query serves the whole listing, so the members of unnamed sub-objects land in the same
    // list.
    PublishQuery query(withDescription, 0);
    query.list_ = &list;
    query.Ask(object);
}

bool PublishQuery::VisitParameters(KTObject& object, const ParameterVisitor& visit) {
    PublishQuery query(false, 0);
    query.visitor_ = &visit;
    query.Ask(object);
    return query.visitorWantsMore_;
}

PublishQuery::Finding PublishQuery::Search(KTObject& object, const char* path, bool withDescription, int depth) {
    // With an error already recorded the path is not even parsed, so the first message stays the
    // one reported.
    const std::optional<PathElement> first = error ? std::nullopt : PathElement::Parse(path);
    if (!first) return {};
    PublishQuery query(withDescription, depth);
    query.path_ = *first;
    query.Ask(object);
    return std::move(query.found_);
}

/// Applies the indices to a member's values, and searches the rest of the path in the object which that leaves.
PublishQuery::Finding PublishQuery::Follow(KTCommandElt member, const PublishContainer& values, const PathElement& path,
                                           bool withDescription, int depth) {
    if (!path.CheckIndexCount(values.getNdims())) return {};
    // Missing indices matter only if the path goes on. For a matrix, "m[2]" leaves a list of
    // values, but "m[2].x" names no single object to search in and is an error.
    if (path.HasRest() && path.indexCount < values.getNdims()) {
        error.set("too few indices in %s!\n", member.getName().Chars());
        return {};
    }
    member.Select(values, path.indexCount, path.i, path.j);
    if (error) return {};
    if (!path.HasRest()) return {std::move(member), std::nullopt};

    KTObject* object = member.getObject();
    // A value that is no object has no members. This records no error; the path is simply not
    // found.
    if (!object) return {};
    Finding inner = Search(*object, path.rest, withDescription, depth);
    // The inner element may be a pending function; it too must inherit before it is called.
    if (!inner.element.IsEmpty()) inner.element.InheritFrom(member);
    return inner;
}

PublishQuery::Finding PublishQuery::FollowCall(KTCommandElt function, const PathElement& path, bool withDescription,
                                               int depth) {
    // What has no result has no members either: it need not be called to find out.
    if (function.GetResultKind() == ktResultKind::kNothing) return {};
    // The arguments are a view into the path without a NUL of their own, hence the copy.
    const KTCommandElt result = function.ExecuteFn(KTString(path.arguments));
    if (error) return {};
    // The function's handle goes on as the member, with its name and parent, but with the values
    // of the result. It is read-only if either of the two is.
    function.readOnly_ = function.readOnly_ || result.readOnly_;
    // The call is over, so the function's own holders give way to those of the result.
    function.holders_ = result.holders_;
    // `result` ends with this method, while the element found in it may live on. Sharing the copy
    // keeps those values alive; for a result that only refers to data the copy is null.
    function.KeepAlive(result.copy_);
    // Indices behind the arguments apply to the result: "f(x)[2]" selects from what f gave.
    return Follow(std::move(function), result, path, withDescription, depth);
}

// Runs OnPublish with this query installed in the object, so that its publish calls come back to
// Offer. Objects may contain one another, so the object may already be answering an outer query;
// that one is put back afterwards and goes on with its remaining members.
void PublishQuery::Ask(KTObject& object) {
    if (depth_ >= kMaxDepth) return error.set("parse error: path too long!\n");
    ++depth_;
    PublishQuery* const outer = std::exchange(object.publishQuery_, this);
    object.OnPublish();
    object.publishQuery_ = outer;
    --depth_;
}

// Answers before a member is described, which keeps the publish calls that do not matter cheap. A
// search also accepts unnamed members, since the name may be inside them, and stops asking at the
// first find or error. If a member of the right name leads to nothing without an error, a later
// one of that name still gets its turn.
bool PublishQuery::AsksFor(TextView name) const {
    if (visitor_) return visitorWantsMore_;
    return list_ || ((name == path_.name || name.empty()) && found_.element.IsEmpty() && !error);
}

void PublishQuery::Offer(KTObject& parent, const Member& member) {
    // Unnamed members are handled alike in all three kinds of query, so they are sorted out first.
    if (TextView(member.name).empty())
        AskUnnamed(member);
    else if (visitor_)
        VisitIfParameter(member);
    else if (list_)
        AppendToList(parent, member);
    else
        TakeAsFound(parent, member);
}

// Treats the members of an unnamed sub-object as if its owner had published them, by asking the
// sub-object with this same query. They still get the sub-object as their parent, because it is
// the one that offers them.
void PublishQuery::AskUnnamed(const Member& member) {
    KTCommandElt subObject = Describe(member);
    subObject.Select(member.container);
    // Only a single object can be unnamed. The code error tells the cases apart: 3 while listing,
    // otherwise 2 for a list or matrix of objects and 1 for any other type, such as an unnamed
    // int.
    if (!subObject.IsKindOf(kTypeObject) || subObject.getNdims() != 0) {
        const int fault = list_ ? 3 : subObject.IsKindOf(kTypeObject) ? 2 : 1;
        return CodeError(ktFormat("KTObject::PublishVar %d", fault), __FILE__, __LINE__);
    }
    if (KTObject* object = subObject.getObject()) Ask(*object);
    // The search asks for members only while nothing is found, so whatever is here now came out of
    // this sub-object.
    if (!found_.element.IsEmpty()) found_.element.InheritFrom(subObject);
}

void PublishQuery::Visit(const ktPublishedParameter& parameter) {
    // PublishVar for parameters comes here without asking IsAskedFor, so the test is needed to
    // keep a visitor that has answered false from being called again.
    if (visitorWantsMore_) visitorWantsMore_ = (*visitor_)(parameter);
}

void PublishQuery::VisitIfParameter(const Member& member) {
    // Lists and matrices are passed over, even those of parameters.
    if (member.container.getNdims() != 0) return;
    int type = kTypeNone;
    member.container.GetPtrArray(visited_, type, 0, 1, 1);
    // The test relies on the type codes of the parameters being consecutive, from int to complex.
    if (type >= kTypeIntParameter && type <= kTypeComplexParameter)
        Visit({member.name, visited_[1][1], type, member.publisherData});
}

void PublishQuery::AppendToList(KTObject& parent, const Member& member) {
    KTCommandElt element = Describe(member);
    element.Select(member.container);
    // A listed element carries no publisher data, and a parent only along with the descriptions,
    // while one found by its path keeps both.
    element.publisherData_ = nullptr;
    if (withDescription_) element.parent_ = &parent;
    list_->append(std::move(element));
}

void PublishQuery::TakeAsFound(KTObject& parent, const Member& member) {
    KTCommandElt element = Describe(member);
    element.parent_ = &parent;
    element.fnOwner_ = member.fnOwner ? member.fnOwner : &parent;

    // "f(x).y" and "f(x)[2]" need the result of f, so f is kept for Find to call later. A plain
    // "f(x)" ends at the function, and the handle of the function itself is the answer.
    const bool pathGoesOn = path_.HasRest() || path_.indexCount > 0;
    if (pathGoesOn && dynamic_cast<const KTCommandFNClass*>(&member.container)) {
        element.Select(member.container);
        found_ = {std::move(element), path_};
    } else {
        // Ask has already raised depth_ for the object that is publishing, so each further object
        // on the path counts one more.
        found_ = Follow(std::move(element), member.container, path_, withDescription_, depth_);
    }
}

/// An element with all that is said about the member, but no values yet.
KTCommandElt PublishQuery::Describe(const Member& member) const {
    KTCommandElt element;
    element.name_ = member.name;
    element.readOnly_ = member.readOnly;
    element.publisherData_ = member.publisherData;
    element.memSize_ = member.memSize;
    // For most members the holder is null.
    element.KeepAlive(member.holder);
    // A function needs it when it is called with wrong arguments.
    if (withDescription_ || dynamic_cast<const KTCommandFNClass*>(&member.container))
        element.description_ = member.description;
    if (withDescription_) {
        element.insertFnName_ = member.insertFnName;
        element.removeFnName_ = member.removeFnName;
        element.extraText_ = member.extraText;
    }
    return element;
}

// KTObject

KTCommandElt KTObject::getPublishedElt(const char* path, bool withDescription, const KTCommandElt* way) {
    // A null or empty path means the object itself; `way` then plays no part.
    return path && *path ? PublishQuery::Find(*this, path, withDescription, way) : KTCommandEltRef(*this);
}

void KTObject::getChildList(List<KTCommandElt>& list, bool withDescription) {
    PublishQuery::ListMembers(*this, list, withDescription);
}

bool ktVisitParameters(KTObject& object, const std::function<bool(const ktPublishedParameter&)>& visit) {
    return PublishQuery::VisitParameters(object, visit);
}

bool ktIsVisitingParameters(const KTObject& object) {
    return PublishQuery::IsVisitingParameters(object);
}

void KTObject::OnPublish() {
    // The size 0 keeps every SetVal away from the class record.
    PublishVar("objtype", const_cast<char*>(getClassName()), 0, "get the object type", kReadOnly);
}

void KTObject::SetParam(KTCommandElt& element, const char* value, const char* path) {
    AssignOrReport(element, value, path);
}

bool KTObject::IsAskedFor(const char* name) const {
    // Outside a query the answer is no, so an OnPublish that is called directly publishes nothing.
    return publishQuery_ && publishQuery_->AsksFor(name);
}

void KTObject::PublishObj(const char* name, const PublishContainer& container, const char* description, bool readOnly,
                          void* publisherData, KTObject* fnOwner, int memSize, const char* insertFnName,
                          const char* removeFnName, const char* extraText) {
    if (!IsAskedFor(name)) return;
    publishQuery_->Offer(*this, {name, container, description, readOnly, publisherData, fnOwner, memSize, insertFnName,
                                 removeFnName, extraText});
}

void KTObject::PublishSharedFunction(const char* name, std::shared_ptr<const KTCommandFNClass> function,
                                     const char* description) {
    // IsAskedFor says yes to every name during a visit, so functions have to be turned away here.
    if (ktIsVisitingParameters(*this)) return;
    // The container is the function itself. Passing it as the holder too lets the element keep it
    // alive after the caller's pointer is gone.
    publishQuery_->Offer(*this, {.name = name, .container = *function, .description = description, .holder = function});
}

// Here and in the overloads below the container is a temporary that lasts until PublishObj
// returns. It holds the address of the variable and no copy, so a value stored through the handle
// changes the member itself.
void KTObject::PublishVar(const char* name, bool& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, char& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, short& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, int& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, float& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, double& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, std::complex<double>& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

void KTObject::PublishVar(const char* name, KTString& variable, const char* description, bool readOnly) {
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

template <class T>
void KTObject::PublishVar(const char* name, ktParameter<T>& variable, const char* description, bool readOnly) {
    // In a visit the parameter goes straight to the visitor, without a container and a table of
    // cells. That is the quick way; parameters published through PublishObj are picked out by
    // VisitIfParameter.
    if (ktIsVisitingParameters(*this)) return publishQuery_->Visit({name, &variable, kValueTypeOf<ktParameter<T>>, {}});
    PublishObj(name, PublishContainerScalar(variable), description, readOnly);
}

// The template is defined in this source file, so a further parameter type needs its own line here
// to link. Its type code must also lie in the range that VisitIfParameter tests.
template void KTObject::PublishVar(const char*, ktParameter<int>&, const char*, bool);
template void KTObject::PublishVar(const char*, ktParameter<float>&, const char*, bool);
template void KTObject::PublishVar(const char*, ktParameter<double>&, const char*, bool);
template void KTObject::PublishVar(const char*, ktParameter<std::complex<double>>&, const char*, bool);

void KTObject::PublishVar(const char* name, char* buffer, int size, const char* description, bool readOnly) {
    // The type code is given outright, because the type of a char pointer does not tell a text
    // buffer from a single char. The size travels with the element as its memory size.
    PublishObj(name, PublishContainerValue(buffer, kTypeCharArray), description, readOnly, nullptr, nullptr, size);
}

void KTObject::PublishVar(const char* name, KTObject& object, const char* description, bool readOnly,
                          void* publisherData) {
    // With an empty name the object's members appear among those of this object, as AskUnnamed
    // arranges.
    PublishObj(name, PublishContainerScalar(object), description, readOnly, publisherData);
}
