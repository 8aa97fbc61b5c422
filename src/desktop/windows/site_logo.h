#pragma once

class Banner;

/// Puts LOGO.JPG of the central folder at the right end of a banner. Without one that can be read, the banner
/// stays as it is.
void addSiteLogo(Banner& banner);
