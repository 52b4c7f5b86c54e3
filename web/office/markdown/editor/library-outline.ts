/*
 * Moves the library's outline to the left or right of the text and gives its title a button for
 * switching sides. Mounting applies the stored side, and a click stores the opposite one and
 * places the pane again. The pane's class holds the current side, so no variable has to follow it.
 */
import { readOutlineSide, type Side, writeOutlineSide } from '../outline-side.ts';
import { inLanguage } from '../texts.ts';
import { OUTLINE, TOOLBAR } from './library.ts';

const ON_RIGHT = 'vditor-outline--right';

/** Puts the library's outline on one side of the text. */
export function placeOutlinePane(doc: Document, side: Side): boolean {
  const pane = doc.querySelector<HTMLElement>(OUTLINE);
  const parent = pane?.parentElement;
  if (!pane || !parent) return false;
  const isRight = side === 'right';
  pane.classList.toggle(ON_RIGHT, isRight);
  // Both calls move the existing pane, so its content and listeners stay.
  if (isRight) parent.append(pane);
  else parent.prepend(pane);
  const isHidden = pane.style.display === 'none';
  const toolbar = doc.querySelector<HTMLElement>(TOOLBAR);
  // Only a visible pane on the left pushes the toolbar in: 250 pixels wide gives 255px, a width of
  // 0 falls back to 220 and gives 225px, and otherwise 5px remain.
  if (toolbar) toolbar.style.paddingLeft = `${5 + (isHidden || isRight ? 0 : pane.offsetWidth || 220)}px`;
  const button = pane.querySelector<HTMLElement>('.omd-outline-side');
  if (button) paintOutlineSideButton(button, side);
  return true;
}

export function paintOutlineSideButton(button: HTMLElement, side: Side): void {
  button.title = side === 'right' ? inLanguage('放到左侧', 'Move left') : inLanguage('放到右侧', 'Move right');
  button.setAttribute('aria-label', button.title);
  button.textContent = side === 'right' ? '←' : '→';
}

/** Gives the outline a button that moves it to the other side, for every outline from now on. */
export function mountOutlineSide(doc: Document): boolean {
  const title = doc.querySelector(`${OUTLINE}__title`);
  if (!title) return false;
  // Mounting again adds no second button, but still places the pane.
  if (!title.querySelector('.omd-outline-side')) {
    const button = doc.createElement('button');
    Object.assign(button, { type: 'button', className: 'omd-outline-side' });
    button.dataset.action = 'outline-side';
    button.addEventListener('click', (event) => {
      event.preventDefault();
      event.stopPropagation();
      const isRight = doc.querySelector(OUTLINE)?.classList.contains(ON_RIGHT);
      placeOutlinePane(doc, writeOutlineSide(isRight ? 'left' : 'right'));
    });
    title.append(button);
  }
  return placeOutlinePane(doc, readOutlineSide());
}
