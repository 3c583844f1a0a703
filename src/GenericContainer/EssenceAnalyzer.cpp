/*
 * Supplies the default behaviour of analyzers, so that a codec overrides only what it needs. The
 * defaults return a proposed key or element count unchanged, ignore durations and descriptors, and
 * report a duration of -1 and a pre-charge of 0. The derived classes for each kind of essence
 * differ here only in the type that they report.
 */
#include <Quorvel/GenericContainer/EssenceAnalyzer.h>

namespace Quorvel::GenericContainer {

using Templates::Rational;

EssenceAnalyzer::~EssenceAnalyzer() = default;

KLV::Key EssenceAnalyzer::proposeKey(KLV::Key const& key) { return key; }

void EssenceAnalyzer::customizeDescriptor(Metadata::Structural::FileDescriptor&) {}

void EssenceAnalyzer::setDuration(Rational<int> const&) {}

Rational<int> EssenceAnalyzer::getDuration() const { return -1; }

void EssenceAnalyzer::setPreChargeDuration(Rational<int> const&) {}

Rational<int> EssenceAnalyzer::getPreChargeDuration() const { return 0; }

unsigned char EssenceAnalyzer::essenceElementCount(unsigned char count) { return count; }

EssenceAnalyzer::EssenceAnalyzerType SystemAnalyzer::essenceAnalyzerType() { return System; }

EssenceAnalyzer::EssenceAnalyzerType CompoundAnalyzer::essenceAnalyzerType() { return Compound; }

EssenceAnalyzer::EssenceAnalyzerType PictureAnalyzer::essenceAnalyzerType() { return Picture; }

EssenceAnalyzer::EssenceAnalyzerType SoundAnalyzer::essenceAnalyzerType() { return Sound; }

EssenceAnalyzer::EssenceAnalyzerType DataAnalyzer::essenceAnalyzerType() { return Data; }

} // namespace Quorvel::GenericContainer
