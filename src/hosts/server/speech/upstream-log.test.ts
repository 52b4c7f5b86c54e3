/*
 * Pins down how one recogniser event is reduced for the log: whitespace collapses, 80 characters
 * survive before the ellipsis, and speakers 0, 1, 0 are listed once each.
 */
import { expect, test } from 'vitest';
import { asrUpstreamLogDetail } from './upstream-log.ts';

test('the log gets the beginning of what was said and who spoke, but no audio', () => {
  const segments = [{ speaker: 0, text: 'a' }, { speaker: 1 }, { speaker: 0 }];
  expect(
    asrUpstreamLogDetail('a1', { type: 'final', text: ` a\n b${'c'.repeat(99)}`, segments, audio: 'AAAA' }),
  ).toEqual({
    asrId: 'a1',
    type: 'final',
    textPreview: `a b${'c'.repeat(77)}…`,
    hasSegments: true,
    segmentCount: 3,
    speakers: ['0', '1'],
  });
});
