/*
 * Follows losses on plain objects from report and acceptance to change and recovery.
 */
import { expect, test } from 'vitest';
import {
  acknowledge,
  loss,
  type LossDocument,
  lossState,
  noticeLosses,
  pendingLosses,
  recoverLosses,
} from './losses.ts';

test('a loss that its user accepted counts again when it changes', () => {
  const doc: LossDocument = {};
  const macros = { id: 'a', what: 'Macros', action: 'drop', notify: true } as const;
  loss(doc, macros);
  loss(doc, { id: 'b', what: 'Fonts', action: 'conversion' });
  expect(noticeLosses(doc)).toEqual([macros]);
  acknowledge(doc, doc.losses!);
  expect(pendingLosses(doc)).toEqual([]);
  // The new place alters the key but not the id, so the entry replaces the old one and is pending
  // again.
  loss(doc, { ...macros, where: '/' });
  expect([doc.losses?.length, pendingLosses(doc).length]).toEqual([2, 1]);

  const recovered: LossDocument = {};
  recoverLosses(recovered, null);
  // Acceptances come along, so the fonts stay accepted.
  recoverLosses(recovered, structuredClone(lossState(doc)));
  expect(pendingLosses(recovered)).toEqual([{ ...macros, where: '/', phase: 'recovery' }]);
  expect(() => loss(doc, { id: '', what: 'x', action: 'drop' })).toThrow('Loss needs identity');
});
