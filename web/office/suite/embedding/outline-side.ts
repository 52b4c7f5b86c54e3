/*
 * Wraps the `render` of the outline pane, so that each drawing is followed by `dress`, which adds
 * a head, a side button and chevrons. The side in use stands in the map's `data-side`, where the
 * button's click reads it; the imported functions read and write the stored choice.
 */
import { readOutlineSide, type Side, writeOutlineSide } from '../../markdown/outline-side.ts';
import type { WrennalPage } from '../contract/wrennal.ts';

const CHEVRON =
  '<svg class="dm-chev" width="10" height="10" viewBox="0 0 10 10" fill="none" stroke="currentColor" stroke-width="1.6" aria-hidden="true"><path d="m2 3.5 3 3 3-3"/></svg>';

const bound = new WeakSet<object>();

/** Gives the word processor's outline a head, with a button that puts it on the other side of the page. */
export function bindDocmapSide(win: Window = window): void {
  const { docmap } = ((win as { L?: Partial<WrennalPage> }).L?.panes ?? {}) as Partial<WrennalPage['panes']>;
  if (!docmap?.render || bound.has(docmap)) return;
  bound.add(docmap);
  const render = docmap.render.bind(docmap);
  docmap.render = () => {
    render();
    // A pane that shows thumbnails gets no head.
    if (docmap.el && !docmap.el.querySelector('.thumbs')) dress(docmap.el);
  };
}

function dress(map: HTMLElement): void {
  const doc = map.ownerDocument;
  const chinese = doc.documentElement.lang.startsWith('zh');
  const head = doc.createElement('div');
  head.className = 'dm-head';
  head.textContent = chinese ? '大纲' : 'Outline';
  const button = doc.createElement('button');
  button.type = 'button';
  button.className = 'dm-side';
  button.dataset.action = 'outline-side';
  head.append(button);
  // A head left from an earlier drawing goes first, so there is never a second.
  map.querySelector('.dm-head')?.remove();
  map.prepend(head);

  for (const toggle of map.querySelectorAll('.dm-tog')) {
    const sign = toggle.textContent?.trim();
    // A toggle that already has its chevron contains no text and is passed over, which keeps its
    // class.
    if (sign !== '+' && sign !== '−' && sign !== '-') continue;
    toggle.innerHTML = CHEVRON;
    toggle.classList.toggle('dm-shut', sign === '+');
  }

  function show(side: Side): void {
    map.dataset.side = side;
    // The arrow points to where a click would move the outline, not to where it is.
    button.textContent = side === 'right' ? '←' : '→';
    const label = side === 'right' ? ['放到左侧', 'Move to the left'] : ['放到右侧', 'Move to the right'];
    button.title = label[chinese ? 0 : 1] ?? '';
    button.setAttribute('aria-label', button.title);
  }
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    // Shows the side that the write returns, not the one asked for.
    show(writeOutlineSide(map.dataset.side === 'right' ? 'left' : 'right'));
  });
  show(readOutlineSide());
}
