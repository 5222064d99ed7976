// Cuts down, merges, exports and converts a font file, or each embedded program of a document, and leaves the results
// in the folder OUT. FreeType must see the same advances and outlines in them as in their source.
#include <sys/stat.h>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <complex>
#include <cstdio>
#include <set>
#include <utility>

#include "bse/stream/memory_stream.h"
#include "font/cmap/to_unicode.h"
#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"
#include "font/program/font_program_opentype.h"
#include "font/type1/pfb.h"
#include "pdf/file/file.h"
#include "tools/exercise/road.h"

namespace EXERCISE {
namespace {

using PDF::CFontProgram;
using CPlace = std::complex<double>;

using CCurve = std::vector<CPlace>;  // both ends, and the control points between them

// Curves as short lines.
class CPolygon {
public:
  // Two points make a straight line, which needs one step; curves with control points get 32. A
  // step that doesn't move the pen adds no line, so none has length zero, and IsNear can divide by
  // its extent.
  explicit CPolygon(const std::vector<CCurve>& curves) {
    for (const CCurve& curve : curves) {
      const int steps = curve.size() > 2 ? 32 : 1;
      CPlace pen = curve.front();
      for (int step = 1; step <= steps; ++step)
        if (const CPlace next = GetPlace(curve, double(step) / steps); next != pen)
          m_lines.push_back({std::exchange(pen, next), next});
    }
  }

  // Whether each of its corners lies near the other. The search spreads both ways from the line that was near last,
  // as contours may have been reversed.
  bool LiesOn(const CPolygon& other, double tolerance) const {
    // Without lines of its own a polygon lies on any other. If only the other is empty, the first
    // corner fails, as no turn is below a count of 0.
    const size_t count = other.m_lines.size();
    size_t last = 0;
    for (const SLine& line : m_lines) {
      // Even turns go forward and odd ones back. With last = 5 and count = 10 the order is 5, 4,
      // 6, 3, 7 and so on, which meets each line once.
      const auto getTried = [&](size_t turn) { return (last + (turn % 2 ? count - turn / 2 - 1 : turn / 2)) % count; };
      size_t turn = 0;
      while (turn < count && !other.m_lines[getTried(turn)].IsNear(line.to, tolerance)) ++turn;
      if (turn == count) return false;
      last = getTried(turn);
    }
    return true;
  }

private:
  struct SLine {
    CPlace from, to;

    bool IsNear(CPlace point, double tolerance) const {
      // The real part of the quotient is the place along the line, 0 at its start and 1 at its
      // end; clamping it keeps to the line's own extent. From 0 to 10, the point 4 + 3i has t =
      // 0.4 and a squared distance of 9, so a tolerance of 2 is too small.
      const double t = std::clamp(((point - from) / (to - from)).real(), 0.0, 1.0);
      return std::norm(from + (to - from) * t - point) <= tolerance * tolerance;
    }
  };

  // De Casteljau's scheme: each round replaces neighbours by the point between them until one is
  // left. For 0, 10, 10 at t = 0.5 the first round gives 5 and 10, the second 7.5. There is room
  // for four points, a cubic curve.
  static CPlace GetPlace(const CCurve& curve, double t) {
    CPlace points[4];
    std::ranges::copy(curve, points);
    for (size_t count = curve.size(); count > 1; --count)
      for (size_t i = 0; i + 1 < count; ++i) points[i] += (points[i + 1] - points[i]) * t;
    return points[0];
  }

  std::vector<SLine> m_lines;
};

// In thousandths of an em.
struct SShape {
  double advance = -1;  // of a glyph that can't be loaded
  // The furthest x of all points, control points included, but at least 0.
  double right = 0;
  std::vector<CCurve> curves;

