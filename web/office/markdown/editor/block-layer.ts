import { nodeElement, placeCaretAt } from './dom.ts';
import { DRAWING_LAYER, SOURCE_LAYER, SPECIAL_BLOCK } from './library.ts';

/** For so long the selection may still be on its way into a block that was pressed. */
const HOLD_MS = 250;

const hasLayers = (block: Element) =>
  [SOURCE_LAYER, DRAWING_LAYER].every((layer) => block.querySelector(`:scope > .${layer}`) !== null);

/**
 * Shows the source of one block of code, mathematics or a diagram at a time, the one at the caret, and of all others the
 * drawing. The style sheet goes by the classes set here.
 */
export function createBlockLayer(root: HTMLElement, readonly: () => boolean) {
  const doc = root.ownerDocument;
  const view = doc.defaultView ?? window;
  const stopped = new AbortController();
  let active: Element | null = null;
  let holdUntil = 0;
  /** A press made the block active, and no key has been pressed since. */
  let pointerActive = false;
  let frame = 0;

  const blockAt = (target: EventTarget | Node | null) => {
    const block = nodeElement(target as Node | null)?.closest(SPECIAL_BLOCK);
    return block && root.contains(block) && hasLayers(block) ? block : null;
  };

  function activate(block: Element | null): void {
    if (active !== block) active?.classList.remove('omd-block-active');
    active = block;
    if (active && !active.classList.contains('omd-block-active')) active.classList.add('omd-block-active');
  }

  function followSelection(): void {
    if (stopped.signal.aborted) return;
    if (readonly()) return activate(null);
    if (active && Date.now() < holdUntil) return;
    const own = blockAt(doc.getSelection()?.anchorNode ?? null);
    if (own) {
      pointerActive = false;
      activate(own);
    } else if (!pointerActive && !active?.contains(doc.activeElement)) {
      activate(null);
    }
  }

  function sync(): void {
    if (stopped.signal.aborted) return;
    for (const block of root.querySelectorAll(SPECIAL_BLOCK)) {
      if (block.classList.contains('omd-block-layered') !== hasLayers(block)) {
        block.classList.toggle('omd-block-layered');
      }
    }
    if (active && (!root.contains(active) || !hasLayers(active))) activate(null);
    followSelection();
  }

  function followSoon(): void {
    frame ||= view.requestAnimationFrame(() => {
      frame = 0;
      followSelection();
    });
  }

  /**
   * Coloured code that is pressed makes way for its source, and browsers then leave the caret where it was. What one
   * types would go there. A drawing stays, and the library knows of it.
   */
  function seatCaret({ target, clientX, clientY }: MouseEvent): void {
    const block = readonly() ? null : blockAt(target);
    const source = block?.querySelector(`:scope > .${SOURCE_LAYER} > code`);
    if (!source || nodeElement(target as Node)?.closest(`.${DRAWING_LAYER}`)) return;
    if (block?.contains(doc.getSelection()?.anchorNode ?? null)) return;
    const place = doc.caretRangeFromPoint?.(clientX, clientY);
    if (place && source.contains(place.startContainer)) placeCaretAt(doc, place.startContainer, place.startOffset);
    else placeCaretAt(doc, source, 0);
  }

  const listen = (target: EventTarget, name: string, listener: (event: Event) => void) =>
    target.addEventListener(name, listener, { capture: true, signal: stopped.signal });
  listen(root, 'pointerdown', ({ target }) => {
    if (readonly()) return;
    const block = blockAt(target);
    pointerActive = block !== null;
    holdUntil = block ? Date.now() + HOLD_MS : 0;
    activate(block);
  });
  listen(root, 'focusin', ({ target }) => {
    const block = blockAt(target);
    if (readonly() || !block) return;
    pointerActive = false;
    holdUntil = 0;
    activate(block);
  });
  listen(root, 'click', (event) => seatCaret(event as MouseEvent));
  listen(root, 'keydown', () => (pointerActive = false));
  listen(root, 'focusout', followSoon);
  listen(doc, 'selectionchange', followSoon);
  const observer = new MutationObserver(sync);
  observer.observe(root, { childList: true, subtree: true });
  root.classList.add('omd-block-single');
  sync();

  return {
    sync,
    destroy(): void {
      stopped.abort();
      observer.disconnect();
      view.cancelAnimationFrame(frame);
      activate(null);
      root.classList.remove('omd-block-single');
      for (const block of root.querySelectorAll('.omd-block-layered')) block.classList.remove('omd-block-layered');
    },
  };
}
