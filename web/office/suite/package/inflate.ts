/**
 * Raw DEFLATE (RFC 1951) for data that the browser's own decoder refuses. It gives what there is where the data merely
 * ends oddly, and is slower, as it reads bit by bit.
 */

const LENGTH_BASE = [
  3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 15, 17, 19, 23, 27, 31, 35, 43, 51, 59, 67, 83, 99, 115, 131, 163, 195, 227, 258,
];
/**
 * A length is its base plus the value of this many extra bits. Symbol 266 has index 9, so base 13
 * and one extra bit give 13 or 14.
 */
const LENGTH_EXTRA = [0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5, 0];
const DISTANCE_BASE = [
  1, 2, 3, 4, 5, 7, 9, 13, 17, 25, 33, 49, 65, 97, 129, 193, 257, 385, 513, 769, 1025, 1537, 2049, 3073, 4097, 6145,
  8193, 12289, 16385, 24577,
];
const DISTANCE_EXTRA = [
  0, 0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7, 8, 8, 9, 9, 10, 10, 11, 11, 12, 12, 13, 13,
];
/**
 * A block header sends the lengths of the code-length code in this order, and may stop early;
 * those left out stay 0.
 */
const CODE_LENGTH_ORDER = [16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15];
const LONGEST_CODE = 15;
const END_OF_BLOCK = 256;

/** A canonical code: how many codes each length has, and the symbols in the order of their codes. */
interface HuffmanCode {
  counts: number[];
  symbols: number[];
}

/**
 * Sorting by length and then by symbol is enough, as canonical codes follow from it. Lengths [2,
 * 1, 0, 2] give one code of length 1, two of length 2 and the symbols [1, 0, 3]; a length of 0
 * means the symbol has no code.
 */
function codeOf(lengths: readonly number[]): HuffmanCode {
  const counts = Array.from({ length: LONGEST_CODE + 1 }, () => 0);
  const symbols: number[] = [];
  for (let length = 1; length <= LONGEST_CODE; length++) {
    for (let symbol = 0; symbol < lengths.length; symbol++) {
      if (lengths[symbol] !== length) continue;
      counts[length]!++;
      symbols.push(symbol);
    }
  }
  return { counts, symbols };
}

let fixed: { literals: HuffmanCode; distances: HuffmanCode } | undefined;

function fixedCodes() {
  const lengths = [...Array(144).fill(8), ...Array(112).fill(9), ...Array(24).fill(7), ...Array(8).fill(8)];
  fixed ??= { literals: codeOf(lengths), distances: codeOf(Array(30).fill(5)) };
  return fixed;
}

function fail(problem: string): never {
  throw new Error(`inflate: ${problem}`);
}

