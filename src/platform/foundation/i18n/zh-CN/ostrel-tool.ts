/*
 * Holds the Chinese text for the tool through which the model inspects and changes the system it
 * runs in. The description sends the model to help, whose text is the command reference; the other
 * entries are usage lines, results and errors for those commands. Many replies name the next
 * command to run: a plugin setup that is still starting points to plugin status, and a failed one
 * points back to plugin setup. A command renamed in the help text therefore has to be renamed in
 * the usage lines and hints as well.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/ostrel-tool.ts';

/**
 * Line breaks and column spacing in the help text are part of the string. Its wallpaper presets
 * are typed out, while appearanceUsage takes them from {presets}, so a new preset needs a manual
 * edit in help. The four keys open to config set are listed in both help and configRequiresUser
 * and must change together. configSetFailed means nothing was stored; configSetReloadFailed means
 * the value is stored but not yet in effect. In pluginSetupQr the backticks are escaped because a
 * bare one would end the template literal, and {name} occurs twice, so both places need filling.
 */
export default {
  'ostrel.toolDescription':
    '管理你所在的系统：模型、语言、设置、桌面外观、应用、渠道插件、诊断、重启与更新。请用它，而不要编辑 config.json 或在 shell 中运行 ostrel。先执行 help 查看语法。审批规则、沙箱、服务商、密钥和完全访问只能由用户本人修改。定时任务用 tasks。',
  'ostrel.paramCommand': '一条命令，如 help、model list、appearance set theme light。',
  'ostrel.help': `命令（带 * 的可能需要用户确认）：

模型与语言
  model                     本会话的模型
  model list                可选的模型
  model <关键词>            只切换本会话；给出 ID 中能唯一确定的一段即可
  model default <关键词> *  切换本会话，并设为新会话的默认模型
  language [auto|en|zh-CN]  查看或设置界面语言

设置
  config                    完整配置，密钥已遮盖；内容很长，请优先用 get
  config get <a.b.c>        读取一个值或一节
  config set <键> <值> *    仅限 ui.language、ui.stream、agent.maxIterations、llm.defaultModel；值为 JSON 或纯文本
  reload                    用户修改 config.json 后重新加载
  auto-run off              放弃完全访问；只有用户本人能开启
  appearance                桌面的主题、强调色和壁纸
  appearance set theme dark|light|auto
  appearance set accent #rrggbb|default
  appearance set wallpaper wave|mesh|aurora|nebula|forest|mono|color:#hex|gradient:#hex,#hex|image:<文件>|default

会话与系统信息
  usage                     本会话的 token 用量
  messages                  用户在本会话中的全部发言，含已压缩的部分
  skills                    重新扫描并列出技能
  mcp                       MCP 服务器的状态
  doctor                    检查配置与环境；排查问题从这里开始
  version、update           当前版本；是否有新版本（不会安装）

应用（verify、open、close、restart 需要 Web 服务）
  app list、app info <名称>
  app new <名称> [标题]     生成可运行的骨架，再在其上修改
  app check <名称>          静态检查；每次修改后都应运行
  app verify <名称> [--shot] [--keep] [--desktop|--cdp]  运行应用及其自测，可附截图
  app open|close|restart <名称>  控制它在桌面上的窗口
  app export <名称> [--out <路径>]
  app import <文件.opx> [--force] *
  app remove <名称> *

定时任务
  task list、task get <id>
  task add <计划> | <名称> | <提示词> *  计划为 every 30m 或五段 cron 表达式
  task update <id> [--schedule "…"] [--name "…"] [--prompt "…"] [--notify on|off] [--enabled on|off] *
  task on|off|run|rm <id> *

仅在 Web 服务中可用
  plugin list               消息渠道及其状态
  plugin setup <名称> *     发起扫码登录；请把返回的 qr 代码块展示给用户
  plugin status|cancel <名称>
  restart *                 待全部空闲后重启；修改 runtime.env 后需要重启
  restart force *           立即重启，会中断包括本轮在内的所有工作
  restart status`,
  'ostrel.emptyCommand': '命令为空。执行 help 查看全部命令。',
  'ostrel.unknownCommand': '未知命令：{command}。执行 help 查看全部命令。',
  'ostrel.unsupportedCommand': '{command} 不能在对话轮次中执行，可请用户在终端对话中输入。',
  'ostrel.currentModel': '本会话使用的模型是 {model}。',
  'ostrel.modelList': '共 {count} 个模型，本会话使用 {current}：\n{models}',
  'ostrel.modelMatches': '有 {count} 个模型匹配，未做更改。请用完整的 ID 重试：\n{models}',
  'ostrel.modelDefaultUsage': '用法：model default <关键词>。可用 model list 查看模型。',
  'ostrel.modelChangedDefault': '已将 {model} 设为默认模型，本会话也已切换。',
  'ostrel.modelChangedSessionOnly':
    '本会话已改用 {model}。新会话仍默认使用 {defaultModel}，可用 model default <关键词> 修改。',
  'ostrel.modelSwitchFailed': '模型切换失败：{message}',
  'ostrel.availableModels': '可用模型：\n{models}',
  'ostrel.languageCurrent': '当前语言：{language}（设置：{configured}，来源：{source}）',
  'ostrel.languageChanged': '语言已切换为 {language}（设置：{configured}，来源：{source}）。',
  'ostrel.reloadDone': '配置已重新加载。当前模型：{model}',
  'ostrel.reloadUnchanged': '配置没有变化。',
  'ostrel.reloadFailed': '配置未能重新加载，仍沿用之前的配置：{error}',
  'ostrel.autoRunUsage': '用法：auto-run [on|off]',
  'ostrel.autoRunDisabled': '已关闭完全访问。',
  'ostrel.accessRequiresUser': '只有用户本人能开启完全访问：在桌面的对话中切换，或在终端输入 /auto-run。',
  'ostrel.usage': '本会话 token 用量：输入 {prompt}，输出 {completion}，合计 {total}。',
  'ostrel.messagesNone': '用户在本会话中还没有发言。',
  'ostrel.messagesHeader': '用户在本会话中的发言：',
  'ostrel.skillsTotal': '共 {count} 个技能',
  'ostrel.configCurrent': '配置来自 {path}（已补全默认值，密钥已遮盖）：\n{config}',
  'ostrel.configGetValue': '{key} = {value}',
  'ostrel.configGetMissing': '{key} 未设置。',
  'ostrel.configUsage': '用法：config | config get <键> | config set <键> <值>',
  'ostrel.configInvalidModelKey':
    '没有 model 这个配置项。切换本会话请用 model <关键词>，修改默认模型请用 model default <关键词>。',
  'ostrel.configRequiresUser':
    '{key} 只能由用户在 config.json 中修改。你可以修改的是 ui.language、ui.stream、agent.maxIterations 和 llm.defaultModel。',
  'ostrel.configSetDone': '已将 {key} 设为 {value}。',
  'ostrel.configSetFailed': '设置未能保存：{message}',
  'ostrel.configSetReloadFailed': '{key} 已保存，但配置重新加载失败，尚未生效：{error}',
  'ostrel.appearanceCurrent': '主题：{theme}\n强调色：{accent}\n壁纸：{wallpaper}',
  'ostrel.appearanceDefault': '（默认）',
  'ostrel.appearanceUsage':
    '用法：appearance set theme <dark|light|auto>、appearance set accent <#rrggbb|default>，或 appearance set wallpaper <{presets} | color:#hex | gradient:#hex,#hex | image:<文件> | default>',
  'ostrel.appearanceInvalidField': '没有“{field}”这项外观设置，请使用 theme、accent 或 wallpaper。',
  'ostrel.appearanceInvalidTheme': '“{value}”不是有效的主题，请使用 dark、light 或 auto。',
  'ostrel.appearanceInvalidAccent': '“{value}”不是有效的强调色，请使用 # 加六位十六进制数（如 #3b82f6）或 default。',
  'ostrel.appearanceInvalidWallpaper':
    '“{value}”不是有效的壁纸，请使用预设（{presets}）、color:#hex、gradient:#hex,#hex、image:<文件> 或 default。',
  'ostrel.appearanceSetDone': '已将 {field} 设为 {value}。',
  'ostrel.appearanceSetReloadFailed': '{field} 已保存，但配置重新加载失败，尚未生效：{error}',
  'ostrel.updateAvailable': '发现新版本 {latest}（当前为 {version}）。更新命令：npm install -g @hollum/ostrel',
  'ostrel.updateLatest': '{version} 已是最新版本。',
  'ostrel.updateCheckFailed': '无法检查更新：{message}',
  'ostrel.restartUsage': '用法：restart | restart force | restart status',
  'ostrel.restartUnsupported': '当前运行方式不支持自行重启，请让用户退出后重新启动。',
  'ostrel.restartAcceptedResult': '即将重启，已打开的桌面会自动重新连接。',
  'ostrel.restartQueuedResult':
    '重启已排队，待所有会话、后台作业和子智能体空闲后执行。本轮对话也在其中：请直接结束回答，不要等待或轮询。',
  'ostrel.restartProxyInfo': '重启后的代理：{proxy}',
  'ostrel.restartAlreadyPending': '已有重启在排队或正在进行。',
  'ostrel.restartLocked': '另一个进程正在重启服务，请稍后再试。',
  'ostrel.restartFailed': '无法发起重启：{message}',
  'ostrel.restartStatusExecuting': '正在重启。',
  'ostrel.restartStatusQueued': '重启已排队 {seconds} 秒，正在等待系统空闲。',
  'ostrel.restartStatusIdle': '没有待执行的重启。系统是否空闲：{idle}。',
  'ostrel.restartIdleYes': '是',
  'ostrel.restartIdleNo': '否',
  'ostrel.pluginUsage': '用法：plugin list | plugin setup <名称> | plugin status <名称> | plugin cancel <名称>',
  'ostrel.pluginUnsupported': '消息渠道插件只在 Web 服务（ostrel web）中运行。',
  'ostrel.pluginListEmpty': '尚未安装消息渠道插件。',
  'ostrel.pluginList': '消息渠道插件（{count} 个）：\n{items}',
  'ostrel.pluginListItem': '- {name}（{title}）：{flags}',
  'ostrel.pluginFlagRunning': '运行中',
  'ostrel.pluginFlagEnabled': '已启用',
  'ostrel.pluginFlagOff': '未启用',
  'ostrel.pluginFlagConfigured': '已配置',
  'ostrel.pluginFlagUnconfigured': '未配置',
  'ostrel.pluginFlagQr': '支持扫码配置',
  'ostrel.pluginSetupQr': `请让用户扫码连接 {name}，二维码约 {minutes} 分钟内有效。把下面的代码块原样放进回答，它会显示为二维码：

\`\`\`qr
{url}
\`\`\`

凭据会自动保存。用户扫码后，用 plugin status {name} 确认结果。`,
  'ostrel.pluginSetupStarting': '{name} 的配置正在启动，稍后执行 plugin status {name} 获取二维码。',
  'ostrel.pluginSetupDone': '{name} 已配置完成，凭据已保存。',
  'ostrel.pluginSetupError': '{name} 配置失败：{message}。可用 plugin setup {name} 重新开始。',
  'ostrel.pluginSetupCancelled': '已取消 {name} 的配置。',
  'ostrel.pluginSetupNone': '{name} 没有可取消的配置流程。',
  'ostrel.pluginSetupIdle': '{name} 没有进行中的配置，可用 plugin setup {name} 开始。',
  'ostrel.pluginSetupFailed': '无法配置 {name}：{message}',
} satisfies Translation<typeof en>;
