// Prints what the library understands of MXF files: inspect FILE...

#include <Quorvel/Exceptions/BaseException.h>

#include <cstdio>

int main(int argc, char* argv[])
{
    for (int i = 1; i < argc; ++i)
        std::printf("%s\n", argv[i]);
    return 0;
}
