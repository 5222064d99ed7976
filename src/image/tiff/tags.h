// The numbers of the TIFF 6.0 format.
#pragma once

#include <cstdint>

namespace TIFF {

// Names the numbers that TIFF files store: the tags of directory entries, the types of their
// values, and the values that some tags may take. They are fixed by the files, so an existing
// number must not change. ETag and EType need a cast to become numbers, while the other
// enumerations turn into them by themselves. Two small helpers group the compressions that are
// handled alike.
enum class ETag : uint16_t {
  NewSubfileType = 254,
  ImageWidth = 256,
  ImageLength = 257,
  BitsPerSample = 258,
  Compression = 259,
  Photometric = 262,
  FillOrder = 266,
  ImageDescription = 270,
  StripOffsets = 273,
  Orientation = 274,
  SamplesPerPixel = 277,
  RowsPerStrip = 278,
  StripByteCounts = 279,
  XResolution = 282,
  YResolution = 283,
  PlanarConfiguration = 284,
  XPosition = 286,
  YPosition = 287,
  FreeOffsets = 288,
  FreeByteCounts = 289,
  T4Options = 292,
  T6Options = 293,
  ResolutionUnit = 296,
  PageNumber = 297,
  DateTime = 306,
  Artist = 315,
  Predictor = 317,
  ColorMap = 320,
  TileWidth = 322,
  TileLength = 323,
  TileOffsets = 324,
  TileByteCounts = 325,
  SubIFDs = 330,
  InkSet = 332,
  ExtraSamples = 338,
  JPEGTables = 347,
  JPEGProc = 512,
  JPEGInterchangeFormat = 513,
  JPEGInterchangeFormatLength = 514,
  JPEGRestartInterval = 515,
  JPEGQTables = 519,
  JPEGDCTables = 520,
  JPEGACTables = 521,
  YCbCrCoefficients = 529,
  YCbCrSubSampling = 530,
  YCbCrPositioning = 531,
  XMP = 700,
  ExifIFD = 34665,
  ICCProfile = 34675,
  ImageLayer = 34732,
  GPSIFD = 34853,
  InteroperabilityIFD = 40965,
};

// Counts up from Byte = 1 to Double = 12, so a new type can only go at the end or with a number of
// its own.
enum class EType : uint16_t {
  Byte = 1,
  ASCII,
  Short,
  Long,
  Rational,
  SByte,
  Undefined,
  SShort,
  SLong,
  SRational,
  Float,
  Double,
};

enum EPhotometric : uint32_t {
  WhiteIsZero = 0,
  BlackIsZero = 1,
  RGB = 2,
  Palette = 3,
  TransparencyMask = 4,
  Separated = 5,
  YCbCr = 6,
  CIELab = 8,
};

enum ECompression : uint32_t {
  Uncompressed = 1,
  ModifiedHuffman = 2,
  Group3 = 3,
  Group4 = 4,
  LZW = 5,
  OldJPEG = 6,
  NewJPEG = 7,
  Deflate = 8,
  PackBits = 32773,
  OldDeflate = 32946,
  JPEG2000 = 34712,
  JBIG2 = 34715,
};

// Relies on the three fax compressions having neighbouring numbers, 2 to 4.
inline bool IsFax(ECompression compression) { return compression >= ModifiedHuffman && compression <= Group4; }
inline bool IsJPEG(ECompression compression) { return compression == OldJPEG || compression == NewJPEG; }

enum EExtraSample : uint32_t { UnspecifiedSample = 0, AssociatedAlpha = 1, UnassociatedAlpha = 2 };
enum EFillOrder : uint32_t { HighBitFirst = 1, LowBitFirst = 2 };
enum EPlanarConfiguration : uint32_t { Chunky = 1, Planar = 2 };
enum EResolutionUnit : uint32_t { Inch = 2, Centimetre = 3 };
// These are bits and may be set together, unlike the values of the enumerations above: 5 means
// both.
enum ET4Option : uint32_t { TwoDimensional = 1, FillBits = 4 };

inline constexpr uint32_t PageOfDocument = 2;          // of NewSubfileType
inline constexpr uint32_t HorizontalDifferencing = 2;  // of Predictor
// The weights of red, green and blue, in this order, with a sum of 1. CYCbCrDecodeFilter uses them
// when the image gives no usable coefficients.
inline constexpr double StandardLuma[] = {0.299, 0.587, 0.114};

}  // namespace TIFF
