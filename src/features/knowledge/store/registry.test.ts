/*
 * Checks that trash hides a base from ids() but not from all(), and that an empty setting differs
 * from an unset one.
 */
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { openKbRegistry } from './registry.ts';

test('bases are listed by their first registration, also after being trashed and revived', () => {
  const registry = openKbRegistry(`${tempDir()}/new`);
  onTestFinished(registry.close);
  registry.put({ id: 'z', createdAt: '2020' });
  registry.put({ id: 'a' });
  registry.trash('z');
  expect([registry.ids(), registry.all().length]).toEqual([['a'], 2]);
  // The later date is ignored: z keeps 2020 and so precedes a.
  registry.put({ id: 'z', title: 'Back', createdAt: '2999' });
  expect(registry.ids()).toEqual(['z', 'a']);
  registry.set('defaultKb', '');
  expect([registry.get('defaultKb'), registry.get('other')]).toEqual(['', undefined]);
});
