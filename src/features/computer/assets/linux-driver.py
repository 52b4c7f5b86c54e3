"""Operates other applications through AT-SPI. Serves one JSON request to a line of standard input."""

import itertools
import json
import os
import shutil
import subprocess
import sys
import time

sys.dont_write_bytecode = True

try:
    import gi

    gi.require_version("Atspi", "2.0")
    from gi.repository import Atspi, Gio, GLib
except (ImportError, ValueError) as error:
    sys.exit(f"{sys.executable} lacks the AT-SPI bindings; install python3-pyatspi (python3-gi, at-spi2-core): {error}")

from linux_x11 import Display

State, Role, Synth = Atspi.StateType, Atspi.Role, Atspi.KeySynthType

MAX_LISTED_TEXT = 2000
MAX_CHILDREN = 500
WALK_SECONDS = 25
PIXELS_PER_NOTCH = 100

STATE_WORDS = {
    State.FOCUSED: "focused",
    State.CHECKED: "checked",
    State.PRESSED: "pressed",
    State.SELECTED: "selected",
    State.EXPANDED: "expanded",
}
# Browsers and newer toolkits have their own words for an editable field.
ROLE_NAMES = {"entry": "text", "terminal": "textarea", "paragraph": "static"}
CLICK_ACTIONS = ("click", "press", "toggle", "jump", "open", "activate", "dodefault")
MODIFIER_MASKS = {"shift": 1, "ctrl": 4, "cmdorctrl": 4, "alt": 8, "cmd": 64, "super": 64}
KEYSYMS = {
    "enter": 0xFF0D, "escape": 0xFF1B, "tab": 0xFF09, "backspace": 0xFF08, "delete": 0xFFFF, "space": 0x20,
    "home": 0xFF50, "left": 0xFF51, "up": 0xFF52, "right": 0xFF53, "down": 0xFF54,
    "pageup": 0xFF55, "pagedown": 0xFF56, "end": 0xFF57,
    **{f"f{number}": 0xFFBD + number for number in range(1, 13)},
}
# On Wayland only the compositor may take a picture, and each has its own program for it.
WAYLAND_CAMERAS = (["grim", "-t", "jpeg"], ["gnome-screenshot", "-f"], ["spectacle", "-b", "-n", "-o"])

display = Display.open()


class Failure(Exception):
    def __init__(self, code, message):
        super().__init__(message)
        self.code = code


def attempt(read, fallback=None):
    """Any element may vanish while it is being asked."""
    try:
        result = read()
    except GLib.Error:
        return fallback
    return fallback if result is None else result


def eventually(probe, seconds):
    deadline = time.monotonic() + seconds
    while not (result := probe()) and time.monotonic() < deadline:
        time.sleep(0.05)
    return result


# Elements

handles = {}
elements = {}


def handle_of(element):
    if element not in handles:
        # With the process id in it, no handle of an earlier driver can mean anything to this one.
        handles[element] = f"{os.getpid()}:{len(handles)}"
        elements[handles[element]] = element
    return handles[element]


def has(element, state):
    return element.get_state_set().contains(state)


def offers(element, interface):
    return interface in attempt(element.get_interfaces, [])


def name_of(element):
    return attempt(element.get_name, "")


def role_of(element):
    role = attempt(element.get_role_name, "")
    return ROLE_NAMES.get(role, role)


def is_secret(element):
    return attempt(element.get_role, Role.PASSWORD_TEXT) == Role.PASSWORD_TEXT


def children_of(element):
    for index in range(min(attempt(element.get_child_count, 0), MAX_CHILDREN)):
        if child := attempt(lambda: element.get_child_at_index(index)):
            yield child


def ancestry(element):
    while element and attempt(element.get_role, Role.APPLICATION) != Role.APPLICATION:
        yield element
        element = attempt(element.get_parent)


def label_of(element):
    """A field is often named only by the label beside it."""
    for relation in attempt(element.get_relation_set, []):
        if relation.get_relation_type() == Atspi.RelationType.LABELLED_BY and relation.get_n_targets():
            return name_of(relation.get_target(0))
    return ""


