/*
 * Derives the full-screen flag from the element that the document reports, after every change and
 * every toggle, so leaving by other means also updates it.
 */
import { onBeforeUnmount, type Ref, ref } from 'vue';
import { fullscreenElement, onFullscreenChange, setFullscreen } from '../../core/fullscreen.ts';

/** Lets the app's content, without the title bar, fill the screen. */
export function useBodyFullscreen(body: Readonly<Ref<HTMLElement | null>>) {
  const bodyFs = ref(false);
  const sync = () => (bodyFs.value = body.value !== null && fullscreenElement() === body.value);
  const life = new AbortController();
  onFullscreenChange(sync, life.signal);

  async function toggleWinBodyFullscreen(): Promise<void> {
    try {
      if (body.value) await setFullscreen(body.value, !bodyFs.value);
    } catch (error) {
      console.error('[win-body fullscreen]', error);
    }
    sync();
  }

  // This runs before the unmount, while `body` still holds its element; with null there, the
  // toggle would do nothing.
  onBeforeUnmount(() => {
    life.abort();
    if (bodyFs.value) void toggleWinBodyFullscreen();
  });

  return { bodyFs, toggleWinBodyFullscreen };
}
