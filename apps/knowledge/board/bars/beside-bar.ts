import { popBesideBar } from '../../../../src/common/board/geometry/popovers.ts';
import { applyFitPop } from '../../../../web/widgets/popover/pop-fit.ts';

const MARGIN = 8;

/**
 * Puts a panel beside the whole bar that it was opened from, so that what it changes stays in view. Where there is no
 * room for that, it goes below its button.
 */
export function placeBesideBar(panel: HTMLElement, board: Element): void {
  const { style, parentElement: anchor } = panel;
  const bar = anchor?.closest('.board-bar')?.getBoundingClientRect();
  const button = anchor?.getBoundingClientRect();
  const host = board.getBoundingClientRect();
  for (const name of ['left', 'top', 'max-width', 'max-height', 'transform']) style.removeProperty(name);

  const { width: w, height: h } = panel.getBoundingClientRect();
  const at = popBesideBar(bar, button, host, { w, h });
  const left = host.left + (at?.left ?? 0);
  const isClear = bar && (left >= bar.right || left + w <= bar.left) && h + 2 * MARGIN <= host.height;
  if (!at || !button || !isClear) {
    applyFitPop(panel, board, { prefer: 'below' });
    return;
  }
  // Rectangles are in the page's pixels, which a larger font scale makes smaller than the app's.
  const px = (length: number) => `${length / panel.currentCSSZoom}px`;
  panel.classList.add('below');
  style.left = px(left - button.left);
  style.top = px(host.top + at.top - button.top);
}