def value_of(element, limit=None):
    if is_secret(element):
        return ""
    if offers(element, "Text"):
        length = attempt(lambda: Atspi.Text.get_character_count(element), 0)
        return attempt(lambda: Atspi.Text.get_text(element, 0, min(length, limit or length)), "")
    if offers(element, "Value"):
        return f"{attempt(lambda: Atspi.Value.get_current_value(element), 0):g}"
    return ""


def describe(element, depth):
    states = element.get_state_set()
    words = [word for state, word in STATE_WORDS.items() if states.contains(state)]
    if not states.contains(State.SENSITIVE) and not states.contains(State.ENABLED):
        words.append("disabled")
    if is_secret(element):
        words.append("password")
    name, value = name_of(element) or label_of(element), value_of(element, MAX_LISTED_TEXT)
    if value == name and not states.contains(State.EDITABLE):
        value = ""
    return {"h": handle_of(element), "role": role_of(element), "name": name, "value": value, "states": words, "depth": depth}


def walk(root, max_depth=64, state=State.SHOWING):
    """Pre-order, through the elements that have `state`, for as long as the caller can be kept waiting."""
    deadline = time.monotonic() + WALK_SECONDS

    def visit(element, depth):
        yield element, depth
        if depth + 1 < max_depth:
            for child in children_of(element):
                if time.monotonic() < deadline and has(child, state):
                    yield from visit(child, depth + 1)

    return visit(root, 0)


def element_for(handle, app=None):
    """The element of a handle; without one, that which has the focus."""
    if handle is None:
        window = window_of(find_app(app)) if app else active_window()
        return window and next((each for each, _ in walk(window) if has(each, State.FOCUSED)), None)
    element = elements.get(handle)
    if element is None or has(element, State.DEFUNCT) or attempt(element.get_parent) is None:
        raise Failure("stale_ref", "the element is stale: it no longer exists")
    return element


def centre_of(element):
    box = offers(element, "Component") and attempt(lambda: element.get_extents(Atspi.CoordType.SCREEN))
    if not box or box.width <= 0 or box.height <= 0 or not has(element, State.SHOWING):
        raise Failure("stale_ref", "the element has no bounds on the screen")
    return box.x + box.width // 2, box.y + box.height // 2


def perform(element, wanted):
    """Runs the first of the wanted actions that the element has, and gives its name."""
    count = attempt(lambda: Atspi.Action.get_n_actions(element), 0) if offers(element, "Action") else 0
    names = [Atspi.Action.get_action_name(element, index).lower() for index in range(count)]
    name = next((name for name in wanted if name in names), None)
    return name if name and Atspi.Action.do_action(element, names.index(name)) else None


def focus(element):
    if not has(element, State.FOCUSED) and offers(element, "Component"):
        attempt(element.grab_focus)
    return eventually(lambda: has(element, State.FOCUSED), 1)


# Applications and windows


def windows_of(app):
    return [window for window in children_of(app) if has(window, State.SHOWING) or has(window, State.ICONIFIED)]


def running_apps():
    return [app for app in children_of(Atspi.get_desktop(0)) if name_of(app) and windows_of(app)]


def pid_of(app):
    return attempt(app.get_process_id, 0)


def match_app(name):
    wanted = name.strip().lower()
    apps = running_apps() if wanted else []
    exact = [app for app in apps if name_of(app).lower() == wanted]
    partial = [app for app in apps if wanted in name_of(app).lower()]
    return exact[-1] if exact else partial[0] if len(partial) == 1 else None


def find_app(name):
    if app := match_app(name):
        return app
    running = ", ".join(map(name_of, running_apps())) or "none"
    raise Failure("app_not_found", f'no single running application is called "{name}" (running: {running})')


