// Is built, not run: it would need a display.
#include <wyl/ivideoview.h>

int main() { return qelv::wyl::IVideoView::instance() ? 0 : 1; }
