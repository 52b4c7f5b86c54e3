import type { ITerminalOptions } from '@xterm/xterm';
import type { WindowRecord } from '../../core/records/window.ts';
import { manage } from '../../core/windows/resources.ts';
import { loadLib } from '../libs/load-lib.ts';

export interface TerminalOptions extends Pick<ITerminalOptions, 'fontSize' | 'fontFamily' | 'theme'> {
  /** Further options of the emulator, which win over all others. */
  terminalOptions?: ITerminalOptions;
}

/** A terminal emulator that fills `el`. What it talks to, usually a service channel, is up to the app. */
export async function createManagedTerminal(
  win: WindowRecord | null,
  el: HTMLElement | null | undefined,
  options: TerminalOptions = {},
) {
  if (!el) throw new Error('os.terminal: missing container element');
  const { Terminal, FitAddon } = await loadLib('xterm');
  if (typeof Terminal !== 'function') throw new Error('os.terminal: invalid xterm bundle (Terminal)');

  const term = new Terminal({
    cursorBlink: true,
    fontSize: options.fontSize ?? 13,
    fontFamily: options.fontFamily ?? 'ui-monospace, SFMono-Regular, Menlo, Monaco, Consolas, monospace',
    theme: options.theme ?? { background: '#1e1e1e', foreground: '#d4d4d4', cursor: '#aeafad' },
    ...options.terminalOptions,
  });
  const fit = new FitAddon();
  term.loadAddon(fit);
  term.open(el);

  function resize(): { cols: number; rows: number } {
    try {
      fit.fit();
    } catch {
      // An element that is not laid out yet cannot be measured; the terminal keeps its size until it is.
    }
    return { cols: term.cols, rows: term.rows };
  }
  resize();

  const members = {
    term,
    fit,
    write: (data: string | Uint8Array) => term.write(data),
    onData: (handler: (input: string) => void) => term.onData(handler),
    focus: () => term.focus(),
    resize,
  };
  return manage(win, members, () => term.dispose());
}