def window_of(app, title=None):
    windows = [each for each in windows_of(app) if (title or "").lower() in name_of(each).lower()]
    if not windows:
        raise Failure("app_not_found", f'{name_of(app)} has no window with "{title or ""}" in its title')
    for state in (State.ACTIVE, State.MODAL):
        if chosen := [each for each in windows if has(each, state)]:
            return chosen[-1]
    return windows[0]


def active_window():
    return next((each for app in running_apps() for each in windows_of(app) if has(each, State.ACTIVE)), None)


def native_windows(app):
    return display.windows_of(pid_of(app)) if display else []


def bring_forward(app):
    def is_active():
        return any(has(window, State.ACTIVE) for window in windows_of(app))

    if is_active():
        return True
    if native := native_windows(app):
        display.raise_window(native[0])
    elif focusable := next((each for each, _ in walk(window_of(app)) if has(each, State.FOCUSABLE)), None):
        focus(focusable)
    return eventually(is_active, 3)


def launch_command(name):
    wanted = name.lower()
    for entry in Gio.AppInfo.get_all():
        names = (entry.get_display_name(), entry.get_name(), os.path.splitext(entry.get_id() or "")[0])
        if wanted in (each.lower() for each in names) and entry.get_commandline():
            return [word for word in GLib.shell_parse_argv(entry.get_commandline())[1] if not word.startswith("%")]
    if program := shutil.which(name) or shutil.which(wanted):
        return [program]
    raise Failure("app_not_found", f'no application called "{name}" is installed')


# Methods


def apps():
    return {"apps": [{"name": name_of(app), "pid": pid_of(app)} for app in running_apps()]}


def open_app(app):
    found = match_app(app)
    if not found:
        known = set(map(pid_of, running_apps()))
        # Toolkits load their accessibility bridge only when they are told that someone listens.
        bridges = {"ACCESSIBILITY_ENABLED": "1", "GNOME_ACCESSIBILITY": "1", "QT_LINUX_ACCESSIBILITY_ALWAYS_ON": "1"}
        quiet = dict.fromkeys(("stdin", "stdout", "stderr"), subprocess.DEVNULL)
        subprocess.Popen(launch_command(app), env={**os.environ, **bridges}, start_new_session=True, **quiet)
        found = eventually(lambda: next((each for each in running_apps() if pid_of(each) not in known), None), 20)
    if not found:
        return {"name": app, "note": "started, but it shows no accessible window yet; wait for the window"}
    bring_forward(found)
    return {"name": name_of(found)}


def activate(app):
    found = find_app(app)
    return {"name": name_of(found), "activated": bring_forward(found)}


def close_app(app):
    """Asks, as the close button would: a signal would throw away unsaved work."""
    found = find_app(app)
    if native := native_windows(found):
        for window in native:
            display.ask_to_close(window)
    elif not all([perform(window, ("window.close", "close")) for window in windows_of(found)]):
        raise Failure("not_supported", f"{name_of(found)} cannot be asked to close; use its own menu or shortcut")


def frontmost():
    window = active_window()
    return {"app": name_of(window.get_application()) if window else ""}


def has_window(app):
    found = match_app(app)
    return {"has": True, "title": name_of(window_of(found))} if found else {"has": False}


def tree(app, maxNodes, maxDepth, window=None):
    found = find_app(app)
    root = window_of(found, window)
    visits = walk(root, maxDepth)
    nodes = [describe(*visit) for visit in itertools.islice(visits, maxNodes)]
    return {"nodes": nodes, "app": name_of(found), "window": name_of(root), "truncated": next(visits, None) is not None}


def find(app, name, roles, max, maxDepth, window=None):
    found = find_app(app)
    root = window_of(found, window)
    # What is visible but not showing, such as the item of a closed menu, can be clicked all the same.
    nodes = (describe(*visit) for visit in walk(root, maxDepth, State.VISIBLE) if not roles or role_of(visit[0]) in roles)
    matches = (node for node in nodes if name.lower() in f"{node['name']}\n{node['value']}".lower())
    return {"nodes": list(itertools.islice(matches, abs(max))), "app": name_of(found), "window": name_of(root)}


