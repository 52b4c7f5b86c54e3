// Operates other applications through macOS accessibility. Serves one JSON request to a line of standard input.

import AppKit
import ApplicationServices

typealias Record = [String: Any]

let maxListedText = 2000
let maxChildren = 500
let walkSeconds = 25.0

struct Failure: Error {
    let code: String
    let message: String

    init(_ code: String, _ message: String) {
        self.code = code
        self.message = message
    }
}

/// Running the loop is also what keeps `NSWorkspace` up to date.
func rest(_ seconds: Double) {
    let end = Date(timeIntervalSinceNow: seconds)
    RunLoop.current.run(until: end)
    Thread.sleep(until: end)
}

func eventually(_ seconds: Double, _ probe: () -> Bool) -> Bool {
    let deadline = Date(timeIntervalSinceNow: seconds)
    while !probe() {
        if Date() > deadline { return false }
        rest(0.05)
    }
    return true
}

// MARK: Elements

struct Element: Hashable {
    let raw: AXUIElement

    static func == (one: Element, other: Element) -> Bool { CFEqual(one.raw, other.raw) }
    func hash(into hasher: inout Hasher) { hasher.combine(CFHash(raw)) }

    func attribute(_ name: String) -> CFTypeRef? {
        var value: CFTypeRef?
        return AXUIElementCopyAttributeValue(raw, name as CFString, &value) == .success ? value : nil
    }

    func text(_ name: String) -> String { attribute(name) as? String ?? "" }
    func flag(_ name: String) -> Bool? { (attribute(name) as? NSNumber)?.boolValue }

    func element(_ name: String) -> Element? {
        guard let value = attribute(name), CFGetTypeID(value) == AXUIElementGetTypeID() else { return nil }
        return Element(raw: value as! AXUIElement)
    }

    func elements(_ name: String) -> [Element] {
        (attribute(name) as? [AXUIElement] ?? []).prefix(maxChildren).map { Element(raw: $0) }
    }

    func canSet(_ name: String) -> Bool {
        var settable: DarwinBoolean = false
        return AXUIElementIsAttributeSettable(raw, name as CFString, &settable) == .success && settable.boolValue
    }

    @discardableResult
    func set(_ name: String, _ value: CFTypeRef) -> Bool {
        AXUIElementSetAttributeValue(raw, name as CFString, value) == .success
    }

    /// An action that opens a menu or a modal sheet does not return in time, and has been done all the same.
    @discardableResult
    func perform(_ action: String) -> Bool {
        let status = AXUIElementPerformAction(raw, action as CFString)
        return status == .success || status == .cannotComplete
    }

    var actions: [String] {
        var names: CFArray?
        AXUIElementCopyActionNames(raw, &names)
        return names as? [String] ?? []
    }

    var isAlive: Bool {
        var value: CFTypeRef?
        return AXUIElementCopyAttributeValue(raw, "AXRole" as CFString, &value) != .invalidUIElement
    }

    var isSecret: Bool { [text("AXRole"), text("AXSubrole")].contains("AXSecureTextField") }

    var role: String {
        let subrole = text("AXSubrole")
        if subrole == "AXSearchField" || subrole == "AXSwitch" { return subrole }
        let role = text("AXRole")
        return role == "AXMenuButton" ? "AXButton" : role
    }

    var name: String {
        for key in ["AXTitle", "AXDescription"] where !text(key).isEmpty { return text(key) }
        return element("AXTitleUIElement")?.value ?? text("AXPlaceholderValue")
    }

    var value: String {
        if isSecret { return "" }
        let value = attribute("AXValue")
        return value as? String ?? (value as? NSNumber)?.stringValue ?? ""
    }

    func centre() throws -> CGPoint {
        var origin = CGPoint.zero
        var size = CGSize.zero
        guard let position = attribute("AXPosition"), let extent = attribute("AXSize"),
              AXValueGetValue(position as! AXValue, .cgPoint, &origin),
              AXValueGetValue(extent as! AXValue, .cgSize, &size), size.width > 0, size.height > 0
        else { throw Failure("stale_ref", "the element has no bounds on the screen") }
        return CGPoint(x: origin.x + size.width / 2, y: origin.y + size.height / 2)
    }

