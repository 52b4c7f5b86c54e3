// Loading a picture from the web tells its server whatever the address says. A text that a model or a stranger wrote
// must not do that by being shown, so such a picture is a button until the user wants it.

import { escapeHtml } from '../../../src/common/escape-html.ts';
import { isWebUrl } from '../../../src/common/urls.ts';
import { t } from '../../core/i18n/translate.ts';

/** The addresses that the user has let load, for as long as the page lives: a text is rendered again and again. */
const wanted = new Set<string>();

/** A picture of ours, or the button that names where it would come from. */
export function pictureHtml(src: string, alt: string): string {
  const { origin, host } = URL.parse(src, document.baseURI) ?? {};
  if (!isWebUrl(src) || origin === location.origin || wanted.has(src)) {
    return `<img src="${escapeHtml(src)}" alt="${escapeHtml(alt)}" loading="lazy">`;
  }
  const label = t('pictureFromOutside', { host: host || src });
  const attributes = { 'data-src': src, 'data-alt': alt, title: src };
  const written = Object.entries(attributes).map(([name, value]) => `${name}="${escapeHtml(value)}"`);
  return `<button type="button" class="outside-picture" ${written.join(' ')}>${escapeHtml(label)}</button>`;
}

/** Answers the buttons, in whichever app's shadow tree they stand. The listener lives as long as the page. */
export function showPicturesOnClick(): void {
  addEventListener('click', showPicture, { capture: true });
}

function showPicture(event: MouseEvent): void {
  const [target] = event.composedPath();
  const button = target instanceof Element ? target.closest<HTMLElement>('.outside-picture[data-src]') : null;
  if (!button) return;
  // The picture may be the label of a link.
  event.preventDefault();
  event.stopPropagation();
  const { src = '', alt = '' } = button.dataset;
  wanted.add(src);
  button.outerHTML = pictureHtml(src, alt);
}
