/*
 * Feeds hand-made events, stored rows and pending cards to the turn reducer and compares the chat
 * items and state that come out, with the card and notice helpers checked beside it. No translator
 * is passed, so a translated text shows up as its message key, for example "interrupted" or
 * "clarifyNoAnswer". Items are mostly matched partially: a field left out of an expectation is not
 * checked, but the number and order of the items in a list are.
 */
import { expect, test } from 'vitest';
import type { HistoryRow } from '../../../src/common/history/rows.ts';
import type { ClarifyRequest } from '../../../src/common/interaction.ts';
import type { PlanView } from '../../../src/common/plan.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { clarifyCard } from './cards.ts';
import { clarifyReady, OTHER_OPTION } from './clarify.ts';
import { linkifySummary, noticeText } from './notice-text.ts';
import { createTurnReducer, type TurnReducerOptions } from './reducer.ts';

/**
 * Applies the events in order to one new reducer. The cast lets a fixture leave out fields that a
 * real frame carries, such as the session id, so the compiler does not notice when a fixture goes
 * stale.
 */
function fold(events: object[], options?: TurnReducerOptions) {
  const reducer = createTurnReducer(options);
  for (const event of events) reducer.apply(event as EventFrame);
  return reducer;
}

const plan = (passed: number): PlanView => ({ total: 2, passed, activeStep: null, done: passed === 2, steps: [] });
/**
 * The extra fields are spread last, so they can replace the defaults, as `callId` and `ok` do
 * below. Without an override the tool's name doubles as its call id.
 */
const result = (name: string, fields: object) => ({
  e: 'tool_result',
  callId: name,
  name,
  ok: true,
  preview: '',
  ...fields,
});

/**
 * A draft holds the ids of the options while an answer holds their labels, so the two are kept
 * different here: choosing "b" has to come out as "Blue".
 */
const options = [
  { id: 'a', label: 'Red' },
  { id: 'b', label: 'Blue' },
];
/**
 * One question of each type. Just the text question is optional, so whether a card is ready
 * depends on the first two.
 */
const REQUEST: ClarifyRequest = {
  title: '',
  intro: '',
  questions: [
    { id: 'one', prompt: 'One?', type: 'single', optional: false, options, allowOther: true, allowNote: true },
    { id: 'many', prompt: 'Many?', type: 'multi', optional: false, options, allowOther: true, allowNote: false },
    { id: 'free', prompt: 'Else?', type: 'text', optional: true },
  ],
};

test('a turn folds into items, and its doubled end counts once', () => {
  // The same end is applied twice. It does not itself open a turn, so the second copy finds the
  // turn closed and adds no further notice or citations.
  const end = { e: 'turn_end', aborted: true, citations: [{ ref: 'docs/k_1' }] };
  const { items, state } = fold([
    { e: 'turn_start' },
    { e: 'thinking_delta', text: 'Hm' },
    {
      e: 'tool_calls',
      calls: [
        { id: 'c1', name: 'exec', preview: 'ls' },
        { id: 'c2', name: 'plan' },
      ],
    },
    { e: 'tool_delta', callId: 'c1', kind: 'text', text: 'out' },
    { e: 'tool_delta', callId: 'c1', kind: 'thinking', text: 'hidden' },
    result('exec', { callId: 'c1', preview: 'fine', file: { path: 'a.png' } }),
    { e: 'delta', text: 'Do' },
    { e: 'assistant', message: { id: 'm1', content: 'Done' } },
    { e: 'error', reqId: 'r1', message: 'somebody else asked' },
    { e: 'confirm', id: 'cfm1', text: 'May I?' },
    end,
    end,
  ]);
  // The tool calls end the stream, which leaves the thinking as an item of its own before the
  // tool. "Do" and "Done" share one bubble, because the finished message replaces what was
  // streamed. The thinking output of the tool and the error with a request id leave no trace.
  expect(items).toMatchObject([
    { kind: 'assistant', thinking: 'Hm', streaming: false },
    { kind: 'tool', stream: 'out', ok: true, detail: 'fine' },
    { kind: 'file', tool: 'exec' },
    { kind: 'assistant', id: 'm1', content: 'Done', streaming: false },
    { kind: 'confirm', resolved: 'expired' },
    { kind: 'notice', text: 'interrupted' },
    { kind: 'citations' },
  ]);
  expect(state).toMatchObject({ busy: false, streaming: false });
});

