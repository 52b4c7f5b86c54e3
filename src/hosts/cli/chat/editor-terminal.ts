/*
 * Builds the chat's terminal on the line editor. `open` wires the completer and signal handlers in
 * before it enables the editor, and `close` undoes the listener and the editor. The `suspended`
 * flag ties `suspend` and `resume` together, so a continue signal counts only after a stop that
 * began here. Reading and asking both write the finished exchange back as ordinary output.
 */
import { CLI_PREFIX } from '../../../common/message/row.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { I18n } from '../../../platform/foundation/i18n/i18n.ts';
import type { PasteMeta } from '../editor/pastes.ts';
import { TerminalUI } from '../editor/terminal-ui.ts';
import { plainText } from '../text/sanitize.ts';
import { displayWidth, terminalSize } from '../text/width.ts';
import type { StatusBar } from './status-bar.ts';
import type { ChatTerminal } from './terminal.ts';

/** The columns that a question must leave for its answer. */
const ANSWER_COLS = 12;

export function createEditorTerminal(statusBar: StatusBar, getI18n: () => I18n): ChatTerminal {
  const { stdin: input, stdout: output } = process;
  const prompt = c.cyan(CLI_PREFIX.user);
  const editor = new TerminalUI({
    input,
    output,
    statusBar,
    prompt,
    // The translations are fetched anew for each label, so a paste made after a language change is
    // labelled in the new language.
    formatPasteLabel: (paste) => formatPasteLabel(paste, getI18n()),
  });
  let suspended = false;

  function suspend(): void {
    if (suspended || process.platform === 'win32') return;
    suspended = true;
    // The editor lets go of the terminal before the stop signal goes out, because nothing here
    // runs again until the job continues.
    editor.disable();
    try {
      // To the whole job, as the terminal would send it: the shell waits for the launcher or npm above us, too.
      process.kill(0, 'SIGTSTP');
    } catch {
      suspended = false;
      editor.enable();
    }
  }

  function resume(): void {
    if (!suspended) return;
    suspended = false;
    // A screenful of line feeds, 24 on a terminal of 24 rows, scrolls away what the shell printed
    // before the editor draws again.
    output.write('\n'.repeat(terminalSize().rows));
    editor.enable();
    editor.replayRecentOutput();
  }

  return {
    open({ completer, onInterrupt }) {
      editor.completer = completer;
      editor.onSigint = onInterrupt;
      editor.onSigtstp = suspend;
      process.on('SIGCONT', resume);
      editor.enable();
    },

    close() {
      process.off('SIGCONT', resume);
      editor.disable();
    },

    async readLine() {
      const line = (await editor.readLine())?.trim() ?? null;
      // An empty line and the end of input (null) are both falsy, so neither is echoed.
      if (line) editor.echoInput(c.bold(c.cyan(plainText(line))));
      return line;
    },

    async ask(question, signal) {
      // The input line is a single row, so a long question stands above it.
      const fits = displayWidth(question) + ANSWER_COLS <= terminalSize().cols;
      // On 80 columns a question up to 68 wide shares the row with its answer; a wider one is
      // written here and the plain prompt takes its place.
      if (!fits) editor.write(`${question}\n`);
      const shown = fits ? question : prompt;
      const answer = await editor.ask(shown, { signal });
      editor.write(`${shown}${plainText(answer)}\n`);
      return answer;
    },

    write: (text) => editor.write(text),
    render: (force) => editor.renderFixedRegion(force),
    seedHistory: (lines) => editor.seedHistory(lines),
  };
}

function formatPasteLabel({ lines, chars }: PasteMeta, { language, t }: I18n): string {
  const chinese = language === 'zh-CN';
  // Three lines of 200 characters are sized as `3 lines`, a single line of 200 as `200 chars`.
  const size = lines > 1 ? `${lines}${chinese ? '行' : ' lines'}` : `${chars}${chinese ? '字' : ' chars'}`;
  const label = `${t('cli.pasteLabel')}·${size}`;
  return c.cyan(c.bold(chinese ? `【${label}】` : `[${label}]`));
}
