// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createApp, h, nextTick, reactive } from 'vue';
import { type AssistantItem, type ChatItem, makeToolItem, type ToolItem } from '../turn/items.ts';
import ChatView from './ChatView.vue';
import type { ChatViewProps } from './contract.ts';
import { showItemMeta, toolSubject } from './item-facts.ts';
import { buildRows, runGroupActive, type RunRow } from './runs.ts';

/**
 * `ok: true` makes the call a finished one. A test that needs it running passes `ok: null`, which
 * wins because `extra` is spread last.
 */
const tool = (id: string, extra?: Partial<ToolItem>) =>
  makeToolItem({ id, name: 'exec', preview: id }, { ok: true, ...extra });
/**
 * With `id` and `time` both empty, a reply has no step key, so its thinking can neither open by
 * itself nor be pinned.
 */
const reply = (content: string, extra?: Partial<AssistantItem>): AssistantItem => ({
  kind: 'assistant',
  id: '',
  content,
  thinking: '',
  thinkingOpen: false,
  time: '',
  ...extra,
});
const thought = (extra?: Partial<AssistantItem>) => reply('', { thinking: 'Hm', ...extra });

function mount(props: ChatViewProps & Record<string, unknown>, slots = {}) {
  const root = document.createElement('div');
  createApp(() => h(ChatView, props, slots)).mount(root);
  async function click(selector: string): Promise<void> {
    root.querySelector<HTMLElement>(selector)?.click();
    await nextTick();
  }
  return {
    click,
    texts: (selector: string) => [...root.querySelectorAll(selector)].map((el) => el.textContent.trim()),
  };
}

// In the expected shape a bare number is an item in a row of its own, and an array holds the
// indexes of a run. `[[0, 2]]` says that the blank reply at 1 is also left out of the run.
test.each<[string, ChatItem[], (number | number[])[]]>([
  ['a lone tool is no run', [reply('a'), tool('x'), reply('b')], [0, 1, 2]],
  ['a blank reply does not split a run', [tool('x'), reply(' '), tool('y')], [[0, 2]]],
  ['thinking and a tool are a run', [thought(), tool('x'), reply('b')], [[0, 1], 2]],
  [
    'thinking alone is a run only while it streams',
    [thought(), thought(), reply('a'), thought({ streaming: true })],
    [0, 1, 2, [3]],
  ],
])('%s', (_name, items, shape) => {
  expect(buildRows(items).map((row) => (row.kind === 'item' ? row.index : row.list.map(({ index }) => index)))).toEqual(
    shape,
  );
});

test('a run works until something follows it, even if a tool never reports', () => {
  const items = [tool('x'), tool('y', { ok: null }), reply('')];
  const run = buildRows(items)[0] as RunRow;
  // The last argument is the opposite of the expected result in both calls, so the answer cannot
  // merely echo it.
  expect([runGroupActive(run, items, false), runGroupActive(run, [...items, reply('Done')], true)]).toEqual([
    true,
    false,
  ]);
});

// Four minutes are too short a gap and five are enough, but two suffice when midnight lies
// between.
test.each([
  ['2026-03-01T10:00', '2026-03-01T10:04', false],
  ['2026-03-01T10:00', '2026-03-01T10:05', true],
  ['2026-03-01T23:59', '2026-03-02T00:01', true],
  ['2026-03-01T10:00', '', false],
])('after a message at %s, one at %s shows its time: %s', (before, time, shown) => {
  expect(showItemMeta([reply('a', { time: before }), tool('x'), reply('b', { time })], 2)).toBe(shown);
});

test.each([
  ['Use knowledge', 'search', 'search'],
  ['Read a.txt', 'a.txt', ''],
  ['', '{ ls; }', '{ ls; }'],
  ['Use web_search', '{"query":"oat milk"}', 'oat milk'],
  ['Search for TODO', '{"pattern":"TODO","glob":["*.ts","*.vue"],"limit":5}', 'glob: *.ts, *.vue · limit: 5'],
  ['Call mcp__shop__list', '{"page":2}', 'page: 2'],
  ['Ask 1 question', '{"questions":[{"prompt":"Which?"}]}', ''],
  ['Use tasks', '{}', ''],
])('beside the title %j, the preview %s reads %j', (title, preview, subject) => {
  expect(toolSubject({ title, preview })).toBe(subject);
});

test('in an expanded run the live step opens by itself, until a click pins it', async () => {
  // The thought is not streaming and the tool has not reported, so the tool is the live step.
  const { click, texts } = mount({
    items: reactive([thought({ id: 'm' }), tool('x', { ok: null, stream: 'output' })]),
  });
  expect(texts('.cv-output')).toEqual([]);
  await click('.cv-run > button');
  expect(texts('.cv-output')).toEqual(['output']);
  await click('.cv-think button');
  // The tool is open as the live step, so this click pins it shut, while the click before pinned
  // the thought open.
  await click('.cv-chip button');
  expect(texts('.cv-output')).toEqual(['Hm']);
});

test('a host folds rows with its mask, draws kinds itself, and may turn the default effects off', async () => {
  const file: ChatItem = { kind: 'file', file: { path: 'out/a.ico', name: 'a.ico', size: 1536 } };
  const [open, onFile, onStepfold] = [vi.fn(), vi.fn(), vi.fn()];
  // The two tools form one run at index 0, so skipping 0 hides both and leaves the bar in their
  // place.
  const stepMask = { skip: { 0: true }, bar: { 0: { key: 'round', steps: 2 } } };
  const { click, texts } = mount(
    {
      items: [tool('x'), tool('y'), file, reply('Hi')],
      stepMask,
      defaults: false,
      services: { open },
      onFile,
      onStepfold,
    },
    { 'item-assistant': ({ index }: { index: number }) => h('b', index) },
  );
  // The slot draws the reply as its index, 3, instead of `Hi`.
  expect(texts('.cv-part > *')).toEqual(['roundProcess', 'a.icoattachment · out/a.ico · 1.5 KB', '3']);
  await click('.cv-fold');
  await click('.cv-file');
  expect(onStepfold).toHaveBeenCalledWith('round');
  expect(onFile).toHaveBeenCalledWith({ action: 'preview', path: 'out/a.ico', name: 'a.ico' });
  // With `defaults` off, the click still emits the file event but leaves the `open` service alone.
  expect(open).not.toHaveBeenCalled();
});
