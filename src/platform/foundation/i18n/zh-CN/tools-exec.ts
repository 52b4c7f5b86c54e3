/*
 * Words the shell tool in Chinese, from the instructions the model reads to the notes attached to
 * a command's output. The entries follow a command's course: it ends with an exit code, outlives
 * its timeout and becomes a background job, or is stopped by a limit or the sandbox. A job is then
 * followed through its {jobId} with status, wait, kill and list, and the messages repeat those
 * action names so that the model knows its next move. Sandbox messages steer it towards explaining
 * the need to the user, not towards rephrasing the command.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-exec.ts';

/**
 * Limits such as 50,000 characters and 60000 milliseconds are plain text here, so a change to the
 * real limit does not reach them. Units differ: {timeout} is in milliseconds, {elapsed} in
 * seconds. The job states fill {state} in `jobStatusLine`: 12 seconds and code 1 give 运行 12
 * 秒后退出，退出码 1 after the command. The `windowsMxcReasons` entries lack a full stop because they go
 * into {reason} in the middle of a sentence, which supplies its own: `mxcProbe` yields 原因是沙箱自检失败。
 */
export default {
  'builtin.execDescription': `运行 shell 命令，或管理转入后台的任务。用于构建、测试、git、脚本及其他程序；读取、搜索、写入和修改文件请用文件工具。
- 每次运行都是工作区中全新的 shell（sh；Windows 上为 cmd），没有终端和输入：cd 和变量不会保留，请使用非交互参数。
- 返回全部输出和退出码；输出过长时只给首尾各 50,000 个字符。
- 超过 timeout 仍未结束的命令转为后台任务。服务和耗时工作用 background 启动，不要用 & 或 nohup；用 wait 或 status 跟进，不要用 sleep；不再需要时及时 kill。本程序退出时任务结束。
- 沙箱可能只允许写入工作区。命令被拦截或拒绝时不要设法绕过，应向用户说明你需要什么。`,
  'builtin.execActionDescription':
    'run（默认）；status：任务状态和新输出；wait：等到结束或超过 timeout，再返回同样的信息；kill；list。',
  'builtin.commandDescription': '',
  'builtin.cwdDescription': '',
  'builtin.timeoutDescription': '毫秒数，默认 60000：run 时为多久后转入后台，wait 时为最多等多久。',
  'builtin.envDescription': '',
  'builtin.backgroundDescription': '',
  'builtin.execNotifyDescription': '任务结束时唤醒本对话，你可以先结束本轮。仅限 Web 服务。',
  'builtin.execWatchdogDescription': '超过这么多秒未查看，就带着新输出唤醒本对话。每次消耗一轮，宜以分钟计。',
  'builtin.jobIdDescription': '',

  'builtin.execNeedCommand': '缺少 command。要操作后台任务，请给出 action 和 job_id。',
  'builtin.commandAborted': '尚未完成即被中止。此前已完成的部分仍然有效；它所等待的后台任务会继续运行。',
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
  'builtin.sandboxExposed':
    '[命令已被终止：运行期间有受保护的文件被修改或新建，且无法再次对它隐藏。可以重新启动该命令。]',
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
