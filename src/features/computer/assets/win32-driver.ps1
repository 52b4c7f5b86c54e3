# Operates other applications through UI Automation. Serves one JSON request to a line of standard input.
# Written for Windows PowerShell 5.1, and kept to ASCII, which it reads the same in every code page.

$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'

try {
    Add-Type -AssemblyName UIAutomationClient, UIAutomationTypes, WindowsBase, System.Drawing, System.Windows.Forms
    # Left to itself, Add-Type takes a compiler's warning, such as that of a field never set, for an error.
    Add-Type -Path (Join-Path $PSScriptRoot 'Win32Input.cs') -ReferencedAssemblies System.Core -IgnoreWarnings
} catch {
    [Console]::Error.WriteLine("The driver needs the .NET Framework with UI Automation: $_")
    exit 1
}
[void][Win32Input]::SetProcessDPIAware()

$Uia = [Windows.Automation.AutomationElement]
$Walker = [Windows.Automation.TreeWalker]::ControlViewWalker
$Elements = @{}
$MaxListedText = 2000
$MaxChildren = 500
$WalkSeconds = 25

$Modifiers = @{ cmdorctrl = 0x11; ctrl = 0x11; alt = 0x12; shift = 0x10; cmd = 0x5B; super = 0x5B }
$VirtualKeys = @{
    enter = 0x0D; escape = 0x1B; tab = 0x09; backspace = 0x08; delete = 0x2E; space = 0x20
    pageup = 0x21; pagedown = 0x22; 'end' = 0x23; home = 0x24; left = 0x25; up = 0x26; right = 0x27; down = 0x28
}
1..12 | ForEach-Object { $VirtualKeys["f$_"] = 0x6F + $_ }

function Deny([string]$Code, [string]$Message) {
    $failure = New-Object Exception $Message
    $failure.Data['code'] = $Code
    throw $failure
}

function Wait-For([double]$Seconds, [scriptblock]$Probe) {
    $deadline = (Get-Date).AddSeconds($Seconds)
    while (-not ($result = & $Probe) -and (Get-Date) -lt $deadline) { Start-Sleep -Milliseconds 50 }
    $result
}

function Test-Contains([string]$Whole, [string]$Piece) {
    $Whole.IndexOf($Piece, [StringComparison]::OrdinalIgnoreCase) -ge 0
}

# Elements

function Get-Pattern($Element, [string]$Name) {
    $type = "Windows.Automation.${Name}Pattern" -as [type]
    $pattern = $null
    if ($Element.TryGetCurrentPattern($type::Pattern, [ref]$pattern)) { $pattern }
}

function Get-Role($Element) {
    $role = $Element.Current.ControlType.ProgrammaticName -replace '^ControlType\.'
    # Elsewhere "text" is a field and "document" is not one; here it is the other way round.
    if ($role -eq 'Text') { return 'Static' }
    if ($role -eq 'Tab') { return 'TabList' }
    if ($role -eq 'Document' -and $Element.Current.IsKeyboardFocusable) { return 'TextArea' }
    $role
}

function Get-Value($Element, [int]$Limit = -1) {
    $value = if ($Element.Current.IsPassword) { '' }
    elseif ($pattern = Get-Pattern $Element Value) { $pattern.Current.Value }
    elseif ($pattern = Get-Pattern $Element Text) { $pattern.DocumentRange.GetText($Limit) }
    elseif ($pattern = Get-Pattern $Element RangeValue) { $pattern.Current.Value }
    $value = "$value" -replace "`r`n?", "`n"
    if ($Limit -ge 0 -and $value.Length -gt $Limit) { $value.Substring(0, $Limit) } else { $value }
}

function Get-Node($Element, [int]$Depth) {
    # With the process id in it, no handle of an earlier driver can mean anything to this one.
    $handle = "${PID}:" + ($Element.GetRuntimeId() -join '.')
    $Elements[$handle] = $Element
    $current = $Element.Current
    $states = @(
        if ($current.HasKeyboardFocus) { 'focused' }
        if ((Get-Pattern $Element Toggle).Current.ToggleState -eq 'On') { 'checked' }
        if ((Get-Pattern $Element SelectionItem).Current.IsSelected) { 'selected' }
        if ((Get-Pattern $Element ExpandCollapse).Current.ExpandCollapseState -eq 'Expanded') { 'expanded' }
        if (-not $current.IsEnabled) { 'disabled' }
        if ($current.IsOffscreen) { 'offscreen' }
        if ($current.IsPassword) { 'password' }
    )
    $value = Get-Value $Element $MaxListedText
    if ($value -ceq $current.Name) { $value = '' }
    @{ h = $handle; role = Get-Role $Element; name = $current.Name; value = $value; states = $states; depth = $Depth }
}

