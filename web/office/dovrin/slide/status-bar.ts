import { bus } from '../../suite/core/bus.ts';
import { h } from '../../suite/core/dom.ts';
import { i18n, t } from '../../suite/page/i18n.ts';
import { tbButton } from '../../suite/ui/toolbar.ts';
import { masterOf, layoutOf } from '../model/deck.ts';
import { designLabel } from '../model/designs.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideEditor } from './slide-editor.ts';

/** Where the user is, and how large it shows. */
export function statusBar(element: HTMLElement, presentation: Presentation, editor: SlideEditor): void {
  const [place, design, text, zoom] = ['sb-slide', 'sb-design', 'sb-text', 'sb-zoom'].map((name) =>
    h('span', { class: name, translate: 'no' }),
  );
  element.append(
    ...[place, design, text].flatMap((part) => part ?? []),
    tbButton('zoomOut'),
    zoom ?? '',
    tbButton('zoomIn'),
    tbButton('zoomFit'),
  );
  const show = () => {
    const { deck, index, slide } = presentation;
    place?.replaceChildren(t('Slide {0} of {1}', index + 1, deck.slides.length));
    const { themeName = '' } = (slide && masterOf(deck, layoutOf(deck, slide))?.content()) ?? {};
    const label = designLabel(themeName);
    design?.replaceChildren(label === themeName ? themeName : t(label));
    zoom?.replaceChildren(`${editor.zoomPct()}%`);
  };
  presentation.onChange(show);
  presentation.onFocus(show);
  bus.on('zoom', show);
  show();
  // The bar stands before the dictionary is there.
  void i18n.whenReady(show);
}
