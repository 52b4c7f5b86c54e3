import type { Draft } from './draft.ts';

type Edit = (line: Draft) => void;

const ctrl = (letter: string) => String.fromCharCode(letter.charCodeAt(0) - 64);
const csi = (rest: string) => `\x1b[${rest}`;

const BINDINGS: [keys: string[], edit: Edit][] = [
  [[ctrl('A'), csi('H'), csi('1~')], (line) => line.moveTo(0)],
  [[ctrl('E'), csi('F'), csi('4~')], (line) => line.moveTo(Infinity)],
  [[ctrl('B'), csi('D')], (line) => line.moveTo(line.cursor - 1)],
  [[ctrl('F'), csi('C')], (line) => line.moveTo(line.cursor + 1)],
  [[ctrl('H'), '\x7f'], (line) => line.deleteTo(line.cursor - 1)],
  [[ctrl('D'), csi('3~')], (line) => line.deleteTo(line.cursor + 1)],
  [[ctrl('U')], (line) => line.deleteTo(0)],
  [[ctrl('K')], (line) => line.deleteTo(Infinity)],
  [[ctrl('W')], (line) => line.deleteWord()],
];

/** The keys that act on the line alone. */
export const EDITING_KEYS = new Map(BINDINGS.flatMap(([keys, edit]) => keys.map((key) => [key, edit] as const)));