def click(h, count=1):
    element = element_for(h)
    if element is None:
        raise Failure("bad_request", "click needs an element")
    # To activate a field or a cell is to press Enter in it, which is not what a click does.
    wants_pointer = count > 1 or has(element, State.EDITABLE) or role_of(element) == "table cell"
    if not wants_pointer and (action := perform(element, CLICK_ACTIONS)):
        return {"via": f"action {action}"}
    x, y = centre_of(element)
    Atspi.generate_mouse_event(x, y, "b1d" if count > 1 else "b1c")
    return {"via": "mouse"}


def is_editable(element):
    return offers(element, "EditableText") and has(element, State.EDITABLE)


def type_text(h, text):
    element = element_for(h)
    if element and is_editable(element):
        # Taking the focus selects the whole of some fields, so the place to insert at is noted first.
        start = end = max(Atspi.Text.get_caret_offset(element), 0)
        if has(element, State.FOCUSED) and Atspi.Text.get_n_selections(element) > 0:
            selection = Atspi.Text.get_selection(element, 0)
            start, end = selection.start_offset, selection.end_offset
        focus(element)
        length = Atspi.Text.get_character_count(element) - (end - start)
        if end > start:
            Atspi.EditableText.delete_text(element, start, end)
        Atspi.EditableText.insert_text(element, start, text, len(text.encode()))
        Atspi.Text.set_caret_offset(element, start + len(text))
        if is_secret(element):
            return {"verified": Atspi.Text.get_character_count(element) == length + len(text)}
        return {"verified": Atspi.Text.get_text(element, start, start + len(text)) == text}

    if element and not focus(element):
        raise Failure("bad_request", "the element does not take the keyboard focus; nothing was typed")
    before = element and value_of(element)
    Atspi.generate_keyboard_event(0, text, Synth.STRING)
    if not element or is_secret(element) or not offers(element, "Text"):
        return {}
    return {"verified": eventually(lambda: value_of(element) != before and text.strip() in value_of(element), 1)}


def set_value(h, value):
    element = element_for(h)
    if element and is_editable(element):
        Atspi.EditableText.set_text_contents(element, value)
        if is_secret(element):
            return {"verified": Atspi.Text.get_character_count(element) == len(value)}
        return {"verified": value_of(element) == value}
    if element and offers(element, "Value"):
        Atspi.Value.set_current_value(element, float(value))
        return {"verified": Atspi.Value.get_current_value(element) == float(value)}
    # Browsers have editable fields without the interface to edit them.
    if not element or not has(element, State.EDITABLE) or not focus(element):
        raise Failure("not_supported", "the element has no value that can be set; click it instead")
    key("a", ["ctrl"])
    key("backspace", [])
    Atspi.generate_keyboard_event(0, value, Synth.STRING)
    return {} if is_secret(element) else {"verified": eventually(lambda: value_of(element) == value, 1)}


def get_value(h, app=None):
    element = element_for(h, app)
    if element is None:
        raise Failure("bad_request", "nothing has the keyboard focus; give a ref")
    return {"value": value_of(element), "role": role_of(element), "name": name_of(element) or label_of(element)}


def scroll_bar(element, direction):
    """The bar of the nearest scrolled area around the element, else the first one inside it."""
    around = (child for parent in ancestry(element) for child in children_of(parent))
    inside = (each for each, _ in walk(element))
    bars = (each for each in itertools.chain(around, inside) if role_of(each) == "scroll bar")
    return next((bar for bar in bars if has(bar, direction) and offers(bar, "Value")), None)


def scroll(h, dx=0, dy=0):
    element = active_window() if h is None else element_for(h)
    if element is None:
        raise Failure("app_not_found", "no window is active")
    for distance, direction in ((dx, State.HORIZONTAL), (dy, State.VERTICAL)):
        if not distance:
            continue
        if bar := scroll_bar(element, direction):
            Atspi.Value.set_current_value(bar, Atspi.Value.get_current_value(bar) + distance)
        elif direction == State.VERTICAL:
            for _ in range(min(max(round(abs(distance) / PIXELS_PER_NOTCH), 1), 100)):
                Atspi.generate_mouse_event(*centre_of(element), "b5c" if distance > 0 else "b4c")
        else:
            raise Failure("not_supported", "nothing here scrolls sideways")


