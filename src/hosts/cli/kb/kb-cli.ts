/*
 * Runs one `kb` subcommand and turns its result into an exit code. The first word of the arguments
 * picks a handler from a map, and the handler gets an open knowledge kernel, the remaining words,
 * the flags and helpers for output and paths. A handler answers with a code or with 'usage', which
 * prints the help text and gives 1.
 */
import { resolve } from 'node:path';
import { createKnowledge } from '../../../features/knowledge/kernel.ts';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { explained } from '../output.ts';
import type { Run } from '../run.ts';
import type { KbCommand, KbRun } from './command.ts';
import { parseFlags } from './flags.ts';
import { check, find, get, list, ls, plugins } from './inspect.ts';
import { backup, exportBase, importBase, normalizeTitles, reindex } from './maintain.ts';

const COMMANDS = new Map<string, KbCommand>(
  Object.entries({
    list,
    ls,
    find,
    get,
    export: exportBase,
    import: importBase,
    backup,
    check,
    reindex,
    'normalize-titles': normalizeTitles,
    plugins,
  }),
);

interface KbCliOptions extends Run {
  argv?: readonly string[];
  stdout?: { write(text: string): unknown };
}

/** `ostrel kb`: administers bases through a kernel of its own, beside any running server. Gives the exit code. */
export async function runKbCli({
  config,
  paths,
  logger,
  i18n: { t },
  argv = [],
  stdout = process.stdout,
}: KbCliOptions) {
  // With no words at all, the command runs `list`.
  const {
    words: [name = 'list', ...words],
    flags,
  } = parseFlags(argv);
  const say = (line: string) => void stdout.write(`${line}\n`);
  if (flags.has('help')) {
    say(t('knowledge.cliUsage'));
    return 0;
  }
  const resolvePath = (path: string) => resolve(config.security.workspaceRoot, expandHome(path));

  // The kernel is closed even when `ready` or the work fails. Handlers get this function too, so
  // that one of them can open a second kernel after closing its own.
  const withKernel: KbRun['withKernel'] = async (work) => {
    const kernel = createKnowledge(paths, config, logger);
    try {
      await kernel.ready;
      return await work(kernel);
    } finally {
      await kernel.close();
    }
  };

  const command = COMMANDS.get(name);
  // An unknown name never opens a kernel.
  const code = command
    ? await withKernel((kernel) => command({ kernel, withKernel, words, flags, t, say, resolvePath })).catch(rethrow)
    : 'usage';
  if (code !== 'usage') return code;
  say(t('knowledge.cliUsage'));
  return 1;
}

/** Refusals and the system's failures are plain errors. Any other kind is a fault of ours, and keeps its stack. */
function rethrow(error: unknown): never {
  // The test is on the name, so a TypeError passes through unchanged.
  throw error instanceof Error && error.name === 'Error' ? explained(error.message, error) : error;
}
