/*
 * Runs a slash command that the model gives from inside a turn. The input is parsed into a word
 * and an argument, the word is looked up in one table, and the handler found there gets the
 * runtime, the argument and the tool context. Words without a handler are answered with a failure
 * that quotes the command.
 */
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok } from '../../agent/tools/result.ts';
import { handleTaskSlash } from '../../features/automation/task-slash.ts';
import { taskStoreForPaths } from '../../features/automation/task-store.ts';
import { pkgVersion } from '../../platform/foundation/version.ts';
import { appearance } from './appearance.ts';
import { parseCommand } from './command-line.ts';
import { plugin, restart } from './host.ts';
import { model } from './model.ts';
import { doctor, mcp, messages, skills, update, usage } from './reports.ts';
import type { Command, OstrelRuntime } from './runtime.ts';
import { autoRun, config, language, reload } from './settings.ts';

const COMMANDS: Record<string, Command> = {
  help: ({ harness }) => ok(harness.i18n.t('ostrel.help')),
  version: () => ok(`ostrel ${pkgVersion()}`),
  task: ({ harness: { paths, i18n, logger } }, body) =>
    handleTaskSlash(body, { store: taskStoreForPaths(paths), t: i18n.t, logger }),
  model,
  language,
  reload,
  'auto-run': autoRun,
  config,
  appearance,
  // The modules behind `app` are loaded when the command is first used; later calls get the loaded
  // module again.
  app: async (...args) => (await import('./app/command.ts')).runApp(...args),
  usage,
  messages,
  skills,
  doctor,
  update,
  mcp,
  restart,
  plugin,
  plugins: plugin,
};

/** Commands of the terminal chat that make no sense from inside a turn. */
const TERMINAL_ONLY = ['exit', 'quit', 'retry', 'new', 'reset', 'compact'];

export function runCommand(runtime: OstrelRuntime, input: string, ctx: ToolContext): ReturnType<Command> {
  const { t } = runtime.harness.i18n;
  const { word, argument, raw } = parseCommand(input);
  if (!word) return fail(t('ostrel.emptyCommand'));
  // `hasOwn` keeps inherited names out: `/constructor` would otherwise find a function of
  // `Object.prototype` and call it as a command.
  const command = Object.hasOwn(COMMANDS, word) ? COMMANDS[word] : undefined;
  if (command) return command(runtime, argument, ctx);
  return fail(
    t(TERMINAL_ONLY.includes(word) ? 'ostrel.unsupportedCommand' : 'ostrel.unknownCommand', { command: raw }),
  );
}