def key(key, mods):
    code = ord(key[0])
    keysym = KEYSYMS.get(key) or (code if code < 0x100 else 0x1000000 + code)
    mask = sum({MODIFIER_MASKS[mod] for mod in mods})
    if mask:
        Atspi.generate_keyboard_event(mask, None, Synth.LOCKMODIFIERS)
    try:
        Atspi.generate_keyboard_event(keysym, None, Synth.SYM)
    finally:
        if mask:
            Atspi.generate_keyboard_event(mask, None, Synth.UNLOCKMODIFIERS)


def screenshot(app, path):
    window = window_of(find_app(app)) if app else None
    if os.environ.get("WAYLAND_DISPLAY"):
        camera = next((command for command in WAYLAND_CAMERAS if shutil.which(command[0])), None)
        if not camera:
            raise Failure("not_supported", "screenshots on Wayland need grim, gnome-screenshot or spectacle")
        subprocess.run([*camera, path], check=True, timeout=20, stdin=subprocess.DEVNULL, capture_output=True)
        return {"path": path}

    try:
        gi.require_version("Gdk", "3.0")
        from gi.repository import Gdk
    except (ImportError, ValueError) as error:
        raise Failure("not_supported", f"screenshots need GTK's bindings; install gir1.2-gtk-3.0: {error}")
    screen = Gdk.get_default_root_window()
    if screen is None:
        raise Failure("not_supported", "there is no display to take a picture of")
    x, y, right, bottom = 0, 0, screen.get_width(), screen.get_height()
    if window:
        box = window.get_extents(Atspi.CoordType.SCREEN)
        x, y, right, bottom = max(box.x, 0), max(box.y, 0), min(box.x + box.width, right), min(box.y + box.height, bottom)
    if right <= x or bottom <= y:
        raise Failure("bad_request", "the window is not on the screen; activate it first")
    Gdk.pixbuf_get_from_window(screen, x, y, right - x, bottom - y).savev(path, "jpeg", ["quality"], ["80"])
    return {"path": path}


METHODS = {
    "ping": lambda: {"version": 1},
    "quit": lambda: None,
    "open": open_app,
    **{method.__name__: method for method in (apps, activate, close_app, frontmost, has_window, screenshot)},
    **{method.__name__: method for method in (tree, find, click, type_text, set_value, get_value, scroll, key)},
}


def serve(request):
    try:
        method = METHODS.get(request.get("method"))
        if method is None:
            raise Failure("not_supported", f"this driver has no method {request.get('method')}")
        return {"result": method(**request.get("params", {})) or {}}
    except Failure as failure:
        code, message = failure.code, failure
    except (TypeError, ValueError, KeyError) as error:
        code, message = "bad_request", error
    except (GLib.Error, OSError, subprocess.SubprocessError) as error:
        code, message = "driver_unavailable", error
    return {"error": {"code": code, "message": str(message)}}


def main():
    # Without the bus the library would abort, saying little.
    try:
        bus = Gio.bus_get_sync(Gio.BusType.SESSION)
        bus.call_sync("org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", None, None, 0, 10000, None)
    except GLib.Error as error:
        if not os.environ.get("AT_SPI_BUS_ADDRESS"):
            sys.exit(f"no accessibility bus; a desktop session with D-Bus and at-spi2-core is needed: {error.message}")
    Atspi.init()
    Atspi.set_timeout(3000, 10000)

    for line in sys.stdin.buffer:
        try:
            request = json.loads(line)
        except ValueError:
            continue
        # The library learns of departed elements from events, which wait here while the driver is idle.
        while GLib.MainContext.default().iteration(False):
            pass
        print(json.dumps({"id": request.get("id"), **serve(request)}), flush=True)
        if request.get("method") == "quit":
            break


main()
