import com.quillmark.vorluxapi.Vorlux;

/**
 * Converts a document into one image file:
 *
 * <pre>java -Djava.library.path=build -cp classes Convert in.pdf out.tif [password]</pre>
 */
public class Convert {
  public static void main(String[] arguments) throws Exception {
    if (arguments.length < 2) {
      System.err.println("usage: Convert in.pdf out.tif [password]");
      System.exit(2);
    }
    System.loadLibrary("vorlux");
    Vorlux.initialize(Vorlux.VERSION);
    Vorlux converter = new Vorlux();
    converter.createObject();
    try {
      String password = arguments.length > 2 ? arguments[2] : null;
      if (!converter.convertFile(arguments[0], arguments[1], password)) {
        String reason = converter.getErrorCode() != 0 ? converter.getErrorMessage() : null;
        System.err.println(reason != null ? reason : "Not possible with this image format.");
        System.exit(1);
      }
    } finally {
      converter.destroyObject();
    }
  }
}
