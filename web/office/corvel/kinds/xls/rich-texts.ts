import { charsAt, u16, u32, u8, type XlsRecord } from './records.ts';

export interface FontRun {
  readonly text: string;
  /** The file's number of its font; none for that of the cell. */
  readonly font?: number;
}

/** The texts in several fonts among those that cells share, by their numbers. */
export function richTexts({ data, more }: XlsRecord): Map<number, readonly FontRun[]> {
  const parts = [data, ...more];
  const found = new Map<number, readonly FontRun[]>();
  let [part, at] = [data, 8];
  /** Anything may go on in the next record. */
  const turn = () => {
    while (at >= part.byteLength) {
      const next = parts[parts.indexOf(part) + 1];
      if (!next) return false;
      [part, at] = [next, at - part.byteLength];
    }
    return true;
  };
  const number = (size: 1 | 2 | 4): number => {
    turn();
    const value = size === 4 ? u32(part, at) : size === 2 ? u16(part, at) : u8(part, at);
    at += size;
    return value;
  };
  const chars = (length: number, flags: number): string => {
    let [text, isWide] = ['', flags & 1];
    while (text.length < length) {
      if (at >= part.byteLength) {
        if (!turn()) break;
        // Characters that go on say again how wide they are.
        isWide = number(1) & 1;
      }
      const count = Math.min(length - text.length, (part.byteLength - at) >> isWide);
      if (count === 0) break;
      text += charsAt(part, at, count, isWide);
      at += count << isWide;
    }
    return text;
  };
  const count = u32(data, 4);
  for (let i = 0; i < count && turn(); i++) {
    const [length, flags] = [number(2), number(1)];
    const runs = flags & 8 ? number(2) : 0;
    const extra = flags & 4 ? number(4) : 0;
    const text = chars(length, flags);
    const starts = Array.from({ length: runs }, () => ({ from: number(2), font: number(2) }));
    at += extra;
    if (starts.length === 0) continue;
    const pieces = starts.map(({ from, font }, run) => ({ text: text.slice(from, starts[run + 1]?.from), font }));
    const first = text.slice(0, starts[0]?.from);
    found.set(
      i,
      [...(first ? [{ text: first }] : []), ...pieces].filter((piece) => piece.text),
    );
  }
  return found;
}