  bool HasOutlineOf(const SShape& other, double tolerance) const {
    // Equal curves save the search. Otherwise both directions are needed: one alone would accept
    // an outline that lacks a contour of the other.
    if (curves == other.curves) return true;
    const CPolygon mine(curves), theirs(other.curves);
    return mine.LiesOn(theirs, tolerance) && theirs.LiesOn(mine, tolerance);
  }
};

// A font file as we and as FreeType read it.
class CFace {
public:
  // The program is declared before m_file, so it is created before the file is moved away.
  // FreeType doesn't copy the bytes of a memory face, so m_file has to live as long as m_face.
  explicit CFace(FONT::CFontData file) : program(CFontProgram::Create(file, nullptr, true)), m_file(std::move(file)) {
    FT_Init_FreeType(&m_library);
    // With 1000 pixels to the em, FreeType's coordinates, in 64ths of a pixel, give thousandths of
    // an em after division by 64.
    if (FT_New_Memory_Face(m_library, m_file.GetData(), m_file.GetSize(), 0, &m_face) ||
        FT_Set_Pixel_Sizes(m_face, 1000, 1000))
      m_face = nullptr;
  }
  // This also releases the faces that belong to the library.
  ~CFace() { FT_Done_FreeType(m_library); }
  CFace(const CFace&) = delete;

  bool IsOpen() const { return program && m_face; }

