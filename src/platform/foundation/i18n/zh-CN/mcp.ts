import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/mcp.ts';

export default {
  'mcp.omittedTools': '工具数量超过模型一次可接受的上限，本轮略去：{names}。停用某个服务器即可腾出位置。',
  'mcp.toolDescription':
    '管理为你提供额外工具的 MCP（模型上下文协议）服务器。这些服务器的工具名形如 mcp__<服务器>__<工具>，直接调用即可，无需经过本工具。\n- list：列出所有服务器的传输方式、状态、工具数和最近的错误。\n- tools：列出服务器 `name` 的工具，不指定则列出全部。\n- reload：重新连接服务器 `name`（不指定则为所有已启用的服务器）并报告结果。服务器不会自动重连，状态为 "error" 或 "closed" 时使用。\n- add：以 `name` 为名保存定义 `server`，同名定义会被整个替换。\n- enable、disable、remove：启用、停用或删除服务器 `name`。\n后四项会修改 config.json，需要用户批准。它们不等连接完成就返回，请用 list 确认；新工具从下一轮起可用。',
  'mcp.paramName': '服务器名称。add、enable、disable、remove 必填；tools 和 reload 可选。',
  'mcp.paramServer':
    '用于 add。本地程序：command，可选 args、env、cwd。远程服务：url，可选 headers。其他可选项：transport（"stdio"、"http" 或 "sse"，省略时由 url 推断）、timeoutMs、enabled、autoApprove（true 或服务器自身的工具名列表，仅在用户要求时设置）。密钥请写成 "env:NAME"。',
  'mcp.toolPrefix': '[MCP 服务器 {server}] {description}',
  'mcp.callFailed':
    '调用 MCP 服务器 {server} 的 {tool} 失败：{message}。如果服务器已断开，可用 mcp 工具的 reload 重新连接。',
  'mcp.toolLine': '- {fullName}（{server}：{name}）{description}',
  'mcp.noTools': '没有可用的工具。可用 list 查看服务器是否已启用并连接。',
  'mcp.serverNotFound': '没有名为“{name}”的 MCP 服务器。可用 list 查看已配置的服务器。',
  'mcp.needsName': '此操作需要在 `name` 中给出服务器名称。',
  'mcp.addNeedsServer': 'add 需要 `server`：包含 command（本地程序）或 url（远程服务）的对象。',
  'mcp.unknownAction': '未知操作“{action}”。请使用 list、tools、reload、enable、disable、add 或 remove。',
  'mcp.reloaded': '已重新加载：{total} 个 MCP 服务器中有 {connected} 个已连接。',
  'mcp.reloadFailed': '无法重新加载 MCP 服务器：{message}',
  'mcp.added': '已保存 MCP 服务器“{name}”，正在后台连接，可用 list 查看结果。',
  'mcp.enabledDone': '已启用 MCP 服务器“{name}”，正在后台连接，可用 list 查看结果。',
  'mcp.disabledDone': '已停用 MCP 服务器“{name}”。',
  'mcp.removed': '已删除 MCP 服务器“{name}”。',
  'mcp.saveFailed': '无法保存配置：{message}',
  'mcp.configReloadFailed': '更改已写入 config.json，但配置被拒绝，因此尚未生效：{error}',
  'web.proc.mcp': 'MCP 服务器：{name}',
  'web.proc.mcpRole': '为智能体提供额外的工具',
} satisfies Translation<typeof en>;
