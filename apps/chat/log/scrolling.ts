import { nextTick, shallowRef } from 'vue';
import type { ChatViewHandle } from '../../../web/chat/view/contract.ts';

/** A vertical stretch of the screen. */
interface Span {
  top: number;
  bottom: number;
}

const NEAR_TOP_PX = 48;
const LEAD_PX = 120;

/** True near the top, or when the earliest loaded question is about to come into view. */
export function shouldLoadOlderHistory(scrollTop: number, viewport: Span, firstUser?: Span): boolean {
  if (scrollTop < NEAR_TOP_PX) return true;
  return !!firstUser && firstUser.bottom > viewport.top - LEAD_PX && firstUser.top < viewport.bottom;
}

export type Scrolling = ReturnType<typeof createScrolling>;

/** Moves the log. Only the log: scrolling an element into view would drag the whole window along. */
export function createScrolling() {
  const chatView = shallowRef<ChatViewHandle | null>(null);
  const log = () => chatView.value?.el() ?? null;

  function scrollLogTo(element: Element, { block, behavior }: ScrollIntoViewOptions = {}): void {
    const box = log();
    if (!box) return;
    // Rectangles are in the page's pixels and scroll offsets in the app's, which a font scale sets apart.
    const zoom = box.currentCSSZoom;
    const [{ top, height }, frame] = [element.getBoundingClientRect(), box.getBoundingClientRect()];
    const above =
      block === 'center' ? (frame.height - height) / 2 / zoom : parseFloat(getComputedStyle(box).paddingTop);
    const offset = (top - frame.top) / zoom - (above || 0);
    const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (Math.abs(offset) > 1) box.scrollBy({ top: offset, behavior: still ? 'instant' : behavior });
  }

  /** Keeps the rows on screen where they are while `prepend` adds others above them. */
  async function keepPlace(prepend: () => void): Promise<void> {
    const box = log();
    const fromEnd = box ? box.scrollHeight - box.scrollTop : 0;
    prepend();
    await nextTick();
    if (box) box.scrollTop = box.scrollHeight - fromEnd;
  }

  return {
    chatView,
    log,
    scrollLogTo,
    keepPlace,
    atBottom: () => chatView.value?.isAtBottom() ?? true,
    /** Follows the end after the next render. Unless forced, a reader who has scrolled up is only told of the news. */
    scroll: (force = false) => chatView.value?.scrollToBottom(force),
    ensureClarifyTopVisible: (id: string) => chatView.value?.revealClarify(id),
  };
}
