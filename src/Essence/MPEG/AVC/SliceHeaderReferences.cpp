#include <Quorvel/Essence/MPEG/AVC/SliceHeader.h>

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Essence::MPEG::AVC {

namespace {

// The enumerators are the coded values 0 to 5, so their order matters. The view index codes are
// handled by the MVC element.
enum ModificationOfPicNums {
    SUBTRACT_FROM_PIC_NUM,
    ADD_TO_PIC_NUM,
    LONG_TERM_PIC_NUM,
    END_OF_MODIFICATIONS,
    SUBTRACT_FROM_VIEW_INDEX,
    ADD_TO_VIEW_INDEX,
};

// The enumerators are the coded values 0 to 6. DecRefPicMarking::load uses the last one as the
// upper limit, so a new one must not be added after it without care.
enum MemoryManagementControlOperation {
    END_OF_OPERATIONS,
    RELEASE_SHORT_TERM_PICTURE,
    RELEASE_LONG_TERM_PICTURE,
    MAKE_SHORT_TERM_PICTURE_LONG_TERM,
    LIMIT_LONG_TERM_INDEX,
    RELEASE_ALL_PICTURES,
    MAKE_CURRENT_PICTURE_LONG_TERM,
};

/// The syntax of these structures asks for slice_type % 5, so no value is unknown here.
SliceKind kindOf(std::uint8_t slice_type) { return static_cast<SliceKind>(slice_type % 5); }

template <typename Element>
void loadModifications(DataIO::BitSliceReader& reader, Flag& modification_flag, std::vector<Element>& list)
{
    modification_flag.load(reader);
    if (!modification_flag)
        return;
    // The element is appended before it is tested, so back() is valid, and the terminator itself
    // stays in the list. Codes 0, 2, 3 therefore give three elements, of which two are
    // modifications. Code that walks the list must allow for the last one.
    do
        list.emplace_back().load(reader);
    while (list.back().modification_of_pic_nums_idc != END_OF_MODIFICATIONS);
}

} // namespace

template <typename Element>
void SliceHeader::RefPicListModificationAbstract<Element>::load(DataIO::BitSliceReader& reader, std::uint8_t slice_type)
{
    if (kindOf(slice_type) != SliceKind::I && kindOf(slice_type) != SliceKind::SI)
        loadModifications(reader, ref_pic_list_modification_flag_l0, l0);
    if (kindOf(slice_type) == SliceKind::B)
        loadModifications(reader, ref_pic_list_modification_flag_l1, l1);
}

// The template's load is defined in this source file, so both instantiations must be made here for
// other source files to link against them.
template struct SliceHeader::RefPicListModificationAbstract<SliceHeader::RefPicListElement>;
template struct SliceHeader::RefPicListModificationAbstract<SliceHeader::RefPicListMVCElement>;

void SliceHeader::RefPicListElement::load(DataIO::BitSliceReader& reader)
{
    modification_of_pic_nums_idc.load(reader);
    if (modification_of_pic_nums_idc == SUBTRACT_FROM_PIC_NUM || modification_of_pic_nums_idc == ADD_TO_PIC_NUM)
        abs_diff_pic_num_minus1.load(reader);
    else if (modification_of_pic_nums_idc == LONG_TERM_PIC_NUM)
        long_term_pic_num.load(reader);
}

void SliceHeader::RefPicListMVCElement::load(DataIO::BitSliceReader& reader)
{
    // The base reads the code and the operands of the ordinary modifications; the code it stored
    // then decides whether a view index difference follows.
    RefPicListElement::load(reader);
    if (modification_of_pic_nums_idc == SUBTRACT_FROM_VIEW_INDEX || modification_of_pic_nums_idc == ADD_TO_VIEW_INDEX)
        abs_diff_view_idx_minus1.load(reader);
}

void PredWeightTable::load(DataIO::BitSliceReader& reader, SequenceParameterSet const& sps,
    std::uint8_t num_ref_idx_l0_active_minus1, std::uint8_t num_ref_idx_l1_active_minus1, std::uint8_t slice_type)
{
    luma_log2_weight_denom.load(reader);
    // With a chroma array type of 0 there is no chroma to weight, so neither this element nor the
    // chroma flags of the entries are in the stream.
    if (sps.chromaArrayType() != 0)
        chroma_log2_weight_denom.load(reader);
    // The index of the last entry is given, so 2 loads three entries. The counter is wider than
    // the 8-bit bound, so the loop also ends for 255.
    for (unsigned int i = 0; i <= num_ref_idx_l0_active_minus1; ++i)
        l0.emplace_back().load(reader, sps);
    if (kindOf(slice_type) == SliceKind::B) {
        for (unsigned int i = 0; i <= num_ref_idx_l1_active_minus1; ++i)
            l1.emplace_back().load(reader, sps);
    }
}

void PredWeight::load(DataIO::BitSliceReader& reader, SequenceParameterSet const& sps)
{
    luma_weight_flag.load(reader);
    if (luma_weight_flag) {
        luma_weight.load(reader);
        luma_offset.load(reader);
    }
    if (sps.chromaArrayType() != 0)
        chroma_weight_flag.load(reader);
    // This test stands outside the one above and relies on the flag being false when it was not
    // read.
    if (chroma_weight_flag) {
        // Weight and offset alternate for each chroma component, so the two arrays have to be
        // filled together rather than one after the other.
        for (std::size_t j = 0; j < chroma_weight.size(); ++j) {
            chroma_weight[j].load(reader);
            chroma_offset[j].load(reader);
        }
    }
}

void DecRefPicMarking::load(DataIO::BitSliceReader& reader, bool idrPicture)
{
    // An IDR picture has two plain flags in place of the list of operations.
    if (idrPicture) {
        no_output_of_prior_pics_flag.load(reader);
        long_term_reference_flag.load(reader);
        return;
    }
    adaptive_ref_pic_marking_mode_flag.load(reader);
    if (!adaptive_ref_pic_marking_mode_flag)
        return;
    // This is a reference, not a copy, so the tests below and the loop condition see the value
    // loaded in the current round.
    UE8 const& operation = memory_management_control_operation;
    do {
        memory_management_control_operation.load(reader);
        // An unknown operation has unknown operands, so reading on would lose the position in the
        // stream.
        if (operation > MAKE_CURRENT_PICTURE_LONG_TERM)
            QUORVEL_THROW(InvalidFormat, "Unexpected value for memory_management_control_operation.");
        // The operands are shared between operations, and the order of these tests is their order
        // in the stream. Operation 3 reads the difference and then the frame index, while
        // operation 5 reads nothing. Each round overwrites the same members, so after load they
        // hold the last values read and the operation is 0.
        if (operation == RELEASE_SHORT_TERM_PICTURE || operation == MAKE_SHORT_TERM_PICTURE_LONG_TERM)
            difference_of_pic_nums_minus1.load(reader);
        if (operation == RELEASE_LONG_TERM_PICTURE)
            long_term_pic_num.load(reader);
        if (operation == MAKE_SHORT_TERM_PICTURE_LONG_TERM || operation == MAKE_CURRENT_PICTURE_LONG_TERM)
            long_term_frame_idx.load(reader);
        if (operation == LIMIT_LONG_TERM_INDEX)
            max_long_term_frame_idx_plus1.load(reader);
    } while (operation != END_OF_OPERATIONS);
}

} // namespace Quorvel::Essence::MPEG::AVC