/** `expectedSize` only spares growing the buffer; output beyond `limit` is refused. */
export function inflateRawOwn(data: Uint8Array, expectedSize = 0, limit = Infinity): Uint8Array<ArrayBuffer> {
  // A file may claim any size, so the first buffer is never much larger than what the file itself takes.
  let output = new Uint8Array(Math.max(1024, Math.min(expectedSize || data.length * 4, data.length * 16)));
  // Bytes written so far; `output` is usually longer.
  let size = 0;
  let position = 0;
  let held = 0;
  let heldBits = 0;

  // Takes bits from the low end of each byte. Callers ask for at most 16, so `held` never has more
  // than 23 bits and the 32-bit shifts lose nothing.
  function bits(count: number): number {
    while (heldBits < count) {
      if (position >= data.length) fail('unexpected end of data');
      held |= data[position++]! << heldBits;
      heldBits += 8;
    }
    const value = held & ((1 << count) - 1);
    held >>>= count;
    heldBits -= count;
    return value;
  }

  // `first` is the lowest code of the current length and `index` the place of its symbol. With the
  // symbols [1, 0, 3] from above, the bits 1, 1 miss at length 1, then make code 3 against first 2
  // and index 1, which picks symbols[2], or 3.
  function symbol({ counts, symbols }: HuffmanCode): number {
    let code = 0;
    let first = 0;
    let index = 0;
    for (let length = 1; length <= LONGEST_CODE; length++) {
      code |= bits(1);
      const count = counts[length]!;
      if (code - count < first) return symbols[index + (code - first)] ?? fail('bad code');
      index += count;
      first = (first + count) << 1;
      code <<= 1;
    }
    return fail('bad code');
  }

  // Has to run before each write, since a typed array silently ignores writes past its end. It may
  // replace `output`.
  function makeRoom(count: number): void {
    if (size + count > limit) fail('too much data');
    if (size + count <= output.length) return;
    const larger = new Uint8Array(Math.max(output.length * 2, size + count));
    larger.set(output);
    output = larger;
  }

  function copyStored(): void {
    // A stored block starts at a byte boundary. At most 7 bits are left after any read, so this
    // drops no whole byte.
    held = 0;
    heldBits = 0;
    const length = bits(16);
    // Steps over the complement of the length, another two bytes.
    position += 2;
    if (position + length > data.length) fail('unexpected end of data');
    makeRoom(length);
    output.set(data.subarray(position, position + length), size);
    position += length;
    size += length;
  }

  function dynamicCodes() {
    const literalCount = bits(5) + 257;
    const distanceCount = bits(5) + 1;
    const codeLengths = Array(19).fill(0);
    for (let at = 0, count = bits(4) + 4; at < count; at++) codeLengths[CODE_LENGTH_ORDER[at]!] = bits(3);
    const code = codeOf(codeLengths);
    const lengths: number[] = [];
    // Both sets of lengths come as one sequence, so a repeat may run from the literals into the
    // distances.
    while (lengths.length < literalCount + distanceCount) {
      const next = symbol(code);
      if (next < 16) {
        lengths.push(next);
      } else if (next === 16) {
        const previous = lengths.at(-1) ?? fail('repeat with no prior');
        lengths.push(...Array(3 + bits(2)).fill(previous));
      } else {
        // 17 stands for 3 to 10 zeros, 18 for 11 to 138.
        lengths.push(...Array(next === 17 ? 3 + bits(3) : 11 + bits(7)).fill(0));
      }
    }
    return {
      literals: codeOf(lengths.slice(0, literalCount)),
      distances: codeOf(lengths.slice(literalCount, literalCount + distanceCount)),
    };
  }

  function copyCoded({ literals, distances }: { literals: HuffmanCode; distances: HuffmanCode }): void {
    for (let next = symbol(literals); next !== END_OF_BLOCK; next = symbol(literals)) {
      if (next < END_OF_BLOCK) {
        makeRoom(1);
        output[size++] = next;
        continue;
      }
      const lengthCode = next - 257;
      const length = (LENGTH_BASE[lengthCode] ?? fail('bad length')) + bits(LENGTH_EXTRA[lengthCode] ?? 0);
      const distanceCode = symbol(distances);
      const distance = (DISTANCE_BASE[distanceCode] ?? fail('bad code')) + bits(DISTANCE_EXTRA[distanceCode] ?? 0);
      // Nothing precedes the first byte of output, though a distance may reach back into earlier
      // blocks.
      if (distance > size) fail('distance too far');
      makeRoom(length);
      const end = size + length;
      // Byte by byte, as the copy may reach into what it writes.
      while (size < end) {
        // With distance 1 and length 4, the last byte is written four more times.
        output[size] = output[size - distance]!;
        size++;
      }
    }
  }

  for (let last = false; !last;) {
    last = bits(1) === 1;
    const kind = bits(2);
    if (kind === 0) copyStored();
    else if (kind === 1) copyCoded(fixedCodes());
    else if (kind === 2) copyCoded(dynamicCodes());
    else fail('bad block type');
  }
  // Copies the used bytes, leaving the spare room behind.
  return output.slice(0, size);
}
