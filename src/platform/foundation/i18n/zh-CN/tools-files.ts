/*
 * Carries the Chinese wording for the file tools: reading, writing, editing, listing folders,
 * sending a file to the user and searching with grep. The texts lead the model through a safe
 * order of work: locate with grep, read the passage, change it, then check the returned excerpt.
 * Errors state whether the file was changed and which call to try next, so a failed edit can be
 * repeated from a known state. Encoding runs through the whole table: text is treated as UTF-8,
 * and other encodings are sent to exec with iconv or rg, because editing or appending as UTF-8
 * would damage them.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/tools-files.ts';

export default {
  'builtin.readFileDescription': `读取文本文件。每行以“行号|内容”返回；在 edit_file 中引用时不要带行号和竖线。
- 修改文件或对其内容下结论之前，先读一遍。互不依赖的读取可在同一次回复中发出，会并行执行。
- 只读一部分时三选一：line；start_line 加 end_line；offset 和/或 limit。大文件先用 grep 定位。
- 单次最多 100,000 个字符，单行最多 2,000 个；有省略时末尾会注明。`,
  'builtin.pathDescription': '相对于工作区或绝对路径；~ 表示用户主目录。',
  'builtin.readLineDescription': '从 1 开始。',
  'builtin.readStartLineDescription': '',
  'builtin.readEndLineDescription': '含此行。',
  'builtin.offsetDescription': '起始行，默认 1。',
  'builtin.limitDescription': '',
  'builtin.noTruncateDescription': '取消两项长度限制，以查看完整的超长行。开销很大，请配合小范围使用。',
  'builtin.readFailed': '读取失败：{message}',
  'builtin.readFileNotFound': '{path} 不存在。',
  'builtin.readFileListParent': '其所在目录 {parent} 下有：',
  'builtin.readFileFoundElsewhere': '以下位置有同名文件：{paths}',
  'builtin.readFileRetryHint': '请改用该完整路径重新读取。',
  'builtin.readFileIsDirectory': '{path} 是目录，不是文件。其中有：',
  'builtin.emptyFile': '（内容为空）',
  'builtin.fileTooLargeForRead':
    '文件大小为 {size}，无法一次返回（整份读取的上限为 {max}）。请用 offset 和 limit 分段读取，或用 grep 搜索。',
  'builtin.fileIoTimeout': '文件操作超过 30 秒，已停止。文件过大或读写过慢时，请改用 grep 或 exec。',
  'builtin.readLineModeConflict': '指定行的方式只能选一种：line；start_line 加 end_line；offset 加 limit。',
  'builtin.readBadLine': '{line} 不是有效的行号，行号从 1 开始。',
  'builtin.readBadLimit': 'limit 必须是不小于 1 的整数，收到的是 {limit}。',
  'builtin.readBadLineRange': 'start_line（{start}）不能大于 end_line（{end}）。',
  'builtin.readLineRangeNeedsBoth': 'start_line 和 end_line 必须同时给出。要从某行读到末尾，请用 offset。',
  'builtin.offsetBeyondEnd': '没有第 {offset} 行：文件共 {total} 行。',
  'builtin.lineTruncated': '…[本行还有 {count} 个字符]',
  'builtin.readRange': '[第 {from}-{to} 行，共 {total} 行，{bytes} 字节。其余内容可用 offset 和 limit 读取。]',
  'builtin.readOtherEncoding':
    '[该文件似乎是 {encoding} 编码的文本，而不是 UTF-8，因此无法正确显示。请用 exec 读取：iconv -f {encoding} -t utf-8 文件]',
  'builtin.binaryMeta': '{path} 不是文本文件：{type}，{size}。',
  'builtin.binaryImageMeta': '{path} 是图片：{type}，{width}×{height} 像素，{size}。',
  'builtin.binaryImageHint':
    '要了解画面内容，请调用 llm 工具（action 为 "ask"），选用视觉模型，并把此路径放入 attachments。',
  'builtin.binaryGenericHint': '要获取其中的内容，请用 exec 转换或解包；要原样交给用户，请用 send_file。',

  'builtin.writeFileDescription':
    '把内容以 UTF-8 写入文件，自动创建缺少的目录。除非 append 为 true，已有文件会被整个替换：请先读取，局部修改用 edit_file。很长的文件分几次写，从第二次起用 append。调用 send_file 之后用户才会收到文件。',
  'builtin.appendDescription': '中间不会自动换行。',
  'builtin.written': '已创建 {path}（{bytes} 字节）。',
  'builtin.overwritten': '已覆盖 {path}（{bytes} 字节，原为 {prevBytes} 字节）。',
  'builtin.appended': '已向 {path} 追加 {bytes} 字节（现共 {totalBytes} 字节）。',
  'builtin.appendOtherEncoding':
    '未写入任何内容：该文件似乎是 {encoding} 编码的文本，追加 UTF-8 内容会成为乱码。请用 exec 转换新内容后再追加，例如：iconv -f utf-8 -t {encoding} 新内容 >> 文件',
  'builtin.writeFailed': '写入失败：{message}',

  'builtin.editFileDescription': `局部修改已有的 UTF-8 文本文件。先读过要改的位置，再选且只选一种方式：
- old_string + new_string：替换只出现一次的文本，通常用这种。
- edits：多处这样的替换。
- start_line + end_line + new_string：替换这些行，适合大段修改。
- line_edits：多个行范围。
- insert_after_line + new_string：插入若干行。
失败时文件保持原样。成功时返回改动处及其上下文，不必再读一遍。新建文件请用 write_file。`,
  'builtin.oldStringDescription': '照抄原文，不带行号，并带上足够的上下文使其唯一。',
  'builtin.newStringDescription': '为空表示删除。按行修改时不要带结尾的换行符。',
  'builtin.replaceAllDescription': '',
  'builtin.startLineDescription': '从 1 开始。',
  'builtin.endLineDescription': '含此行。',
  'builtin.insertAfterLineDescription': '0 表示插到文件开头。',
  'builtin.verifyFirstLineDescription': '你预期该行的内容，不一致则不修改。',
  'builtin.verifyLastLineDescription': '',
  'builtin.editsDescription': '依次执行，每一处基于上一处的结果；全部生效或全不生效。',
  'builtin.lineEditsDescription': '互不重叠的范围，行号以本次调用前为准；省略 new_string 即删除。全部生效或全不生效。',
  'builtin.editUsage':
    '请只使用一种方式：old_string 加 new_string；start_line、end_line 加 new_string；insert_after_line 加 new_string；非空的 edits；非空的 line_edits。其他方式的参数不要传。',
  'builtin.lineRangeNeedsBoth': 'start_line 和 end_line 必须同时给出；只改一行时两者填同一个数。',
  'builtin.editNeedsNewString': '缺少 new_string。如需删除，请传空字符串。',
  'builtin.editNotUtf8':
    '该文件不是有效的 UTF-8 文本，编辑会损坏它，因此未作改动。请先转换编码（例如用 iconv），或改用 exec 修改。',
  'builtin.fileTooLargeForEdit': '文件大小为 {size}，超过 edit_file 的上限 {max}。请改用 exec 修改。',
  'builtin.emptyOldString': 'old_string 为空。新增内容请用 insert_after_line，整篇替换请用 write_file。',
  'builtin.editNoChange': 'old_string 与 new_string 相同，没有需要修改的内容。',
  'builtin.oldStringNotUnique':
    'old_string 出现了 {count} 次（第 {lines} 行）。请补充上下文使其唯一，或设置 replace_all 全部替换。',
  'builtin.oldStringNotFound': '文件中找不到 old_string。请重新读取该处，照抄当前的原文。',
  'builtin.oldStringNotFoundClosest':
    '文件中找不到 old_string。最接近的是第 {start}-{end} 行（相似度 {pct}%）：\n{snippet}\n如果要改的正是这里，请照抄原文，或按行号修改。',
  'builtin.editDiagSkipped': '文件行数过多，未查找相似内容；请用 grep 定位。',
  'builtin.badLineRange': '第 {start}-{end} 行不是有效的范围，文件共 {total} 行。',
  'builtin.badInsertLine': '无法在第 {line} 行之后插入：insert_after_line 须在 0 到 {total} 之间。',
  'builtin.insertNeedsContent': '使用 insert_after_line 时，须在 new_string 中给出要插入的内容。',
  'builtin.verifyFailed':
    '第 {line} 行与预期不符，未作改动。请重新读取文件以获得最新行号。\n预期：{expected}\n实际：{actual}',
  'builtin.emptyLineEdits': '批量修改为空，请至少给出一项。',
  'builtin.lineEditsOverlap': '行范围 {aStart}-{aEnd} 与 {bStart}-{bEnd} 重叠，请合并为一项。',
  'builtin.batchEditFailed': 'edits[{index}] 失败，整批修改均未生效：{message}',
  'builtin.batchLineEditFailed': 'line_edits[{index}] 失败，整批修改均未生效：{message}',
  'builtin.editedExact': '已修改 {path}：替换了 {count} 处。',
  'builtin.editedLoose': '已修改 {path}：替换了 {count} 处。空白并非完全一致，请核对下方的缩进。',
  'builtin.editedLines': '已修改 {path}：新内容位于第 {start}-{end} 行。',
  'builtin.editedDeleted': '已修改 {path}：删除了第 {start}-{end} 行。',
  'builtin.editedInsert': '已修改 {path}：在第 {line} 行之后插入了 {count} 行。',
  'builtin.editedBatch': '已修改 {path}：{count} 项修改全部生效。',
  'builtin.editSnippet': '修改后的内容：\n{snippet}',

  'builtin.listDirDescription':
    '以缩进树列出 path 目录（“.”即工作区），含大小和隐藏项，最多 500 项。.git、node_modules、dist、build 等目录只列名称；需要查看时直接列出该目录。按内容查找文件用 grep。',
  'builtin.depthDescription': '层数，1（默认）到 5。',
  'builtin.emptyDir': '（空目录）',
  'builtin.listSkipped': '[未展开]',
  'builtin.listTruncated': '[已达 {max} 项上限。请改列某个子目录，或减小 depth。]',

  'builtin.sendFileDescription':
    '把已有的文件交给当前对话中的用户。用于交付用户要的成品（报告、图片、导出文件等），不要用于临时文件或就地修改的源代码。每次一个文件；目录请先打包。',
  'builtin.sendFilePathDescription': '',
  'builtin.sendFileSent': '已将 {name}（{size}）交给用户：{path}',
  'builtin.sendFileIsDir': '{path} 是目录，请先打包成压缩文件再交付。',
  'builtin.sendFileOutside':
    '该文件位于工作区之外，而用户已禁止交付此类文件（security.allowSendOutsideWorkspace）。请改为告知用户文件所在的位置。',

  'builtin.grepDescription': `用正则表达式搜索文件内容。每个匹配行以“路径:行号: 内容”返回，最多 300 个字符；要看上下文用 read_file。
- 优先用它而不是通过 exec 运行 grep 或 rg：它无需审批。
- .git、node_modules、dist、build 等目录会被跳过，隐藏文件也可能被跳过；需要时在 path 中直接指定。
- 文件按 UTF-8 读取。要搜 GBK 文件里的中文，请用 exec：rg -E gbk 关键词。`,
  'builtin.grepPatternDescription': 'JavaScript 正则表达式，不带斜杠和标志，只在单行内匹配。',
  'builtin.grepPathDescription': '默认为工作区。',
  'builtin.grepGlobDescription': '要搜索的文件名，如 *.ts，不带目录。',
  'builtin.grepMaxResultsDescription': '默认 100，最多 10000。',
  'builtin.grepIgnoreCaseDescription': '',
  'builtin.grepInvalidPattern': 'pattern 不是有效的正则表达式：{message}',
  'builtin.grepPseudoFiles':
    '{path} 中没有真实文件，有些内容还没有结尾。请用 exec 读取单个文件，例如 "cat /proc/meminfo"。',
  'builtin.grepNoMatch': '没有匹配项。',
  'builtin.grepTruncated': '[已达 {max} 个匹配的上限，可能还有更多。请缩小范围或调大 max_results。]',
  'builtin.grepSkipped': '[有 {count} 个文件超过 5 MB，未搜索：{files}。如需搜索，请在 path 中指定该文件。]',
  'builtin.grepScanFileLimit': '[扫描 {max} 个文件后停止，其余文件未搜索。请用 path 或 glob 缩小范围。]',
  'builtin.grepScanTimeout': '[搜索 {seconds} 秒后停止，其余文件未搜索。请缩小 path 或简化 pattern。]',
} satisfies Translation<typeof en>;
