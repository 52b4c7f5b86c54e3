import { sleep } from '../../src/common/time.ts';

const RETRY_MS = 1000;
/** Where it is not the server, trying again helps nobody. */
export const MOST_ATTEMPTS = 10;

/** Whether the page's server can be reached at all, whatever it answers. */
export async function isServerThere(): Promise<boolean> {
  // Outside a page there is none to wait for.
  if (typeof document === 'undefined') return true;
  return fetch(document.baseURI, { method: 'HEAD' }).then(
    () => true,
    () => false,
  );
}

/** Waits for a server that is away. */
export async function serverBack(): Promise<void> {
  while (!(await isServerThere())) await sleep(RETRY_MS);
}

/** Loads something that the server has, as soon as there is one. A failure beside a server that answers counts. */
export async function loadWhenServed<Value>(load: () => Promise<Value>, { attempts = 1 } = {}): Promise<Value> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await load();
    } catch (error) {
      if (attempt >= attempts && (await isServerThere())) throw error;
      await serverBack();
    }
  }
}

/** False where the browser shows its own page about a failure, or where something that the page loads failed. */
function isWhole({ contentWindow, contentDocument }: HTMLIFrameElement): boolean {
  if (!contentWindow || !contentDocument) return false;
  const loaded = contentWindow.performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  return loaded.every(({ responseStatus }) => responseStatus !== 0);
}

/** Loads a page of the same origin into a frame. While the server is away, it waits for it. */
export async function loadFramePage(frame: HTMLIFrameElement, url: string): Promise<void> {
  for (let attempts = 1; ; attempts++) {
    const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
    frame.src = url;
    await loaded;
    if (isWhole(frame) || attempts === MOST_ATTEMPTS) return;
    await sleep(RETRY_MS);
    await serverBack();
    // Another page may have been asked for meanwhile.
    if (!frame.isConnected || frame.src !== new URL(url, document.baseURI).href) return;
  }
}