# The nodes of the elements that pass $Filter, in pre-order, and whether any were left unseen.
function Search-Tree($Root, [int]$MaxDepth, [int]$MaxNodes, [scriptblock]$Filter = { $true }) {
    $deadline = (Get-Date).AddSeconds($WalkSeconds)
    $nodes = New-Object Collections.ArrayList
    $stack = New-Object Collections.Stack
    $stack.Push(@($Root, 0))
    while ($stack.Count -gt 0 -and $nodes.Count -lt $MaxNodes -and (Get-Date) -lt $deadline) {
        $element, $depth = $stack.Pop()
        try {
            if (& $Filter $element) { [void]$nodes.Add((Get-Node $element $depth)) }
            if ($depth + 1 -ge $MaxDepth) { continue }
            $children = New-Object Collections.Stack
            $child = $Walker.GetFirstChild($element)
            while ($child -and $children.Count -lt $MaxChildren) {
                $children.Push($child)
                $child = $Walker.GetNextSibling($child)
            }
            foreach ($child in $children) { $stack.Push(@($child, ($depth + 1))) }
        } catch {
            # Any element may vanish while it is being asked.
            continue
        }
    }
    @{ nodes = $nodes.ToArray(); truncated = $stack.Count -gt 0 }
}

# The element of a handle; without one, that which has the focus.
function Resolve-Element($Handle) {
    if ($null -eq $Handle) { return $Uia::FocusedElement }
    $element = $Elements["$Handle"]
    try { [void]$element.GetCurrentPropertyValue($Uia::ProcessIdProperty) }
    catch { Deny stale_ref 'the element is stale: it no longer exists' }
    $element
}

function Move-Pointer($Element) {
    if ($Element.Current.IsOffscreen -and ($item = Get-Pattern $Element ScrollItem)) { $item.ScrollIntoView() }
    $box = $Element.Current.BoundingRectangle
    if ($box.IsEmpty -or $Element.Current.IsOffscreen) { Deny stale_ref 'the element has no bounds on the screen' }
    [void][Win32Input]::SetCursorPos($box.X + $box.Width / 2, $box.Y + $box.Height / 2)
}

function Set-Focus($Element) {
    try { if (-not $Element.Current.HasKeyboardFocus) { $Element.SetFocus() } }
    catch { Deny bad_request 'the element does not take the keyboard focus; nothing was typed' }
}

# Applications and windows

function Get-AppName($Window) {
    $name = (Get-Process -Id $Window.Current.ProcessId -ErrorAction SilentlyContinue).ProcessName
    # One process draws the frames of all packaged applications.
    if ($name -eq 'ApplicationFrameHost') { $Window.Current.Name } else { "$name" }
}

# The top-level windows, the frontmost first.
function Get-Windows {
    foreach ($window in $Uia::RootElement.FindAll('Children', [Windows.Automation.Condition]::TrueCondition)) {
        $current = $window.Current
        if (-not $current.Name -or $current.ClassName -in 'Progman', 'Shell_TrayWnd') { continue }
        [pscustomobject]@{
            App = Get-AppName $window
            Title = $current.Name
            ProcessId = $current.ProcessId
            Native = [IntPtr]$current.NativeWindowHandle
            Element = $window
        }
    }
}

function Find-Windows([string]$App) {
    $windows = @(Get-Windows)
    $exact = @($windows | Where-Object { $_.App -eq ($App -replace '\.exe$') })
    if ($exact -or -not $App) { return $exact }
    $partial = @($windows | Where-Object { (Test-Contains $_.App $App) -or $_.Title.EndsWith(" - $App", 'OrdinalIgnoreCase') })
    if (@($partial.App | Select-Object -Unique).Count -eq 1) { $partial }
}

