// Stand-ins for writers and engines that are still to come. Each says that it is not there, as the
// real one does when it can't start; whoever brings the real one deletes it here.
#include "correction/correction.h"
#include "front/results.h"
#include "front/setup.h"
#include "ocr/engines.h"

namespace nuv {

static constexpr int kNoPlugin = -1008;

int KZ_OCRopen(const char*, int) {
    return kNoPlugin;
}
int KZ_OCRclose() {
    return 0;
}
int KZ_OCRopenText(const char* path, uint32_t) {
    return path ? kTextFailed : 0;
}

int KZ_PPROCopen(uint32_t, uint32_t, uint32_t options, int) {
    return options & kOptionRotate ? kNoPlugin : 0;
}
int KZ_PPROCclose() {
    return 0;
}

}  // namespace nuv
