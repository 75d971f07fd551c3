// Plug-in bundles.
//
// The host loads its plug-ins itself, from wherever it keeps them; we only ask the dynamic linker
// for an object that is already in the process. Each find takes a reference of its own, so a bundle
// stays in memory until both the host and we have let go of it.
#include <dlfcn.h>

#include "platform/platform.h"

namespace nuv {

Bundle* nuv_MacLoadFramework(const char* identifier) {
    // Without a name the linker would answer with the host program itself.
    if (!identifier || !*identifier) return nullptr;
    return static_cast<Bundle*>(dlopen(identifier, RTLD_NOW | RTLD_LOCAL | RTLD_NOLOAD));
}

void* bundle_symbol(Bundle* bundle, const char* entry_point) {
    return bundle ? dlsym(bundle, entry_point) : nullptr;
}

void bundle_release(Bundle* bundle) {
    if (bundle) dlclose(bundle);
}

}  // namespace nuv