function Resolve-Window([string]$App, [string]$Title) {
    $windows = @(Find-Windows $App)
    if (-not $windows) {
        $running = @((Get-Windows).App | Select-Object -Unique) -join ', '
        Deny app_not_found "no single running application is called `"$App`" (running: $running)"
    }
    $window = $windows | Where-Object { Test-Contains $_.Title $Title } | Select-Object -First 1
    if (-not $window) { Deny app_not_found "$App has no window with `"$Title`" in its title" }
    $window
}

function Show-Window($Window) {
    [Win32Input]::Raise($Window.Native)
    [bool](Wait-For 3 { [Win32Input]::GetForegroundWindow() -eq $Window.Native })
}

function Start-App([string]$App) {
    $entry = try { Get-StartApps | Where-Object { $_.Name -eq $App } | Select-Object -First 1 } catch { $null }
    try {
        if ($entry) { Start-Process "shell:AppsFolder\$($entry.AppID)" } else { Start-Process -FilePath $App }
    } catch {
        Deny app_not_found "no application called `"$App`" is installed"
    }
}

# Methods

$Methods = @{
    ping = { @{ version = 1 } }
    quit = { @{} }
    apps = { @{ apps = @(Get-Windows | Group-Object App | ForEach-Object { @{ name = $_.Name; pid = $_.Group[0].ProcessId } }) } }

    open = {
        param($p)
        $window = Find-Windows $p.app | Select-Object -First 1
        if (-not $window) {
            $known = @((Get-Windows).Native)
            Start-App $p.app
            $window = Wait-For 20 { Get-Windows | Where-Object { $_.Native -notin $known } | Select-Object -First 1 }
        }
        if (-not $window) { return @{ name = $p.app; note = 'started, but it shows no window yet; wait for the window' } }
        [void](Show-Window $window)
        @{ name = $window.App }
    }

    activate = {
        param($p)
        $window = Resolve-Window $p.app
        @{ name = $window.App; activated = Show-Window $window }
    }

    # Asks, as the close button would: ending the process would throw away unsaved work.
    close_app = {
        param($p)
        [void](Resolve-Window $p.app)
        foreach ($window in Find-Windows $p.app) { [Win32Input]::AskToClose($window.Native) }
        @{}
    }

    frontmost = {
        $native = [Win32Input]::GetForegroundWindow()
        @{ app = if ($native -eq [IntPtr]::Zero) { '' } else { Get-AppName ($Uia::FromHandle($native)) } }
    }

    has_window = {
        param($p)
        $window = Find-Windows $p.app | Select-Object -First 1
        @{ has = [bool]$window; title = "$($window.Title)" }
    }

    screenshot = {
        param($p)
        $box = if ($p.app) { (Resolve-Window $p.app).Element.Current.BoundingRectangle }
        else { [Windows.Forms.SystemInformation]::VirtualScreen }
        if ($box.IsEmpty) { Deny bad_request 'the window is not on the screen; activate it first' }
        $bitmap = New-Object Drawing.Bitmap ([int]$box.Width), ([int]$box.Height)
        $canvas = [Drawing.Graphics]::FromImage($bitmap)
        try {
            $canvas.CopyFromScreen([int]$box.X, [int]$box.Y, 0, 0, $bitmap.Size)
            $bitmap.Save($p.path, [Drawing.Imaging.ImageFormat]::Jpeg)
        } finally {
            $canvas.Dispose()
            $bitmap.Dispose()
        }
        @{ path = $p.path }
    }

    tree = {
        param($p)
        $window = Resolve-Window $p.app $p.window
        (Search-Tree $window.Element $p.maxDepth $p.maxNodes) + @{ app = $window.App; window = $window.Title }
    }

    find = {
        param($p)
        $window = Resolve-Window $p.app $p.window
        $found = Search-Tree $window.Element $p.maxDepth $p.max {
            param($element)
            (-not $p.roles -or (Get-Role $element) -in $p.roles) -and
            (-not $p.name -or (Test-Contains "$($element.Current.Name)`n$(Get-Value $element $MaxListedText)" $p.name))
        }
        @{ nodes = $found.nodes; app = $window.App; window = $window.Title }
    }

    click = {
        param($p)
        $element = Resolve-Element $p.h
        # To invoke a row is to open it, which is not what one click does.
        if ($p.count -le 1) {
            if ($pattern = Get-Pattern $element Toggle) { $pattern.Toggle(); return @{ via = 'toggle' } }
            if ($pattern = Get-Pattern $element SelectionItem) { $pattern.Select(); return @{ via = 'select' } }
            if ($pattern = Get-Pattern $element Invoke) { $pattern.Invoke(); return @{ via = 'invoke' } }
        }
        Move-Pointer $element
        [Win32Input]::Click([Math]::Min([Math]::Max([int]$p.count, 1), 3))
        @{ via = 'mouse' }
    }

    type_text = {
        param($p)
        $element = Resolve-Element $p.h
        if ($null -ne $p.h) { Set-Focus $element }
        $readable = $element -and -not $element.Current.IsPassword -and
            ((Get-Pattern $element Value) -or (Get-Pattern $element Text))
        $before = if ($readable) { Get-Value $element }
        $text = $p.text -replace "`r`n?", "`n"
        [Win32Input]::TypeText($text)
        if (-not $readable) { return @{} }
        @{ verified = [bool](Wait-For 1 { ($now = Get-Value $element) -cne $before -and $now.Contains($text) }) }
    }

    set_value = {
        param($p)
        $element = Resolve-Element $p.h
        if (($pattern = Get-Pattern $element Value) -and -not $pattern.Current.IsReadOnly) {
            $pattern.SetValue($p.value)
        } elseif ($pattern = Get-Pattern $element RangeValue) {
            $pattern.SetValue([double]$p.value)
        } elseif ((Get-Role $element) -in 'Edit', 'TextArea') {
            Set-Focus $element
            [Win32Input]::Chord(@(0x11, 0x41))
            [Win32Input]::Chord(@($VirtualKeys.backspace))
            [Win32Input]::TypeText($p.value)
        } else {
            Deny not_supported 'the element has no value that can be set; click it instead'
        }
        if ($element.Current.IsPassword) { return @{} }
        @{ verified = [bool](Wait-For 1 { (Get-Value $element) -ceq ($p.value -replace "`r`n?", "`n") }) }
    }

    get_value = {
        param($p)
        $element = Resolve-Element $p.h
        # The focus belongs to whichever window is in front, and that may be none of the agent's business.
        if ($null -eq $p.h -and $p.app -and [Win32Input]::GetForegroundWindow() -notin @((Find-Windows $p.app).Native)) {
            Deny bad_request "$($p.app) does not have the keyboard focus; give a ref"
        }
        @{ value = Get-Value $element; role = Get-Role $element; name = $element.Current.Name }
    }

    scroll = {
        param($p)
        Move-Pointer $(if ($null -eq $p.h) { $Uia::FromHandle([Win32Input]::GetForegroundWindow()) } else { Resolve-Element $p.h })
        [Win32Input]::Scroll([int]$p.dx, [int]$p.dy)
        @{}
    }

    key = {
        param($p)
        $held = @($p.mods | ForEach-Object { $Modifiers[$_] })
        if ($VirtualKeys.ContainsKey($p.key)) { [Win32Input]::Chord($held + $VirtualKeys[$p.key]) }
        else { [Win32Input]::Chord($held + [Win32Input]::KeysFor($p.key[0])) }
        @{}
    }
}

