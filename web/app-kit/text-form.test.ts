/*
 * Checks that `decodeText` and `encodeText` undo each other: first on random mixtures of line ends
 * and marks, then around an edit. Encodings that can only be read come last.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { decodeText, encodeText } from './text-form.ts';

const bytes = (text: string) => new TextEncoder().encode(text);

test('a text that was not edited is written back byte for byte', async () => {
  const piece = fc.constantFrom('a', 'é', '漢', '\r\n', '\n', '\r', '\uFEFF', ',');
  await fc.assert(
    fc.property(fc.string({ unit: piece }), (raw) => {
      const { text, form } = decodeText(bytes(raw));
      expect(text).not.toContain('\r');
      // A null form would fail here too, as these texts are all valid UTF-8.
      expect(form && encodeText(text, form)).toBe(raw);
    }),
  );
});

test('an edit keeps the mark and the line ends around it', () => {
  const csv = decodeText(bytes('\uFEFFa,b\r\n1,2\r\n'));
  expect(encodeText(`${csv.text}3,4\n`, csv.form!)).toBe('\uFEFFa,b\r\n1,2\r\n3,4\r\n');
  const mixed = decodeText(bytes('one\r\ntwo\nthree\r\nfour\n'));
  // "one" is unchanged above and "three", "four" and the empty last line below. So "2" gets the
  // file's first kind of line end, and "2b" the "\n" that stood after "two".
  expect(encodeText('one\n2\n2b\nthree\nfour\n', mixed.form!)).toBe('one\r\n2\r\n2b\nthree\r\nfour\n');
});

test.each([
  ['GBK', [0xc4, 0xe3, 0xba, 0xc3], '你好'],
  ['UTF-16 with a mark', [0xff, 0xfe, 0x41, 0, 0x0d, 0, 0x0a, 0], 'A\n'],
  ['UTF-16 without one', [0, 0x41, 0, 0x42, 0, 0x43], 'ABC'],
  ['Latin 1', [0x63, 0x61, 0x66, 0xe9], 'café'],
])('text in %s can be read, and not written back', (_name, given, text) => {
  // The null form is what keeps such a file from being written.
  expect(decodeText(new Uint8Array(given))).toEqual({ text, form: null });
});
