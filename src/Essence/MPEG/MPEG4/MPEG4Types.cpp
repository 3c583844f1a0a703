/*
 * Reads the MPEG-4 Visual headers around the video layers and planes. Most of them follow one
 * pattern: start_code() empties `bytes` and passes over the start code, the elements are loaded in
 * stream order, and readCache() then stores the raw bytes that were read. VideoSignalType has no
 * start code and is read as part of a VisualObject, so its bytes land there.
 */
#include <Quorvel/Essence/MPEG/MPEG4/MPEG4Types.h>

#include "Syntax.h"

#include <Quorvel/Templates/Enforcement.h>

#include <string>

namespace Quorvel::Essence::MPEG::MPEG4 {

namespace {

// Counting goes on from 2, so the last value is 5. VIDEO_ID is not among these, as it is the one
// type that VisualObject::load() accepts.
enum VisualObjectType { STILL_TEXTURE_ID = 2, MESH_ID, FBA_ID, MESH_3D_ID };

std::wstring nameOfUnsupported(int visual_object_type)
{
    switch (visual_object_type) {
    case STILL_TEXTURE_ID:
        return L"still texture ID";
    case MESH_ID:
        return L"mesh ID";
    case FBA_ID:
        return L"FBA ID";
    case MESH_3D_ID:
        return L"3D mesh ID";
    default:
        return L"unknown ID";
    }
}

} // namespace

void VisualObjectSequence::load(DataIO::BitSliceReader& reader)
{
    start_code(reader, bytes);
    profile_and_level_indicator.load(reader);
    reader.readCache(bytes);
}

void VideoSignalType::load(DataIO::BitSliceReader& reader)
{
    video_signal_type.load(reader);
    if (!video_signal_type)
        return;
    video_format.load(reader);
    video_range.load(reader);
    colour_description.load(reader);
    if (colour_description)
        colours.load(reader);
}

void VisualObject::load(DataIO::BitSliceReader& reader)
{
    start_code(reader, bytes);
    is_visual_object_identifier.load(reader);
    if (is_visual_object_identifier) {
        visual_object_verid.load(reader);
        visual_object_priority.load(reader);
    }
    visual_object_type.load(reader);
    if (visual_object_type == VIDEO_ID || visual_object_type == STILL_TEXTURE_ID)
        videoSignalType.load(reader);
    // The bytes are stored before the type is checked, so the object holds its raw header even
    // when the exception is thrown.
    reader.readCache(bytes);
    if (visual_object_type != VIDEO_ID)
        QUORVEL_THROW(
            InvalidFormat, L"Trying to load unsupported Visual Object : " + nameOfUnsupported(visual_object_type));
}

void UserData::load(DataIO::BitSliceReader& reader)
{
    start_code(reader, bytes);
    reader.readCache(bytes);
    // The start code has been passed already, so the search stops at the next one and not at that
    // of the user data itself. Its result is appended behind the cached bytes, which keeps `bytes`
    // in stream order.
    StartCodeScanner(reader).find(StartCodeScanner::UNLIMITED, bytes);
}

void GroupOfVideoObjectPlane::load(DataIO::BitSliceReader& reader)
{
    start_code(reader, bytes);
    time_code_hours.load(reader);
    time_code_minutes.load(reader);
    marker_bit(reader);
    time_code_seconds.load(reader);
    closed_gov.load(reader);
    broken_link.load(reader);
    reader.readCache(bytes);
}

} // namespace Quorvel::Essence::MPEG::MPEG4
