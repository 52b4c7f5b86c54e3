// Runs on the audio thread, and does no more there than hand each block of samples to the page.

class OstrelPcmTap extends AudioWorkletProcessor {
  process(inputs) {
    // A copy, because the engine fills the same array again for the next block.
    const block = inputs[0]?.[0]?.slice();
    if (block?.length) this.port.postMessage(block, [block.buffer]);
    return true;
  }
}

registerProcessor('ostrel-pcm-tap', OstrelPcmTap);
