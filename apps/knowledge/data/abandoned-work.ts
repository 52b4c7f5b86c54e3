// What a page has begun and another may finish, once the first is gone.

const BROWSER_KEY = 'ostrel.recordingBrowser';

/** The same for all windows and tabs of a browser, and from one start to the next. */
function thisBrowser(): string {
  const known = localStorage.getItem(BROWSER_KEY);
  const id = known ?? crypto.randomUUID();
  if (!known) localStorage.setItem(BROWSER_KEY, id);
  return id;
}

/** Who was at it last, and when. */
export interface Sign {
  browser: string;
  savedAt: number;
}

export const signOfLife = (): Sign => ({ browser: thisBrowser(), savedAt: Date.now() });

/** Keeps all other pages from taking the work over until the answer is called. */
export function claim(name: string): () => void {
  const { promise, resolve } = Promise.withResolvers<void>();
  void navigator.locks?.request(name, () => promise);
  return resolve;
}

/**
 * Runs `work` unless a page still has the claim. What goes on in another browser can't be seen from here: it has ended
 * after `silenceMs` without a word.
 */
export async function whenAbandoned(
  name: string,
  { browser, savedAt }: Sign,
  silenceMs: number,
  work: () => Promise<unknown>,
): Promise<void> {
  if (browser && browser !== thisBrowser() && Date.now() - savedAt < silenceMs) return;
  // A page that was not loaded safely has no locks.
  if (!navigator.locks) return;
  await navigator.locks.request(name, { ifAvailable: true }, async (lock) => lock && work());
}