test('the server completes a local echo, which a message of the system does not claim but may precede', () => {
  const reducer = createTurnReducer();
  reducer.pushUser('Hi');
  reducer.localEcho = true;
  // "Wake" has a source, so it is appended behind the echo and counts as new. "Hi" has none, so it
  // completes the echo, which gets the id "u" and moves behind "Wake"; nothing was added, hence
  // false.
  const say = (message: object) => reducer.apply({ e: 'user', message } as EventFrame).scroll;
  expect([say({ id: 'w', content: 'Wake', source: 'job' }), say({ id: 'u', content: 'Hi' })]).toEqual([true, false]);
  expect(reducer.items).toMatchObject([{ id: 'w' }, { id: 'u' }]);
});

test('one card follows a plan until it is done or cleared', () => {
  const { items, state } = fold([
    result('plan', { plan: plan(0) }),
    result('reflect', { plan: { ...plan(1), lastStep: { step: 1, passed: true } } }),
    result('plan', { plan: { cleared: true } }),
    result('plan', { ok: false, preview: 'No steps' }),
    result('plan', { plan: plan(0) }),
  ]);
  // The second result updates the first card to one passed step and adds a line for that step.
  // `plan(1)` is not done, so `done: true` comes from the clearing, after which the last result
  // has to start a new card.
  expect(items).toMatchObject([
    { kind: 'plan', view: { passed: 1, done: true } },
    { kind: 'plan_step', step: 1, passed: true },
    { kind: 'notice', type: 'error', text: 'No steps' },
    { kind: 'plan', view: { passed: 0, done: false } },
  ]);
  // An exact match: the state holds these three figures and not the steps of the plan.
  expect(state.plan).toEqual({ passed: 0, total: 2, done: false });
});

test('the usage of a call that only used tools is kept on request', () => {
  const event = { e: 'assistant', message: { id: 'm', content: '', usage: { promptTokens: 5 } } };
  expect(fold([event]).items).toEqual([]);
  expect(fold([event], { keepUsage: true }).items).toMatchObject([{ usage: { promptTokens: 5 } }]);
});

test('what was stopped half-way does not look whole when it is read back', () => {
  const reducer = createTurnReducer();
  // Spread into the two rows that were cut off. The row between them has no text, so it yields the
  // tool item and no bubble, and each interrupted row is followed by its own notice.
  const row = { time: '', interrupted: true } as const;
  const exec = { id: 'c', name: 'exec', preview: '' };
  reducer.applyHistory([
    { role: 'assistant', id: 'a', content: 'The beginn', toolCalls: [], ...row },
    { role: 'assistant', id: 'b', time: '', content: '', toolCalls: [exec] },
    { role: 'tool', id: 't', callId: 'c', name: 'exec', ok: false, preview: '', ...row },
  ]);
  const stopped = { kind: 'notice', text: 'interrupted' };
  expect(reducer.items).toMatchObject([{ content: 'The beginn' }, stopped, { kind: 'tool' }, stopped]);
});

