/*
 * Builds the About dialog that apps show with their own name and paragraphs, followed by the
 * licence and font notices. The same licence page address serves the link's href and the click
 * handler, which opens the page through the host.
 */
import type { DialogHandle } from '../contract.ts';
import { h } from '../core/dom.ts';
import { icons } from '../icons/icons.ts';
import { baseUrl } from '../page/apps.ts';
import { host } from '../page/host.ts';
import { t } from '../page/i18n.ts';
import { editionName, VERSION } from '../page/versions.ts';
import { dialog } from './dialog.ts';

const LICENCE =
  'Mellori is open source under the Apache License 2.0. It is provided as is, without warranty of any kind. It is an independent project: product names in its documentation are trademarks of their owners, with whom it is not affiliated.';
const FONTS =
  'Font names are used solely to identify the fonts specified in documents and to maintain interoperability with Office Open XML files and the applications that create them; such names may be trademarks of their respective owners. Mellori renders text with the fonts installed on your computer. Where a specified font is not installed, Mellori substitutes an open-source font supplied with it or another font available on your computer, and the document may therefore appear differently than in other applications. Mellori does not include or distribute any commercial font software.';

export function licencesUrl(): string {
  return `${baseUrl()}oss-licenses.html`;
}

/**
 * A failure is logged and goes no further, so callers may drop the promise without causing an
 * unhandled rejection.
 */
export async function showLicenses(): Promise<void> {
  try {
    await host.newWindow(licencesUrl());
  } catch (error) {
    console.error('licenses:', error);
  }
}

export function about({ name, text }: { name: string; text: string[] }): DialogHandle {
  const link = h(
    'a',
    {
      href: licencesUrl(),
      target: '_blank',
      rel: 'noopener',
      // The browser's own navigation is stopped first, or the page could open twice: once from the
      // href and once through the host.
      onclick: (event: MouseEvent) => {
        event.preventDefault();
        void showLicenses();
      },
    },
    'Open source licenses',
  );
  // The link stands where the translated sentence has its placeholder.
  const [before = '', after = ''] = t('Made possible by open source software: {0}.').split('{0}');
  // The edition name is marked as not to be translated, while the version line goes through t.
  const head = h(
    'div',
    { class: 'about-head' },
    h('span', { html: icons.app(48) }),
    h('div', null, h('strong', { translate: 'no' }, editionName(name)), h('div', null, t('Version {0}', VERSION))),
  );
  const paragraphs = text.map((paragraph) => h('p', null, paragraph));
  // The sentence is assembled from its two halves around the link element. If a translation has no
  // placeholder, the whole sentence lands in `before`, `after` is empty, and the link follows at
  // the end.
  const body = h(
    'div',
    { class: 'about' },
    head,
    ...paragraphs,
    h('p', { translate: 'no' }, before, link, after),
    h('p', null, LICENCE),
    h('p', { class: 'about-marks' }, FONTS),
  );
  return dialog({ title: t('About {0}', name), width: 420, body });
}
