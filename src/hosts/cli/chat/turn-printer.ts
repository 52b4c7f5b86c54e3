/*
 * Prints a turn's events as they arrive. Text that comes in pieces goes through `append`, which
 * keeps at most one stream open on the current line and changes lines when another kind begins.
 * Complete items such as tool calls, results and notices close that line first. With streaming
 * off, reply text gathers in `collected` until `finishReply` prints it, so the handlers share both
 * this buffer and the open stream.
 */
import { resolve } from 'node:path';
import { CLI_PREFIX } from '../../../common/message/row.ts';
import type { SubagentEvent } from '../../../common/protocol/payloads/turn.ts';
import { preview } from '../../../common/shorten.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { TurnHandlers } from '../../../platform/foundation/turn/handlers.ts';
import { resultText, toolCallTitle } from '../../../platform/foundation/turn/message-view.ts';
import type { AgentHarness } from '../../../runtime/harness/contract.ts';
import { createSanitizer, plainText } from '../text/sanitize.ts';

const TITLE_CHARS = 80;
const SUBAGENT_PREVIEW_CHARS = 60;
const SUBAGENT_SIGNS = { started: '▶', done: '✓', error: '✗', killed: '■', aborted: '■' };

/** The three kinds of text that arrive in pieces, each on a line of its own. */
const STREAMS = {
  reply: { opening: () => c.green(CLI_PREFIX.agent), style: (text: string) => text },
  thinking: { opening: () => c.dim('  💭 '), style: c.dim },
  progress: { opening: () => c.gray('    '), style: c.dim },
};

type Stream = keyof typeof STREAMS;

/** Shows one turn as it happens. `endLine` closes whatever is still streaming. */
export function createTurnPrinter(
  harness: Pick<AgentHarness, 'config' | 'i18n' | 'workspaceRoot'>,
  write: (text: string) => void,
) {
  // Read from the configuration at each event, so a change takes effect in the same turn; an unset
  // value counts as on.
  const isStreaming = () => harness.config.ui.stream !== false;
  let open: { stream: Stream; clean: (delta: string) => string } | null = null;
  let collected = '';

  function endLine(): void {
    // Nothing is written when no stream is open, so repeated calls leave no blank lines.
    if (open) write('\n');
    open = null;
  }

  function append(stream: Stream, delta: string): void {
    const { opening, style } = STREAMS[stream];
    if (open?.stream !== stream) {
      endLine();
      // Every opening gets a sanitizer of its own, which then serves all pieces of that stream.
      // Only replies may keep their colours.
      open = { stream, clean: createSanitizer({ keepColours: stream === 'reply' }) };
      write(opening());
    }
    const text = open.clean(delta);
    // Cleaning can leave nothing of a piece, and then no empty styling is written.
    if (text) write(style(text));
  }

  function finishReply(): void {
    // Goes through `append`, so a reply held back gets the same prefix and cleaning as a streamed
    // one, and ends any thinking line before it.
    if (collected) append('reply', collected);
    collected = '';
    endLine();
  }

  function printNotice(text: string): void {
    endLine();
    write(`${c.gray(`  ${plainText(text)}`)}\n`);
  }

  const handlers: TurnHandlers = {
    onThinking(delta) {
      // Thinking depends on its own setting alone and is shown even when replies are held back.
      if (harness.config.ui.showThinking) append('thinking', delta);
    },
    onText(delta) {
      if (isStreaming()) append('reply', delta);
      else collected += delta;
    },
    onAssistant({ meta }) {
      // The reply must be out before the notice that it was cut.
      finishReply();
      if (meta.cut) printNotice(harness.i18n.t('llm.answerCut'));
    },
    onToolCalls(calls) {
      endLine();
      for (const call of calls) {
        // A call without a title is shown by its name.
        const title = plainText(toolCallTitle(call, harness.i18n.t) || call.name);
        write(`${c.gray(`  ⚙ ${preview(title, TITLE_CHARS)}`)}\n`);
      }
    },
    onToolDelta(_call, delta, meta) {
      // Without streaming, a tool shows just its title and result.
      if (isStreaming() && meta?.kind !== 'thinking') append('progress', delta);
    },
    onToolResult(_call, message) {
      const { isError, file, approval } = message.meta;
      // For a call that was not approved, a fixed text replaces the result.
      const text = approval === 'notApproved' ? harness.i18n.t('tools.notAllowed') : resultText(message);
      endLine();
      write(`${isError ? c.red('  ✗ ') : c.gray('  ✓ ')}${c.gray(preview(plainText(text)))}\n`);
      // A relative path is resolved against the workspace, so the user sees where the file is.
      if (file?.path) write(`${c.cyan(`  ⇩ ${plainText(resolve(harness.workspaceRoot, file.path))}`)}\n`);
    },
    onNotice: printNotice,
    onError({ message }) {
      // The stream is dropped without `endLine`, because the message below starts with a line feed
      // of its own.
      open = null;
      write(`\n${c.red(harness.i18n.t('cli.error', { message: plainText(message) }))}\n`);
    },
  };

  return { handlers, endLine, finishReply };
}

/** The line that reports a sub-agent's progress; empty for its tool calls, which are too many to show. */
export function subagentProgress({ phase, name, subId, preview: news }: SubagentEvent): string {
  if (phase === 'tool') return '';
  // The news is cleaned before it is cut to 60 characters, so the cut cannot split an escape
  // sequence.
  const detail = news && ` · ${plainText(news).slice(0, SUBAGENT_PREVIEW_CHARS)}`;
  return `\n${c.gray(`    ⤷ 🤖 ${plainText(name || subId)} ${SUBAGENT_SIGNS[phase]}${detail}`)}\n`;
}
