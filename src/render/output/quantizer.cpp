/*
 * Counts the colours of an image, chooses up to 256 entries for them and finds the entry for a
 * given colour. AddRow keeps two records: pixels per cell, and a sorted list of distinct colours
 * that stops at 257. CreatePalette takes fixed entries, the list itself, or the result of
 * CutMedians over the cells, and then turns the same cells into a cache of palette indexes. So the
 * rows have to be counted before it runs, and MapRow comes after it.
 */
#include "render/output/quantizer.h"

#include <algorithm>
#include <cstring>

namespace PDF {

namespace {

constexpr unsigned char Fixed2[][3] = {{0, 0, 0}, {255, 255, 255}};
constexpr unsigned char Fixed4[][3] = {{0, 0, 0}, {128, 128, 128}, {192, 192, 192}, {255, 255, 255}};
constexpr unsigned char Fixed8[][3] = {{0, 0, 0},     {255, 0, 0},   {0, 255, 0},   {0, 0, 255},
                                       {0, 255, 255}, {255, 0, 255}, {255, 255, 0}, {255, 255, 255}};
constexpr unsigned char Fixed16[][3] = {{0, 0, 0},     {255, 0, 0},     {0, 255, 0},     {0, 0, 255},
                                        {0, 192, 255}, {0, 255, 192},   {0, 255, 255},   {192, 0, 255},
                                        {255, 0, 192}, {255, 0, 255},   {192, 255, 0},   {255, 192, 0},
                                        {255, 255, 0}, {128, 128, 128}, {192, 192, 192}, {255, 255, 255}};

// Pages are mostly runs of one colour. Calls use(x, count) for each; a long run may come in several parts.
template <class Use>
void ForEachRun(const unsigned char* pixels, int width, Use&& use) {
  // Comparing 24 bytes with those 3 bytes earlier shows that eight more pixels equal the one
  // before them. A row of 20 equal pixels is reported as 17 and then three single ones, because a
  // step has to fit into the row.
  constexpr int Step = 8;
  for (int x = 0, end; x < width; x = end) {
    end = x + 1;
    // Pixels are all alike when the bytes equal those one pixel before.
    while (end + Step <= width && memcmp(pixels + 3 * end, pixels + 3 * (end - 1), 3 * Step) == 0) end += Step;
    use(x, end - x);
  }
}

// Balances the pixels from both ends; the cut falls behind the result.
int FindMedian(const std::array<uint64_t, 64>& count, int low, int high) {
  // left sums low to i, right sums j + 1 to high, and the side that is behind grows until they
  // meet. Counts 1, 1, 1, 5 give index 2: 3 pixels up to the cut, 5 behind it. If low is below
  // high, so is the result.
  int i = low, j = high - 1;
  uint64_t left = count[low], right = count[high];
  while (i < j) {
    while (left < right && i < j) left += count[++i];
    if (i < j) right += count[j--];
  }
  return i;
}

}  // namespace

void CHeckbert::AddRow(const unsigned char* pixels, int width) {
  if (m_cells.empty()) m_cells.assign(Cells, 0);
  // No packed colour reaches this value, so the first run is looked up too.
  uint32_t last = UINT32_MAX;
  ForEachRun(pixels, width, [&](int x, int count) {
    const unsigned char* pixel = pixels + 3 * x;
    uint16_t& cell = m_cells[Cell(pixel[0] >> 3, pixel[1] >> 2, pixel[2] >> 3)];
    // Counts stop at 65535; wrapping round would make a large area look rare.
    cell = static_cast<uint16_t>(std::min(cell + count, UINT16_MAX));
    const uint32_t color = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
    if (m_distinctCount < TooMany && color != last) AddDistinct(last = color);
  });
}

void CHeckbert::MapRow(const unsigned char* pixels, int width, unsigned char* indexes) {
  ForEachRun(pixels, width, [&](int x, int count) {
    indexes[x] = static_cast<unsigned char>(GetIndex(pixels[3 * x], pixels[3 * x + 1], pixels[3 * x + 2]));
    if (count > 1) memset(indexes + x, indexes[x], count);
  });
}

void CHeckbert::AddDistinct(uint32_t color) {
  auto end = m_distinct.begin() + m_distinctCount;
  auto place = std::lower_bound(m_distinct.begin(), end, color);
  if (place != end && *place == color) return;
  // There is room for one more, because AddRow stops calling once 257 colours are listed.
  std::move_backward(place, end, end + 1);
  *place = color;
  ++m_distinctCount;
}

void CHeckbert::SetEntry(int index, int r, int g, int b) {
  unsigned char* entry = &m_palette[index * 3];
  entry[0] = static_cast<unsigned char>(r);
  entry[1] = static_cast<unsigned char>(g);
  entry[2] = static_cast<unsigned char>(b);
}

void CHeckbert::CreatePalette(int colors, bool forDithering) {
  colors = std::clamp(colors, 1, 256);
  m_palette.fill(0);
  m_paletteSize = colors;
  const bool isFixed = forDithering && colors <= 16;
  m_isExact = !isFixed && CanMapExactly(colors);
  if (isFixed) {
    const unsigned char(*fixed)[3] = colors <= 2 ? Fixed2 : colors <= 4 ? Fixed4 : colors <= 8 ? Fixed8 : Fixed16;
    for (int i = 0; i < colors; ++i) SetEntry(i, fixed[i][0], fixed[i][1], fixed[i][2]);
  } else if (m_isExact) {
    m_paletteSize = std::max(m_distinctCount, 1);
    for (int i = 0; i < m_distinctCount; ++i)
      SetEntry(i, m_distinct[i] & 255, m_distinct[i] >> 8 & 255, m_distinct[i] >> 16 & 255);
  } else {
    // More distinct colours than entries were found, so AddRow has run and the cells exist.
    CutMedians(colors);
  }
  // This also allocates the cells if no row was counted, so that GetIndex can look into them.
  m_cells.assign(Cells, Unknown);
}

void CHeckbert::CutMedians(int colors) {
  std::vector<SBox> boxes(1);
  boxes.reserve(colors);
  Shrink(boxes[0]);
  while (static_cast<int>(boxes.size()) < colors) {
    SBox* fullest = nullptr;
    for (SBox& box : boxes)
      if (box.splitAxis >= 0 && (!fullest || box.pixels > fullest->pixels)) fullest = &box;
    // Once no box has more than one occupied cell, the palette stays smaller than asked for.
    if (!fullest) break;
    SBox lower = *fullest;
    const int axis = fullest->splitAxis;
    lower.high[axis] = lower.median[axis];
    fullest->low[axis] = fullest->median[axis] + 1;
    Shrink(lower);
    Shrink(*fullest);
    boxes.push_back(lower);
  }
  m_paletteSize = static_cast<int>(boxes.size());
  for (int i = 0; i < m_paletteSize; ++i) {
    const std::array<int, 3>& median = boxes[i].median;
    // Scales cell numbers so that the ends meet 0 and 255: red 31 gives 255, red 16 gives 131.
    SetEntry(i, median[0] * 255 / 31, median[1] * 255 / 63, median[2] * 255 / 31);
  }
}

// Recounts the box, pulls its bounds in over empty cells, and finds the medians and the longest axis that can be cut.
void CHeckbert::Shrink(SBox& box) const {
  std::array<std::array<uint64_t, 64>, 3> histogram{};
  box.pixels = 0;
  for (int b = box.low[2]; b <= box.high[2]; ++b) {
    for (int g = box.low[1]; g <= box.high[1]; ++g) {
      const uint16_t* row = &m_cells[Cell(0, g, b)];
      uint64_t sum = 0;
      for (int r = box.low[0]; r <= box.high[0]; ++r) {
        histogram[0][r] += row[r];
        sum += row[r];
      }
      histogram[1][g] += sum;
      histogram[2][b] += sum;
      box.pixels += sum;
    }
  }
  constexpr std::array<int, 3> CellWidth{8, 4, 8};
  box.splitAxis = -1;
  int longest = 0;
  // Green comes first and wins ties, as a later axis has to be strictly longer: 20 green steps of
  // 4 equal 10 red steps of 8.
  for (int axis : {1, 0, 2}) {
    const std::array<uint64_t, 64>& count = histogram[axis];
    int& low = box.low[axis];
    int& high = box.high[axis];
    while (low < high && count[low] == 0) ++low;
    while (low < high && count[high] == 0) --high;

    const int i = box.median[axis] = FindMedian(count, low, high);
    int extent = (high - low) * CellWidth[axis];
    if (i >= low && i < high && extent > longest) {
      longest = extent;
      box.splitAxis = axis;
    }
  }
}

uint16_t CHeckbert::FindNearest(int r, int g, int b) const {
  int best = 0, least = INT32_MAX;
  // Stops at a perfect match; among equal distances the lower index stays. Entries from
  // m_paletteSize on are filling and take no part.
  for (int i = 0; i < m_paletteSize && least != 0; ++i) {
    const unsigned char* entry = &m_palette[i * 3];
    int dr = entry[0] - r, dg = entry[1] - g, db = entry[2] - b;
    int distance = dr * dr + dg * dg + db * db;
    if (distance < least) {
      least = distance;
      best = i;
    }
  }
  return static_cast<uint16_t>(best);
}

}  // namespace PDF
