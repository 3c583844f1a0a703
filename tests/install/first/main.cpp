#include "Converting.h"

#include <iostream>

int main(int argc, char* argv[])
{
    if (argc != 4) {
        std::cerr << "Usage: makeclip PICTURES.m2v SOUND.wav CLIP.mxf\n";
        return 1;
    }
    try {
        std::wstring const pictures = Jobs::pathOf(argv[1]);
        std::wstring const sound = Jobs::pathOf(argv[2]);
        std::wstring const clip = Jobs::pathOf(argv[3]);
        Jobs::Dictionary const dictionary = Jobs::loadDictionary(DICTIONARY);
        Jobs::Rate const rate = 25; // for pictures that do not tell theirs

        Jobs::Notes const notes = Jobs::wrap(
            {
                Jobs::analyzerOf(L"m2v", Jobs::openFile(pictures.c_str()), rate),
                Jobs::analyzerOf(L"wav", Jobs::openFile(sound.c_str()), rate),
            },
            clip.c_str(), dictionary);
        for (std::string const& note : notes)
            std::cout << note << '\n';
        return 0;
    } catch (...) {
        std::cerr << Jobs::currentReason() << '\n';
        return 1;
    }
}
