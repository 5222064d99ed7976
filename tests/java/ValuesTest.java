import java.util.Arrays;
import java.util.Calendar;
import java.util.EnumSet;

/** What the support functions of the binding make, as Java sees it. The native side is values.cc. */
public class ValuesTest {
  enum Ink {
    CYAN, MAGENTA, YELLOW;

    static Ink fromValue(int value) { return values()[value]; }
  }

  record Wrapped(long handle) {
    static Wrapped createDynamicObject(long handle) { return new Wrapped(handle); }
  }

  static class Callbacks {
    long handle, getLengthHandle, seekHandle, tellHandle, readHandle, writeHandle, releaseHandle;

    public String toString() {
      return "" + getLengthHandle + seekHandle + tellHandle + readHandle + writeHandle + releaseHandle + handle;
    }
  }

  static <E extends Enum<E>> EnumSet<E> getEnumSet(int flags, Class<E> type) {
    EnumSet<E> set = EnumSet.allOf(type);
    set.removeIf(constant -> (flags >> constant.ordinal() & 1) == 0);
    return set;
  }

  static native void fill(Object[] values);

  public static void main(String[] arguments) {
    System.load(arguments[0]);
    Object[] values = new Object[13];
    fill(values);
    values[12] = ((Calendar) values[12]).toInstant();
    String expected = "[Rectangle[left=1.0, bottom=2.0, right=3.0, top=4.0], Size[width=5.0, height=6.0], "
        + "Point[x=7.0, y=8.0], 1.5, -70000, -300, true, -3, [CYAN, YELLOW], MAGENTA, Wrapped[handle=42], 1234567, "
        + "2024-03-01T02:29:58Z]";
    if (!Arrays.toString(values).equals(expected)) throw new AssertionError(Arrays.toString(values));
  }
}
