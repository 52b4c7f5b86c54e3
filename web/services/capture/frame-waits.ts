import { sleep } from '../../../src/common/time.ts';

const HIDDEN_FRAME_MS = 50;
const FIRST_FRAME_TIMEOUT_MS = 8000;

/** Waits until the page has been drawn `count` times. A hidden page is never drawn, so there time stands in. */
export async function waitFrames(count = 2): Promise<void> {
  if (document.hidden) return sleep(count * HIDDEN_FRAME_MS);
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
}

export function waitVideoFrame(video: HTMLVideoElement): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('capture frame timeout')), FIRST_FRAME_TIMEOUT_MS);
    const arrived = () => {
      clearTimeout(timer);
      resolve();
    };
    if (video.requestVideoFrameCallback) video.requestVideoFrameCallback(arrived);
    else if (video.videoWidth) void waitFrames().then(arrived);
    else video.addEventListener('loadeddata', arrived, { once: true });
  });
}
