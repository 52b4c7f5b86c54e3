/*
 * Holds the Chinese text of the terminal chat: greeting, command help, confirmations, session and
 * model pickers, token usage, knowledge bases and the questions the agent puts to the user. A
 * caller picks an entry by its key and puts values into the named slots; a slot may sit anywhere
 * in the Chinese sentence, but its name must stay the same. Several entries are parts of one
 * dialogue, with a title, a numbered prompt and a reply for an invalid or unchanged choice. The
 * table keeps no state, and its shape is checked against the English table at compile time.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/terminal-chat.ts';

/**
 * The help text is a template literal, so its line breaks, blank lines and column spacing reach
 * the screen as written, and indenting it to suit the source would shift the output. Prompts spell
 * out the default: in [y/N] and [y/a/N] the capital letter marks refusal, and "a" extends the
 * permission to {dir} for this session. `cli.clarify.skipSuffix` is made for the {skip} slot, so
 * it opens with a comma and leaves the colon to the prompt: with a count of 4,
 * `cli.clarify.choose` reads 请选择 1-4，回车跳过：, and with an empty {skip} it reads 请选择 1-4：.
 */
export default {
  'cli.banner': 'VovazoRE',
  'cli.intro': '有什么需要，直接说就好。/help 查看命令；Ctrl+C 中断回复或退出。',
  'cli.goodbye': '再见。运行 ostrel resume 可继续本次会话。',
  'cli.help.text': `会话
  /new, /reset        开始新会话
  /sessions           切换会话
  /messages           列出你在本会话中的发言
  /retry              重新发送上一条消息
  /compact            把较早的消息压缩为摘要，腾出上下文
  /usage              查看 token 用量
  /exit, /quit        保存并退出

设置
  /model [名称]       选择本会话使用的模型
  /language [代码]    设置语言：auto、en 或 zh-CN
  /auto-run [on|off]  完全访问：本会话内操作不再逐一确认
  /reload             重新加载 config.json

其他
  /skills             列出已安装的技能
  /kb [use <id>…]     列出或绑定知识库；/kb clear 解除绑定
  /task [命令]        定时任务：list、get、add、update、on、off、rm

按键
  Tab 补全命令和路径；↑ ↓ 翻看历史输入。
  Ctrl+C 清空输入、中断回复或退出；Ctrl+L 清屏。
  智能体工作时可以继续输入，消息会依次排队。`,
  'cli.unknownSlash': '未知命令 /{cmd}。输入 /help 查看全部命令。',
  'cli.invalidChoice': '没有这个编号，未做任何更改。',
  'cli.pasteLabel': '粘贴文本',
  'cli.cacheHit': '缓存 {pct}%',
  'cli.restored': '已恢复会话 {id}（{count} 条消息）',
  'cli.error': '出错了：{message}',
  'cli.runtimeError': '运行出错：{message}',
  'cli.maxIterations': '已达到单轮的步数上限。回复“继续”即可接着做。',
  'cli.interruptRequested': '正在中断…',
  'cli.aborted': '已中断。',
  'cli.confirmMessage': '需要你确认：',
  'cli.confirmPrompt': '是否允许？[y/N] ',
  'cli.confirmPromptSessionDir': '是否允许？y = 仅本次，a = 本会话内允许写入 {dir} [y/a/N] ',
  'cli.fullAccessConfirm':
    '要开启完全访问吗？在本会话中，智能体执行命令、修改文件（包括工作区之外）都不再征求你的同意。输入 /auto-run off 可关闭。',
  'cli.autoRunDisabled': '已关闭完全访问。',
  'cli.newSession': '已开始新会话。',
  'cli.retryNone': '还没有可以重试的消息。',
  'cli.compactRunning': '正在压缩较早的消息…',
  'cli.compactDone': '上下文已压缩。',
  'cli.compactNothing': '对话还很短，无需压缩。',
  'cli.compactFailed': '压缩失败，对话内容保持不变：{error}',
  'cli.usage': '本会话 token 用量：输入 {prompt}，输出 {completion}，合计 {total}。',
  'cli.messagesNone': '你在本会话中还没有发言。',
  'cli.messagesHeader': '你在本会话中的发言：',
  'cli.reloadDone': '配置已重新加载。当前模型：{model}',
  'cli.reloadUnchanged': '配置没有变化。',
  'cli.reloadFailed': '配置未能重新加载：{error}',
  'cli.skillsNone': '没有找到技能。',
  'cli.skillsColName': '名称',
  'cli.skillsColVersion': '版本',
  'cli.skillsColDesc': '说明',
  'cli.skillsTotal': '共 {count} 个技能',
  'cli.currentModel': '当前模型：{model}',
  'cli.modelListTitle': '可用模型：',
  'cli.modelRefreshing': '正在向服务商获取最新的模型列表…',
  'cli.modelFetchFailed': '无法获取 {name} 的模型：{message}',
  'cli.modelListUpdated': '模型列表已更新：',
  'cli.chooseModelSwitch': '输入编号（1-{count}）或模型 ID，回车保持不变：',
  'cli.modelMatched': '有 {count} 个模型匹配：',
  'cli.chooseModel': '输入编号（1-{count}），回车取消：',
  'cli.modelChanged': '本会话已改用 {model}。',
  'cli.modelSwitchFailed': '模型切换失败：{message}',
  'cli.searchableModels': '可选的模型有：',
  'cli.sessionsNone': '还没有会话。',
  'cli.sessionsTitle': '会话（最近的在前）：',
  'cli.sessionStatusCurrent': '当前',
  'cli.sessionStatusBusy': '占用',
  'cli.sessionStatusIdle': '空闲',
  'cli.chooseSession': '输入编号（1-{count}），回车留在当前会话：',
  'cli.sessionAlreadyCurrent': '你已经在这个会话中了。',
  'cli.sessionSwitchFailed': '无法打开该会话：{message}',
  'cli.language.autoLabel': '跟随系统 (auto)',
  'cli.language.current': '当前语言：{language}（设置：{configured}，来源：{source}）',
  'cli.language.choose': '输入编号（1-{count}），回车保持不变：',
  'cli.language.changed': '语言已切换为 {language}（设置：{configured}，来源：{source}）。',
  'cli.kbBound': '已绑定到本会话：{ids}',
  'cli.kbCleared': '已解除本会话绑定的知识库。',
  'cli.kbHint': '* 表示已绑定。/kb use <id>… 绑定知识库，/kb clear 解除绑定。',
  'knowledge.disabled': '知识库功能未启用（见 config.json 中的 knowledge.enabled）。',
  'knowledge.noKbs': '还没有知识库。',
  'knowledge.kbLine': '{id}  {title}（{count} 个条目；{modes}）{visibility}',
  'cli.clarify.header': '智能体有 {count} 个问题想确认。输入 q 可全部跳过。',
  'cli.clarify.countHint': '共 {count} 个问题。输入 q 可全部跳过。',
  'cli.clarify.optionalMark': '（可选）',
  'cli.clarify.otherOption': '其他',
  'cli.clarify.skipSuffix': '，回车跳过',
  'cli.clarify.inputText': '请输入回答{skip}：',
  'cli.clarify.choose': '请选择 1-{count}{skip}：',
  'cli.clarify.chooseMulti': '请选择 1-{count}，可多选，如 1,2{skip}：',
  'cli.clarify.otherInput': '请具体说明：',
  'cli.clarify.noteInput': '补充说明（回车跳过）：',
  'cli.clarify.invalid': '回答无效。请重新输入，或输入 q 跳过这些问题。',
  'cli.clarify.cancelledNotice': '已跳过这些问题。',
} satisfies Translation<typeof en>;
