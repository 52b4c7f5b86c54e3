/*
 * Checks how a model's reasoning levels are read from a listing, chosen for a request, and saved.
 * The capabilities built by two small helpers serve as expected values in the first table and as
 * input in the later tests, so a change to either helper shifts both sides.
 */
import { expect, test } from 'vitest';
import type { ReasoningCapability } from '../../common/model-catalog.ts';
import { mergeThinkingEffort, pickEffort, toReasoning, validateModelEffort } from './reasoning.ts';

/**
 * The default stays 'high' even when it is not among the levels. That is why levels('low') with no
 * request and no saved choice gives null.
 */
const levels = (...supportedEfforts: string[]): ReasoningCapability => ({ supportedEfforts, defaultEffort: 'high' });
const toggle: ReasoningCapability = { supportedEfforts: ['none', 'auto'], defaultEffort: 'auto', toggleOnly: true };

test.each([
  [
    { supported_efforts: ['high', 'auto', '', 'low', 'odd'], default_effort: 'high' },
    levels('low', 'high', 'auto', 'odd'),
  ],
  [{ supported_efforts: ['none'], default_effort: 'high' }, toggle],
  [
    { supported_efforts: ['none'], default_enabled: false },
    { ...toggle, defaultEffort: 'none' },
  ],
  [['low'], null],
])('reads the capability %j', (raw, capability) => {
  expect(toReasoning(raw)).toEqual(capability);
});

// 'max' is no request effort, so it counts as 'auto'; the saved 'withdrawn' is not listed either,
// which leaves the default 'high'. For 'medium' between 'low' and 'high' the answer is the lower
// one: the sort by distance is stable, so the level listed first wins a tie.
test.each([
  [levels('low', 'high'), 'auto', 'low', 'low'],
  [levels('low', 'high'), 'max', 'withdrawn', 'high'],
  [levels('low'), undefined, '', null],
  [levels('low', 'high'), 'medium', '', 'low'],
  [levels('minimal', 'high'), 'low', '', 'minimal'],
  [levels('low', 'medium'), 'off', '', 'low'],
  [levels(), 'off', '', false],
  [levels(), 'high', 'high', null],
  [toggle, 'auto', '', false],
  [toggle, 'auto', 'none', 'none'],
  [toggle, 'high', '', false],
  [toggle, 'off', '', 'none'],
])('%j asked for %s, with "%s" saved, sends %s', (capability, want, saved, sent) => {
  expect(pickEffort('p/m', want, { reasoningMap: { 'p/m': capability }, thinkingEffort: { 'p/m': saved } })).toBe(sent);
});

test('only a listed level may be saved, and saving keeps the choices for other models', () => {
  const map = { 'p/m': levels('low') };
  expect(validateModelEffort(' p/m ', 'low', map)).toEqual({ ok: true });
  expect(validateModelEffort('p/m', 'LOW', map)).toEqual({ ok: false, error: 'invalid', allowed: ['low'] });
  expect(validateModelEffort('p/x', 'low', map)).toEqual({ ok: false, error: 'unsupported' });
  expect(mergeThinkingEffort({ old: 'high' }, ' p/m ', 'low')).toEqual({ old: 'high', 'p/m': 'low' });
  expect(mergeThinkingEffort({ old: 'high' }, 'old', '')).toEqual({ old: 'high' });
});
