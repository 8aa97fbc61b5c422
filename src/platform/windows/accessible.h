#pragma once

/// What screen readers, and programs that use this one as a person would, are told about controls whose own
/// account of themselves leaves out their name.
namespace accessible {

/// Once is enough; controls that need it ask for it themselves.
void install();

}  // namespace accessible
