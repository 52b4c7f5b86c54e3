/*
 * Drives the terminal chat: lines that begin with a slash go to `handleSlash`, other text goes to
 * the harness as a turn, and the next line is read when that is done. `turn` is set only while a
 * turn runs, and decides whether an interrupt stops the turn or leaves the chat. `saving` is set
 * once cleanup begins; it ends the read loop and lets later cleanups share one save. `saveAtExit`
 * is the fallback for a process that ends before that save is through.
 */
import { constants } from 'node:os';
import { saveLatestSessionId } from '../../../agent/sessions/state-file.ts';
import { errorMessage } from '../../../common/errors.ts';
import { mergeAbortSignals } from '../../../platform/foundation/abort-signals.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { exitWhenDrained } from '../output.ts';
import type { ChatUi } from './chat-ui.ts';
import { createCompleter } from './completer.ts';
import { handleSlash, SLASH_COMMANDS } from './slash-commands.ts';
import { createTurnPrinter } from './turn-printer.ts';

/** Runs the terminal chat until its input ends or the user leaves, and saves the session. Gives whether all turns succeeded. */
export async function startCli(harness: AgentHarness, ui: ChatUi, { version }: { version: string }): Promise<boolean> {
  const { terminal, t } = ui;
  let turn: AbortController | null = null;
  let lastInput = '';
  let succeeded = true;
  let saving: Promise<void> | undefined;

  async function runTurn(input: string): Promise<void> {
    turn = new AbortController();
    // Fires when the turn ends in whatever way, while `turn` fires only on an interrupt or on
    // leaving.
    const over = new AbortController();
    // A question ends with its turn, even that of a sub-agent which lives on.
    const questions = AbortSignal.any([turn.signal, over.signal]);
    const { handlers, endLine, finishReply } = createTurnPrinter(harness, ui.write);
    handlers.confirm = (text, options) => {
      endLine();
      return ui.confirm(text, options, mergeAbortSignals([questions, options?.signal]));
    };
    handlers.clarify = (request) => ui.clarify(request, questions);

    try {
      // `finishReply` runs before the warnings below are written, and also when the turn throws.
      const { error, maxIterations, aborted } = await harness
        .runTurn(input, handlers, turn.signal)
        .finally(finishReply);
      if (error) succeeded = false;
      if (maxIterations) ui.warn(t('cli.maxIterations'));
      if (aborted) ui.warn(t('cli.aborted'));
    } catch (error) {
      succeeded = false;
      ui.complain(t('cli.runtimeError', { message: errorMessage(error) }));
    } finally {
      turn = null;
      over.abort();
    }
  }

  async function run(input: string): Promise<void> {
    lastInput = input;
    await ui.whileBusy(() => runTurn(input));
    ui.write('\n');
  }

  async function readLines(): Promise<void> {
    while (!saving) {
      terminal.render();
      // Null means that the input has ended; an empty line only leads to the next prompt.
      const line = await terminal.readLine();
      if (line === null) return;
      if (line.startsWith('/')) {
        const next = await handleSlash(line, harness, ui);
        if (next === 'exit') return;
        if (next === 'retry') await (lastInput ? run(lastInput) : ui.say(t('cli.retryNone')));
      } else if (line) await run(line);
    }
  }

  function cleanup(): Promise<void> {
    terminal.close();
    // Each caller gets the same promise, so a signal during the final cleanup starts no second
    // save. The exit listener is removed only after the save succeeds, so a failed one still
    // leaves `saveAtExit` to run.
    return (saving ??= harness.saveState().then(() => void process.off('exit', saveAtExit)));
  }

  /** What can still be done when the process ends before `cleanup` is through. */
  function saveAtExit(): void {
    // An `exit` listener can do synchronous work only: anything awaited here would never finish.
    terminal.close();
    harness.dispose();
    harness.session.releaseLock();
    saveLatestSessionId(harness.paths, harness.session.id, harness.workspaceRoot);
  }

  async function leave(status: number, farewell = ''): Promise<void> {
    turn?.abort();
    // A failed save is reported, but must not keep the process from ending.
    await cleanup().catch((error) => ui.complain(t('cli.runtimeError', { message: errorMessage(error) })));
    ui.write(farewell);
    await exitWhenDrained(status);
  }

  function onInterrupt(): void {
    // Without a turn to stop, the interrupt means goodbye. With one, the chat goes on and asks for
    // the next line.
    if (!turn) return void leave(0, `\n${t('cli.goodbye')}\n\n`);
    ui.write(`\n${c.yellow(t('cli.interruptRequested'))}\n`);
    turn.abort();
  }

  process.on('exit', saveAtExit).on('SIGINT', onInterrupt);
  // By shell convention the status is 128 plus the signal's number: SIGTERM is 15, which gives
  // 143.
  for (const signal of ['SIGTERM', 'SIGHUP'] as const)
    process.once(signal, () => void leave(128 + constants.signals[signal]));

  terminal.open({ completer: createCompleter({ commands: SLASH_COMMANDS, cwd: harness.workspaceRoot }), onInterrupt });
  ui.write(`${c.bold(c.cyan(t('cli.banner')))}${version && ` ${c.gray(`v${version}`)}`}\n`);
  ui.say(t('cli.intro'), '');
  if (harness.sessionRestored) ui.showRestored();

  await readLines().finally(cleanup);
  return succeeded;
}
