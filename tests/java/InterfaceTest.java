import com.quillmark.vorluxapi.Ocg;
import com.quillmark.vorluxapi.Vorlux;
import java.io.IOException;
import java.lang.reflect.Method;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.Arrays;

/** The native methods from a real Java program. Run with -Xcheck:jni; prints "ok" when everything holds. */
public class InterfaceTest {
  static final String LAYERS =
      """
      %PDF-1.7
      1 0 obj <</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 5 0 R]/D<</Order[4 0 R 5 0 R]>>>>>> endobj
      2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj
      3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>> endobj
      4 0 obj <</Type/OCG/Name(A)>> endobj
      5 0 obj <</Type/OCG/Name(B)>> endobj
      trailer <</Root 1 0 R>>
      """;

  /** A document in memory as a stream; read fails when told so. */
  public static class Source implements Vorlux.Stream {
    final byte[] bytes;
    int place;
    boolean fails;

    Source(byte[] bytes) {
      this.bytes = bytes;
    }

    public long getLength() {
      return bytes.length;
    }

    public boolean seek(long position) {
      place = (int) position;
      return true;
    }

    public long tell() {
      return place;
    }

    public int read(byte[] target, int offset, int count) throws IOException {
      if (fails) throw new IOException("on purpose");
      if (place >= bytes.length) return -1;
      count = Math.min(count, bytes.length - place);
      System.arraycopy(bytes, place, target, offset, count);
      place += count;
      return count;
    }

    public void write(byte[] source, int offset, int count) throws IOException {
      throw new IOException("read only");
    }
  }

  static void check(boolean holds, String what) {
    if (!holds) throw new AssertionError(what);
  }

  static byte[] render(Vorlux converter) {
    check(converter.createImageInMemory(".png"), "createImageInMemory");
    check(converter.renderPage(1), "renderPage");
    return converter.getImage();
  }

  /** Each setting reaches the converter and comes back by its own getter. */
  static void checkSettings() throws Exception {
    for (String name : "PageBoxType RotateMode FilterRatio ColorSpace BitsPerPixel Compression ImageQuality Dithering BilevelThreshold FillOrder MinHintingSize Options Options2 Center FitPage PreserveAspectratio".split(" ")) {
      Vorlux converter = new Vorlux();
      converter.createObject();
      Method getter = Vorlux.class.getMethod("get" + name);
      Object value = getter.invoke(converter) instanceof Boolean isSet ? (Object) !isSet : name.equals("FillOrder") ? 2 : 4;
      Vorlux.class.getMethod("set" + name, getter.getReturnType()).invoke(converter, value);
      check(getter.invoke(converter).equals(value), name);
      converter.destroyObject();
    }
  }

  static void checkGeometry(Vorlux converter) {
    converter.setXDPI(72);
    converter.setYDPI(288);
    converter.setPageSize(100, 50);
    converter.setPageOffs(3, 4);
    check(converter.setPage(1) && converter.hasColor(1) && converter.getPageCount() == 1, "the page");
    float[] results = {converter.getBitmapWidth(), converter.getBitmapHeight(), converter.getXDPI(), converter.getYDPI(), converter.getDPI(),
      converter.getPageWidth(), converter.getPageHeight(), converter.getPageXOffs(), converter.getPageYOffs()};
    check(Arrays.equals(results, new float[] {100, 200, 72, 288, 144, 100, 50, 3, 4}), Arrays.toString(results));
    check(converter.setRenderingProperty(0x7FFFFFFF, "true") && !converter.setRenderingProperty(0x7FFFFFFF, null), "property");
  }

  public static void main(String[] arguments) throws Exception {
    System.loadLibrary("vorlux");
    try {
      Vorlux.initialize("6.26.0.0");
      check(false, "an old version passes");
    } catch (Exception e) {
      check(e.getMessage().equals("The library version 6.27.17.0 doesn't match with the java interface version 6.26.0.0."), e.getMessage());
    }
    Vorlux.initialize("6.27.1.2");
    check(Vorlux.getProductVersion().equals("6.27.17.0"), "version");

    byte[] document = Files.readAllBytes(Path.of(arguments[0]));
    Vorlux converter = new Vorlux();
    check(converter.getErrorCode() == 0x8030FFFF && converter.getColorSpace() == 11 && converter.getBilevelThreshold() == 0, "no handle");
    check(converter.createObject(), "createObject");
    check(converter.getBitsPerPixel() == 24 && converter.getFitPage() && !converter.getCenter(), "defaults");

    check(converter.open(arguments[0], null), "open");
    byte[] image = render(converter);
    check(image.length > 8 && image[1] == 'P', "PNG");
    check(converter.openMem(document, null), "openMem");
    check(Arrays.equals(render(converter), image), "openMem differs");
    Source source = new Source(document);
    check(converter.openStream(source, null), "openStream");
    check(Arrays.equals(render(converter), image), "openStream differs");
    checkGeometry(converter);
    checkSettings();
    source = new Source(document);
    source.fails = true;
    check(!converter.openStream(source, null), "a failing stream opens");
    check(converter.getErrorCode() == 0x80300060, "code " + Integer.toHexString(converter.getErrorCode()));
    for (int way = 0; way < 3; ++way) {
      check(converter.openMem(document, null), "openMem again");
      boolean isOpen = way == 0 ? converter.openMem(null, null) : converter.openStream(way == 1 ? null : "no stream", null);
      check(!isOpen && converter.getErrorCode() != 0 && converter.getPageCount() == 0, "nothing opens " + way);
    }

    check(converter.openMem(LAYERS.getBytes(), null), "open with layers");
    Ocg layer = converter.getOcg(0);
    check(layer != null && layer == converter.getOcg(1), "one layer object");
    check(layer.getName().equals("B") && converter.getOcg(99) == null, "layers");
    converter.destroyObject();
    check(layer.getName() == null && !layer.getVisible(), "a layer outlives its converter");
    converter.destroyObject();
    System.out.println("ok");
  }
}