    /// Pre-order, until `visit` answers false. Answers whether it came to the end.
    @discardableResult
    func walk(maxDepth: Int, _ visit: (Element, Int) -> Bool) -> Bool {
        let deadline = Date(timeIntervalSinceNow: walkSeconds)
        var stack = [(self, 0)]
        while let (element, depth) = stack.popLast() {
            if Date() > deadline || !visit(element, depth) { return false }
            if depth + 1 < maxDepth { stack += element.elements("AXChildren").reversed().map { ($0, depth + 1) } }
        }
        return true
    }
}

final class Handles {
    private var byElement: [Element: String] = [:]
    private var byHandle: [String: Element] = [:]

    func handle(of element: Element) -> String {
        if let known = byElement[element] { return known }
        // With the process id in it, no handle of an earlier driver can mean anything to this one.
        let handle = "\(getpid()):\(byElement.count)"
        byElement[element] = handle
        byHandle[handle] = element
        return handle
    }

    func element(of handle: String) throws -> Element {
        guard let element = byHandle[handle], element.isAlive else {
            throw Failure("stale_ref", "the element is stale: it no longer exists")
        }
        return element
    }
}

let handles = Handles()
let systemWide = Element(raw: AXUIElementCreateSystemWide())

func describe(_ element: Element, _ depth: Int) -> Record {
    var states = [("AXFocused", "focused"), ("AXSelected", "selected"), ("AXExpanded", "expanded")]
        .filter { element.flag($0.0) == true }
        .map { $0.1 }
    if element.flag("AXEnabled") == false { states.append("disabled") }
    if element.isSecret { states.append("password") }
    let role = element.role
    let isToggle = ["AXCheckBox", "AXRadioButton", "AXSwitch"].contains(role)
    if isToggle && element.flag("AXValue") == true { states.append("checked") }
    let value = isToggle ? "" : String(element.value.prefix(maxListedText))
    return [
        "h": handles.handle(of: element), "role": role, "name": element.name, "value": value, "states": states,
        "depth": depth,
    ]
}

// MARK: Applications and windows

extension NSRunningApplication {
    var displayName: String { localizedName ?? "" }
    var element: Element { Element(raw: AXUIElementCreateApplication(processIdentifier)) }

    /// The name of its bundle stays English where the one on the screen is translated.
    var knownNames: [String] {
        [localizedName, bundleIdentifier, bundleURL?.deletingPathExtension().lastPathComponent]
            .compactMap { $0?.lowercased() }
    }

    func window(titled title: String = "") -> Element? {
        let windows = element.elements("AXWindows")
        if !title.isEmpty { return windows.first { $0.name.localizedCaseInsensitiveContains(title) } }
        return element.element("AXFocusedWindow") ?? element.element("AXMainWindow") ?? windows.first
    }

    func bringForward() -> Bool {
        unhide()
        activate(options: [])
        element.set("AXFrontmost", kCFBooleanTrue)
        if let front = window() {
            front.set("AXMinimized", kCFBooleanFalse)
            front.perform("AXRaise")
        }
        return eventually(3) { NSWorkspace.shared.frontmostApplication?.processIdentifier == processIdentifier }
    }
}

func runningApps() -> [NSRunningApplication] {
    NSWorkspace.shared.runningApplications.filter { $0.activationPolicy == .regular && !$0.isTerminated }
}

func matchApp(_ name: String, exactly: Bool = false) -> NSRunningApplication? {
    let wanted = name.lowercased()
    if let exact = runningApps().first(where: { $0.knownNames.contains(wanted) }) { return exact }
    let partial = runningApps().filter { $0.displayName.lowercased().contains(wanted) }
    return !exactly && partial.count == 1 ? partial[0] : nil
}

// MARK: Input

