import { bus } from '../suite/core/bus.ts';
import { rafThrottle } from '../suite/core/data.ts';
import { h } from '../suite/core/dom.ts';
import { i18n, t } from '../suite/page/i18n.ts';
import { tbButton } from '../suite/ui/toolbar.ts';
import type { PageView } from './layout/view.ts';
import { paragraphsIn } from './model/places.ts';
import { countsOf } from './model/text.ts';
import type { OpenFile } from './open-file.ts';

/** The line below the document: where one is in it, how long it is, and what just happened. */
export function startStatusBar(bar: HTMLElement, views: HTMLElement, file: OpenFile, view: PageView): void {
  const [page, words, message] = [h('span'), h('span'), h('span', { class: 'sb-text' })];
  bar.append(page, words, message);
  views.append(...['viewPrint', 'viewWeb', 'viewReading'].map((id) => tbButton(id)));

  // Asking where the window stands has the browser lay out what was just changed.
  const showPage = rafThrottle(() => {
    page.textContent = t('Page {0} of {1}', view.pageInView() + 1, view.pages.length);
  });
  const showWords = rafThrottle(() => {
    let count = 0;
    for (const p of paragraphsIn(file.content.main.blocks)) count += countsOf(p).words;
    words.textContent = count === 1 ? t('1 word') : t('{0} words', count);
  });
  view.scroller.addEventListener('scroll', showPage, { passive: true });
  bus.on('layout-done', ({ partial }) => {
    showPage();
    // Counting reads all of the text, for which the first page is not to wait.
    if (!partial) showWords();
  });
  // A short document may be laid out before the dictionary is there.
  void i18n.whenReady(() => {
    if (page.textContent) showPage();
    if (words.textContent) showWords();
  });
}
