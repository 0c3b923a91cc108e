#include "circuit/blocks/vqbblibrarylist.h"

#include <algorithm>

#include "circuit/blocks/versionedname.h"
#include "circuit/blocks/vqbb.h"
#include "circuit/blocks/vqbbdatabase.h"
#include "circuit/blocks/vqbblibproject.h"
#include "circuit/blocks/vqbbref.h"
#include "circuit/document/vqdevice.h"
#include "common/errors/kterror.h"

KT_IMPLEMENT_CLASS(VqBBLibraryList, KTObject)

namespace {

void WarnOfOtherVersion(const char* kind, const KTString& name, double wanted, double loaded) {
    if (wanted >= 0 && wanted != loaded)
        wlprintf("%s \"%s\" version %.2lf is unavailable. Using version %.2lf instead.\n", kind, name.Chars(), wanted,
                 loaded);
}

bool UsesBlockOf(const VqDevice& circuit, const VqBBLibProject& library) {
    for (int i = 1; i <= circuit.GetNumObjects(); ++i) {
        const auto* reference = dynamic_cast<const VqBBRef*>(circuit.GetObjectAt(i));
        if (reference && reference->GetBB() && reference->GetBB()->IsWithin(&library)) return true;
    }
    return false;
}

}  // namespace

// Libraries

bool VqBBLibraryList::AddLibrary(const KTString& fileName, double version) {
    VqBBLibProject* library = VqBBDatabase::FindLibProject(fileName);
    if (!library) {
        error.set("BB Library \"%s\" is unavailable - check BB Library directory.\n", fileName.Chars());
        return false;
    }
    WarnOfOtherVersion("BB Library", fileName, version, library->GetVersion());
    if (std::ranges::find(libraries_, library) == libraries_.end()) libraries_.push_back(library);
    return true;
}

bool VqBBLibraryList::RemoveLibrary(const KTString& fileName) {
    VqBBLibProject* library = FindLibrary(fileName);
    if (!library) return false;
    if (owner_ && UsesBlockOf(*owner_, *library)) {
        error.set(
            "BB Library \"%s\" cannot be removed as its BBs are being used in the circuit.\n"
            "(Remove all such BBs from the circuit and try again)\n",
            fileName.Chars());
        return false;
    }
    std::erase(libraries_, library);
    return true;
}

VqBBLibProject* VqBBLibraryList::GetLibrary(int i) const {
    if (i >= 1 && i <= GetNumLibraries()) return libraries_[i - 1];
    CodeError("VqBBLibraryList::GetLibrary : index out of range", __FILE__, __LINE__);
    return nullptr;
}

VqBBLibProject* VqBBLibraryList::FindLibrary(const KTString& fileName) const {
    return VqBBLibProject::FindAmong(libraries_, fileName);
}

// Blocks

int VqBBLibraryList::GetNumBBs() const {
    int count = 0;
    for (const VqBBLibProject* library : libraries_) count += library->GetNumBBs();
    return count;
}

VqBB* VqBBLibraryList::GetBB(int n) const {
    for (const VqBBLibProject* library : libraries_) {
        if (n <= library->GetNumBBs()) return library->GetBB(n);
        n -= library->GetNumBBs();
    }
    return nullptr;
}

VqBB* VqBBLibraryList::FindBB(const KTString& libFileName, double libVersion, const KTString& bbName,
                              double bbVersion) const {
    const VqBBLibProject* library = FindLibrary(libFileName);
    if (!library) return nullptr;
    WarnOfOtherVersion("BB Library", libFileName, libVersion, library->GetVersion());

    VqBB* block = library->FindBB(bbName);
    if (block) WarnOfOtherVersion("BB", bbName, bbVersion, block->GetVersion());
    return block;
}

// The record

bool VqBBLibraryList::WriteTB(TextBlock& block) const {
    block.StartWrite(kSignature);
    for (const VqBBLibProject* library : libraries_)
        kLibraryNameLine.Write(block, VqVersionedName{GetProjectFileNameOnly(library), library->GetVersion()});
    block.EndWrite();
    return !error;
}

bool VqBBLibraryList::ReadTB(TextBlock& block) {
    block.StartRead(kSignature);
    if (error) return false;

    libraries_.clear();
    while (!block.EOB()) {
        VqVersionedName library;
        if (!ReadLibraryName(block, library)) return false;
        if (!AddLibrary(library.name, library.version)) RefuseMissingLibrary(library.name);
    }
    block.EndRead();
    return !error;
}
