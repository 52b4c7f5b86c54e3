/*
 * Checks the adjustment guides written for preset shapes, and that the tables of child order hold
 * together.
 */
import { expect, test } from 'vitest';
import { presetAdjust, schema } from './schema.ts';

test.each<[preset: string, values: Record<string, unknown> | undefined, expected: string]>([
  ['roundRect', undefined, ''],
  ['roundRect', { adj: 'much' }, ''],
  ['wedgeRoundRectCallout', { adj2: 50_000 }, 'adj1 -20833, adj2 50000, adj3 16667'],
  ['star5', { adj: '20000', extra: 5 }, 'adj 20000, hf 105146, vf 110557'],
  ['upArrow', { adj2: 40_000.5 }, 'adj1 50000, adj2 40001'],
  ['unknown', { 'a"': -2.5, b: null }, 'a&quot; -2, b 0'],
])('%s is written with all its adjustments or none', (preset, values, expected) => {
  // Reads names and values back from the markup. Names stay escaped, and halves round upwards, so
  // -2.5 is expected as -2.
  const guides = presetAdjust(preset, values).matchAll(/<a:gd name="([^"]*)" fmla="val ([^"]*)"\/>/g);
  expect(Array.from(guides, ([, name, value]) => `${name} ${value}`).join(', ')).toBe(expected);
});

test('no element has two places in one type', () => {
  for (const [type, slots] of Object.entries(schema.types))
    expect([type, new Set(slots.flat()).size]).toEqual([type, slots.flat().length]);
  // The fixed counts notice a name that was lost or run together where the long strings are
  // joined.
  expect([schema.types['w:CT_RPr']?.length, schema.types['s:CT_Worksheet']?.length]).toEqual([52, 39]);
});
