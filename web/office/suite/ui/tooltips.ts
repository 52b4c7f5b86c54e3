/*
 * Shows one shared tooltip element for whatever carries `data-tip`, from listeners on the
 * document. Entering such an element starts a timer; leaving it, a press or a key cancels the
 * timer and takes the tip away.
 */
import { t } from '../page/i18n.ts';

const DELAY_MS = 650;

let tip: HTMLElement | null = null;
let tracked: Element | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

export function hideTip(): void {
  clearTimeout(timer);
  tip?.remove();
}

function show(element: Element, x: number, y: number): void {
  const text = element.getAttribute('data-tip');
  // The element may have left the page during the delay.
  if (!text || !element.isConnected) return;
  tip ??= Object.assign(document.createElement('div'), { className: 'tooltip', role: 'tooltip' });
  tip.textContent = element.closest('[translate="no"]') ? text : t(text);
  document.body.append(tip);
  const { offsetWidth: width, offsetHeight: height } = tip;
  const left = Math.min(x + 2, innerWidth - 4 - width);
  // Flips above the pointer near the bottom edge: with a window 800 high, y 780 and height 24, 824
  // passes 796, so top is 750.
  const top = y + 20 + height > innerHeight - 4 ? y - height - 6 : y + 20;
  tip.style.left = `${Math.max(2, left)}px`;
  tip.style.top = `${Math.max(2, top)}px`;
}

/** Shows what an element's `data-tip` says once the pointer has rested on it. */
export function startTooltips(): void {
  document.addEventListener('pointerover', (event) => {
    const element = (event.target as Element).closest('[data-tip]');
    if (element === tracked) return;
    hideTip();
    tracked = event.pointerType === 'touch' ? null : element;
    if (element && tracked) timer = setTimeout(() => show(element, event.clientX, event.clientY), DELAY_MS);
  });
  for (const name of ['pointerdown', 'keydown']) {
    document.addEventListener(
      name,
      () => {
        hideTip();
        tracked = null;
      },
      true,
    );
  }
}
