/*
 * Checks the pure helpers behind the model picker, from raw ids to grouped, sorted and folded
 * rows. The cases chain the real functions, so a change in id parsing or brand aliases can also
 * fail the grouping and folding tests. Expected values are written out as literals, and their
 * order matters.
 */
import { expect, test } from 'vitest';
import { brandIcon } from './brands.ts';
import { displayedEffort, effortCaption, effortIndexFromRatio, effortOptions } from './efforts.ts';
import { formatContextWindow, modelTipFields } from './model-card.ts';
import { cmpModelName } from './model-id.ts';
import { pickerGroups, previewVendorRows } from './picker-groups.ts';

test('models are grouped by provider, then by their real vendor', () => {
  const ids = ['kessam/newlab/b', 'kessam/~Moonshot/a/free', 'kessam/c2', 'openrouter/newlab/c', 'gpt-4o'];
  // Reduces each group to text, so one comparison covers the labels, the order and the vendor
  // keys. The empty key before ":gpt-4o" comes from an id without a provider.
  const outline = pickerGroups(ids, 'Other').map((group) => [
    group.label,
    group.vendors.map(({ vendor, rows }) => `${vendor}:${rows.map((row) => row.name).join()}`),
  ]);
  expect(outline).toEqual([
    ['Kessam智算', ['kessam:c2', 'kimi:a/free', 'newlab:b']],
    ['OpenRouter', ['openrouter:c']],
    ['Other', [':gpt-4o']],
  ]);
  expect(brandIcon('volc')).toMatchObject({ id: 'doubao', letter: '豆' });
  expect(brandIcon('constructor', 'provider').id).toBe('provider');
});

// In turn these need version numbers, sizes, a longer version list (3, 5 before 3) and any version
// before none. "gpt-4" and "gpt-4o" tie on numbers, so the name decides.
test.each([
  [['gpt-5', 'gpt-4.1', 'gpt-4', 'gpt-4o']],
  [['qwen3-235b', 'qwen3-32b']],
  [['claude-3-5-sonnet', 'claude-3-opus']],
  [['deepseek-v3', 'deepseek-chat']],
])('%j is the order of these models', (names) => {
  expect(names.toReversed().sort(cmpModelName)).toEqual(names);
});

// With the limit of 3, keeping m1 adds a fourth row and leaves one hidden. The key is "p/p"
// because ids without a vendor are grouped under their provider.
test.each([
  [{ keepId: 'p/m1' }, ['m5', 'm4', 'm3', 'm1'], 1, true],
  [{ searching: true }, ['m5', 'm4', 'm3', 'm2', 'm1'], 0, false],
  [{ expanded: ['p/p'] }, ['m5', 'm4', 'm3', 'm2', 'm1'], 0, true],
])('a long vendor list is folded with %j', (options, names, more, foldable) => {
  const [group] = previewVendorRows(pickerGroups([1, 2, 3, 4, 5].map((n) => `p/m${n}`)), options);
  expect(group?.vendors).toMatchObject([{ more, foldable, rows: names.map((name) => ({ name })) }]);
});

test('the card shows what is known of a model', () => {
  expect([0, 200, 131_072, 999_999, 1_048_576].map(formatContextWindow)).toEqual(['', '0.2K', '131.1K', '1000K', '1M']);
  const { specs } = modelTipFields({ input: ['Text', 'image'], output: ['text'] }, { modality: { text: '文本' } });
  expect(specs).toEqual([{ id: 'io', label: '', value: '文本+image → 文本' }]);
});

test('efforts are ordered, and one that the model lacks gives way to its default', () => {
  const reasoning = { supportedEfforts: ['auto', 'high', '', 'low'], defaultEffort: 'high' };
  expect(effortOptions(reasoning)).toEqual(['low', 'high', 'auto']);
  expect(['low', 'xhigh'].map((saved) => displayedEffort(reasoning, saved))).toEqual(['low', 'high']);
  expect(effortCaption('xhigh', '极高')).toBe('（极高）Xhigh');
  // 0.5 of three steps is 1.5, which rounds to stop 2; NaN counts as 0 and 9 is clamped to the
  // last stop.
  expect([0.5, NaN, 9].map((ratio) => effortIndexFromRatio(ratio, 4))).toEqual([2, 0, 3]);
});
