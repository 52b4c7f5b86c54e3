/**
 * Supplies the English wording for a tool through which an agent operates native applications. The
 * texts serve three moments: the description and parameter notes tell the model how to call the
 * tool, the replies report what an action did, and the error texts say how to correct a call. They
 * describe one flow, in which open or activate sets a target, a snapshot yields refs, and later
 * actions use those refs until the target changes. Two labels and a line with {detail} name the
 * desktop driver and its work for display.
 */
export default {
  'tools.describeDesktop': 'Operate the desktop: {detail}',
  'web.proc.desktop': 'Desktop driver',
  'web.proc.desktopRole': 'Operates other applications for the agent',

  'desktopTool.toolDescription': `Operates native applications through the system's accessibility interface. Use it only when there is no better way: prefer exec for what has a command line, the file tools for files, and browser for web pages.
open (starts the application if need be) or activate makes it the target and returns a snapshot, one line per element: [ref=12] button "Save". A ref holds until the target changes; after stale_ref take a new snapshot, never guess. Each input answers with the lines that changed. When a snapshot lacks an element, use find, which searches them all. fill replaces a field's contents, type inserts at the caret, press sends shortcuts (often the surest way into a menu), scroll moves by dx and dy pixels (right and down), read gives an element's whole text. screenshot is the last resort; there is no clicking by coordinates.
Whatever does more than look needs the user's approval, so put a known sequence into one run. After a timeout the input may still have landed: look before you repeat it.`,
  'desktopTool.paramAction': '',
  'desktopTool.paramApp': 'Default: the target.',
  'desktopTool.paramWindow': 'snapshot, find: part of a title.',
  'desktopTool.paramSteps':
    'run: objects with do (any action but status, apps and run, or expect) and its arguments. expect waits until window_contains (in the title) and/or value_contains (in the element of its ref) holds. The first failure ends the run.',
  'desktopTool.paramRef': 'Such as "12". Default for type and read: the focused element.',
  'desktopTool.paramRole': 'find: such as button or textfield.',
  'desktopTool.paramText': 'type: the text to insert. find: part of the name or value.',
  'desktopTool.paramValue': '',
  'desktopTool.paramKey': 'press: such as Enter, F5 or CmdOrCtrl+Shift+S (Command on macOS).',
  'desktopTool.paramKeys': 'press: several.',
  'desktopTool.paramMaxChars': '',
  'desktopTool.paramFields': 'fill: several at once.',
  'desktopTool.paramPath': 'screenshot.',
  'desktopTool.paramVision': 'screenshot: show it to you, too.',
  'desktopTool.paramObserve': 'false: no observation after an action. "full": every named element.',
  'desktopTool.paramDiff': 'Show only changes.',
  'desktopTool.paramFor': 'wait: window (default), frontmost, or element with text or role.',
  'desktopTool.paramTimeout': '',
  'desktopTool.paramMax': '',
  'desktopTool.paramCount': '',

  'desktopTool.noApps': 'No running application can be reached through the accessibility interface.',
  'desktopTool.needApp': 'Name the application in "app". The action "apps" lists those that are running.',
  'desktopTool.noTarget': 'There is no target application. Use "open" or "activate" first, or pass "app".',
  'desktopTool.closed': 'Asked {app} to quit. It may stay open to ask about unsaved work.',
  'desktopTool.unknownAction': 'There is no desktop action "{action}".',
  'desktopTool.noVisibleChanges':
    '(nothing visible has changed; the action may have had no effect, or one that a snapshot does not show)',
  'desktopTool.needFindQuery': 'find needs "text", "role" or both.',
  'desktopTool.noMatches': 'No element matches. Try a shorter text, another role or another window.',
  'desktopTool.readNoText': '(this element has no text that can be read)',
  'desktopTool.screenshotHint': "To act on what the picture shows, get the element's ref from snapshot or find.",
  'desktopTool.focusWarning':
    'Warning: {app} could not be brought to the front, so the input may have gone to another window.',
  'desktopTool.needRef': 'fill needs a "ref" for each field. Get it from snapshot or find.',
  'desktopTool.badKey':
    '"{key}" is not a key that can be pressed, so nothing was sent. Write modifiers (CmdOrCtrl, Ctrl, Cmd, Super, Alt, Shift) and one character or key word (Enter, Esc, Tab, Backspace, Delete, Space, Up, Down, Left, Right, Home, End, PageUp, PageDown, F1 to F12), joined by "+".',
  'desktopTool.badFor': 'Cannot wait for "{for}". Use "window", "frontmost" or "element".',
  'desktopTool.needSteps': 'run needs "steps": a list of objects, each with "do".',
  'desktopTool.unknownStep': 'There is no step "{do}". The steps before it have been carried out.',
  'desktopTool.stepProgress': 'Step {step}\n',
} as const;
