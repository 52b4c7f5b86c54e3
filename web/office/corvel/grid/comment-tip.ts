/*
 * Follows the pointer over the grid and uses one tip element for whatever comment lies under it.
 * Each move turns the pointer's place into a cell and looks for a comment there; pressing,
 * scrolling or leaving hides the tip. The comment now shown is remembered, so that moves within
 * one cell cost no new layout.
 */
import { h } from '../../suite/core/dom.ts';
import type { Comment } from '../model/rules.ts';
import type { Grid } from './grid.ts';

/** Shows the comment of the cell under the pointer beside it. */
export function showComments(grid: Grid): void {
  const tip = h('div', { class: 'grid-comment', role: 'tooltip', translate: 'no', hidden: true });
  let shown: Comment | undefined;
  grid.element.append(tip);
  const { element } = grid.bars;

  function show(comment: Comment | undefined): void {
    if (comment === shown) return;
    shown = comment;
    tip.hidden = !comment;
    if (!comment) return;
    tip.textContent = comment.text;
    const { r, c } = comment;
    const { x, y, w } = grid.viewport.cellBox({ r1: r, c1: c, r2: r, c2: c });
    // The tip has to be visible and hold its new text before it is measured. With x 700, w 80, a
    // tip of 200 and 900 in all, 992 is too much, so it goes to the left, at 490.
    const isLeft = x + w + tip.offsetWidth + 12 > element.clientWidth;
    tip.style.left = `${isLeft ? Math.max(0, x - tip.offsetWidth - 10) : x + w + 10}px`;
    tip.style.top = `${Math.max(0, Math.min(y, element.clientHeight - tip.offsetHeight - 4))}px`;
  }
  element.addEventListener('pointermove', (event) => {
    const { comments } = grid.sheet();
    if (comments.length === 0 || event.buttons !== 0) {
      show(undefined);
      return;
    }
    const { left, top } = element.getBoundingClientRect();
    const [x, y] = [event.clientX - left, event.clientY - top];
    const { headingWidth, headingHeight } = grid.viewport;
    const { r, c } = grid.viewport.cellAt(x, y);
    show(
      x > headingWidth && y > headingHeight
        ? comments.find((comment) => comment.r === r && comment.c === c)
        : undefined,
    );
  });
  for (const event of ['pointerleave', 'scroll', 'pointerdown']) element.addEventListener(event, () => show(undefined));
}