function Get-FailureCode($Cause) {
    if ($Cause.Data['code']) { return $Cause.Data['code'] }
    if ($Cause -is [Windows.Automation.ElementNotAvailableException]) { return 'stale_ref' }
    if ($Cause -is [UnauthorizedAccessException]) { return 'permission_denied' }
    if ($Cause -is [TimeoutException]) { return 'timeout' }
    if ($Cause -is [InvalidOperationException] -or $Cause -is [ArgumentException] -or $Cause -is [FormatException]) {
        return 'bad_request'
    }
    'driver_unavailable'
}

$utf8 = New-Object Text.UTF8Encoding $false
$reader = New-Object IO.StreamReader ([Console]::OpenStandardInput()), $utf8
$writer = New-Object IO.StreamWriter ([Console]::OpenStandardOutput()), $utf8
$writer.AutoFlush = $true

while ($null -ne ($line = $reader.ReadLine())) {
    try { $request = ConvertFrom-Json $line } catch { continue }
    $reply = @{ id = $request.id }
    try {
        $method = $Methods["$($request.method)"]
        if (-not $method) { Deny not_supported "this driver has no method $($request.method)" }
        $reply.result = & $method $request.params
    } catch {
        $cause = $_.Exception.GetBaseException()
        $reply.error = @{ code = Get-FailureCode $cause; message = $cause.Message }
    }
    $writer.WriteLine((ConvertTo-Json $reply -Compress -Depth 6))
    if ($request.method -eq 'quit') { break }
}
