import { clamp } from '../../../common/clamp.ts';
import { Draft } from './draft.ts';

const LIMIT = 200;

/** The lines submitted so far, and where the user is while browsing them. */
export class InputHistory {
  #entries: string[] = [];
  /** An `index` past the newest entry stands for `draft`, the line that was being written. */
  #browsing: { index: number; draft: Draft } | null = null;

  seed(lines: readonly string[]): void {
    this.#entries = [];
    this.stopBrowsing();
    for (const line of lines) this.add(line);
  }

  add(line: string): void {
    this.stopBrowsing();
    if (!line.trim() || line === this.#entries.at(-1)) return;
    this.#entries.push(line);
    if (this.#entries.length > LIMIT) this.#entries.shift();
  }

  /** The line to edit after a step back (-1) or forward (1) from `current`. */
  step(delta: -1 | 1, current: Draft): Draft {
    const { length } = this.#entries;
    if (length === 0) return current;
    const browsing = (this.#browsing ??= { index: length, draft: current });
    browsing.index = clamp(browsing.index + delta, 0, length);
    if (browsing.index < length) return new Draft(this.#entries[browsing.index]);
    browsing.draft.moveTo(Infinity);
    return browsing.draft;
  }

  stopBrowsing(): void {
    this.#browsing = null;
  }
}
