/*
 * Supplies the Simplified Chinese wording for the long-term memory tool: labels and index lines
 * for the model's notes, the tool and parameter descriptions the model reads, and the results and
 * refusals it gets back. The default export is a flat map from key to text, with no logic of its
 * own. Both imports are type-only, so they vanish at run time and serve just the satisfies check
 * against the English catalogue at the end.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/memory.ts';

/**
 * Action names, parameter names, quoted values and file names stay in English because the model
 * has to send them literally; translating old_text would teach it a call the tool does not know.
 * Numbering is 1-based: index 0 in a file of 3 entries reads "没有第 0 条。编号从 1 开始，该文件共 3 条。" The
 * percent sign is part of the text, so {pct} takes a bare number such as 85. closestHint opens
 * with a line break so that, placed in the {closest} slot of noMatch, it starts its own line; with
 * that slot empty the sentence is still complete.
 */
export default {
  'memory.labelMemory': '助手笔记',
  'memory.labelUser': '用户档案',
  'memory.labelPrinciples': '工作原则',
  'memory.labelPrinciplesIndex': '工作原则索引',
  'memory.principleIndexHint':
    '以下只是每条原则的首行。某条与当前任务相关时，请用 memory 工具读取全文：action 为 "read"，file 为 "MEMORY-principles.md"，并传入对应的 index。',
  'memory.principleIndexItem': '{index}. {summary}（{size} 字符）',
  'memory.toolDescription': `读取和修改你的长期记忆，记忆跨会话保留。只记日后仍然有用的内容：用户的偏好与纠正、项目和环境中稳定的事实、来之不易的经验。不要记任务进度、随手可查的信息或密钥。可复用的操作流程应写成技能。
- 主文件（target）每次都会进入提示词，每条只写一个简短的事实：user 是用户的身份和做事习惯，memory 是你自己的笔记。
- 附属文件（file）存放较长的内容，按需读取：MEMORY-<主题>.md、PROJECT-<名称>.md、USER-<主题>.md、APP-<id>.md（使用某个应用）、MEMORY-ostrel-app.md（开发应用）。其中每个条目以“[标签] 一句话摘要”开头。MEMORY-principles.md 是你的工作原则，同样每次进入提示词。
add 追加条目；已有同主题的条目时改用 replace。replace 和 remove 用 index 或 old_text 选中条目。list 列出主文件，search 在所有文件中找出最相关的 5 条，read 读取附属文件，或按 index、query 读取其中的条目。write 覆盖整个附属文件：请先读取。`,
  'memory.paramTarget': '修改时默认为 memory。',
  'memory.paramContent': '完整的新条目，脱离当前对话也要能看懂。write：整个文件。',
  'memory.paramOldText': 'replace、remove：只在一个条目中出现的原文。',
  'memory.paramIndex': '条目编号，见 list 或 search。',
  'memory.paramQuery': 'search、read：几个短词，按子串匹配。',
  'memory.paramFile': '附属文件名；用于 read、write，或代替 target。',
  'memory.paramFormat': 'json 列出完整条目和附属文件名。',
  'memory.listHeader': '{label}（{file}，共 {count} 条，已用 {pct}%）',
  'memory.listEmpty': '（暂无条目）',
  'memory.entryLine': '{index}. {entry}',
  'memory.searchNone': '没有匹配的条目。可以换用更少或更短的关键词。',
  'memory.updated': '记忆已更新（{target}：{action}），现有 {count} 条，已用 {pct}%。',
  'memory.fileUpdated': '记忆已更新（{file}：{action}）。',
  'memory.nearLimit': '用量 {pct}%，已达到 {threshold}% 的整理线。请尽快合并相关条目、删除过时内容。',
  'memory.overLimit': '文件已超过 {limit} 字符的上限。请立即精简：合并条目、删除过时内容，或把细节移到附属文件。',
  'memory.poisoned': '未保存：这段文字疑似试图操纵模型。如果其中确有值得记住的事实，请用平实的陈述重写后再试。',
  'memory.secretBlocked': '未保存：这段文字疑似含有凭据。请只记录凭据的存放位置，不要记录其内容。',
  'memory.invalidTarget': '`target` 只能是 "memory" 或 "user"。操作附属文件请使用 `file`。',
  'memory.readInvalidFile':
    '`file` 必须是附属文件名：MEMORY-<主题>.md、USER-<主题>.md、PROJECT-<名称>.md 或 APP-<id>.md。查看 MEMORY.md 和 USER.md 请用 list。',
  'memory.readNotFound': '记忆文件 {file} 不存在。用 list 并把 format 设为 "json"，可以查看现有文件。',
  'memory.addNeedsContent': 'add 需要 `content`，即新条目的内容。',
  'memory.replaceNeedsContent': 'replace 需要 `content`，即完整的新条目。删除条目请用 remove。',
  'memory.writeNeedsContent': 'write 需要 `content`，即文件的全部内容；传空字符串可清空文件。',
  'memory.badIndex': '没有第 {index} 条。编号从 1 开始，该文件共 {total} 条。',
  'memory.needsSelector': '请用 `index` 或 `old_text` 指定条目。',
  'memory.multiMatch': '有 {count} 个条目包含 `old_text`，请用 `index` 选定其一：\n{entries}',
  'memory.noMatch': '没有条目包含 `old_text`。请核对原文，或改用 `index` 指定。{closest}',
  'memory.closestHint': '\n最接近的是第 {index} 条：{entry}',
  'memory.searchNeedsQuery': 'search 需要 `query`，即几个关键词。',
  'memory.unknownAction': '未知操作“{action}”。可用：add、replace、remove、list、search、read、write。',
} satisfies Translation<typeof en>;
