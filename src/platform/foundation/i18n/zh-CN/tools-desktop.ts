/*
 * Gives the Chinese wording for driving native applications through the system's accessibility
 * interface. The long description teaches the model a cycle: open or activate a target, read the
 * snapshot, act on an element by its ref, then look at the changed rows. The parameter hints and
 * the error replies back up that cycle by naming the action that gets the model out of trouble,
 * such as taking a new snapshot or using find. The first three keys have other prefixes because
 * they name the desktop work and its driver process, not the tool's own replies.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-desktop.ts';

/**
 * Failure texts say how far the input got, and the model needs this to decide on a retry: `badKey`
 * states that nothing was sent, while `unknownStep` states that the steps before it have already
 * run, so repeating the whole list would do them twice. `stepProgress` ends in a line break so
 * that what follows starts on its own line: step 2 gives 步骤 2 and then a new line. Action names,
 * key names and quoted values stay in English, since they are literal input to the tool.
 */
export default {
  'tools.describeDesktop': '操作桌面：{detail}',
  'web.proc.desktop': '桌面驱动',
  'web.proc.desktopRole': '代智能体操作其他应用',

  'desktopTool.toolDescription': `通过系统的无障碍接口操作原生应用。仅在没有更好办法时使用：有命令行的用 exec，文件用文件工具，网页用 browser。
open（必要时启动应用）或 activate 把应用设为目标并返回快照，每个元素一行：[ref=12] button "保存"。目标改变后编号失效；遇到 stale_ref 请重取快照，切勿猜测。每次输入后返回有变化的行。快照里没有的元素用 find 查找，它会搜索全部。fill 替换输入框内容，type 在光标处插入，press 发送快捷键（往往是操作菜单最可靠的方式），scroll 按 dx、dy 像素滚动（向右、向下），read 返回元素全文。screenshot 是最后手段；不支持按坐标点击。
除查看外的操作都需用户批准，已知的一连串操作请合并为一次 run。超时后输入仍可能已生效：先查看，再决定是否重试。`,
  'desktopTool.paramAction': '',
  'desktopTool.paramApp': '默认为当前目标。',
  'desktopTool.paramWindow': 'snapshot、find：标题的一部分。',
  'desktopTool.paramSteps':
    'run：对象列表，含 do（除 status、apps、run 外的操作，或 expect）及其参数。expect 等待 window_contains（窗口标题）和/或 value_contains（其 ref 所指元素）成立。失败即停。',
  'desktopTool.paramRef': '如 "12"。type 和 read 默认作用于焦点元素。',
  'desktopTool.paramRole': 'find：如 button、textfield。',
  'desktopTool.paramText': 'type：要插入的文本。find：名称或值的一部分。',
  'desktopTool.paramValue': '',
  'desktopTool.paramKey': 'press：如 Enter、F5、CmdOrCtrl+Shift+S（macOS 上为 Command）。',
  'desktopTool.paramKeys': 'press：多个。',
  'desktopTool.paramMaxChars': '',
  'desktopTool.paramFields': 'fill：一次填写多个。',
  'desktopTool.paramPath': 'screenshot。',
  'desktopTool.paramVision': 'screenshot：同时让你看到图片。',
  'desktopTool.paramObserve': 'false 表示操作后不观察；"full" 列出所有具名元素。',
  'desktopTool.paramDiff': '只显示变化。',
  'desktopTool.paramFor': 'wait：window（默认）、frontmost，或 element（配合 text 或 role）。',
  'desktopTool.paramTimeout': '',
  'desktopTool.paramMax': '',
  'desktopTool.paramCount': '',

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
