/*
 * Hands out two ready-made KLV packets, one for each call of next, which takes them off a queue
 * until done finds it empty.
 */
#pragma once

#include <Quorvel/GenericStream/Source.h>
#include <Support/Slices.h>

#include <deque>
#include <string>

namespace Quorvel::Tests {

/// This is a document in two packets.
class Document : public GenericStream::Source {
public:
    bool next(DataIO::Chain& output, bool& unitBoundary, Templates::SharedPtr<MXFIO::FutureUpdater>&,
        Templates::Rational<long long>& duration) override
    {
        if (done())
            return false;
        output.push_back(makeSlice(packets_.front()));
        packets_.pop_front();
        unitBoundary = true;
        duration = 0;
        return true;
    }
    bool done() const override { return packets_.empty(); }
    unsigned int kagSize() const override { return 512; }

private:
    // The explicit size keeps the zero bytes at the end, where a plain literal would stop.
    std::string const key_{"\x06\x0E\x2B\x34\1\1\1\x0C\x0D\1\5\x09\1\0\0\0", 16};
    // Needs key_ to be declared first. The byte behind the key is the length of the value, 5 and
    // then 6.
    std::deque<std::string> packets_{key_ + "\5<doc>", key_ + "\6</doc>"};
};

} // namespace Quorvel::Tests
