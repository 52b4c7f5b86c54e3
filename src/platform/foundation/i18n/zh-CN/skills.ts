import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/skills.ts';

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
  'skills.toolDescription': `列出、读取和维护技能。技能是可复用的做法，每个技能是一个含有 SKILL.md 的文件夹。事实和偏好请用 \`memory\` 记录。

- list：列出所有技能及其简介、路径，并标明本地、共享或已停用。
- read：返回技能的 SKILL.md 和文件夹内的文件名。使用技能前先读取；其中提到的其他文件用 read_file 打开。
- write：根据 \`name\`、\`description\` 和 \`content\` 新建本地技能，或整体覆盖其 SKILL.md。好的技能会写明适用场景、具体步骤和验证过的命令、容易踩的坑以及如何检查结果。不要写入密钥。
- edit：局部修改本地技能的 SKILL.md，每次只能选一种方式：\`old_string\` 加 \`new_string\`、\`edits\` 或 \`line_edits\`。返回改动的行。小改动优先用 edit。
- remove：删除本地技能的整个文件夹，无法撤销。

只有本地技能（位于用户自己的技能目录）能在这里修改。想调整共享技能时，写一个同名的本地技能即可取代它。`,
  'skills.paramName': '技能名称，除 list 外均为必填。新技能建议用简短的小写英文加连字符，如 "release-notes"。',
  'skills.paramDescription': '用于 write：用一行写明技能的作用和适用场景。以后的会话只凭这一行决定是否使用它。',
  'skills.paramContent':
    '用于 write：Markdown 正文。文件头会根据 `name` 和 `description` 生成；若正文本身以 "---" 文件头开始，则原样保存。',
  'skills.paramOldString': '用于 edit：要替换的原文，请从文档中照抄，并带上足够的上下文以保证唯一。',
  'skills.paramNewString': '用于 edit：替换 `old_string` 的新文本，留空表示删除。',
  'skills.paramReplaceAll': '用于 edit：替换 `old_string` 的所有出现位置，默认为 false。',
  'skills.paramEdits': '用于 edit：一次做多处替换，要么全部生效，要么全不生效。',
  'skills.paramLineEdits':
    '用于 edit：把若干行范围替换为 `new_string`。行号从 1 开始，含首尾两行，文件头也计入。建议用 `verify_first_line` 和 `verify_last_line` 给出首尾行的现有内容，以防行号过期。',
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
