import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/memory.ts';

export default {
  'memory.labelMemory': '助手笔记',
  'memory.labelUser': '用户档案',
  'memory.labelPrinciples': '工作原则',
  'memory.labelPrinciplesIndex': '工作原则索引',
  'memory.principleIndexHint':
    '以下只是每条原则的首行。某条与当前任务相关时，请用 memory 工具读取全文：action 为 "read"，file 为 "MEMORY-principles.md"，并传入对应的 index。',
  'memory.principleIndexItem': '{index}. {summary}（{size} 字符）',
  'memory.toolDescription': `读取和修改你的长期记忆。记忆跨会话保留，用户也可以查看和编辑。只记日后仍然有用的内容：用户的偏好与纠正、项目和环境中稳定的事实、来之不易的经验。不要记任务进度、随手可查的信息或密钥（密钥会被拒绝）。可复用的操作流程应写成技能。

存放位置：
- 主文件由 \`target\` 指定，每次都会进入提示词，因此每条只写一个简短的事实："user"（USER.md：用户是谁、习惯怎样做事）和 "memory"（MEMORY.md：你自己的笔记，默认）。
- 附属文件由 \`file\` 指定，存放较长的内容，按需读取：MEMORY-<主题>.md、PROJECT-<名称>.md、USER-<主题>.md、APP-<id>.md（某个应用的使用经验）和 MEMORY-ostrel-app.md（开发应用的经验）。MEMORY-principles.md 存放通用的工作原则，同样每次进入提示词，过长时只显示索引。附属文件的每个条目须以“[标签] 一句话摘要”开头，没有标签的文字会并入上一条。

操作：
- add：把 \`content\` 追加为新条目。已有同主题的条目时，请改用 replace。
- replace、remove：用 \`index\` 或 \`old_text\` 选中一个条目。replace 会用 \`content\` 替换整个条目。删除后，后续条目的编号会前移。
- list：列出主文件的条目（带编号，过长会截短）及用量。
- search：按 \`query\` 中的词在所有文件里查找，返回最相关的 5 条。
- read：读取整个附属文件；传入 \`index\` 或 \`query\` 时只读其中的条目。
- write：用 \`content\` 覆盖整个附属文件，覆盖前请先读取。

修改主文件后会返回当前用量。接近上限时，请合并相关条目、删除过时内容，并把细节移到附属文件。`,
  'memory.paramTarget':
    '主文件："memory"（你的笔记）或 "user"（关于用户的事实）。修改时默认为 "memory"；list 不指定时两者都列出。传入 `file` 时此参数无效。',
  'memory.paramContent':
    'add、replace：完整的新条目，脱离当前对话也要能看懂。write：文件的全部内容，传空字符串即清空。',
  'memory.paramOldText': 'replace、remove：只在一个条目中出现的一段原文，区分大小写。',
  'memory.paramIndex': '条目编号，从 1 开始，以 list 或 search 的显示为准。优先于 `old_text` 和 `query`。',
  'memory.paramQuery':
    '用于 search，或在 read 时筛选文件内的条目：以空格分隔的关键词。每个词按子串匹配、不分大小写，请用短词而非整句。',
  'memory.paramFile':
    '附属文件名，如 "PROJECT-website.md"：以 MEMORY-、USER-、PROJECT- 或 APP- 开头，以 .md 结尾。read、write 必填；用于 add、replace、remove 时代替 `target`。',
  'memory.paramFormat': '结果格式："text"（默认）或 "json"。JSON 格式的 list 会返回完整条目，并列出附属文件名。',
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
