const QUIET_MS = 300;
const LONGEST_MS = 8000;
const IMAGES_MS = 1500;
const CHECK_MS = 100;

/**
 * Waits until a rendered document has its pictures and fonts, and no chart in it moves any more. After a while it goes
 * on all the same, with the document as it is.
 */
export async function previewSettled(root: HTMLElement, alive: () => boolean): Promise<void> {
  const started = performance.now();
  let changed = started;
  let isLoaded = false;
  const observer = new MutationObserver(() => (changed = performance.now()));
  observer.observe(root, { childList: true, subtree: true, attributes: true, characterData: true });
  void Promise.all([imagesLoaded(root), document.fonts.ready]).then(() => {
    isLoaded = true;
    changed = performance.now();
  });
  const isMoving = () => !isLoaded || performance.now() - changed < QUIET_MS;
  while (alive() && performance.now() - started < LONGEST_MS && isMoving()) {
    await new Promise((resolve) => setTimeout(resolve, CHECK_MS));
  }
  observer.disconnect();
}

async function imagesLoaded(root: HTMLElement): Promise<void> {
  const loading = [...root.querySelectorAll('img')].filter(({ complete }) => !complete);
  const ends = loading.map(
    (image) =>
      new Promise((resolve) => {
        image.addEventListener('load', resolve, { once: true });
        image.addEventListener('error', resolve, { once: true });
      }),
  );
  await Promise.race([Promise.all(ends), new Promise((resolve) => setTimeout(resolve, IMAGES_MS))]);
}
