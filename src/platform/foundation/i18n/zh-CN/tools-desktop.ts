import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-desktop.ts';

export default {
  'tools.describeDesktop': '操作桌面：{detail}',
  'web.proc.desktop': '桌面驱动',
  'web.proc.desktopRole': '代智能体操作其他应用',

  'desktopTool.toolDescription':
    '通过系统的无障碍接口操作用户桌面上的原生应用。仅在没有更好办法时使用：有命令行的用 exec，处理文件用文件工具，网页用 browser。\n先用 "open"（必要时会启动应用）或 "activate"，该应用即成为目标，并返回快照：每个元素一行，形如 [ref=12] button "保存"。在 click、type、fill、scroll、read 中用这个编号指定元素。目标改变或驱动重启后编号即失效；遇到 stale_ref 请重新获取快照，切勿猜测编号。\n每次输入后会返回新增和消失的行，通常无需再取快照。快照包含的元素有限：找不到某个元素时用 "find"，它会搜索全部元素。"fill" 替换输入框的内容，"type" 在光标处插入，"press" 发送快捷键（往往是操作菜单最可靠的方式），"scroll" 按 dx、dy 像素滚动，向右、向下为正。"read" 返回元素的完整文本。"screenshot" 是最后手段，用于没有无障碍文本的内容；不支持按坐标点击。\n除 status、apps、snapshot、find、read、screenshot 外，每次调用都需用户批准，因此已知的一连串操作请合并到一次 "run" 中。密码框的内容不会被读取。遇到 permission_denied，请让用户授予无障碍权限。超时后输入仍可能已生效：先查看，再决定是否重试。',
  'desktopTool.paramAction':
    '要执行的操作。"apps" 列出正在运行的应用，"close_app" 请求应用退出，"status" 查看驱动状态。',
  'desktopTool.paramApp': '应用名称，以 "apps" 列出的或系统启动器中的名称为准。默认为当前目标。',
  'desktopTool.paramWindow': 'snapshot、find：窗口标题的一部分。默认为应用的活动窗口。',
  'desktopTool.paramSteps':
    'run：对象列表，每项包含 "do"（open、activate、close_app、wait、find、snapshot、click、type、fill、press、scroll、screenshot、read 或 expect）及该操作的参数。expect 步骤会等待 window_contains（窗口标题）和/或 value_contains（其 ref 所指元素）成立。遇到第一个失败即停止，之前的步骤不会撤销。返回 find 步骤的匹配项、截图，以及结束时的一次观察。',
  'desktopTool.paramRef': '快照或 find 给出的元素编号，如 "12"。省略时，type 和 read 作用于当前焦点元素。',
  'desktopTool.paramRole': 'find：快照中显示的角色，如 button、textfield、checkbox、menuitem。',
  'desktopTool.paramText': 'type：要插入的文本。find：名称或值的一部分，不区分大小写。',
  'desktopTool.paramValue': 'fill：输入框的新内容。',
  'desktopTool.paramKey':
    'press：一个按键或组合键，如 Enter、Esc、Tab、PageDown、F5、CmdOrCtrl+Shift+S。CmdOrCtrl 在 macOS 上为 Command，其他系统为 Control。',
  'desktopTool.paramKeys': 'press：多个组合键，按顺序发送。',
  'desktopTool.paramMaxChars': 'read：最多返回的字符数，默认 4000。',
  'desktopTool.paramFields': 'fill：一次填写多个输入框，每项包含 ref 和 value。',
  'desktopTool.paramPath': 'screenshot：JPEG 的保存位置，须在工作区内。默认在工作区的 desktop 文件夹中新建文件。',
  'desktopTool.paramVision': 'screenshot：同时把图片交给你查看（不超过 400 KB 时）。',
  'desktopTool.paramObserve': 'false 表示操作后不观察；"full" 列出所有具名元素，而不只是主要元素。',
  'desktopTool.paramDiff': '只显示自上次快照以来的变化。操作之后默认开启，snapshot 默认关闭。',
  'desktopTool.paramFor': 'wait："window"（默认）、"frontmost"，或 "element"（需配合 text 或 role）。',
  'desktopTool.paramTimeout': 'wait：等待时限（毫秒）。等待窗口默认 30000，其余默认 8000。',
  'desktopTool.paramMax': 'find：最多返回的匹配数，默认 20，上限 100。',
  'desktopTool.paramCount': 'click：2 表示双击。',

  'desktopTool.noApps': '没有可通过无障碍接口访问的运行中应用。',
  'desktopTool.needApp': '请在 "app" 中指定应用。"apps" 可列出正在运行的应用。',
  'desktopTool.noTarget': '尚无目标应用。请先使用 "open" 或 "activate"，或传入 "app"。',
  'desktopTool.closed': '已请求 {app} 退出。若有未保存的内容，它可能会先询问。',
  'desktopTool.unknownAction': '不存在桌面操作 "{action}"。',
  'desktopTool.noVisibleChanges': '（没有可见的变化；操作可能未生效，或其效果不在快照中体现）',
  'desktopTool.needFindQuery': 'find 需要 "text"、"role" 或两者。',
  'desktopTool.noMatches': '没有匹配的元素。请尝试更短的文本、其他角色或其他窗口。',
  'desktopTool.readNoText': '（该元素没有可读取的文本）',
  'desktopTool.screenshotHint': '要操作图中的内容，请通过 snapshot 或 find 获取元素的 ref。',
  'desktopTool.focusWarning': '警告：无法将 {app} 切换到前台，输入可能进入了其他窗口。',
  'desktopTool.needRef': 'fill 的每个输入框都需要 "ref"，请通过 snapshot 或 find 获取。',
  'desktopTool.badKey':
    '"{key}" 不是有效的按键，未发送任何内容。请用 "+" 连接修饰键（CmdOrCtrl、Ctrl、Cmd、Super、Alt、Shift）和一个字符或键名（Enter、Esc、Tab、Backspace、Delete、Space、Up、Down、Left、Right、Home、End、PageUp、PageDown、F1 至 F12）。',
  'desktopTool.badFor': '无法等待 "{for}"。请使用 "window"、"frontmost" 或 "element"。',
  'desktopTool.needSteps': 'run 需要 "steps"：一个对象列表，每项都包含 "do"。',
  'desktopTool.unknownStep': '不存在步骤 "{do}"。在它之前的步骤已经执行。',
  'desktopTool.stepProgress': '步骤 {step}\n',
} satisfies Translation<typeof en>;
