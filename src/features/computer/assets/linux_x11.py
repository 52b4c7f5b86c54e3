"""The few things about windows that AT-SPI cannot do, through Xlib: raise one, and ask one to close."""

import ctypes
import ctypes.util
from ctypes import POINTER, byref, c_char_p, c_int, c_long, c_uint, c_ulong, c_void_p

CLIENT_MESSAGE = 33
SUBSTRUCTURE_MASKS = (1 << 19) | (1 << 20)
REVERT_TO_PARENT = 2
FROM_PAGER = 2


class ClientMessage(ctypes.Structure):
    _fields_ = [
        ("type", c_int),
        ("serial", c_ulong),
        ("send_event", c_int),
        ("display", c_void_p),
        ("window", c_ulong),
        ("message_type", c_ulong),
        ("format", c_int),
        ("data", c_long * 5),
        # Xlib copies a whole event, which is 24 longs.
        ("padding", c_long * 24),
    ]


# Xlib's own handler ends the process, and a window may vanish at any moment.
IGNORE_ERRORS = ctypes.CFUNCTYPE(c_int, c_void_p, c_void_p)(lambda _display, _error: 0)


class Display:
    """A connection to the X server. `Display.open()` gives None where there is none."""

    @classmethod
    def open(cls):
        try:
            xlib = ctypes.CDLL(ctypes.util.find_library("X11") or "libX11.so.6")
        except OSError:
            return None
        xlib.XOpenDisplay.restype = c_void_p
        xlib.XInternAtom.restype = xlib.XDefaultRootWindow.restype = c_ulong
        connection = xlib.XOpenDisplay(None)
        return cls(xlib, c_void_p(connection)) if connection else None

    def __init__(self, xlib, connection):
        self.xlib, self.connection = xlib, connection
        self.root = xlib.XDefaultRootWindow(connection)
        xlib.XSetErrorHandler(IGNORE_ERRORS)

    def windows_of(self, pid):
        """The top-level windows of a process, the topmost first."""
        managed = self._numbers(self.root, "_NET_CLIENT_LIST_STACKING")
        # Toolkits keep hidden helper windows, which have no type.
        candidates = managed or [w for w in self._children(self.root) if self._numbers(w, "_NET_WM_WINDOW_TYPE")]
        return [w for w in reversed(candidates) if self._numbers(w, "_NET_WM_PID") == [pid]]

    def raise_window(self, window):
        if self._numbers(self.root, "_NET_SUPPORTING_WM_CHECK"):
            self._send(self.root, SUBSTRUCTURE_MASKS, window, "_NET_ACTIVE_WINDOW", FROM_PAGER)
            return
        self.xlib.XRaiseWindow(self.connection, c_ulong(window))
        self.xlib.XSetInputFocus(self.connection, c_ulong(window), REVERT_TO_PARENT, c_ulong(0))
        self.xlib.XSync(self.connection, 0)

    def ask_to_close(self, window):
        self._send(window, 0, window, "WM_PROTOCOLS", self._atom("WM_DELETE_WINDOW"))

    def _atom(self, name):
        return self.xlib.XInternAtom(self.connection, c_char_p(name.encode()), 0)

    def _send(self, recipient, mask, window, kind, word):
        event = ClientMessage(type=CLIENT_MESSAGE, window=window, message_type=self._atom(kind), format=32)
        event.data[0] = word
        self.xlib.XSendEvent(self.connection, c_ulong(recipient), 0, c_long(mask), byref(event))
        self.xlib.XSync(self.connection, 0)

    def _children(self, window):
        root, parent, items, count = c_ulong(), c_ulong(), POINTER(c_ulong)(), c_uint()
        self.xlib.XQueryTree(self.connection, c_ulong(window), byref(root), byref(parent), byref(items), byref(count))
        return self._take(items, count.value)

    def _numbers(self, window, name):
        """A property that is a list of 32-bit values; empty when the window lacks it."""
        kind, bits, count, left, items = c_ulong(), c_int(), c_ulong(), c_ulong(), POINTER(c_ulong)()
        self.xlib.XGetWindowProperty(
            self.connection, c_ulong(window), c_ulong(self._atom(name)), c_long(0), c_long(4096), 0, c_ulong(0),
            byref(kind), byref(bits), byref(count), byref(left), byref(items),
        )
        return self._take(items, count.value if bits.value == 32 else 0)

    def _take(self, items, count):
        if not items:
            return []
        values = items[:count]
        self.xlib.XFree(items)
        return values
