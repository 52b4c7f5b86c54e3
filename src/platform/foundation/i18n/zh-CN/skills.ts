/*
 * Supplies the Simplified Chinese wording for skills: the prompt passages that tell the model when
 * to read a skill, the help for the `skills` tool and its parameters, and the replies it gives on
 * success or failure. It holds data and no logic, as one flat object under dotted keys, with named
 * slots such as {name} and {path} left for the caller's values. Both imports are types, so loading
 * this table does not load the English one; that serves the compiler as the pattern in the closing
 * `satisfies` check.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/skills.ts';

/**
 * Some values are pieces of a line and carry their own joints: `skills.disabledMark` and
 * `skills.readListingMore` start with a comma, and `skills.dirCount` starts with two spaces, so
 * trimming them would run texts together. `evolveAsk` and `evolveAuto` differ in consent: the
 * first has the model ask before it writes, the second lets it save after the task and tell the
 * user. Words such as read, write and SKILL.md stay untranslated because the model has to use them
 * literally.
 */
export default {
  'skills.promptIntro':
    '技能是针对某类工作、经过验证的做法，这里只列出简介。当任务与某个技能相符，或用户点名某个技能时，先读取它的 SKILL.md（用 `skills` 工具或按路径读取），再照着做。技能内的相对路径以其所在文件夹为基准。与任务无关的技能不必读取。',
  'skills.promptDir': '目录 {dir}：',
  'skills.promptItem': '- {name}：{description}（{path}）',
  'skills.promptFolderNote': '［文件夹名为“{folder}”］',
  'skills.promptOmitted': '另有 {count} 个技能未列出，可用 `skills` 工具查看全部。',
  'skills.evolveAsk':
    '如果你摸索出一套不易得来、以后还会用到的做法，或发现用户的某个技能有误，请先完成任务，再用一句话询问是否保存或修正该技能，得到同意后再写入。',
  'skills.evolveAuto':
    '如果你摸索出一套不易得来、以后还会用到的做法，或发现用户的某个技能有误，请在完成任务后用 `skills` 工具保存或修正，并告知用户。优先完善已有技能，不要新增雷同的技能；只保存确实验证过的做法。',
  'skills.toolDescription': `列出、读取和维护技能。技能是可复用的做法，每个技能是一个含有 SKILL.md 的文件夹。事实和偏好用 memory 记录。
- 使用技能前先 read；其中提到的文件用 read_file 打开。
- write 新建本地技能，或整体覆盖其 SKILL.md。好的技能会写明适用场景、具体步骤和验证过的命令、容易踩的坑以及如何检查结果。不要写入密钥。
- edit 局部修改，用 old_string 加 new_string、edits 或 line_edits。
- remove 永久删除整个文件夹。
只能修改本地技能。想调整共享技能时，写一个同名的本地技能即可取代它。`,
  'skills.paramName': '新技能用简短的英文名，如 release-notes。',
  'skills.paramDescription': 'write：用一行写明作用和适用场景。以后的会话只凭这一行决定是否使用。',
  'skills.paramContent': 'write：Markdown 正文，不含文件头。',
  'skills.paramOldString': 'edit：照抄原文，并带上足够的上下文使其唯一。',
  'skills.paramNewString': '',
  'skills.paramReplaceAll': '',
  'skills.paramEdits': 'edit：全部生效或全不生效。',
  'skills.paramLineEdits': 'edit：行范围，含首尾，文件头计入。verify_first_line 和 verify_last_line 用来防止行号过期。',
  'skills.none': '还没有任何技能。可以用 write 操作新建。',
  'skills.listItem': '- {name}［{scope}］：{description}（{path}）',
  'skills.local': '本地',
  'skills.shared': '共享',
  'skills.disabledMark': '，已停用',
  'skills.total': '共 {count} 个技能',
  'skills.dirCount': '  {dir}：{count} 个',
  'skills.readHeader': '技能文件夹（下文的相对路径以此为基准）：{dir}\n文档：{path}',
  'skills.readListing': '文件夹内容：{listing}',
  'skills.readListingMore': '，另有 {count} 项',
  'skills.saved': '技能“{name}”已保存到 {file}。',
  'skills.deleted': '已删除技能“{name}”及其文件夹。',
  'skills.unknownAction': '未知操作“{action}”。可用：list、read、write、edit、remove。',
  'skills.readNeedsName': 'read 需要 `name`，可用 list 查看技能名称。',
  'skills.editNeedsName': 'edit 需要 `name`，即要修改的本地技能。',
  'skills.removeNeedsName': 'remove 需要 `name`，即要删除的本地技能。',
  'skills.notFound': '没有名为“{name}”的技能，可用 list 查看技能名称。',
  'skills.localNotFound': '没有名为“{name}”的本地技能。共享技能不能在这里修改；如需调整，请写一个同名的本地技能。',
  'skills.invalidName': 'write 需要 `name`，例如 "release-notes"。',
  'skills.writeNeedsContent': 'write 需要 `content`，即 Markdown 正文。',
  'skills.folderTaken':
    '未保存：文件夹“{folder}”里已有另一个技能“{name}”。请换一个名称；若确实要覆盖它，请使用它的原名。',
  'skills.editUsage': 'edit 只能从以下方式中选一种：`old_string` 加 `new_string`、`edits` 或 `line_edits`。',
  'skills.readFailed': '读取技能失败：{message}',
  'skills.saveFailed': '保存技能失败：{message}',
  'skills.deleteFailed': '删除技能失败：{message}',
} satisfies Translation<typeof en>;
