/*
 * Defines the two test folders from macros that the build sets.
 */
#include "support/folders.h"

namespace nuv::test {

const std::string kTestFolder = NUV_TEST_FOLDER;
const std::string kEngineFolder = NUV_TEST_ENGINES;

}  // namespace nuv::test
