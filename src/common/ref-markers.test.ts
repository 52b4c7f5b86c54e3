/*
 * Runs reference markers through writing, parsing and display, then through the two compose
 * functions that turn a draft into lists and back into a sentence. The marker tests pin what must
 * stay untouched when a marker is malformed. The compose tests pin which source wins when an
 * attachment or mention is also marked in the text.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { collectComposeRefs, composeDisplayText } from './compose-refs.ts';
import { formatRefMarker, inlineRefParts, parseRefMarkers, pinOpenTarget, plainRefText } from './ref-markers.ts';

test('any id and label survive a marker', async () => {
  // The unit yields whole code points, so a lone surrogate, which encoding replaces, cannot break
  // the round trip.
  const text = fc.string({ unit: 'binary' });
  await fc.assert(
    fc.property(text, text, (id, label) => {
      // A `>` or `|` inside the id or label is percent-encoded, so it cannot end the marker early.
      const { refs } = parseRefMarkers(`a ${formatRefMarker({ kind: 'doc', id, label })} b`);
      expect(refs).toEqual([{ type: 'ref', kind: 'doc', id, label }]);
    }),
  );
  expect(formatRefMarker({ kind: 'Doc', id: 'x' })).toBe('');
});

test.each([
  ['see <@upload:a%2Fb|b.txt>, <@skill:s|My%20skill>', 'see b.txt, @My skill'],
  ['<@doc:x|><@mcp:x|> <@doc:x|100%>', '@ 100%'],
  ['<@doc:no bar> <@doc:x|y> <@doc:x|open', '<@doc:no bar> y <@doc:x|open'],
])('%j reads as %j', (text, plain) => {
  expect(plainRefText(text)).toBe(plain);
});

test('a flood of unfinished markers is left as it is', () => {
  // No `>` follows, so parsing stops at the first opener; searching again from each of the 200,000
  // would take quadratic time.
  const text = '<@a:|'.repeat(200_000);
  expect(plainRefText(text)).toBe(text);
});

test('chips know whether they open a file or an entry', () => {
  expect(inlineRefParts('plain')).toBeNull();
  // The last marker has neither label nor id, so its chip is empty and is dropped.
  expect(inlineRefParts('<@file:src%2Fa.ts|a.ts> <@dir:mounts%2Fd|d><@quote:whole|part><@doc:|>')).toEqual([
    { chip: '@a.ts', kind: 'file', id: 'src/a.ts', path: 'src/a.ts', name: 'a.ts' },
    { text: ' ' },
    { chip: 'd', kind: 'dir', id: 'mounts/d' },
    { chip: 'part', kind: 'quote', id: 'whole', title: 'whole' },
  ]);
  expect(pinOpenTarget({ kind: 'doc', id: 'k_1', label: 'A' })).toEqual({ kind: 'entry', id: 'k_1', label: 'A' });
  expect(pinOpenTarget({ kind: 'quote', id: 'q' })).toBeNull();
});

test.each([
  ['look <@doc:a|a> <@doc:b|b>\there', 'look here'],
  ['a<@doc:a|a>b', 'ab'],
  ['<@doc:a|a> if x:\n    y  =  1', 'if x:\n    y  =  1'],
  ['if x:\n\t\ty', 'if x:\n\t\ty'],
])('blanks collapse only where a marker stood: %j', (text, plain) => {
  expect(collectComposeRefs({ text }).text).toBe(plain);
});

test('given attachments win over their markers', () => {
  const file = { path: 'a.txt', kind: 'upload', size: 7 } as const;
  const text = '<@upload:a.txt|a><@app:notes%09-|Notes><@file:b.ts|b>';
  // The upload appears once, as the given object with its size, and the null is dropped.
  expect(collectComposeRefs({ text, files: [file, null] })).toEqual({
    text: '',
    files: [file],
    apps: [{ key: 'notes', title: 'Notes', dir: '' }],
    mentions: [{ kind: 'file', id: 'b.ts', label: 'b', path: 'b.ts', hint: '' }],
  });
});

test('only references missing from the sentence are lifted to its head, quotes first', () => {
  const text = composeDisplayText({
    text: ' about <@doc:k_1|Doc> and <@image:p.png|p> ',
    files: [{ path: 'p.png' }, { path: 'x/q.txt', kind: 'ask' }],
    picks: [
      { id: '1', label: 'Q' },
      { id: '2', label: 'Q' },
    ],
    mentions: [
      { kind: 'entry', id: 'k_1' },
      { kind: 'skill', name: 's' },
    ],
  });
  // The picks share the label Q, and only the first gets a marker.
  expect(text).toBe('<@quote:1|Q><@ask:x%2Fq.txt|q.txt><@skill:s|s> about <@doc:k_1|Doc> and <@image:p.png|p>');
});
