// From the microphone's floats, at whatever rate it has, to the chunks that the recogniser takes.

import { clamp } from '../../../src/common/clamp.ts';
import { toBase64 } from '../../widgets/base64.ts';

const ASR_SAMPLE_RATE = 16_000;
/** 128 ms. */
const ASR_CHUNK_SAMPLES = 2048;

export interface Chunker {
  push(block: Float32Array): void;
  /** Gives out the chunk that is partly filled. */
  flushTail(): void;
}

/** Linear interpolation. The phase carries over from block to block, so the joints cannot be heard. */
export function makeResampler(srcRate: number, dstRate: number): (block: Float32Array) => Float32Array {
  if (srcRate === dstRate) return (block) => block;
  const step = srcRate / dstRate;
  let carry = new Float32Array();
  let position = 0;

  return (block) => {
    const input = concatF32(carry, block);
    const output: number[] = [];
    for (; position + 2 <= input.length; position += step) {
      const index = Math.floor(position);
      const from = input[index] ?? 0;
      output.push(from + ((input[index + 1] ?? 0) - from) * (position - index));
    }
    const consumed = Math.min(Math.floor(position), input.length);
    position -= consumed;
    carry = input.slice(consumed);
    return Float32Array.from(output);
  };
}

function concatF32(first: Float32Array, second: Float32Array): Float32Array {
  const joined = new Float32Array(first.length + second.length);
  joined.set(first);
  joined.set(second, first.length);
  return joined;
}

/** `onChunk` gets base64 of 16-bit little-endian samples. */
export function createChunker(deviceRate: number, onChunk: (base64: string) => void): Chunker {
  const resample = makeResampler(deviceRate, ASR_SAMPLE_RATE);
  const chunk = new DataView(new ArrayBuffer(ASR_CHUNK_SAMPLES * 2));
  let filled = 0;

  function flushTail(): void {
    if (filled > 0) onChunk(toBase64(new Uint8Array(chunk.buffer, 0, filled * 2)));
    filled = 0;
  }

  function push(block: Float32Array): void {
    for (const sample of resample(block)) {
      chunk.setInt16(filled++ * 2, clamp(sample, -1, 1) * (sample < 0 ? 32_768 : 32_767), true);
      if (filled === ASR_CHUNK_SAMPLES) flushTail();
    }
  }

  return { push, flushTail };
}

/** The level for a meter, from 0 to 1: it rises at once and falls gently. */
export function nextLevel(previous: number, block: Float32Array): number {
  const rms = Math.sqrt(block.reduce((sum, sample) => sum + sample * sample, 0) / (block.length || 1));
  return Math.max(Math.min(rms * 3.4, 1), previous * 0.88);
}