/// Places on the American keyboard.
let keyCodes: [String: CGKeyCode] = [
    "a": 0, "s": 1, "d": 2, "f": 3, "h": 4, "g": 5, "z": 6, "x": 7, "c": 8, "v": 9, "b": 11, "q": 12, "w": 13,
    "e": 14, "r": 15, "y": 16, "t": 17, "1": 18, "2": 19, "3": 20, "4": 21, "6": 22, "5": 23, "=": 24, "9": 25,
    "7": 26, "-": 27, "8": 28, "0": 29, "]": 30, "o": 31, "u": 32, "[": 33, "i": 34, "p": 35, "enter": 36, "l": 37,
    "j": 38, "'": 39, "k": 40, ";": 41, "\\": 42, ",": 43, "/": 44, "n": 45, "m": 46, ".": 47, "tab": 48,
    "space": 49, "`": 50, "backspace": 51, "escape": 53, "home": 115, "pageup": 116, "delete": 117, "end": 119,
    "pagedown": 121, "left": 123, "right": 124, "down": 125, "up": 126, "f1": 122, "f2": 120, "f3": 99, "f4": 118,
    "f5": 96, "f6": 97, "f7": 98, "f8": 100, "f9": 101, "f10": 109, "f11": 103, "f12": 111,
]

let modifierFlags: [String: CGEventFlags] = [
    "cmdorctrl": .maskCommand, "cmd": .maskCommand, "super": .maskCommand, "ctrl": .maskControl,
    "alt": .maskAlternate, "shift": .maskShift,
]

/// By the current layout first: on a French keyboard the place of the American A gives Q, and Command-Q quits.
func keyCode(for key: String) -> CGKeyCode? {
    let characterKeys: ClosedRange<CGKeyCode> = 0...50
    for code in characterKeys {
        guard let event = CGEvent(keyboardEventSource: nil, virtualKey: code, keyDown: true) else { continue }
        event.flags = []
        if NSEvent(cgEvent: event)?.charactersIgnoringModifiers == key { return code }
    }
    return keyCodes[key]
}

func stroke(_ code: CGKeyCode, flags: CGEventFlags = [], character: Character? = nil) {
    for isDown in [true, false] {
        let event = CGEvent(keyboardEventSource: nil, virtualKey: code, keyDown: isDown)
        event?.flags = flags
        if let character = character {
            let units = Array(String(character).utf16)
            event?.keyboardSetUnicodeString(stringLength: units.count, unicodeString: units)
        }
        event?.post(tap: .cghidEventTap)
        usleep(1500)
    }
}

func typeKeys(_ text: String) {
    for character in text {
        if character.isNewline { stroke(36) } else { stroke(0, character: character) }
    }
}

func mouse(_ type: CGEventType, at point: CGPoint, clicks: Int = 0) {
    let event = CGEvent(mouseEventSource: nil, mouseType: type, mouseCursorPosition: point, mouseButton: .left)
    event?.setIntegerValueField(.mouseEventClickState, value: Int64(clicks))
    event?.post(tap: .cghidEventTap)
    usleep(15000)
}

func takeFocus(_ element: Element) throws {
    if element.flag("AXFocused") != true { element.set("AXFocused", kCFBooleanTrue) }
    guard eventually(1, { element.flag("AXFocused") == true }) else {
        throw Failure("bad_request", "the element does not take the keyboard focus; nothing was typed")
    }
}

// MARK: Methods

struct Request {
    let params: Record

    func text(_ name: String) -> String { params[name] as? String ?? "" }
    func number(_ name: String, or fallback: Int = 0) -> Int { (params[name] as? NSNumber)?.intValue ?? fallback }

    func app() throws -> NSRunningApplication {
        if let app = matchApp(text("app")) { return app }
        let running = runningApps().map { $0.displayName }.joined(separator: ", ")
        throw Failure("app_not_found", "no single running application is called \"\(text("app"))\" (running: \(running))")
    }

    func window(of app: NSRunningApplication) throws -> Element {
        // Applications built on a browser engine make their tree only when asked to.
        app.element.set("AXManualAccessibility", kCFBooleanTrue)
        if let window = app.window(titled: text("window")) { return window }
        throw Failure("app_not_found", "\(app.displayName) has no window with \"\(text("window"))\" in its title")
    }

    /// The element of the handle; without one, that which has the focus.
    func element() throws -> Element {
        if let handle = params["h"] as? String { return try handles.element(of: handle) }
        let owner = matchApp(text("app")) ?? NSWorkspace.shared.frontmostApplication
        if let focused = (owner?.element ?? systemWide).element("AXFocusedUIElement") { return focused }
        throw Failure("bad_request", "nothing has the keyboard focus; give a ref")
    }

