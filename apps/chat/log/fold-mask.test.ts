/*
 * Runs chat items through createRounds and compares which indexes end up hidden, stripped of their
 * thinking, or given a bar or a host control. The table covers the closed state of one list per
 * case. The two tests after it toggle folds by key and change the reactive list, to see that open
 * folds and the mask survive.
 */
import { expect, test } from 'vitest';
import { nextTick, reactive, watchEffect } from 'vue';
import { type AssistantItem, type ChatItem, makeToolItem } from '../../../web/chat/turn/items.ts';
import { createRounds } from './rounds.ts';

/**
 * Questions are stamped 0 and replies 125 seconds, hence the duration of 2 minutes 5 seconds
 * expected below.
 */
const at = (second: number) => new Date(second * 1000).toISOString();
const user = (id = 'q'): ChatItem => ({ kind: 'user', id, content: 'Why?', time: at(0), channel: 'web' });
const reply = (content: string, more?: Partial<AssistantItem>): AssistantItem => {
  return { kind: 'assistant', id: content, content, thinking: '', thinkingOpen: false, time: at(125), ...more };
};
const tool = (name = 'grep', ok = true) => makeToolItem({ id: name, name, title: '', preview: '' }, { ok });
const image = (by: string): ChatItem => ({ kind: 'file', tool: by, file: { path: 'a.png', name: 'a.png', size: 1 } });
const blank = reply('');
const thought = reply('', { thinking: 'Hm.' });

function roundsOf(list: ChatItem[], busy = false) {
  const items = reactive(list);
  const rounds = createRounds(
    items,
    () => busy,
    (key, vars) => (vars ? `${String(vars.n)}${key.slice(10, 11)}` : ' '),
  );
  // Integer keys are listed in ascending order, so the order in which the mask was filled does not
  // matter.
  const indexes = (map: 'skip' | 'think' | 'bar' | 'host') => Object.keys(rounds.stepMask.value[map]).map(Number);
  const layout = () => ({ skip: indexes('skip'), think: indexes('think'), bar: indexes('bar'), host: indexes('host') });
  return { ...rounds, items, layout };
}

const NOTHING = { skip: [], think: [], bar: [], host: [] };

// Indexes count from the question at 0. In the case of the image made and then sent, the image at
// 4 brings in its call at 3. The blank at 2 is passed over and the thought at 1 joins the run, so
// the bar stands on 1, and 1, 3 and 4 are hidden.
test.each<[string, ChatItem[], boolean, object]>([
  ['an empty list', [], false, {}],
  [
    'the work of a finished question',
    [user(), tool(), tool(), reply('A', { thinking: 'x' })],
    false,
    { skip: [1, 2], think: [3], bar: [1] },
  ],
  ['work that begins with a blank reply', [user(), blank, tool(), reply('A')], false, { skip: [1, 2], bar: [2] }],
  ['blank replies alone', [user(), blank, reply('A', { thinking: 'x' })], false, {}],
  ['a running question with one answer', [user(), tool(), reply('A')], true, {}],
  [
    'an earlier question, while the next runs',
    [user(), tool(), reply('A'), user('next')],
    true,
    { skip: [1], bar: [1] },
  ],
  [
    'a plan step after the answer',
    [user(), reply('A'), { kind: 'plan_step', step: 1, passed: true }],
    false,
    { skip: [2], bar: [2] },
  ],
  [
    'a card that still waits',
    [user(), tool(), { kind: 'confirm', id: 'c', text: '', resolved: '' }, reply('A')],
    false,
    { skip: [1], bar: [1] },
  ],
  [
    'an image that was made and then sent',
    [user(), thought, blank, tool('llm'), image('llm'), image('send_file')],
    true,
    { skip: [1, 3, 4], bar: [1] },
  ],
  ['an image that was only made', [user(), tool('llm'), image('llm')], true, {}],
])('folding %s', (_, items, busy, expected) => {
  // Spreading over NOTHING makes a map that a case does not name count as empty, not as unchecked.
  expect(roundsOf(items, busy).layout()).toEqual({ ...NOTHING, ...expected });
});

test('a finished question tells how long it took, and opens to its segments', () => {
  const rounds = roundsOf([user(), reply('A'), tool('grep', false), reply('B', { thinking: 'x' })]);
  expect(rounds.stepMask.value.bar[1]).toMatchObject({ key: 'u:q', steps: 2, fail: true, done: true, dur: '2M 5S' });

  rounds.toggleTurnFold('u:q');
  // Opening the outer bar shows the first answer, but the segment before B is still closed: its
  // tool at 2 stays hidden behind a control on 1.
  expect(rounds.layout()).toEqual({ skip: [2], think: [3], bar: [1], host: [1] });
  rounds.toggleTurnFold('u:q:B');
  expect(rounds.layout()).toEqual({ ...NOTHING, bar: [1], host: [1] });

  // The older question shifts the bar from 1 to 2, and it is still open because its key holds the
  // message id.
  rounds.items.unshift(user('older'));
  expect(rounds.stepMask.value.bar[2]?.open).toBe(true);
});

test('a streaming answer keeps its thinking, and its fragments do not have the mask worked out again', async () => {
  const live = reactive(reply('B', { id: '', thinking: 'x', streaming: true }));
  const rounds = roundsOf([user(), reply('A'), tool(), live], true);
  const masks: object[] = [];
  // The effect runs synchronously whenever the mask is replaced, so a single entry means the same
  // object still stands.
  watchEffect(() => void masks.push(rounds.stepMask.value), { flush: 'sync' });
  expect(rounds.layout()).toEqual({ ...NOTHING, skip: [2], host: [1] });

  live.content += ' and more';
  await nextTick();
  expect(masks).toHaveLength(1);

  // The live reply has no id, so its key ends in its index. Once opened and closed by hand, the
  // fold takes the thinking too.
  rounds.toggleTurnFold('u:q:3');
  rounds.toggleTurnFold('u:q:3');
  expect(rounds.layout().think).toEqual([3]);
});
