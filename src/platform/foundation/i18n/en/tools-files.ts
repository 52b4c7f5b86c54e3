export default {
  'builtin.readFileDescription': `Read a text file. Each line comes back as "number|text"; leave the number and the bar out when you quote it in edit_file.
- Read a file before you change it or make claims about it. Independent reads can go in one answer and run in parallel.
- For a part, use exactly one of: line; start_line with end_line; offset and/or limit. In a large file, find the place with grep first.
- One answer holds up to 100,000 characters, and lines are cut at 2,000; a closing note says what was left out.`,
  'builtin.pathDescription': 'Relative to the workspace, or absolute; ~ is the home directory.',
  'builtin.readLineDescription': 'From 1.',
  'builtin.readStartLineDescription': '',
  'builtin.readEndLineDescription': 'Inclusive.',
  'builtin.offsetDescription': 'The first line; default 1.',
  'builtin.limitDescription': '',
  'builtin.noTruncateDescription': 'Lift both limits, to see a long line in full. Costly: use a narrow range.',
  'builtin.readFailed': 'Could not read: {message}',
  'builtin.readFileNotFound': '{path} does not exist.',
  'builtin.readFileListParent': 'Its directory, {parent}, holds:',
  'builtin.readFileFoundElsewhere': 'A file of that name exists at: {paths}',
  'builtin.readFileRetryHint': 'Read it again with that full path.',
  'builtin.readFileIsDirectory': '{path} is a directory, not a file. It holds:',
  'builtin.emptyFile': '(empty)',
  'builtin.fileTooLargeForRead':
    'The file is {size}, too much to return at once (files are read whole up to {max}). Read a range with offset and limit, or search it with grep.',
  'builtin.fileIoTimeout':
    'The file operation was stopped after 30 seconds. Use grep or exec on a file this large or slow.',
  'builtin.readLineModeConflict':
    'Choose the lines in one way only: line, or start_line with end_line, or offset and limit.',
  'builtin.readBadLine': '{line} is not a line number. Lines count from 1.',
  'builtin.readBadLimit': 'limit must be a whole number of at least 1, not {limit}.',
  'builtin.readBadLineRange': 'start_line {start} lies after end_line {end}.',
  'builtin.readLineRangeNeedsBoth':
    'Give start_line and end_line together. To read from a line to the end, use offset.',
  'builtin.offsetBeyondEnd': 'There is no line {offset}: the file has {total} lines.',
  'builtin.lineTruncated': '… [{count} more characters]',
  'builtin.readRange':
    '[Lines {from}-{to} of {total}; the file has {bytes} bytes. Use offset and limit for other lines.]',
  'builtin.readOtherEncoding':
    '[The file seems to be text in {encoding}, not UTF-8, so it cannot be shown right. Read it with exec: iconv -f {encoding} -t utf-8 FILE]',
  'builtin.binaryMeta': '{path} is not a text file: {type}, {size}.',
  'builtin.binaryImageMeta': '{path} is an image: {type}, {width}×{height} pixels, {size}.',
  'builtin.binaryImageHint':
    'To see what it shows, call the llm tool with action "ask", a vision model and this path in attachments.',
  'builtin.binaryGenericHint':
    'To get at its content, convert or unpack it with exec; to hand it to the user as it is, use send_file.',

  'builtin.writeFileDescription':
    'Write content to a file as UTF-8, creating missing directories. An existing file is replaced whole unless append is true: read it first, and to change a part use edit_file. Write a very long file in several calls, with append after the first. The user does not receive the file until you use send_file.',
  'builtin.appendDescription': 'No line break is added in between.',
  'builtin.written': 'Created {path} ({bytes} bytes).',
  'builtin.overwritten': 'Overwrote {path} ({bytes} bytes, was {prevBytes}).',
  'builtin.appended': 'Appended {bytes} bytes to {path} (now {totalBytes}).',
  'builtin.appendOtherEncoding':
    'Nothing was written: the file seems to be text in {encoding}, and UTF-8 would be unreadable in it. Convert the new text with exec, as in: iconv -f utf-8 -t {encoding} NEW >> FILE',
  'builtin.writeFailed': 'Could not write: {message}',

  'builtin.editFileDescription': `Change part of an existing UTF-8 text file. Read the place first, then use exactly one mode:
- old_string + new_string: replaces text that occurs once. The usual choice.
- edits: several such replacements.
- start_line + end_line + new_string: replaces those lines. Good for large blocks.
- line_edits: several line ranges.
- insert_after_line + new_string: inserts lines.
A failed call changes nothing. A successful one answers with the changed lines in context, so you need not read them again. To create a file, use write_file.`,
  'builtin.oldStringDescription': 'Copied without line numbers, with enough context to occur only once.',
  'builtin.newStringDescription': 'Empty deletes. In the line modes, leave off the final line break.',
  'builtin.replaceAllDescription': '',
  'builtin.startLineDescription': 'From 1.',
  'builtin.endLineDescription': 'Inclusive.',
  'builtin.insertAfterLineDescription': '0 inserts at the top.',
  'builtin.verifyFirstLineDescription': 'What you expect there; if it differs, nothing is changed.',
  'builtin.verifyLastLineDescription': '',
  'builtin.editsDescription': 'Applied in order, each to the result of the one before; all or none.',
  'builtin.lineEditsDescription':
    'Ranges that do not overlap, numbered as before this call; without new_string they are deleted. All or none.',
  'builtin.editUsage':
    'Use exactly one mode: old_string with new_string; start_line and end_line with new_string; insert_after_line with new_string; a non-empty edits; or a non-empty line_edits. Leave out the arguments of the other modes.',
  'builtin.lineRangeNeedsBoth': 'Give start_line and end_line together; for a single line, give the same number twice.',
  'builtin.editNeedsNewString': 'new_string is missing. To delete, pass an empty string.',
  'builtin.editNotUtf8':
    'The file is not valid UTF-8 text, and editing it would corrupt it; nothing was changed. Convert it first (for example with iconv), or change it with exec.',
  'builtin.fileTooLargeForEdit':
    'The file is {size}, and edit_file takes files up to {max}. Change it with exec instead.',
  'builtin.emptyOldString':
    'old_string is empty. To add lines use insert_after_line; to replace the whole file use write_file.',
  'builtin.editNoChange': 'old_string and new_string are the same, so there is nothing to change.',
  'builtin.oldStringNotUnique':
    'old_string occurs {count} times (lines {lines}). Add surrounding text to single one out, or set replace_all to change them all.',
  'builtin.oldStringNotFound': 'old_string does not occur in the file. Read the place again and copy its current text.',
  'builtin.oldStringNotFoundClosest':
    'old_string does not occur in the file. Lines {start}-{end} come closest ({pct}% alike):\n{snippet}\nIf that is the place, copy its text exactly or edit it by line numbers.',
  'builtin.editDiagSkipped': 'The file is too long to look for similar text; find the place with grep.',
  'builtin.badLineRange': 'Lines {start}-{end} are not a range in this file of {total} lines.',
  'builtin.badInsertLine': 'Cannot insert after line {line}: insert_after_line must be between 0 and {total}.',
  'builtin.insertNeedsContent': 'insert_after_line needs the text to insert in new_string.',
  'builtin.verifyFailed':
    'Line {line} is not what you expected, so nothing was changed. Read the file again for current line numbers.\nExpected: {expected}\nActual: {actual}',
  'builtin.emptyLineEdits': 'The batch is empty; give at least one edit.',
  'builtin.lineEditsOverlap': 'The ranges {aStart}-{aEnd} and {bStart}-{bEnd} overlap. Merge them into one edit.',
  'builtin.batchEditFailed': 'edits[{index}] failed, so none of the edits was applied: {message}',
  'builtin.batchLineEditFailed': 'line_edits[{index}] failed, so none of the edits was applied: {message}',
  'builtin.editedExact': 'Edited {path}: {count} replaced.',
  'builtin.editedLoose':
    'Edited {path}: {count} replaced. The white space did not match exactly, so check the indentation below.',
  'builtin.editedLines': 'Edited {path}: the new text is at lines {start}-{end}.',
  'builtin.editedDeleted': 'Edited {path}: deleted lines {start}-{end}.',
  'builtin.editedInsert': 'Edited {path}: inserted {count} line(s) after line {line}.',
  'builtin.editedBatch': 'Edited {path}: applied all {count} edit(s).',
  'builtin.editSnippet': 'The file now reads:\n{snippet}',

  'builtin.listDirDescription':
    'List the directory at path ("." is the workspace) as an indented tree, with sizes and hidden entries, up to 500 in all. Directories such as .git, node_modules, dist and build are named but not opened; list one directly to look inside. To find files by content, use grep.',
  'builtin.depthDescription': 'Levels, 1 (default) to 5.',
  'builtin.emptyDir': '(empty directory)',
  'builtin.listSkipped': '[not opened]',
  'builtin.listTruncated': '[Stopped at {max} entries. List a subdirectory, or use a smaller depth.]',

  'builtin.sendFileDescription':
    'Hand an existing file to the user in this conversation. Use it for the finished things that they asked for (a report, an image, an export), not for scratch files or source code edited in place. One file per call; pack a directory into an archive first.',
  'builtin.sendFilePathDescription': '',
  'builtin.sendFileSent': 'Delivered {name} ({size}) to the user: {path}',
  'builtin.sendFileIsDir': '{path} is a directory. Pack it into an archive and deliver that.',
  'builtin.sendFileOutside':
    'The file lies outside the workspace, and the user has turned off delivery from there (security.allowSendOutsideWorkspace). Tell the user where the file is instead.',

  'builtin.grepDescription': `Search the contents of files with a regular expression. Each matching line comes back as "path:line: text", cut to 300 characters; use read_file for the lines around it.
- Prefer it to grep or rg through exec: it never needs approval.
- Directories such as .git, node_modules, dist and build are skipped, and hidden files may be; name one in path to search it.
- It reads UTF-8. For Chinese in GBK use exec: rg -E gbk PATTERN.`,
  'builtin.grepPatternDescription':
    'A JavaScript regular expression, without slashes and flags, matched within one line.',
  'builtin.grepPathDescription': 'Default: the workspace.',
  'builtin.grepGlobDescription': 'File names to search, such as *.ts, without a directory.',
  'builtin.grepMaxResultsDescription': 'Default 100, at most 10000.',
  'builtin.grepIgnoreCaseDescription': '',
  'builtin.grepInvalidPattern': 'The pattern is not a valid regular expression: {message}',
  'builtin.grepPseudoFiles':
    '{path} holds no real files, and some there never end. Read a single one with exec, as in "cat /proc/meminfo".',
  'builtin.grepNoMatch': 'No matches.',
  'builtin.grepTruncated': '[Stopped at {max} matches; there may be more. Narrow the search or raise max_results.]',
  'builtin.grepSkipped': '[Not searched, because over 5 MB: {files} ({count}). Name one in path to search it.]',
  'builtin.grepScanFileLimit': '[Stopped after {max} files; the rest was not searched. Narrow path or glob.]',
  'builtin.grepScanTimeout':
    '[Stopped after {seconds} seconds; the rest was not searched. Narrow path or simplify the pattern.]',
} as const;
