import { clamp } from '../../../common/clamp.ts';
import { type PasteMeta, pasteMeta, shouldCollapsePaste } from './pastes.ts';

const PASTE_MARKER_BASE = 0xe000;
const PASTE_MARKER_MAX = 640;

// oxlint-disable-next-line no-control-regex
const UNTYPABLE = /[\x00-\x08\x0b-\x1f\x7f]/g;

/** One line being edited, as code points. A large paste stands in it as a single private-use marker. */
export class Draft {
  buffer: string[];
  cursor: number;
  /** Counts the changes of the text, so that an observer can tell an edit from a cursor move. */
  revision = 0;
  readonly pastes = new Map<string, PasteMeta>();
  #nextPasteId = 0;

  constructor(text = '') {
    this.buffer = Array.from(text);
    this.cursor = this.buffer.length;
  }

  /** The line as it is handed out: every marker replaced by what was pasted. */
  get expanded(): string {
    return this.buffer.map((char) => this.pastes.get(char)?.text ?? char).join('');
  }

  moveTo(position: number): void {
    this.cursor = clamp(position, 0, this.buffer.length);
  }

  insert(text: string): void {
    const chars = Array.from(text.replace(UNTYPABLE, ''));
    if (chars.length === 0) return;
    this.buffer = this.buffer.slice(0, this.cursor).concat(chars, this.buffer.slice(this.cursor));
    this.cursor += chars.length;
    this.revision++;
  }

  paste(text: string): void {
    const meta = pasteMeta(text);
    if (!shouldCollapsePaste(meta) || this.#nextPasteId >= PASTE_MARKER_MAX) return this.insert(meta.text);
    const marker = String.fromCodePoint(PASTE_MARKER_BASE + this.#nextPasteId++);
    this.pastes.set(marker, meta);
    this.insert(marker);
  }

  /** Removes what lies between the cursor and `position`, on either side. */
  deleteTo(position: number): void {
    const start = clamp(position, 0, this.cursor);
    const removed = this.buffer.splice(start, Math.max(this.cursor, position) - start);
    for (const char of removed) this.pastes.delete(char);
    this.cursor = start;
    if (removed.length > 0) this.revision++;
  }

  /** A paste is a word of its own, and also goes with a word typed directly after it. */
  deleteWord(): void {
    let start = this.cursor;
    const before = () => this.buffer[start - 1] ?? '';
    while (/\s/.test(before())) start--;
    while (/\S/.test(before()) && !this.pastes.has(before())) start--;
    this.deleteTo(this.pastes.has(before()) ? start - 1 : start);
  }

  /** Takes another text, whose markers keep their meaning. */
  replace(text: string, cursor = Infinity): void {
    this.buffer = Array.from(text);
    this.moveTo(cursor);
    this.revision++;
  }
}
