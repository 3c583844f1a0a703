#pragma once

#include <Quorvel/Types/UniversalLabel.h>

#include <array>
#include <map>
#include <string>
#include <vector>

/// This namespace names labels by the SMPTE RP 224 register.
namespace Quorvel::Metadata::RP224 {

/// ULTranslator names labels by the register, which the host loads from its XML spreadsheet.
class ULTranslator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// ULTranslation is an entry of the register, with the texts of its cells.
    struct ULTranslation {
        QUORVEL_CLASS_ALLOCATION;

        enum Type { Leaf = 1, Node = 2, Deprecated = 3 };

        Type type;
        std::wstring version;
        std::wstring registryDesignator; ///< the first half of the label: "06.0e.2b.34.04.01.01.01"
        std::wstring itemDesignator;     ///< the second half
        std::wstring referenceName;
        std::wstring description;
        std::wstring standards;
    };

    /// Adds the entries of a spreadsheet. Where labels differ in nothing but their version byte, the first one stays.
    /// Throws IOError when the file cannot be read, and ParseError when it holds no register; what was read before
    /// stays.
    void load(wchar_t const* path);
    /// Returns the highest version of an entry.
    int documentVersion() const { return documentVersion_; }

    // What these return is valid as long as the translator.

    /// Returns the nodes that the label belongs to, from the root of the register on, and its own entry when there is
    /// one.
    std::vector<ULTranslation const*> findAll(Types::UniversalLabel const& label) const;
    /// Returns the leaf of exactly this label, or null.
    ULTranslation const* findLeaf(Types::UniversalLabel const& label) const;

    // These set where the next spreadsheet has its columns and rows, counted from 1.
    void typeColumnIndex(int index) { columns_[TYPE] = index; }
    void registryDesignatorColumnIndex(int index) { columns_[REGISTRY_DESIGNATOR] = index; }
    void itemDesignatorColumnIndex(int index) { columns_[ITEM_DESIGNATOR] = index; }
    void versionColumnIndex(int index) { columns_[VERSION] = index; }
    void referenceNameColumnIndex(int index) { columns_[REFERENCE_NAME] = index; }
    void descriptionColumnIndex(int index) { columns_[DESCRIPTION] = index; }
    void standardsColumnIndex(int index) { columns_[STANDARDS] = index; }
    void rootNodeLine(int line) { rootNodeLine_ = line; }
    void labelsDictionaryWorksheetIndex(int index) { worksheet_ = index; }

private:
    enum Column { TYPE, REGISTRY_DESIGNATOR, ITEM_DESIGNATOR, VERSION, REFERENCE_NAME, DESCRIPTION, STANDARDS };
    struct Entry {
        Types::UniversalLabel label;
        ULTranslation translation;
    };
    using Row = std::array<std::wstring, STANDARDS + 1>; // the texts of the columns

    void add(Row const& row);

    std::array<int, STANDARDS + 1> columns_{1, 2, 3, 4, 5, 6, 7};
    int rootNodeLine_ = 4;
    int worksheet_ = 1;
    int documentVersion_ = 0;
    std::map<Types::UniversalLabel, Entry> entries_; // by their labels, with a version byte of 0
};

} // namespace Quorvel::Metadata::RP224