    func open() throws -> Record {
        let name = text("app")
        let known = Set(runningApps().map { $0.processIdentifier })
        let launcher = Process()
        launcher.executableURL = URL(fileURLWithPath: "/usr/bin/open")
        launcher.arguments = ["-a", matchApp(name, exactly: true)?.bundleURL?.path ?? name]
        launcher.standardInput = FileHandle.nullDevice
        launcher.standardOutput = FileHandle.nullDevice
        try launcher.run()
        launcher.waitUntilExit()
        if launcher.terminationStatus != 0 && matchApp(name) == nil {
            throw Failure("app_not_found", "no application called \"\(name)\" is installed")
        }
        func started() -> NSRunningApplication? {
            matchApp(name) ?? runningApps().first { !known.contains($0.processIdentifier) }
        }
        let hasWindow = eventually(15) { started()?.window() != nil }
        _ = started()?.bringForward()
        var answer: Record = ["name": started()?.displayName ?? name]
        if !hasWindow { answer["note"] = "started, but it shows no window yet; wait for one, or press CmdOrCtrl+N" }
        return answer
    }

    func windowId() throws -> Record {
        let pid = try app().processIdentifier
        let windows = CGWindowListCopyWindowInfo([.optionOnScreenOnly, .excludeDesktopElements], kCGNullWindowID)
        let front = (windows as? [Record] ?? []).first {
            $0[kCGWindowOwnerPID as String] as? Int == Int(pid) && $0[kCGWindowLayer as String] as? Int == 0
        }
        return ["windowId": front?[kCGWindowNumber as String] as? Int ?? 0]
    }

    func tree() throws -> Record {
        let owner = try app()
        let root = try window(of: owner)
        var nodes: [Record] = []
        let isWhole = root.walk(maxDepth: number("maxDepth", or: 40)) { element, depth in
            if nodes.count >= number("maxNodes", or: 300) { return false }
            nodes.append(describe(element, depth))
            return true
        }
        return ["nodes": nodes, "app": owner.displayName, "window": root.name, "truncated": !isWhole]
    }

    /// The menu bar belongs to no window, so this is the way to its items.
    func find() throws -> Record {
        let owner = try app()
        let root = try window(of: owner)
        let roles = params["roles"] as? [String] ?? []
        let wanted = text("name").lowercased()
        var nodes: [Record] = []
        for start in [root, owner.element.element("AXMenuBar")].compactMap({ $0 }) {
            start.walk(maxDepth: number("maxDepth", or: 40)) { element, depth in
                if nodes.count >= number("max", or: 20) { return false }
                let role = element.role
                let hasRole = roles.isEmpty || roles.contains(role.dropFirst(role.hasPrefix("AX") ? 2 : 0).lowercased())
                if hasRole && (wanted.isEmpty || "\(element.name)\n\(element.value)".lowercased().contains(wanted)) {
                    nodes.append(describe(element, depth))
                }
                return true
            }
        }
        return ["nodes": nodes, "app": owner.displayName, "window": root.name]
    }

    func click() throws -> Record {
        let target = try element()
        let count = min(max(number("count", or: 1), 1), 3)
        if count == 1 && target.actions.contains("AXPress") && target.perform("AXPress") { return ["via": "AXPress"] }
        target.perform("AXScrollToVisible")
        let point = try target.centre()
        mouse(.mouseMoved, at: point)
        for clicks in 1...count {
            mouse(.leftMouseDown, at: point, clicks: clicks)
            mouse(.leftMouseUp, at: point, clicks: clicks)
        }
        return ["via": "mouse"]
    }

    func typeText() throws -> Record {
        let typed = text("text")
        let target: Element? = params["h"] is String ? try element() : try? element()
        if params["h"] is String, let target = target { try takeFocus(target) }
        let before = target?.value
        typeKeys(typed)
        guard let field = target, !field.isSecret, field.attribute("AXValue") is String else { return [:] }
        return ["verified": eventually(1) { field.value != before && field.value.contains(typed) }]
    }

