#include "editor/objects/choice.h"

#include "common/commands/ktcommand.h"
#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/excerpt.h"

void ktPublishChoice(KTObject& object, const char* name, int& code, const ktChoice& choice, const char* description) {
    object.PublishObj(name, PublishContainerScalar(code), description, kWritable, const_cast<ktChoice*>(&choice));
}

bool ktCheckChoice(const KTCommandElt& element, const char* value, const char* path) {
    const auto* choice = static_cast<const ktChoice*>(element.getPublisherData());
    double code = 0;
    if (!element.IsKindOf(kTypeInt) || !choice || !ktStringToNumber(KTString(value), code)) return true;
    if (std::trunc(code) >= choice->first && std::trunc(code) <= choice->last) return true;
    error.set("\"%s\" must be from %d to %d, not %g\n", Excerpt(path).Chars(), choice->first, choice->last, code);
    return false;
}
