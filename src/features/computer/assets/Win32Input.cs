// Keyboard, mouse and foreground window for win32-driver.ps1, in the C# 5 that Windows PowerShell can compile.

using System;
using System.Linq;
using System.Runtime.InteropServices;

/// <summary>
/// The public methods build Input records through Key, Keyboard and Mouse, and Send hands them to
/// Windows. Events go to the foreground window or to the place under the cursor, so a caller raises
/// the window or moves the cursor first.
/// </summary>
public static class Win32Input
{
    const uint ExtendedKey = 0x1, KeyUp = 0x2, UnicodeKey = 0x4;
    const uint LeftDown = 0x2, LeftUp = 0x4, Wheel = 0x800, SideWheel = 0x1000;
    const int Enter = 0x0D, Shift = 0x10, Control = 0x11, Alt = 0x12;
    const int Restore = 9, CloseMessage = 0x10;

    [StructLayout(LayoutKind.Sequential)]
    struct MouseEvent { public int X, Y, Amount; public uint Flags, Time; public IntPtr Extra; }

    [StructLayout(LayoutKind.Sequential)]
    struct KeyEvent { public ushort Key, Scan; public uint Flags, Time; public IntPtr Extra; }

    /// <summary>
    /// Both structs start at offset 0, like the union in the native INPUT. The size is thus that of
    /// the larger one, MouseEvent, which SendInput expects for keyboard events too.
    /// </summary>
    [StructLayout(LayoutKind.Explicit)]
    struct Payload { [FieldOffset(0)] public MouseEvent Mouse; [FieldOffset(0)] public KeyEvent Keyboard; }

    [StructLayout(LayoutKind.Sequential)]
    struct Input { public uint Kind; public Payload Data; }

    [DllImport("user32")] public static extern bool SetProcessDPIAware();
    [DllImport("user32")] public static extern bool SetCursorPos(int x, int y);
    [DllImport("user32")] public static extern IntPtr GetForegroundWindow();
    [DllImport("user32")] static extern bool SetForegroundWindow(IntPtr window);
    [DllImport("user32")] static extern bool IsIconic(IntPtr window);
    [DllImport("user32")] static extern bool ShowWindow(IntPtr window, int command);
    [DllImport("user32")] static extern bool PostMessage(IntPtr window, int message, IntPtr word, IntPtr data);
    [DllImport("user32")] static extern uint SendInput(int count, Input[] inputs, int size);
    [DllImport("user32", CharSet = CharSet.Unicode)] static extern short VkKeyScan(char character);

    public static void Raise(IntPtr window)
    {
        // A minimized window can be in the foreground and still show nothing, so it is restored
        // first.
        if (IsIconic(window)) ShowWindow(window, Restore);
        // Only the process that gave the last input may change the foreground; an empty mouse event counts.
        Send(Mouse(0, 0));
        SetForegroundWindow(window);
    }

    public static void AskToClose(IntPtr window)
    {
        PostMessage(window, CloseMessage, IntPtr.Zero, IntPtr.Zero);
    }

    public static void Click(int count)
    {
        for (int i = 0; i < count; i++) Send(Mouse(LeftDown, 0), Mouse(LeftUp, 0));
    }

    /// <summary>One notch of the wheel is 120 units, and moves about as many pixels.</summary>
    public static void Scroll(int right, int down)
    {
        if (right != 0) Send(Mouse(SideWheel, right));
        // Windows counts a positive wheel amount as away from the user, which is up, hence the
        // minus: 120 down is sent as -120.
        if (down != 0) Send(Mouse(Wheel, -down));
    }

    /// <summary>Presses the keys in order and releases them in reverse.</summary>
    public static void Chord(int[] keys)
    {
        // Control and A go out as Control down, A down, A up, Control up. They form a single call,
        // so that no other input comes between them.
        Send(keys.Select(key => Key(key, 0)).Concat(Enumerable.Reverse(keys).Select(key => Key(key, KeyUp))).ToArray());
    }

    /// <summary>The keys that give a character in the current layout.</summary>
    public static int[] KeysFor(char character)
    {
        // The low byte is the key and the next one holds the modifiers: bit 0 Shift, bit 1
        // Control, bit 2 Alt. On a US layout "A" gives 0x141, hence Shift and then 0x41.
        int found = VkKeyScan(character);
        if (found == -1) throw new ArgumentException("no key of the keyboard gives " + character);
        var modifiers = new[] { Shift, Control, Alt }.Where((key, bit) => (found & (0x100 << bit)) != 0);
        return modifiers.Concat(new[] { found & 0xFF }).ToArray();
    }

    public static void TypeText(string text)
    {
        foreach (char unit in text)
        {
            // Dropping the carriage return makes "\r\n" a single Enter. Other characters travel as
            // UTF-16 units in the scan field, whatever the layout, and a character outside the
            // basic plane takes two of them.
            if (unit == '\n') Chord(new[] { Enter });
            else if (unit != '\r') Send(Keyboard(0, unit, UnicodeKey), Keyboard(0, unit, UnicodeKey | KeyUp));
        }
    }

    static Input Key(int key, uint flags)
    {
        // Without this flag the navigation keys arrive as those of the number pad.
        bool extended = (key >= 0x21 && key <= 0x2E) || key == 0x5B;
        return Keyboard(key, 0, extended ? flags | ExtendedKey : flags);
    }

    static Input Keyboard(int key, int scan, uint flags)
    {
        var stroke = new KeyEvent { Key = (ushort)key, Scan = (ushort)scan, Flags = flags };
        return new Input { Kind = 1, Data = new Payload { Keyboard = stroke } };
    }

    static Input Mouse(uint flags, int amount)
    {
        // Kind stays 0, which marks a mouse event; Keyboard sets 1.
        return new Input { Data = new Payload { Mouse = new MouseEvent { Flags = flags, Amount = amount } } };
    }

    static void Send(params Input[] inputs)
    {
        if (SendInput(inputs.Length, inputs, Marshal.SizeOf(typeof(Input))) != inputs.Length)
            throw new UnauthorizedAccessException("Windows refused the input: the screen is locked, or the window is elevated");
    }
}
