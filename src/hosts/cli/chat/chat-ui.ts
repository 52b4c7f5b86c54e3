/*
 * Builds the object through which the chat talks to the user: coloured output, questions,
 * approvals, the spinner and the notice about a restored session. Output and questions share one
 * terminal, which is an editor when both standard streams are a TTY and a line reader otherwise.
 * Approvals and clarifications wait in the same queue, and the signal each may carry can end it
 * early. The status bar is given a callback and not values, so it can read the harness as it is at
 * that moment.
 */
import { listUserMessages } from '../../../agent/sessions/readers.ts';
import { isAbortError } from '../../../common/errors.ts';
import type { ApprovalAnswer, ClarifyAnswers, ClarifyRequest } from '../../../common/interaction.ts';
import { cacheHitPctLabel } from '../../../common/llm-usage.ts';
import { formatUserMessageRow } from '../../../common/message/row.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { oneAtATime } from '../../../platform/foundation/one-at-a-time.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import type { ConfirmOptions } from '../../../platform/foundation/turn/handlers.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { formatConfirmMessage, sessionUserHistory } from '../text/rows.ts';
import { plainText, spellOutControls } from '../text/sanitize.ts';
import { terminalSize } from '../text/width.ts';
import { runClarifyPrompt } from './clarify-prompt.ts';
import { createEditorTerminal } from './editor-terminal.ts';
import { createReaderTerminal } from './reader-terminal.ts';
import { StatusBar, type StatusState } from './status-bar.ts';

const RECENT_QUESTIONS = 3;

export type ChatUi = ReturnType<typeof createChatUi>;

/** What the chat's turns and commands use to talk to the user. */
export function createChatUi(harness: AgentHarness) {
  // Looks up `harness.i18n` at each call, so that a replaced one takes effect without building the
  // UI anew.
  const t: Translate = (...args) => harness.i18n.t(...args);
  // Redirecting either stream is enough to lose the editor, and then no input line is reserved for
  // it either.
  const hasEditor = process.stdin.isTTY && process.stdout.isTTY;
  const statusBar = new StatusBar(() => statusOf(harness), { reservedInputLines: hasEditor ? 1 : 0 });
  const terminal = hasEditor ? createEditorTerminal(statusBar, () => harness.i18n) : createReaderTerminal(statusBar);
  const write = (text: string) => terminal.write(text);

  /** A line of ours may quote a model, a file or a server, so each is cleaned before it is coloured. */
  const lineWriter =
    (colour: (text: string) => string) =>
    (...lines: string[]) =>
      write(lines.map((line) => `${line && colour(plainText(line))}\n`).join(''));
  // An empty string gives a bare line break without colour codes: `say('a', '')` writes a grey `a`
  // and then a blank line.
  const say = lineWriter(c.gray);

  // Sub-agents may ask at the same moment, and an answer must go to the question that is on the screen.
  const inTurn = oneAtATime();

  /** The trimmed answer; empty when none will come. */
  async function askInline(prompt: string, signal?: AbortSignal): Promise<string> {
    // Only an abort becomes an empty answer, which `askApproval` takes as a refusal. Other
    // failures go on to the caller.
    try {
      return (await terminal.ask(prompt, signal)).trim();
    } catch (error) {
      if (isAbortError(error)) return '';
      throw error;
    }
  }

  async function askApproval(text: string, dir: string | undefined, signal?: AbortSignal): Promise<ApprovalAnswer> {
    // The request may have waited in the queue until its turn was over; it is then refused without
    // being shown.
    if (signal?.aborted) return false;
    write(c.yellow(formatConfirmMessage(text, terminalSize().cols, t)));
    const prompt = dir ? t('cli.confirmPromptSessionDir', { dir: spellOutControls(dir) }) : t('cli.confirmPrompt');
    const answer = (await askInline(c.yellow(prompt), signal)).toLowerCase();
    // `a` counts only when a directory was offered. With one, `A` gives `session`, `yes` gives
    // true and an empty answer gives false; without one, `a` is a refusal like any other word.
    return dir && answer === 'a' ? 'session' : answer === 'y' || answer === 'yes';
  }

  return {
    terminal,
    t,
    write,
    say,
    warn: lineWriter(c.yellow),
    complain: lineWriter(c.red),
    // Takes neither a signal nor a place in the queue, unlike `confirm` and `clarify`.
    askInline: (prompt: string) => askInline(c.cyan(prompt)),

    confirm(text: string, { sessionDir }: ConfirmOptions = {}, signal?: AbortSignal): Promise<ApprovalAnswer> {
      const parties = { sessionId: harness.session.id, channel: 'cli', principal: 'user', text };
      return auditedConfirm(harness.logger, parties, () => inTurn(() => askApproval(text, sessionDir, signal)));
    },

    clarify(request: ClarifyRequest, signal: AbortSignal): Promise<ClarifyAnswers> {
      // Goes past `askInline` on purpose: an abort has to reach `runClarifyPrompt` as an error to
      // cancel the request, whereas an empty string would count as an answer.
      const ask = (prompt: string) => terminal.ask(prompt, signal);
      return inTurn(() => runClarifyPrompt(request, { write, ask, t, cols: terminalSize().cols }));
    },

    /** Shows the spinner for as long as `work` takes. */
    async whileBusy(work: () => Promise<void>): Promise<void> {
      const setBusy = (busy: boolean) => {
        statusBar.setBusy(busy);
        terminal.render(true);
      };
      setBusy(true);
      // The spinner is also stopped when the work fails, and the failure still reaches the caller.
      await work().finally(() => setBusy(false));
    },

    /** Reminds the user where a reopened session left off, and offers its questions as input history. */
    showRestored(): void {
      const { id, messages } = harness.session;
      // Not every terminal has to offer a history, hence the optional call.
      terminal.seedHistory?.(sessionUserHistory(messages));
      const recent = listUserMessages(harness.paths, id).slice(-RECENT_QUESTIONS);
      say(t('cli.restored', { id, count: messages.length }), ...recent.map((row) => formatUserMessageRow(row)), '');
    },
  };
}

function statusOf(harness: AgentHarness): StatusState {
  const { session, security, i18n } = harness;
  // Without a percentage, the falsy value itself becomes `cacheHit` and no label is made.
  const pct = cacheHitPctLabel(session.lastUsage);
  return {
    used: session.usedContextTokens(),
    total: harness.resolveContextWindow(),
    model: harness.model,
    cwd: security.workspaceRoot,
    approval: security.approvalMode(),
    access: harness.access,
    cacheHit: pct && i18n.t('cli.cacheHit', { pct }),
  };
}
