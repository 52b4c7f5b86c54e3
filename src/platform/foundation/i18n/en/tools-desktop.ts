export default {
  'tools.describeDesktop': 'Operate the desktop: {detail}',
  'web.proc.desktop': 'Desktop driver',
  'web.proc.desktopRole': 'Operates other applications for the agent',

  'desktopTool.toolDescription':
    'Operate the native applications on the user\'s desktop through the system\'s accessibility interface. Use it only when there is no better way: prefer exec for whatever has a command line, the file tools for files, and browser for web pages.\nBegin with "open" (starts the application if need be) or "activate". That makes it the target and returns a snapshot: one line for each element, as [ref=12] button "Save". Name elements by that number in click, type, fill, scroll and read. A ref holds until the target changes or the driver restarts; after stale_ref take a new snapshot, and never guess a ref.\nAfter each input you get the lines that were added and removed, so a further snapshot is seldom needed. A snapshot covers a limited number of elements: when one is missing, use "find", which searches them all. "fill" replaces a field\'s contents, "type" inserts at the caret, "press" sends shortcuts (often the surest way into a menu), and "scroll" moves by dx and dy pixels, positive to the right and down. "read" gives an element\'s whole text. "screenshot" is the last resort, for what has no accessible text; there is no clicking by coordinates.\nEvery call but status, apps, snapshot, find, read and screenshot needs the user\'s approval, so put a known sequence into one "run". Password fields are never read. After permission_denied, ask the user to grant accessibility access. After a timeout the input may still have landed: look before you repeat it.',
  'desktopTool.paramAction':
    'What to do. "apps" lists the running applications, "close_app" asks one to quit, and "status" describes the driver.',
  'desktopTool.paramApp':
    'The application\'s name, as "apps" lists it or as the system\'s launcher knows it. Defaults to the target.',
  'desktopTool.paramWindow': "snapshot, find: part of a window's title. Defaults to the application's active window.",
  'desktopTool.paramSteps':
    'run: objects with "do" (open, activate, close_app, wait, find, snapshot, click, type, fill, press, scroll, screenshot, read or expect) and that action\'s arguments. An expect step waits until window_contains (in the title) and/or value_contains (in the element of its ref) holds. The run stops at the first failure; earlier steps stay done. It returns the matches of find steps, the screenshots and one observation at the end.',
  'desktopTool.paramRef':
    'An element\'s number from a snapshot or from find, such as "12". Without it, type and read use the focused element.',
  'desktopTool.paramRole': 'find: a role as snapshots show it, such as button, textfield, checkbox or menuitem.',
  'desktopTool.paramText': 'type: the text to insert. find: part of the name or value, in any case.',
  'desktopTool.paramValue': "fill: the field's new contents.",
  'desktopTool.paramKey':
    'press: one key or chord, such as Enter, Esc, Tab, PageDown, F5 or CmdOrCtrl+Shift+S. CmdOrCtrl is Command on macOS and Control elsewhere.',
  'desktopTool.paramKeys': 'press: several chords, sent in order.',
  'desktopTool.paramMaxChars': 'read: the most characters to return. Default 4000.',
  'desktopTool.paramFields': 'fill: several fields at once, each with ref and value.',
  'desktopTool.paramPath':
    'screenshot: where to save the JPEG, inside the workspace. Defaults to a new file in its desktop folder.',
  'desktopTool.paramVision': 'screenshot: also show the picture to you, if it is no larger than 400 KB.',
  'desktopTool.paramObserve':
    'false skips the observation after an action; "full" lists every named element instead of the main ones.',
  'desktopTool.paramDiff':
    'Show only what changed since the last snapshot. The default after an action, but not for snapshot.',
  'desktopTool.paramFor': 'wait: "window" (the default), "frontmost", or "element" together with text or role.',
  'desktopTool.paramTimeout': 'wait: the limit in milliseconds. Default 30000 for a window, otherwise 8000.',
  'desktopTool.paramMax': 'find: the most matches to return. Default 20, at most 100.',
  'desktopTool.paramCount': 'click: 2 for a double click.',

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
