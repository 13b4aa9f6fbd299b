#include <wyl/resultcode.h>

int main(void) { return WYL_Error_TimeOut == 1014 && WYL_Success == 0 ? 0 : 1; }
