/*
 * Words the output of the commands that start and restart the web server, in Chinese. The `web`
 * keys cover startup, address, token and shutdown; the `index.restart` keys follow a restart from
 * request to ready, slow or failed, and point to a log, folder or process to check.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/web-command.ts';

/**
 * `web.url` and the token lines start with two spaces to sit indented below `web.started`.
 * `web.tokenGenerated` adds that the token lasts for this run, which `web.tokenRequired` leaves
 * out.
 */
export default {
  'web.securityBlocked': '以下安全设置无效，Web 服务未启动：',
  'web.setupInBrowser': '尚未配置模型，请在浏览器中完成设置。',
  'web.listenFailed':
    '无法启动 Web 服务：{error}\n如果端口已被占用，可能是 VovazoRE 已在运行；否则请用 --port 换一个端口。',
  'web.started': 'VovazoRE {version} 已启动',
  'web.url': '  地址：{url}',
  'web.tokenGenerated': '  令牌：{token}（本次运行临时生成；如需固定，请设置 web.token）',
  'web.tokenRequired': '  令牌：{token}',
  'web.stopHint': '按 Ctrl+C 停止。',
  'web.shuttingDown': '收到 {signal}，正在保存会话并退出…',
  'web.restartingLog':
    '正在重启。服务将转到后台继续运行，本命令到此结束。\n之后如需停止，请结束对应的进程，其 pid 记录在 {file}',

  'index.restart.notRunning': '没有正在运行的 Web 服务。',
  'index.restart.coldStart': '正在后台启动：{command}',
  'index.restart.requested': '已请求 Web 服务（pid {pid}）重启…',
  'index.restart.requestFailed': '无法写入重启请求，请检查 {dir} 的剩余空间和权限。',
  'index.restart.done': 'Web 服务已就绪（pid {pid}）。',
  'index.restart.accepted': '服务已收到请求，将在空闲后重启。如果之后没有恢复，请查看 {log}。',
  'index.restart.slowStart': '服务尚未就绪。如果一直没有启动，请查看 {log}，或运行“ostrel web”查看原因。',
  'index.restart.pidMismatch': '进程 {pid} 没有响应，也不是 VovazoRE，因此未作处理。请用“ostrel web”启动服务。',
  'index.restart.unresponsive': 'Web 服务（pid {pid}）没有响应，正在停止它…',
  'index.restart.stillAlive': '进程 {pid} 未能停止。请手动结束它，再重新运行“ostrel restart”。',
} satisfies Translation<typeof en>;