test('stored cards show how they ended, until the server says that they still wait', () => {
  const reducer = createTurnReducer();
  // A resolution with a `sessionDir` reads as allowed for the session. The bare 7 among the
  // answers is not a usable entry and must not upset the review, where the two questions without
  // an answer get the placeholder.
  reducer.applyHistory([
    { role: 'confirm', id: 'c1', status: 'resolved', resolution: { allow: true, sessionDir: '/tmp' } },
    { role: 'confirm', id: 'c2', status: 'expired', text: 'Old' },
    {
      role: 'clarify',
      id: 'q1',
      status: 'resolved',
      request: REQUEST,
      resolution: { items: [{ id: 'one', choice: 'Red' }, 7] },
    },
    { role: 'clarify', id: 'q2', status: 'cancelled', request: REQUEST },
  ] as HistoryRow[]);
  // "c2" is already in the list as expired, so it is reopened in place with the new text. "q3" is
  // unknown there and is added at the end.
  reducer.applyPending([
    { kind: 'confirm', id: 'c2', status: 'pending', text: 'New' },
    { kind: 'clarify', id: 'q3', status: 'pending', request: REQUEST },
  ]);
  // Older rows must not touch the current plan, so this result becomes a plain notice instead of a
  // plan card.
  expect(
    reducer.prependHistory([
      { role: 'tool', id: '', time: '', callId: '', name: 'plan', ok: true, preview: 'Set', plan: plan(0) },
    ] as HistoryRow[]),
  ).toBe(1);
  expect(reducer.items).toMatchObject([
    { kind: 'notice', text: 'Set' },
    { resolved: 'session' },
    { resolved: '', text: 'New' },
    { resolved: 'answered', review: [{ answer: 'Red' }, { answer: 'clarifyNoAnswer' }, { answer: 'clarifyNoAnswer' }] },
    { resolved: 'skipped' },
    { id: 'q3', resolved: '' },
  ]);
});

test('a clarification is ready once its required questions are answered, and answers with labels', () => {
  const card = clarifyCard({ id: 'q', request: REQUEST });
  Object.assign(card.draft.one!, { choice: 'b', note: ' dark ' });
  // "Other" is ticked but its text is blank, which holds the card back although "Red" is chosen as
  // well.
  Object.assign(card.draft.many!, { choices: ['a', OTHER_OPTION], other: ' ' });
  expect(clarifyReady(card)).toBe(false);

  card.draft.many!.other = 'Teal';
  // The marker for "Other" is left out of `choices` and its text travels in `other`. The note is
  // trimmed, and the skipped optional question still sends an empty value.
  expect(createTurnReducer().resolveClarify(card)?.items).toEqual([
    { id: 'one', choice: 'Blue', note: 'dark' },
    { id: 'many', choices: ['Red'], other: 'Teal' },
    { id: 'free', value: '' },
  ]);
  expect(card.review[1]?.answer).toBe('Red、Teal');
});

// Details win over a time-out, so the second text stays whole. A lost connection must be the
// entire text apart from case and outer spaces, which is why the sentence about the disk is left
// alone.
test.each([
  ['Request TIMEOUT', 'slow'],
  ['timeout\n- after 30 s', 'timeout\n- after 30 s'],
  [' Disconnected ', 'gone'],
  ['the disk was disconnected', 'the disk was disconnected'],
])('the notice for %j reads %j', (raw, shown) => {
  expect(noticeText(raw, 'slow', 'gone')).toBe(shown);
});

test('only web addresses in a notice become links', () => {
  // The address stops before ">", so the text falls into "See <", the link, and the rest, where
  // the `javascript:` part stays plain.
  expect(linkifySummary('See <https://a.test/x> or javascript:x').map(({ href }) => href)).toEqual([
    undefined,
    'https://a.test/x',
    undefined,
  ]);
});

test('a half-filled question card and the streamed part of a reply survive a new picture of the session', () => {
  const reducer = createTurnReducer();
  const request = {
    title: '',
    intro: '',
    questions: [{ id: 'q', prompt: 'Which?', type: 'text' as const, optional: false }],
  };
  // Looked up anew on each call, because the card is a different object once the list has been
  // rebuilt.
  const card = () => reducer.items.find((item) => item.kind === 'clarify');
  reducer.apply({ e: 'clarify', id: 'c', request });
  Object.assign(card()?.draft.q ?? {}, { value: 'The blue' });

  // The reset empties the list but not the reducer's store of drafts. When the pending card is
  // drawn again under the id "c", it gets the old draft back.
  reducer.reset();
  reducer.applyHistory([], { content: 'So far', thinking: '' });
  reducer.applyPending([{ kind: 'clarify', id: 'c', status: 'pending', request }]);
  reducer.apply({ e: 'delta', text: ' so good' });
  expect(card()?.draft.q?.value).toBe('The blue');
  // The partial reply is open for streaming again, so the delta continues it instead of starting a
  // second bubble.
  expect(reducer.items[0]).toMatchObject({ content: 'So far so good', streaming: true });
});
