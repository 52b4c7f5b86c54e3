/*
 * Holds the Simplified Chinese text for administering knowledge bases: import failures, the state
 * of the background service, and the help and result lines of the kb command. The result lines are
 * templates for one row or one summary each, so a listing is built by filling the same string once
 * per item.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/knowledge-admin.ts';

/**
 * The usage text is one string with escaped line breaks, and its columns are aligned with spaces,
 * counting a Chinese character as two columns. "find <关键词>" is 10 characters but 13 columns wide,
 * so it takes three fewer spaces than a 10-character ASCII command; realign after changing an
 * argument name. It also promises behaviour: check exits with 2 when it finds problems, and
 * normalize-titles changes nothing without --apply. The letters A and B in the summary separate
 * headings that repeat the title from headings that should become it. The export version 3 in
 * importBadManifest is fixed text, while {version} is the one found in the manifest.
 */
export default {
  'knowledge.importNoSource': '找不到文件夹或 ZIP 文件：{path}。相对路径从工作区根目录算起。',
  'knowledge.importNothing': '{path} 中没有可导入的内容：既没有导出包或备份，也没有 Markdown 或文本文件。',
  'knowledge.importBadManifest': '这不是第 3 版的知识库导出包（清单中的版本为 {version}）。请用当前版本重新导出。',
  'knowledge.nodeMissing': '知识库服务需要 Node.js，但未能找到。请安装，或将 knowledge.service.enabled 设为 false。',
  'knowledge.serviceExit': '知识库服务意外退出（{code}），正在重启，请稍后重试。',
  'knowledge.serviceError': '无法连接知识库服务：{error}',
  'web.proc.knowledge': '知识库服务',
  'web.proc.knowledgeRole': '负责知识库的检索、导入与索引',

  'knowledge.cliUsage':
    '用法：ostrel kb <命令>\n\n  list                                   列出知识库\n  ls                                     列出知识库及其磁盘占用\n  find <关键词>                          按标题或 id 查找知识库\n  get <kb> <条目 id> | --path <A/B>      以 Markdown 输出条目\n  export <kb> [--out <路径>] [--zip]     导出为文件夹或 ZIP 文件\n  import <路径> [--id <id>] [--title <标题>] [--force]\n                                         导入导出包、备份或 Markdown 文件夹\n  backup <kb> <文件夹>                   备份知识库，使用中也可进行\n  check <kb>                             检查是否损坏；有问题时退出码为 2\n  reindex <kb>                           更新检索索引\n  normalize-titles <kb> [--apply]        找出与标题重复或应作为标题的一级标题\n  plugins                                显示提供方插件\n\n相对路径以工作区根目录为起点。',
  'knowledge.cliLsLine': '{id}  {title}（{count} 条；{size}）',
  'knowledge.cliFindLine': '{id}  {title}  {dir}',
  'knowledge.cliFindNone': '没有与“{kw}”匹配的知识库。',
  'knowledge.cliGetNone': '条目不存在：{ref}',
  'knowledge.cliExported': '已将 {id} 导出到 {path}（{files} 个文件）。',
  'knowledge.cliImported': '已导入 {id}（{files} 个文件，已索引 {entries} 条）。',
  'knowledge.cliBackedUp': '已将 {id} 备份到 {path}（数据库 {size}，附件文件 {blobs} 个）。',
  'knowledge.cliCheckSummary':
    '{id}：完整性 {integrity}；无引用的文件 {orphans} 个；缺失的文件 {missing} 个；上级丢失 {parents} 处',
  'knowledge.cliCheckOrphan': '- {path} 没有被任何条目引用',
  'knowledge.cliCheckMissing': '- {id} 的附件 {name} 缺少文件 {blob}',
  'knowledge.cliCheckParent': '- {kind} {id} 的上级 {parent} 不存在',
  'knowledge.cliNormalizeTitlesLine': '[{kind}] {kb}/{id}  标题“{oldTitle}”，一级标题“{h1}”',
  'knowledge.cliNormalizeTitlesSummary': '与标题重复（A）：{a} 条；应作为标题（B）：{b} 条。加上 --apply 才会修改。',
  'knowledge.cliNormalizeTitlesApplied': '已修改 {n} 条。',
  'knowledge.cliPlugins': '提供方插件：{enabled}；允许：{allow}；目录：{dir}',
  'knowledge.cliPluginsNone': '未发现插件。',
} satisfies Translation<typeof en>;
