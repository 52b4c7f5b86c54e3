import { errorTrace } from '../../common/errors.ts';
import { c } from '../../platform/foundation/colors.ts';
import { tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { pkgVersion } from '../../platform/foundation/version.ts';
import { normalizeArgv } from './argv.ts';
import { helpLines } from './help.ts';
import { exitWhenDrained, print } from './output.ts';
import { openRun, type Run } from './run.ts';

/** A subcommand that reports a failure sets `process.exitCode`. */
type Subcommand = (run: Run, args: string[]) => unknown;

const chatCommand = () => import('./commands/chat.ts');
const listings = () => import('./commands/listings.ts');
const reports = () => import('./commands/reports.ts');

const chat: Subcommand = async (run) => (await chatCommand()).startChat(run);
const version: Subcommand = () => print(`ostrel ${pkgVersion()}`);
const help: Subcommand = ({ i18n }) => print(...helpLines(i18n.t));

/** Each loads its code when it is called, so a run pays only for what it does. */
const SUBCOMMANDS: Record<string, Subcommand> = {
  resume: async (run, [sessionId]) => (await chatCommand()).startChat(run, { sessionId, restoreLatest: !sessionId }),
  config: async ({ paths, i18n }) => (await import('./wizard/onboarding.ts')).runOnboarding({ paths, i18n }),
  doctor: async ({ config, paths, i18n }) => (await reports()).runDoctor(config, paths, i18n),
  update: async ({ i18n }) => (await reports()).runUpdate(i18n),
  sessions: async ({ paths, i18n }) => (await listings()).printSessions(paths, i18n),
  skills: async (run) => (await listings()).printSkills(run),
  mcp: async ({ config, i18n }) => (await listings()).printMcpServers(config, i18n),
  async market(run, argv) {
    process.exitCode = await (await import('./commands/market.ts')).runMarket(run, argv);
  },
  tool: async (run, args) => (await import('./commands/tool-runner.ts')).runToolCli(run, args),
  async kb(run, argv) {
    process.exitCode = await (await import('./kb/kb-cli.ts')).runKbCli({ ...run, argv });
  },
  web: async ({ config, paths, logger, i18n }, args) =>
    (await import('./web/run-web.ts')).runWeb(config, paths, logger, args, i18n),
  restart: async ({ config, paths, i18n }, args) =>
    (await import('./web/run-restart.ts')).runRestart(config, paths, args, i18n),
  // The launcher opens the window; only a question about it comes here.
  desktop: help,
  version,
  '-v': version,
  '--version': version,
  help,
  '--help': help,
};

const HELP_WORDS = ['-h', '--help'];
/** These have commands of their own, and show them. */
const OWN_HELP = ['market', 'tool', 'kb'];

async function main(): Promise<void> {
  const [word = '', ...args] = normalizeArgv();
  const subcommand = Object.hasOwn(SUBCOMMANDS, word) ? SUBCOMMANDS[word] : undefined;
  const run = openRun(subcommand && word !== 'resume' ? word.replace(/^-+/, '') : 'chat');

  const asksForHelp = args.some((arg) => HELP_WORDS.includes(arg));
  if (subcommand && asksForHelp) await (OWN_HELP.includes(word) ? subcommand : help)(run, ['--help']);
  else if (subcommand) await subcommand(run, args);
  else if (word === '' || word.startsWith('-')) await chat(run, args);
  else {
    print(c.red(run.i18n.t('index.unknownCommand', { cmd: word })));
    process.exitCode = 1;
  }
}

// Whoever read the output has gone, as `head` does; what is left to say is for nobody.
process.stdout.on('error', (error: NodeJS.ErrnoException) => {
  if (error.code !== 'EPIPE' && error.code !== 'EIO') throw error;
});

// Not awaited at the top level: the chunks that load on demand import from this one, and would wait for it.
main().catch((error: unknown) => {
  print(tEnglish('index.fatal', { error: errorTrace(error) }));
  return exitWhenDrained(1);
});
