/*
 * Takes one transcript through snapshot, archive, final line, Markdown and back, each step working
 * on the value the step before returned, and then checks the caption.
 */
import { expect, test } from 'vitest';
import {
  applyAsrFinal,
  applyAsrSnapshot,
  archiveAsrSession,
  emptyAsr,
  lyricLine,
  parseTranscript,
  transcriptLines,
  transcriptMarkdown,
} from './transcript.ts';

test('a restart of the recogniser loses nothing, and the transcript reads back from its Markdown', () => {
  const segments = [
    { text: ' Hello\nall ', speaker: '1', start: 5 },
    { text: ' ' },
    { text: 'and so', definite: false },
  ];
  // With the offset of 60, the segment that starts at 5 is shown at 65; the blank one is dropped.
  const running = applyAsrSnapshot(emptyAsr(), segments, 60);
  expect(transcriptLines(running)).toHaveLength(1);
  expect(transcriptLines(running, { at: 70 })[1]).toEqual({ t: 70, speaker: '', text: 'and so' });

  // Archiving gives the pending text the last line's time, 65, as it has none of its own.
  const finished = applyAsrFinal(archiveAsrSession(running), 'Bye', 4500.9);
  const markdown = transcriptMarkdown(transcriptLines(finished), () => 'Guest');
  expect(markdown).toBe('- [01:05] **Guest**：Hello all\n- [01:05] and so\n- [75:00] Bye');
  expect(parseTranscript(`# Title\r\n${markdown}`)).toMatchObject([
    { t: 65, speaker: 'Guest' },
    { speaker: '' },
    { t: 4500, text: 'Bye' },
  ]);
});

test('the caption is the pending text, or else the last sentence', () => {
  expect(lyricLine('第一句。第二句！')).toEqual({ line: '第二句', pending: false });
  expect(lyricLine('Done.', ' so \n far ')).toEqual({ line: 'so far', pending: true });
});