    func setValue() throws -> Record {
        let target = try element()
        let value = text("value")
        if target.attribute("AXValue") is NSNumber {
            guard let wanted = Double(value), target.canSet("AXValue") else {
                throw Failure("bad_request", "the element takes no such value; click it instead")
            }
            target.set("AXValue", NSNumber(value: wanted))
            return ["verified": eventually(1) { Double(target.value) == wanted }]
        }
        if !target.canSet("AXValue") || !target.set("AXValue", value as CFString) {
            // Outside a text field, selecting all and deleting could mean anything.
            guard ["AXTextField", "AXTextArea", "AXComboBox"].contains(target.text("AXRole")) else {
                throw Failure("not_supported", "the element has no value that can be set; click it instead")
            }
            try takeFocus(target)
            stroke(keyCode(for: "a") ?? 0, flags: .maskCommand)
            stroke(51)
            typeKeys(value)
        }
        return target.isSecret ? [:] : ["verified": eventually(1) { target.value == value }]
    }

    func scroll() throws {
        let target = params["h"] is String ? try element() : NSWorkspace.shared.frontmostApplication?.window()
        guard let point = try target?.centre() else { throw Failure("app_not_found", "no window is active") }
        mouse(.mouseMoved, at: point)
        CGEvent(
            scrollWheelEvent2Source: nil, units: .pixel, wheelCount: 2,
            wheel1: Int32(clamping: -number("dy")), wheel2: Int32(clamping: -number("dx")), wheel3: 0
        )?.post(tap: .cghidEventTap)
    }

    func key() throws {
        let flags = CGEventFlags((params["mods"] as? [String] ?? []).compactMap { modifierFlags[$0] })
        if let code = keyCode(for: text("key")) { return stroke(code, flags: flags) }
        guard flags.isEmpty else { throw Failure("bad_request", "no key of the keyboard gives \(text("key"))") }
        typeKeys(text("key"))
    }
}

func requireTrust() throws {
    if AXIsProcessTrustedWithOptions(["AXTrustedCheckOptionPrompt": true] as CFDictionary) { return }
    throw Failure(
        "permission_denied",
        "allow the program that runs the agent in System Settings > Privacy & Security > Accessibility"
    )
}

func serve(_ method: String, _ request: Request) throws -> Record {
    if !["ping", "quit", "apps", "frontmost", "window_id", "close_app"].contains(method) { try requireTrust() }
    switch method {
    case "ping": return ["version": 1]
    case "apps": return ["apps": runningApps().map { ["name": $0.displayName, "pid": Int($0.processIdentifier)] as Record }]
    case "open": return try request.open()
    case "activate":
        let app = try request.app()
        return ["name": app.displayName, "activated": app.bringForward()]
    case "frontmost": return ["app": NSWorkspace.shared.frontmostApplication?.displayName ?? ""]
    case "has_window":
        let window = matchApp(request.text("app"))?.window()
        return ["has": window != nil, "title": window?.name ?? ""]
    case "window_id": return try request.windowId()
    case "tree": return try request.tree()
    case "find": return try request.find()
    case "click": return try request.click()
    case "type_text": return try request.typeText()
    case "set_value": return try request.setValue()
    case "get_value":
        let element = try request.element()
        return ["value": element.value, "role": element.role, "name": element.name]
    case "close_app":
        let app = try request.app()
        if !app.terminate() { throw Failure("not_supported", "\(app.displayName) could not be asked to quit") }
    case "scroll": try request.scroll()
    case "key": try request.key()
    case "quit": break
    default: throw Failure("not_supported", "this driver has no method \(method)")
    }
    return [:]
}

AXUIElementSetMessagingTimeout(systemWide.raw, 3)

while let line = readLine() {
    guard let message = (try? JSONSerialization.jsonObject(with: Data(line.utf8))) as? Record else { continue }
    let method = message["method"] as? String ?? ""
    var reply: Record = ["id": message["id"] ?? NSNull()]
    rest(0.01)
    do {
        reply["result"] = try autoreleasepool { try serve(method, Request(params: message["params"] as? Record ?? [:])) }
    } catch {
        let failure = error as? Failure ?? Failure("driver_unavailable", error.localizedDescription)
        reply["error"] = ["code": failure.code, "message": failure.message]
    }
    if let json = try? JSONSerialization.data(withJSONObject: reply) {
        FileHandle.standardOutput.write(json + Data([10]))
    }
    if method == "quit" { break }
}
