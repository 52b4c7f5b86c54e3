/*
 * Declares the tools with which the agent reads, writes, edits, lists, searches and sends files:
 * their parameters, danger level and handler. Traits registered under a tool's name add its title
 * and, for the two tools that change files, the kind of approval and what is logged of the
 * arguments. The traits are registered once when the module loads, whereas the tools come from
 * factories that take the translator for their descriptions. The two halves meet only through the
 * name, so a tool renamed in one place must be renamed in the other.
 */
import { PATH_PARAMETER } from '../../agent/tools/parameters.ts';
import { defineTool } from '../../agent/tools/tool.ts';
import { asList, asText, type JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { sendFile } from './send-file.ts';
import { writeDanger } from './write-access.ts';
import { writeFile } from './write-file.ts';

// Arguments arrive as JSON from the model and need not have the declared type, so titles pass them
// through `asText`.
defineTraits('read_file', { title: ({ path }, t) => t('tools.describeReadFile', { path: asText(path) }) });

/**
 * The schema demands only `path` and does not say which of the line, offset and limit arguments go
 * together; sorting that out is left to `readFile`.
 */
export const createReadFileTool = (t: Translate) =>
  defineTool({
    name: 'read_file',
    description: t('builtin.readFileDescription'),
    parameters: {
      type: 'object',
      properties: {
        path: { ...PATH_PARAMETER, description: t('builtin.pathDescription') },
        line: { type: 'integer', description: t('builtin.readLineDescription') },
        start_line: { type: 'integer', description: t('builtin.readStartLineDescription') },
        end_line: { type: 'integer', description: t('builtin.readEndLineDescription') },
        offset: { type: 'integer', description: t('builtin.offsetDescription') },
        limit: { type: 'integer', description: t('builtin.limitDescription') },
        no_truncate: { type: 'boolean', description: t('builtin.noTruncateDescription') },
      },
      required: ['path'],
    },
    danger: 'safe',
    // The module is loaded no sooner than a call needs it, and later calls get the one already
    // loaded.
    handler: async (args, ctx) => (await import('./read-file.ts')).readFile(args, ctx),
  });

/**
 * Names the path alone, so the content, which may be a whole file, stays out of both title and
 * description.
 */
const writeTitle = ({ path }: JsonObject, t: Translate) => t('tools.describeWriteFile', { path: asText(path) });

defineTraits('write_file', {
  title: writeTitle,
  describe: writeTitle,
  approval: 'write',
  logged: { content: 'size' },
});

/**
 * `content` is required even for emptying a file, which takes an empty string. `append` may be
 * left out.
 */
export const createWriteFileTool = (t: Translate) =>
  defineTool({
    name: 'write_file',
    description: t('builtin.writeFileDescription'),
    parameters: {
      type: 'object',
      properties: {
        path: PATH_PARAMETER,
        content: { type: 'string' },
        append: { type: 'boolean', description: t('builtin.appendDescription') },
      },
      required: ['path', 'content'],
    },
    danger: writeDanger(false),
    // Beside others, a read that the model has asked for before the write would already show the new text.
    exclusive: true,
    handler: writeFile,
  });

/**
 * Chooses the wording by the kind of edit, and the first kind that applies wins. Arguments with
 * two `edits` and a `start_line` are therefore titled as a batch of 2, not as a line range.
 */
function editTitle(args: JsonObject, t: Translate): string {
  const path = asText(args.path);
  // An empty array is truthy too, so it is announced as a batch of 0.
  if (args.edits) return t('tools.describeEditFileBatch', { path, count: asList(args.edits).length });
  if (args.line_edits) return t('tools.describeEditFileLineBatch', { path, count: asList(args.line_edits).length });
  // Compared with null because 0 is falsy: `insert_after_line: 0` must still be titled as an
  // insertion.
  if (args.insert_after_line != null) {
    return t('tools.describeEditFileInsert', { path, line: asText(args.insert_after_line) });
  }
  if (args.start_line != null) {
    return t('tools.describeEditFileLines', { path, start: asText(args.start_line), end: asText(args.end_line) });
  }
  // Reached by a replacement of `old_string`, and also by arguments that fit none of the kinds
  // above.
  return t('tools.describeEditFile', { path });
}

// The nested entries follow the shape of the arguments, so the rules for `edits` and `line_edits`
// are given for the fields of their items. Replaced text is logged by its start, new text by its
// size.
defineTraits('edit_file', {
  title: editTitle,
  describe: editTitle,
  approval: 'edit',
  logged: {
    old_string: 'start',
    new_string: 'size',
    edits: { old_string: 'start', new_string: 'size' },
    line_edits: { new_string: 'size' },
  },
});

/**
 * Only `path` is required, since an edit can be given as a text replacement, a line range, an
 * insertion or a batch; whether the fields add up to one is for `editFile` to find out. Within a
 * batch, an item of `edits` needs both strings, while an item of `line_edits` may omit
 * `new_string`. Like a write, an edit is `exclusive`, so that reads in the same answer keep their
 * place before or after it.
 */
export const createEditFileTool = (t: Translate) =>
  defineTool({
    name: 'edit_file',
    description: t('builtin.editFileDescription'),
    parameters: {
      type: 'object',
      properties: {
        path: PATH_PARAMETER,
        old_string: { type: 'string', description: t('builtin.oldStringDescription') },
        new_string: { type: 'string', description: t('builtin.newStringDescription') },
        replace_all: { type: 'boolean', description: t('builtin.replaceAllDescription') },
        start_line: { type: 'integer', description: t('builtin.startLineDescription') },
        end_line: { type: 'integer', description: t('builtin.endLineDescription') },
        insert_after_line: { type: 'integer', description: t('builtin.insertAfterLineDescription') },
        verify_first_line: { type: 'string', description: t('builtin.verifyFirstLineDescription') },
        verify_last_line: { type: 'string', description: t('builtin.verifyLastLineDescription') },
        edits: {
          type: 'array',
          description: t('builtin.editsDescription'),
          items: {
            type: 'object',
            properties: {
              old_string: { type: 'string' },
              new_string: { type: 'string' },
              replace_all: { type: 'boolean' },
            },
            required: ['old_string', 'new_string'],
          },
        },
        line_edits: {
          type: 'array',
          description: t('builtin.lineEditsDescription'),
          items: {
            type: 'object',
            properties: {
              start_line: { type: 'integer' },
              end_line: { type: 'integer' },
              new_string: { type: 'string' },
              verify_first_line: { type: 'string' },
              verify_last_line: { type: 'string' },
            },
            required: ['start_line', 'end_line'],
          },
        },
      },
      required: ['path'],
    },
    danger: writeDanger(true),
    exclusive: true,
    handler: async (args, ctx) => (await import('./edit-file.ts')).editFile(args, ctx),
  });

defineTraits('list_dir', { title: ({ path }, t) => t('tools.describeListDir', { path: asText(path) }) });

/**
 * The danger level is fixed because a listing changes nothing. That does not open up every file:
 * `listDir` itself leaves out entries that may not be read.
 */
export const createListDirTool = (t: Translate) =>
  defineTool({
    name: 'list_dir',
    description: t('builtin.listDirDescription'),
    parameters: {
      type: 'object',
      properties: {
        path: PATH_PARAMETER,
        depth: { type: 'integer', description: t('builtin.depthDescription') },
      },
      required: ['path'],
    },
    danger: 'safe',
    handler: async (args, ctx) => (await import('./list-dir.ts')).listDir(args, ctx),
  });

// The pattern is the one argument that is required, so the title can count on it, unlike on the
// path.
defineTraits('grep', { title: ({ pattern }, t) => t('tools.describeGrep', { pattern: asText(pattern) }) });

/**
 * Exclusive although it only reads, so a search does not run beside other calls of the same
 * answer. `path` may be missing, in which case `runGrep` starts from `.`, and it is also there
 * that `max_results` is brought into range.
 */
export const createGrepTool = (t: Translate) =>
  defineTool({
    name: 'grep',
    description: t('builtin.grepDescription'),
    parameters: {
      type: 'object',
      properties: {
        pattern: { type: 'string', description: t('builtin.grepPatternDescription') },
        path: { ...PATH_PARAMETER, description: t('builtin.grepPathDescription') },
        glob: { type: 'string', description: t('builtin.grepGlobDescription') },
        max_results: { type: 'integer', description: t('builtin.grepMaxResultsDescription') },
        ignore_case: { type: 'boolean', description: t('builtin.grepIgnoreCaseDescription') },
      },
      required: ['pattern'],
    },
    danger: 'safe',
    exclusive: true,
    // This import brings in the code for ripgrep and for the worker as well, so none of it is
    // loaded here before the first search.
    handler: async (args, ctx) => (await import('./grep.ts')).runGrep(args, ctx),
  });

defineTraits('send_file', { title: ({ path }, t) => t('tools.describeSendFile', { path: asText(path) }) });

/**
 * The fixed danger level does not settle what may leave the workspace. `sendFile` refuses files
 * outside it when `allowSendOutsideWorkspace` is false, judging a link by its target.
 */
export const createSendFileTool = (t: Translate) =>
  defineTool({
    name: 'send_file',
    description: t('builtin.sendFileDescription'),
    parameters: {
      type: 'object',
      properties: { path: { ...PATH_PARAMETER, description: t('builtin.sendFilePathDescription') } },
      required: ['path'],
    },
    danger: 'safe',
    handler: sendFile,
  });
