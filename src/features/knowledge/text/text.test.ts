/*
 * Checks the text helpers of this folder and shared ones beside them, by fixed examples and by
 * generated input. Two properties run on random input: chunks must be exact slices of the body
 * that together miss nothing but blanks, and front matter must read back as it was written. The
 * fixed cases pin offsets, overlaps and fallbacks that the properties leave open. The last test
 * bounds the running time of five readers on long runs of one piece.
 */
import * as fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { plainText } from '../../../common/knowledge/plain-text.ts';
import { isDisplayTerm } from '../../../common/knowledge/stopwords.ts';
import { extractWikiLinks } from '../../../common/knowledge/wiki-links.ts';
import { chunkMarkdown } from './chunk.ts';
import { parseFrontmatter, serializeFrontmatter, takeMarkdownTitle } from './frontmatter.ts';
import { lineDiff, renderDiff } from './line-diff.ts';
import { slugify } from '../../../common/knowledge/slug.ts';
import { normalizeFolder } from './names.ts';
import { makeSnippet } from './snippet.ts';
import { cjkExpand, tokenize, tokenizeParts } from './tokenize.ts';

describe('tokens', () => {
  test('leave out addresses, stop words and single letters', () => {
    // `the` and `x` stay in `words`, which is unfiltered; the address is blanked out before the
    // text is split and shows up in neither list.
    expect(tokenizeParts('The x HTTPS://a.example/b Quick_fox, 3.14')).toEqual({
      tokens: ['quick_fox', '3.14'],
      words: ['the', 'x', 'quick_fox', '3.14'],
    });
    // Each character comes twice: once from the segmenter's words and once from `cjkExpand` on the
    // runs.
    expect(tokenize('见www.a.example，猫')).toEqual(['见', '猫', '见', '猫']);
  });

  test('cover a run of Chinese by its pairs, and a short one whole too', () => {
    expect(cjkExpand('知识库')).toEqual(['知识库', '知识', '识库']);
    expect(cjkExpand('知识库管理')).toEqual(['知识', '识库', '库管', '管理']);
    expect(tokenize('企业知识库管理系统')).toEqual(expect.arrayContaining(['知识', '识库', '系统']));
  });

  test('are shown in word clouds only when they say something', () => {
    expect(['v2', 'a.example.com', 'HTML', '的人', '猫', '我们', '目的', 'harbour'].filter(isDisplayTerm)).toEqual([
      '目的',
      'harbour',
    ]);
  });
});

describe('chunks', () => {
  // The overlap is floor(800 × 0.12) = 96, so a long span moves on by 704. In the third case 500 +
  // 500 exceeds 800, so the first paragraph closes at 500 and the next chunk starts at 502 − 96 =
  // 406.
  test.each([
    ['two paragraphs', `${'a'.repeat(400)}\n\n${'b'.repeat(400)}`, '0+800 704+98'],
    ['one long paragraph', 'a'.repeat(2000), '0+800 704+800 1408+592'],
    ['paragraphs that do not fit together', `${'a'.repeat(500)}\n\n${'b'.repeat(500)}`, '0+500 406+596'],
    ['blanks', ' \n', ''],
  ])('of %s', (_, body, spans) => {
    expect(
      chunkMarkdown(body)
        .map(({ offset, length }) => `${offset}+${length}`)
        .join(' '),
    ).toBe(spans);
  });

  test('carry the path of the headings outside fences', () => {
    // The fenced `# no` and the unspaced `#no` open no section. `# C` has level 1 and so drops
    // both `A` and `B` from the path.
    const body = 'intro\n# A #\r\n```\n# no\n```\n## B\ntext\n#no\n# C';
    expect(chunkMarkdown(body).map(({ heading }) => heading)).toEqual(['', 'A', 'A › B', 'C']);
  });

  test('are exact slices that miss no text', async () => {
    const pieces = fc.array(fc.constantFrom('\n', '\n\n', '# h\n', '```\n', 'word ', '知识', 'x'.repeat(90)), {
      size: 'medium',
    });
    await fc.assert(
      fc.property(pieces, (parts) => {
        const body = parts.join('');
        // One entry per UTF-16 unit, the unit in which offsets count. Chunks empty the entries
        // they cover, and only blanks may be left over.
        const uncovered = body.split('');
        for (const { offset, length, text } of chunkMarkdown(body, { maxChars: 120 })) {
          expect([text, length <= 120]).toEqual([body.slice(offset, offset + length), true]);
          uncovered.fill('', offset, offset + length);
        }
        expect(uncovered.join('').trim()).toBe('');
      }),
    );
  });
});

