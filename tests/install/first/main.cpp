/*
 * Wraps a picture file and a sound file into one MXF clip, prints the notes from wrapping, and
 * returns 0, or 1 after any failure.
 */
#include "Converting.h"

#include <iostream>

int main(int argc, char* argv[])
{
    // The program name counts too, so three paths make four.
    if (argc != 4) {
        std::cerr << "Usage: makeclip PICTURES.m2v SOUND.wav CLIP.mxf\n";
        return 1;
    }
    try {
        Jobs::Dictionary const dictionary = Jobs::loadDictionary(DICTIONARY);
        Jobs::Rate const rate = 25; // counts only for pictures that do not tell theirs
        Jobs::Analyzer const pictures = Jobs::analyzerOf(L"m2v", Jobs::openFile(Jobs::pathOf(argv[1]).c_str()), rate);
        Jobs::Analyzer const sound = Jobs::analyzerOf(L"wav", Jobs::openFile(Jobs::pathOf(argv[2]).c_str()), rate);
        Jobs::Notes const notes = Jobs::wrap({pictures, sound}, Jobs::pathOf(argv[3]).c_str(), dictionary);
        for (std::string const& note : notes)
            std::cout << note << '\n';
        return 0;
    } catch (...) {
        // Called inside the handler, where the exception that was caught is still the current one.
        std::cerr << Jobs::currentReason() << '\n';
        return 1;
    }
}
