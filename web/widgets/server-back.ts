import { sleep } from '../../src/common/time.ts';

const RETRY_MS = 1000;

/** Whether the page's server can be reached at all, whatever it answers. */
export const isServerThere = (): Promise<boolean> =>
  fetch(document.baseURI, { method: 'HEAD' }).then(
    () => true,
    () => false,
  );

/** Waits for a server that is away. */
export async function serverBack(): Promise<void> {
  while (!(await isServerThere())) await sleep(RETRY_MS);
}

/** Loads a page of the same origin into a frame, as soon as there is a server that has it. */
export async function loadFramePage(frame: HTMLIFrameElement, url: string): Promise<void> {
  for (;;) {
    const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
    frame.src = url;
    await loaded;
    // The browser's own page about the failure is of no origin.
    if (frame.contentDocument || (await isServerThere())) return;
    await serverBack();
    // Another page may have been asked for meanwhile.
    if (!frame.isConnected || frame.src !== new URL(url, document.baseURI).href) return;
  }
}
