import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-exec.ts';

export default {
  'builtin.execDescription': `运行 shell 命令，或管理转入后台的任务。用于构建、测试、git、脚本及其他程序；读取、搜索、写入和修改文件请用对应的文件工具。
- 每次运行都是工作区中一个全新的 shell（sh；Windows 上为 cmd），没有终端，也没有输入：cd 和变量不会保留到下一次，交互式提问无法回答，请使用非交互参数。
- 返回合并后的标准输出和标准错误，最后是退出码。输出过长时只保留首尾各 50,000 个字符；需要全部内容请重定向到文件。
- 超过 timeout 仍未结束的命令不会被终止，而是转为后台任务并返回任务 ID。服务、监听进程和耗时工作请用 background 启动，不要用“&”或 nohup。跟进任务用 wait 或 status，不要用 sleep；不再需要时及时 kill。最多同时运行 8 个任务，本程序退出时全部结束。
- 命令可能在沙箱中运行（只能写入工作区等少数位置），也可能需要用户批准。被拦截或拒绝时不要设法绕过，应向用户说明你需要什么。`,
  'builtin.execActionDescription':
    'run（默认）：运行 command。status：查看任务状态及上次查看后的新输出。wait：等到任务结束或超过 timeout，再返回同样的信息。kill：终止任务及其子进程。list：列出所有任务。',
  'builtin.commandDescription': '命令行，run 时必填。',
  'builtin.cwdDescription': '起始目录，默认为工作区；不会扩大命令的可写范围。',
  'builtin.timeoutDescription': '毫秒数，默认 60000。run 时表示多久后转入后台；wait 时表示最多等多久。',
  'builtin.envDescription': '本次运行附加的环境变量，值为字符串。',
  'builtin.backgroundDescription': '不等命令结束，立即返回任务 ID。',
  'builtin.execNotifyDescription':
    '任务自行结束时唤醒本对话，这样你可以先结束本轮而不必等待。仅对 Web 服务承载的对话有效，其他场合请用 wait。',
  'builtin.execWatchdogDescription':
    '任务每运行这么多秒而你未查看，就带着新输出唤醒本对话。每次唤醒都会消耗一轮，间隔宜以分钟计。默认不唤醒。',
  'builtin.jobIdDescription': '任务 ID，用于 status、wait 和 kill。',

  'builtin.execNeedCommand': '缺少 command。要操作后台任务，请给出 action 和 job_id。',
  'builtin.commandAborted': '尚未完成即被中止。',
  'builtin.spawnFailed': '无法启动命令：{message}',
  'builtin.execFailed': '命令运行失败：{message}',
  'builtin.noOutput': '（无输出）',
  'builtin.outputOmitted': '[…已省略 {count} 个字符…]',
  'builtin.exitCode': '[退出码：{code}]',
  'builtin.execMovedBackground':
    '[{timeout} 毫秒后仍在运行，已转为后台任务 {jobId}。请勿重复启动：用 action "wait" 或 "status" 查看后续输出，用 "kill" 终止。]',
  'builtin.execTimeout': '[后台任务已满，命令在 {timeout} 毫秒后被终止。请先终止不再需要的任务，或调大 timeout。]',

  'builtin.jobStarted': '已启动后台任务 {jobId}（pid {pid}）。用 action "wait" 或 "status" 跟进，用 "kill" 终止。',
  'builtin.jobLimit': '已有 {max} 个后台任务在运行，本命令已被终止。请先等待或终止其中一个。',
  'builtin.jobNeedId': '此操作需要 job_id，可用 action "list" 查看任务。',
  'builtin.jobNotFound': '没有任务 {jobId}。可用 action "list" 查看运行中和最近结束的任务。',
  'builtin.jobStatusLine': '任务 {jobId}（{command}）：{state}',
  'builtin.jobStateRunning': '已运行 {elapsed} 秒',
  'builtin.jobStateKilled': '运行 {elapsed} 秒后被终止',
  'builtin.jobStateExited': '运行 {elapsed} 秒后退出，退出码 {code}',
  'builtin.jobNewOutput': '新输出：',
  'builtin.jobNoNewOutput': '（没有新输出）',
  'builtin.jobListEmpty': '没有后台任务。',
  'builtin.jobListHeader': '后台任务（{count} 个）：',
  'builtin.jobStateShortRunning': '运行中 {elapsed} 秒',
  'builtin.jobStateShortKilled': '已终止',
  'builtin.jobStateShortExited': '已退出（{code}）',

  'builtin.sandboxBlocked':
    '[这条命令似乎有一部分被沙箱拦截，换种写法同样会被拦截。请只在工作区内写入，或向用户说明需要哪些权限。]',
  'builtin.sandboxTripped':
    '未运行：连续 {count} 条命令被沙箱拦截，命令执行暂停，最长一分钟。请向用户说明你想做什么、需要哪些权限。',
  'builtin.sandboxUnavailable':
    '未运行：此处的命令必须在沙箱中运行，但沙箱无法启用。请用户检查沙箱（Linux 为 bubblewrap，macOS 为 sandbox-exec），或为本对话开启完全访问。',
  'builtin.windowsMxcUnavailable':
    '未运行：Windows 沙箱不可用，原因是{reason}。请用户解决该问题，或为本对话开启完全访问。',
  'builtin.windowsMxcReasons.mxcArchitecture': '不支持当前的处理器架构',
  'builtin.windowsMxcReasons.mxcMissing': '安装目录中缺少沙箱辅助程序',
  'builtin.windowsMxcReasons.mxcIntegrity': '沙箱辅助程序未通过完整性校验',
  'builtin.windowsMxcReasons.mxcEnvironment': '环境变量 SystemRoot 缺失或无效',
  'builtin.windowsMxcReasons.mxcProbe': '沙箱自检失败',
  'builtin.windowsMxcReasons.mxcUnsupported': '当前 Windows 版本缺少所需的隔离能力',
  'builtin.windowsMxcReasons.mxcCommand': '这条命令行无法传入沙箱',
  'builtin.windowsMxcReasons.mxcPath': '允许或禁止访问的路径中有无法使用的项',
  'builtin.windowsMxcReasons.mxcGlob': '无法执行带通配符的路径规则',
  'builtin.windowsMxcReasons.mxcNetwork': '沙箱内不允许访问网络',
  'builtin.windowsMxcReasons.mxcDesktop': '当前 Windows 会话（可能是远程 shell 或系统服务）无法在沙箱中启动程序',
} satisfies Translation<typeof en>;
