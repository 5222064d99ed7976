package com.quillmark.vorluxapi;

/** A layer of the document that a converter has open; see {@link Vorlux#getOcg}. */
public class Ocg {
  private long _handle;

  public native String getName();
  public native boolean getLabel();
  public native int getLevel();
  public native boolean getVisible();
  public native void setVisible(boolean visible);
}