  // Takes the glyph's number in our program. A glyph that is out of range, refused or not loaded
  // gives an empty shape with the advance -1.
  SShape Draw(int glyph) {
    m_shape = {};
    if (glyph < 0 || glyph >= program->GetGlyphCount()) return m_shape;
    const bool isType1 = program->GetProgramType() == CFontProgram::Type1Program;
    if (isType1 ? !program->HasGlyphOutline(glyph) : !program->IsSafeToDraw(glyph)) return m_shape;
    // FreeType may count glyphs in another way. In Type 1 fonts the name is what both share, and
    // for a bare CID-keyed CFF font FreeType expects the CID in place of a glyph index.
    if (isType1)
      glyph = FT_Get_Name_Index(m_face, program->GetGlyphNames()[glyph]);
    else if (!FT_IS_SFNT(m_face) && program->IsCIDKeyed())
      glyph = program->GetGlyphToCIDMap()[glyph];
    // Hinting would move points, and a bitmap has no outline to compare.
    if (FT_Load_Glyph(m_face, glyph, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return m_shape;
    m_shape.advance = m_face->glyph->metrics.horiAdvance / 64.0;
    // FreeType takes plain function pointers, so the lambdas capture nothing and get this object
    // through the last argument. Their order is fixed: move, line, quadratic and cubic curve.
    const FT_Outline_Funcs steps = {
        [](const FT_Vector* p, void* face) { return static_cast<CFace*>(face)->Add({p}, false); },
        [](const FT_Vector* p, void* face) { return static_cast<CFace*>(face)->Add({p}); },
        [](const FT_Vector* a, const FT_Vector* p, void* face) {
          return static_cast<CFace*>(face)->Add({a, p});
        },
        [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* p, void* face) {
          return static_cast<CFace*>(face)->Add({a, b, p});
        },
        0,
        0};
    FT_Outline_Decompose(&m_face->glyph->outline, &steps, this);
    return m_shape;
  }

  const std::unique_ptr<CFontProgram> program;

private:
  // A move only sets the pen, from which the next curve starts. The result 0 lets FreeType go on;
  // another value would end the decomposition.
  int Add(std::initializer_list<const FT_Vector*> controls, bool draws = true) {
    CCurve curve = {m_pen};
    for (const FT_Vector* p : controls) {
      m_pen = curve.emplace_back(p->x / 64.0, p->y / 64.0);
      m_shape.right = std::max(m_shape.right, m_pen.real());
    }
    if (draws) m_shape.curves.push_back(std::move(curve));
    return 0;
  }

  FONT::CFontData m_file;
  FT_Library m_library = nullptr;
  FT_Face m_face = nullptr;
  SShape m_shape;
  CPlace m_pen;
};

// Puts one font file through each operation. Every result is saved under the stem, opened again
// from disk and compared with the source for a sample of glyphs. A failure is printed and
// remembered, and the next operation still runs.
class CFontTrial {
public:
  // The PDF font may be null.
  CFontTrial(FONT::CFontData file, PDF::CFont* font, std::string stem)
      : m_file(file), m_source(file), m_font(font), m_stem(std::move(stem)) {}

  bool Run() {
    // A source that can't be opened or isn't whole is no failure: there is nothing to compare
    // with.
    if (!m_source.IsOpen() || !m_source.program->IsWhole()) {
      printf("%s: left out\n", m_stem.c_str());
      return true;
    }
    CFontProgram& source = *m_source.program;
    constexpr int SampleSize = 50;
    // Spreads the sample over the font: 1000 glyphs give a step of 21, thus the glyphs 1, 22 and
    // so on up to 988. The numbers ascend, which the binary search in CompareCharacters needs.
    // Glyph 0 is left out.
    for (int glyph = 1, count = source.GetGlyphCount(), step = count / SampleSize + 1; glyph < count; glyph += step)
      if (m_source.Draw(glyph).advance >= 0) m_sample.push_back(glyph);
    CutAndMerge();
    for (const char* kind : {".pfb", ".otf", ".ttf"}) Export(kind, false);
    if (m_font) Export(".ttf", true);
    if (m_font) ConvertToType1();
    return m_isSound;
  }

private:
  // How close a result must come: Identical allows 0.1 for advances and outlines, the others 1.1
  // and 2. Approximated also accepts some wider advances.
  enum EMatch { Identical, Rounded, Approximated };

  void Fail(const std::string& name, const std::string& what) {
    fprintf(stderr, "%s%s: %s\n", m_stem.c_str(), name.c_str(), what.c_str());
    m_isSound = false;
  }

  bool Save(const std::string& name, const std::function<bool(BSE::IStream*)>& write) {
    const auto file = BSE::MakeObject<BSE::CFileStream>((m_stem + name).c_str(), BSE::CFileStream::ForWriting);
    // The file has to be closed before Compare maps it. One that was not written completely is
    // removed.
    if (write(file) && file->Close()) return true;
    remove((m_stem + name).c_str());
    Fail(name, "not written");
    return false;
  }

  // find(result, glyph) is the number that a glyph of the source has in the result.
  void Compare(const std::string& name, std::span<const int> glyphs, EMatch match,
               const std::function<int(CFontProgram&, int)>& find) {
    CFace result(FONT::CFontData::Map((m_stem + name).c_str()));
    if (!result.IsOpen()) return Fail(name, "can't be opened");
    for (int glyph : glyphs) {
      const SShape before = m_source.Draw(glyph), after = result.Draw(find(*result.program, glyph));
      const double tolerance = match == Identical ? 0.1 : 2;
      // A conversion may widen a glyph up to its right edge. If the advance was 500 and the
      // outline reaches 620, then 621 passes and 622 fails.
      const bool isWidened =
          match == Approximated && after.advance > before.advance && after.advance <= after.right + 1;
      if (std::abs(after.advance - before.advance) > (match == Identical ? 0.1 : 1.1) && !isWidened)
        return Fail(name, "other advance of glyph " + std::to_string(glyph));
      if (!before.HasOutlineOf(after, tolerance)) return Fail(name, "other outline of glyph " + std::to_string(glyph));
    }
  }

  // Subsets of TrueType programs keep their glyph numbers. In others the glyphs may move, so they
  // are found by CID or by name; if that fails, the result is the length of the list searched.
  int FindKept(CFontProgram& result, int glyph) {
    CFontProgram& source = *m_source.program;
    const auto find = [](const auto& items, auto matches) {
      return int(std::ranges::find_if(items, matches) - items.begin());
    };
    if (source.GetProgramType() == CFontProgram::TrueTypeProgram) return glyph;
    if (source.IsCIDKeyed())
      return find(result.GetGlyphToCIDMap(), [cid = source.GetGlyphToCIDMap()[glyph]](int c) { return c == cid; });
    return find(result.GetGlyphNames(), [&](std::string_view name) { return name == source.GetGlyphNames()[glyph]; });
  }

  // Each cut starts from a fresh program, as subsetting changes it and m_source must stay whole
  // for the comparisons.
  std::unique_ptr<CFontProgram> Cut(std::span<const int> glyphs) {
    auto program = CFontProgram::Create(m_file, nullptr, true);
    // The inner program has to be taken out before glyphs are marked, since each program has a
    // usage list of its own.
    if (auto* whole = dynamic_cast<PDF::CFontProgramOpenType*>(program.get()); whole && m_needsInner)
      program = whole->ExtractInnerProgram();
    std::vector<uint8_t>& usage = program->GetGlyphUsage();
    for (int glyph : glyphs) usage[glyph] = 1;
    program->Subset(0);
    return program;
  }

  void CompareKept(const std::string& what, CFontProgram& program, std::span<const int> glyphs) {
    // The extension comes from the program's own file name pattern, which must contain a dot.
    const std::string name = what + strchr(program.GetFileNamePattern(), '.') +
                             (program.GetProgramType() == CFontProgram::Type1Program ? ".t1" : "");
    if (Save(name, [&](BSE::IStream* file) { return program.Write(file); }))
      Compare(name, glyphs, Identical, [this](CFontProgram& result, int glyph) { return FindKept(result, glyph); });
  }

  // Two subsets that overlap in the middle third of the sample.
  void CutAndMerge() {
    // Of 48 glyphs the first subset has the places 0 to 31 and the second 16 to 47, so they share
    // 16 to 31.
    const std::span<const int> all = m_sample, first = all.first(all.size() - all.size() / 3),
                               second = all.subspan(all.size() / 3);
    const bool isTrueType = m_source.program->GetProgramType() == CFontProgram::TrueTypeProgram;
    CompareKept("-subset", *Cut(first), first);
    const auto draws = [this](int glyph) { return m_source.program->HasGlyphOutline(glyph); };
    // If no shared glyph has an outline, no merge is tried, and that is no failure.
    if (std::ranges::none_of(first.subspan(all.size() / 3), draws)) return;
    // The second round is for OpenType programs that refuse to merge as a whole: it cuts their
    // inner programs instead. Only when both rounds are refused does the trial fail.
    for (bool inner : {false, true}) {
      m_needsInner = inner;
      const auto merged = Cut(first);
      if (merged->Merge(Cut(second).get(), isTrueType ? +CFontProgram::ForCIDFont : 0))
        return CompareKept("-merged", *merged, all);
    }
    Fail("-merged", "refused");
  }

  void Export(const std::string& kind, bool byUnicode) {
    CFontProgram& program = m_font ? *m_font->GetFontProgram() : *m_source.program;
    const bool isTrueType = program.GetProgramType() == CFontProgram::TrueTypeProgram;
    // TrueType programs are exported only as .ttf.
    if (isTrueType && kind != ".ttf") return;
    const std::string name = (byUnicode ? "-unicode" : "-exported") + kind;
    if (!Save(name, [&](BSE::IStream* file) { return program.Export(file, m_font, name.c_str(), true, byUnicode); }))
      return;
    // Exports are expected to keep the glyph numbers, so find returns them as they are. Type 1 and
    // CFF outlines are cubic and those of TrueType quadratic, so a conversion to .ttf can only
    // come near.
    Compare(name, m_sample,
            isTrueType       ? Identical
            : kind == ".ttf" ? Approximated
                             : Rounded,
            [](CFontProgram&, int glyph) { return glyph; });
    if (byUnicode) CompareCharacters(name);
  }

  // The character that the font now has for a code leads to its glyph.
  void CompareCharacters(const std::string& name) {
    const auto result = CFontProgram::Create(FONT::CFontData::Map((m_stem + name).c_str()), nullptr, true);
    // Only a font with a real ToUnicode map says which character a code stands for, and a symbolic
    // result isn't searched by character.
    if (!result || result->GetFlags() & PDF::FontFlag::Symbolic ||
        !dynamic_cast<const PDF::CToUnicode*>(m_font->GetToUnicode()))
      return;
    const std::vector<uint16_t> glyphs = m_font->GetGlyphsOfCodes();
    for (uint32_t code = 0; code < glyphs.size(); ++code) {
      const uint32_t character = PDF::GetUnicodeCodePoint(*m_font->GetToUnicode(), code);
      // Codes whose glyph is outside the sample or has no outline are passed over.
      if (std::ranges::binary_search(m_sample, glyphs[code]) && m_source.program->HasGlyphOutline(glyphs[code]) &&
          result->GetGlyphMap(1, &character) != std::vector{glyphs[code]})
        return Fail(name, "no character for code " + std::to_string(code));
    }
  }

  void ConvertToType1() {
    PFB::CPFB converted;
    const std::string name = "-converted.pfb";
    // A font that can't be converted is passed over silently, but one that can't be saved is a
    // failure.
    if (!CFontProgram::CreateType1(converted, *m_font) ||
        !Save(name, [&](BSE::IStream* file) { return converted.Write(file, true); }))
      return;
    const char* const* names = m_font->GetEncoding()->GetGlyphNames();
    // Built from the same names as the encoding, so that a place in this list is also an index
    // into names.
    const std::vector<uint16_t> byCode =
        m_source.program->GetCodeToGlyphMap(CFontProgram::SimpleCodeCount, false, names);
    std::vector<int> encoded;
    // Type 1 glyphs are looked up by name, and here only a code leads to a name. Glyphs without a
    // code are therefore dropped, and the search below always finds one.
    std::ranges::copy_if(m_sample, std::back_inserter(encoded),
                         [&](int glyph) { return std::ranges::count(byCode, glyph); });
    Compare(name, encoded, Approximated, [&](CFontProgram&, int glyph) {
      return converted.FindGlyph(names[std::ranges::find(byCode, glyph) - byCode.begin()]);
    });
  }

  const FONT::CFontData m_file;
  CFace m_source;
  PDF::CFont* const m_font;
  const std::string m_stem;
  std::vector<int> m_sample;  // glyphs of the source
  bool m_isSound = true;
  bool m_needsInner = false;  // OpenType programs with vertical origins are not merged
};

bool TryFonts(const SJob& job) {
  const std::string folder = job.output + std::string("/");
  // The result isn't checked, as the folder may exist already; if it can't be made, Save reports
  // each file.
  mkdir(job.output, 0777);
  if (!std::string_view(job.input).ends_with(".pdf")) {
    const FONT::CFontData file = FONT::CFontData::Map(job.input);
    // A font file named as the input must open, or the road fails; embedded programs that don't
    // are only left out.
    return CFace(file).IsOpen() && CFontTrial(file, nullptr, folder + "font").Run();
  }
  PDF::CDocument document(job.errors);
  if (!job.OpenInput(document)) return false;
  bool isSound = true;
  // Object numbers of the font streams tried so far: a program that several fonts share is tried
  // once, with the first of them.
  std::set<int> seen;
  for (int number = 1; number < document.GetFile()->GetObjectCount(); ++number) {
    const PDF::CObjectPtr object = document.GetFile()->GetObject(number);
    PDF::CFont* font = PDF::EqualsName(object["Type"], "Font") ? PDF::CFont::Create(&document, object) : nullptr;
    if (!font || font->IsCIDFont() || !font->GetFontProgram()) continue;
    const PDF::CObjectPtr stream = font->GetFontDescriptor()->GetFontFile(font)->GetObject();
    // The trial runs even after an earlier one has failed, so that one run reports on all
    // programs.
    if (seen.insert(stream->GetObjNumber()).second)
      isSound &=
          CFontTrial(FONT::CFontData::Read(stream->OnGetDecodedStream()), font, folder + std::to_string(number)).Run();
  }
  return isSound;
}

const CRoad FontFilesRoad("font-files", TryFonts);

}  // namespace
}  // namespace EXERCISE
