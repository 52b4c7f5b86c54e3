import { MAX_OUTPUT } from '../../../agent/tools/result.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { MAX_LINE_CHARS, numberedRow } from '../numbered-lines.ts';
import type { ReadRange } from './range.ts';

const NO_TRUNCATE_MAX_CHARS = 8 * 1024 * 1024;

/** Collects the lines of one answer, piece by piece, and never holds more of them than the answer can show. */
export class Excerpt {
  /** A line did not fit; it and all later ones are ignored. */
  full = false;

  readonly #lines: string[] = [];
  readonly #from: number;
  readonly #noTruncate: boolean;
  readonly #t: Translate;
  /** The length of the lines so far, joined: with their numbers, unless nothing is to be truncated. */
  #length = -1;
  #pending = '';
  #pendingCut = 0;
  #anyCut = false;

  constructor(from: number, noTruncate: boolean, t: Translate) {
    this.#from = from;
    this.#noTruncate = noTruncate;
    this.#t = t;
  }

  /** Adds to the current line. */
  append(piece: string): void {
    if (this.full) return;
    // One character beyond the limit is enough to find the excerpt too large.
    const room = (this.#noTruncate ? NO_TRUNCATE_MAX_CHARS + 1 : MAX_LINE_CHARS) - this.#pending.length;
    this.#pending += piece.slice(0, room);
    this.#pendingCut += Math.max(0, piece.length - room);
  }

  endLine(): void {
    if (this.full) return;
    const count = this.#pendingCut;
    const line = count > 0 ? this.#pending + this.#t('builtin.lineTruncated', { count }) : this.#pending;
    this.#length += 1 + (this.#noTruncate ? line : numberedRow(this.#from + this.#lines.length, line)).length;
    this.full = this.#length > (this.#noTruncate ? NO_TRUNCATE_MAX_CHARS : MAX_OUTPUT);
    if (!this.full) this.#lines.push(line);
    this.#anyCut ||= count > 0;
    this.#pending = '';
    this.#pendingCut = 0;
  }

  /** The numbered `text` for the model, and the `raw` lines for apps. */
  formatReadFileBody({ from, partial }: ReadRange, total: number, bytes: number) {
    const to = from + this.#lines.length - 1;
    const rows = this.#lines.map((line, index) => numberedRow(from + index, line));
    const incomplete = partial || this.full;
    if (incomplete) rows.push(this.#t('builtin.readRange', { from, to, total, bytes }));
    return { text: rows.join('\n'), raw: this.#lines.join('\n'), from, to, truncated: incomplete || this.#anyCut };
  }
}