describe('front matter', () => {
  test('reads back as it was written', async () => {
    const key = fc.stringMatching(/^[a-z份号][\w-]{0,5}$/);
    // The constants include texts that need quotes: bare `007` would return as 7 and `null` as
    // null.
    const text = fc.oneof(fc.string(), fc.string({ unit: 'binary' }), fc.constantFrom('007', 'null', '---', 'a: b'));
    const number = fc.double({ noNaN: true, noDefaultInfinity: true });
    const scalar = fc.oneof(text, number, fc.boolean(), fc.constant(null));
    const recordOf = <T>(value: fc.Arbitrary<T>) => fc.dictionary(key, value, { minKeys: 1, noNullPrototype: true });
    const meta = recordOf(fc.oneof(scalar, fc.array(fc.oneof(scalar, recordOf(scalar))), recordOf(text)));
    await fc.assert(
      fc.property(meta, (written) => {
        expect(parseFrontmatter(serializeFrontmatter(written, 'body'))).toEqual({
          meta: written,
          body: 'body\n',
          hasFrontmatter: true,
        });
      }),
    );
  });

  test.each([
    ["---\r\n# note\r\na: 'it''s'\r\nb:\r\nc: 007\r\n---\r\n", { a: "it's", b: [], c: 7 }],
    ['\n---\na: 1\n---\n', {}],
    ['---\na: 1\n', {}],
  ])('%j holds %j', (text, meta) => {
    expect(parseFrontmatter(text).meta).toEqual(meta);
  });

  // A heading goes only when it is the title chosen: `Given` leaves `# Head` in place. `#tag` is
  // no heading, so the fallback serves.
  test.each([
    ['---\na: 1\n---\n\n # Head #\n \n\n  text', '', { title: 'Head', body: '---\na: 1\n---\n  text', h1: 'Head' }],
    ['# Head\ntext', 'Given', { title: 'Given', body: '# Head\ntext', h1: 'Head' }],
    ['#tag', '', { title: 'file', body: '#tag', h1: '' }],
  ])('%j with the title %j gives up the right heading', (raw, title, taken) => {
    expect(takeMarkdownTitle(raw, { title, fallback: 'file' })).toEqual(taken);
  });
});

test('a snippet is plain text around the first hit', () => {
  expect(plainText('# T\n- **a** [b](x) ![c](y) [[k|d]] `e`\n```js\nf\n```\n|g|')).toBe('T a b c d e f g');
  // A third of the 300 characters goes before the hit at 1000: the cut runs from 900 to 1200,
  // which gives 100 + 3 + 197.
  expect(makeSnippet(`${'a'.repeat(1000)}HIT${'b'.repeat(997)}`, ['hit'])).toBe(
    `…${'a'.repeat(100)}HIT${'b'.repeat(197)}…`,
  );
});

test('names are safe as file names and paths', () => {
  expect([' a / b: c. ', '.-.', '😀'.repeat(81)].map((title) => slugify(title))).toEqual([
    'a-b-c',
    'untitled',
    '😀'.repeat(80),
  ]);
  expect(['/a//b\\./c', '/', 'a/../b', '.git'].map(normalizeFolder)).toEqual(['a/b/c', '', null, null]);
});

test('a diff shows deletions before additions, and leaves out what is far from a change', () => {
  // At the last line both ways leave a common length of 0, and the tie goes to the deletion.
  const diff = lineDiff('1\n2\n3\n4\n5', '1\n2\n3\n4\nfive');
  expect(diff).toMatchObject({ added: 1, removed: 1 });
  expect(renderDiff(diff, 1)).toBe('…\n  4\n- 5\n+ five');
});

test('wiki links name each target once', () => {
  expect(extractWikiLinks('[[A#x]] [[ A |label]] [[open\n[[b/k_1]]')).toEqual(['A', 'b/k_1']);
});

// Quadratic work on 300,000 repeats would be some 90 billion steps, far beyond the ten seconds
// that the five readers share.
test.each(['[', '[[a', '](', '[a](', '#', ' ', '\n', '-', '`'])('a flood of %j takes no quadratic time', (piece) => {
  const flood = `# a${piece.repeat(300_000)}x`;
  const start = performance.now();
  for (const read of [plainText, extractWikiLinks, chunkMarkdown, takeMarkdownTitle, slugify]) read(flood);
  expect(performance.now() - start).toBeLessThan(10_000);
});
