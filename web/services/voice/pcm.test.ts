/*
 * Checks that resampling leaves no seams between blocks, and that samples are packed into chunks
 * of the right size and bytes.
 */
import { expect, test } from 'vitest';
import { createChunker, makeResampler } from './pcm.ts';

test.each([48_000, 44_100, 8000])('a ramp at %i Hz stays a ramp across the joints of its blocks', (rate) => {
  const resample = makeResampler(rate, 16_000);
  const blocks = Array.from({ length: 40 }, (_, block) =>
    Float32Array.from({ length: 128 }, (_, n) => block * 128 + n),
  );
  const output = blocks.flatMap((block) => [...resample(block)]);
  const step = rate / 16_000;
  // At 48 kHz the step is 3, so 5120 samples give about 1707.
  expect(Math.abs(output.length - (40 * 128) / step)).toBeLessThan(4);
  expect(Math.max(...output.map((sample, n) => Math.abs(sample - n * step)))).toBeLessThan(0.01);
});

test('samples leave in full chunks, clamped and little-endian, and the rest only when flushed', () => {
  const chunks: string[] = [];
  const chunker = createChunker(16_000, (chunk) => chunks.push(chunk));
  chunker.push(Float32Array.of(...new Float32Array(2048), 2, -2, 0.5));
  // 2048 samples are 4096 bytes, which base64 turns into 1366 groups of 4 characters.
  expect(chunks.map(({ length }) => length)).toEqual([5464]);
  chunker.flushTail();
  chunker.flushTail();
  expect(chunks.slice(1).map(atob)).toEqual(['\xff\x7f\x00\x80\xff\x3f']);
});
