package com.quillmark.vorluxapi;

/**
 * A converter that turns pages of PDF documents into image files. Each method does what the function of the same name does in
 * vorlux.h, which describes them all.
 *
 * <p>Load the library with {@code System.loadLibrary("vorlux")} first, call {@link #initialize} once and
 * {@link #createObject} for each converter. {@link #destroyObject} frees it.
 */
public class Vorlux {
  /** Version of these classes; the library must have the same first two numbers. */
  public static final String VERSION = "6.27.17.0";

  private long _handle;
  private Object _ocg;

  /** What {@link #openStream} reads a document from. */
  public interface Stream {
    /** Length in bytes, -1 when unknown. */
    long getLength() throws java.io.IOException;

    boolean seek(long position) throws java.io.IOException;

    long tell() throws java.io.IOException;

    /** As in {@link java.io.InputStream}: -1 at the end. */
    int read(byte[] bytes, int offset, int count) throws java.io.IOException;

    void write(byte[] bytes, int offset, int count) throws java.io.IOException;
  }

  public static native void initialize(String version) throws Exception;
  public static native String getProductVersion();
  public static native boolean setsRGBProfile(String path);
  public static native boolean setCMYKProfile(String path);
  public static native boolean setCMSEngine(String name);

  public native boolean createObject() throws Exception;
  public native void destroyObject();
  public native int getErrorCode();
  public native String getErrorMessage();

  public native boolean convertFile(String input, String output, String password);
  public native boolean open(String path, String password);
  public native boolean openMem(byte[] data, String password);
  public native boolean openStream(Object stream, String password);
  public native boolean close();
  public native int getPageCount();
  public native boolean setPage(int page);
  public native boolean hasColor(int page);
  public native int getUnsupportedFeatures();

  public native boolean createImage(String name);
  public native boolean createImageInMemory(String name);
  public native boolean renderPage(int page);
  public native boolean closeImage();
  public native byte[] getImage();

  public native void setDPI(float dpi);
  public native float getDPI();
  public native void setXDPI(float dpi);
  public native float getXDPI();
  public native void setYDPI(float dpi);
  public native float getYDPI();
  public native void setBitmapDimensions(int width, int height);
  public native int getBitmapWidth();
  public native int getBitmapHeight();
  public native void setPreserveAspectratio(boolean preserve);
  public native boolean getPreserveAspectratio();
  public native void setPageSize(float width, float height);
  public native float getPageWidth();
  public native float getPageHeight();
  public native void setPageOffs(float x, float y);
  public native float getPageXOffs();
  public native float getPageYOffs();
  public native void setFitPage(boolean fit);
  public native boolean getFitPage();
  public native void setCenter(boolean center);
  public native boolean getCenter();
  public native void setPageBoxType(int box);
  public native int getPageBoxType();
  public native void setRotateMode(int mode);
  public native int getRotateMode();
  public native void setFilterRatio(int ratio);
  public native int getFilterRatio();
  public native void setColorSpace(int colorSpace);
  public native int getColorSpace();
  public native void setBitsPerPixel(int bits);
  public native int getBitsPerPixel();
  public native void setCompression(int compression);
  public native int getCompression();
  public native void setImageQuality(int quality);
  public native int getImageQuality();
  public native void setDithering(int method);
  public native int getDithering();
  public native void setBilevelThreshold(int threshold);
  public native int getBilevelThreshold();
  public native void setFillOrder(int order);
  public native int getFillOrder();
  public native void setMinHintingSize(int size);
  public native int getMinHintingSize();
  public native void setOptions(int options);
  public native int getOptions();
  public native void setOptions2(int options);
  public native int getOptions2();
  public native boolean faxSSetting();
  public native boolean faxHSetting();
  public native boolean setRenderingProperty(int property, String value);
  public native void clearRenderingProperties();

  public native int getOcgCount();

  /** Always the same object, which stands for the layer chosen last. */
  public native Ocg getOcg(int index);
}
