/*
 * Tries random texts to show that readLines yields the same lines whatever size the chunks have,
 * even when a cut splits a multi-byte character or a `\r\n`.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { readLines } from './read-lines.ts';

test('gives the same lines wherever the bytes are cut', async () => {
  // No line is empty, because readLines drops a blank last line that has no ending, and the
  // comparison would fail.
  const line = fc.string({ unit: fc.constantFrom('a', 'é', '中', '🙂'), minLength: 1 });
  const ending = fc.constantFrom('\n', '\r\n');
  await fc.assert(
    fc.asyncProperty(
      fc.array(line),
      ending,
      fc.boolean(),
      fc.integer({ min: 1, max: 9 }),
      async (lines, eol, closed, step) => {
        const bytes = Buffer.from(lines.join(eol) + (closed && lines.length > 0 ? eol : ''));
        const pieces = Array.from({ length: Math.ceil(bytes.length / step) }, (_, i) =>
          bytes.subarray(i * step, (i + 1) * step),
        );
        const read: string[] = [];
        for await (const batch of readLines(new Response(ReadableStream.from(pieces)))) read.push(...batch);
        expect(read).toEqual(lines);
      },
    ),
  );
});
