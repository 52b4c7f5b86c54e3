/*
 * Provides the Simplified Chinese text for the tool that manages MCP servers: its description and
 * parameter help for the model, the outcome of each action, and the process label. Changes are
 * saved first and connect in the background, so the success messages point to list for the real
 * result.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/mcp.ts';

/**
 * In the description, "后四项" means add, enable, disable and remove by their position at the end of
 * the list, so adding or reordering actions would shift which ones are said to need approval. The
 * text is a template literal, and its line breaks count. addMasked explains why a shown "***" must
 * not be sent back: saving it would overwrite the real value with the mask. mcp, the action names
 * and env:NAME stay as typed.
 */
export default {
  'mcp.omittedTools': '工具数量超过模型一次可接受的上限，本轮略去：{names}。停用某个服务器即可腾出位置。',
  'mcp.toolDescription': `管理为你提供额外工具的 MCP 服务器。那些工具直接调用，名称形如 mcp__<服务器>__<工具>，不经过本工具。
- list：所有服务器的状态和最近的错误。
- tools：某个或全部服务器的工具。
- reload：重新连接某个或全部服务器；不会自动重连。
- add：以 name 为名保存定义 server，整个替换同名定义。
- enable、disable、remove。
后四项需要用户批准，且不等连接完成就返回：请用 list 确认。新工具从下一轮起可用。`,
  'mcp.paramName': '服务器名称。',
  'mcp.paramServer':
    '本地程序：command，可选 args、env、cwd。远程服务：url，可选 headers。另有 transport（stdio、http、sse）、timeoutMs、enabled、autoApprove（true 或工具名列表，仅在用户要求时设置）。密钥写成 env:NAME。',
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
  'mcp.addMasked':
    '“***”只是代替对你隐藏的值，保存后会把原值覆盖掉。请把这个值写成 env:NAME，或请用户在 config.json 中修改该服务器。',
  'mcp.added': '已保存 MCP 服务器“{name}”，正在后台连接，可用 list 查看结果。',
  'mcp.enabledDone': '已启用 MCP 服务器“{name}”，正在后台连接，可用 list 查看结果。',
  'mcp.disabledDone': '已停用 MCP 服务器“{name}”。',
  'mcp.removed': '已删除 MCP 服务器“{name}”。',
  'mcp.saveFailed': '无法保存配置：{message}',
  'mcp.configReloadFailed': '更改已写入 config.json，但配置被拒绝，因此尚未生效：{error}',
  'web.proc.mcp': 'MCP 服务器：{name}',
  'web.proc.mcpRole': '为智能体提供额外的工具',
} satisfies Translation<typeof en>;
