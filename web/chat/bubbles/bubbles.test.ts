// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { type Component, createApp, h, nextTick, reactive } from 'vue';
import { renderMd } from '../../services/markdown/render-md.ts';
import type { ChatItem } from '../turn/items.ts';
import { citeChipText, citeStamp, citeTarget, enrichCite, parseCiteRefs } from './citations.ts';
import MdBlock from './MdBlock.vue';
import { safeCut } from './safe-cut.ts';
import { PLAIN_BUBBLES, provideBubbleServices } from './services.ts';
import StreamMd from './StreamMd.vue';

/**
 * The backslash in `path` is deliberate input: the chip has to show the folder as "guide/".
 */
const entry = {
  ref: 'docs/k_1#0',
  kb: 'docs',
  id: 'k_1',
  chunkIdx: 0,
  title: 'A',
  path: 'guide\\a.md',
  lineStart: 3,
  lineEnd: 7,
};
const CARDS = [{ kind: 'citations', items: [entry] }] as ChatItem[];

/**
 * The props are reactive, so a test changes them and waits a tick for the new rendering. `md`
 * wraps the real renderer, to count its calls.
 */
function mount(bubble: Component, text: string) {
  const props = reactive({ text, citeItems: [] as ChatItem[], onCite: vi.fn() });
  const md = vi.fn(renderMd);
  const root = document.createElement('div');
  createApp({
    setup() {
      provideBubbleServices({ ...PLAIN_BUBBLES, md });
      return () => h(bubble, { ...props, stamp: citeStamp(props.citeItems) });
    },
  }).mount(root);
  return { props, root, md };
}

test.each([
  ['[kb/docs/k_1#3]', [{ kb: 'docs', id: 'k_1', chunk: 3 }]],
  ['[docs/k_1] [a/b#0]', [{ chunk: null }, { chunk: 0 }]],
  ['[a [docs/k_1] [x/y/z] [a/b#] [a/#1] [word]', []],
])('%s cites %j', (text, cites) => {
  // Arrays must agree in length here, so the empty list means that nothing was found. In the last
  // row the first "[" pairs with the first "]", and the space between them rules the citation out.
  expect(parseCiteRefs(text)).toMatchObject(cites);
});

// The misspelt base is found by entry and passage, and the card's `kb` replaces it. A citation
// without a passage means the whole entry and shows no lines. One that no card knows keeps its id
// but has no text.
test.each([
  ['[dosc/k_1#0]', 'guide/《A》：3~7', { kb: 'docs', chunk: 0 }],
  ['[docs/k_1]', 'guide/《A》', { chunk: null, whole: true }],
  ['[docs/k_2#0]', '', { id: 'k_2' }],
])('%s is completed from the card as %j', (ref, text, target) => {
  const cite = enrichCite({ ref }, CARDS);
  expect(citeChipText(cite)).toBe(text);
  expect(citeTarget(cite)).toMatchObject(target);
});

test('a citation is a chip once its title is known, while other brackets stay text', async () => {
  const { props, root } = mount(MdBlock, 'Go on [yes/no], [1/3] `[docs/k_1#0]` [docs/k_1#0]!');
  const chip = root.querySelector<HTMLElement>('.kb-cite')!;
  // "[yes/no]" and "[1/3]" have the form of a citation, but no card knows them and their ids lack
  // the "k_". The chip is there already, hidden until it has a title.
  expect([root.textContent.trim(), chip.hidden]).toEqual(['Go on [yes/no], [1/3] [docs/k_1#0] !', true]);

  props.citeItems = CARDS;
  await nextTick();
  chip.click();
  expect([chip.textContent, chip.hidden]).toEqual(['guide/《A》：3~7', false]);
  expect(props.onCite).toHaveBeenCalledWith(expect.objectContaining({ kb: 'docs', chunk: 0 }));
});

// A cut falls after a blank line, but not inside an open fence. Three spaces before the backticks
// still open one; four do not, so the last row is cut at its blank line.
test.each([
  ['one line', ''],
  ['a\n\nb', 'a\n\n'],
  ['a\n\n   ```\nx\n\ny', 'a\n\n'],
  ['```\nx\n\n```\n\nb', '```\nx\n\n```\n\n'],
  ['    ```\n\nb', '    ```\n\n'],
])('of %j, %j is settled', (text, settled) => {
  expect(text.slice(0, safeCut(text))).toBe(settled);
});

test('a growing text renders each finished block once, and holds back half a citation', async () => {
  // The fence is still open at this point, so its blank lines must not split the block.
  const { props, root, md } = mount(StreamMd, 'First\n\n```\na\n\n');
  props.text += 'b\n```\n\nsee [docs/k_';
  await nextTick();
  // Counts the calls of both renderings: the finished paragraph must not be rendered again when
  // the text grows.
  expect(md.mock.calls.filter(([text]) => text?.includes('First'))).toHaveLength(1);
  expect(root.querySelector('pre')?.textContent).toBe('a\n\nb\n');
  // The unclosed "[docs/k_" is held back, which leaves only the word before it.
  expect(root.querySelector('.cv-tail')?.textContent.trim()).toBe('see');
});
