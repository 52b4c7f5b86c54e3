import { createInterface, type Interface } from 'node:readline';
import { CLI_PREFIX } from '../../../common/message/row.ts';
import { c } from '../../../platform/foundation/colors.ts';
import { answerOrAbort, LineQueue } from '../line-queue.ts';
import { downgradeClearScreenDown, plainText } from '../text/sanitize.ts';
import type { StatusBar } from './status-bar.ts';
import type { ChatTerminal } from './terminal.ts';

/** For piped input or output. On a terminal, nothing that is written here can wipe the status row below. */
export function createReaderTerminal(statusBar: StatusBar): ChatTerminal {
  const lines = new LineQueue();
  const { stdout } = process;
  const write = (text: string) => void stdout.write(stdout.isTTY ? downgradeClearScreenDown(text) : text);
  let reader: Interface | undefined;

  async function read(prompt: string, signal?: AbortSignal): Promise<string | null> {
    write(prompt);
    const line = await lines.next(signal);
    // Someone who watches a script's chat has not seen its lines typed.
    write(`${stdout.isTTY ? plainText(line ?? '') : ''}\n`);
    return line;
  }

  return {
    open() {
      reader = createInterface({ input: process.stdin, terminal: false, crlfDelay: Infinity });
      reader.on('line', (line) => lines.push(line)).on('close', () => lines.close());
      statusBar.enable();
    },

    close() {
      reader?.removeAllListeners().close();
      statusBar.disable();
    },

    write,
    readLine: async () => (await read(c.cyan(CLI_PREFIX.user)))?.trim() ?? null,
    ask: async (prompt, signal) => answerOrAbort(await read(prompt, signal)),
    render: (force) => statusBar.render(force),
  };
}
