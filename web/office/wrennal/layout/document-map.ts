/*
 * Lists the headings of a document and draws them as an indented outline that can be folded. The
 * list is read from the current document at every render, and only the ids of closed headings are
 * kept in between. A click on a toggle changes that set and renders again, while a click on a
 * heading hands its id to the `go` callback.
 */
import type { WordHeading } from '../../suite/contract/wrennal.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import { paragraphsIn } from '../model/places.ts';
import { textOf } from '../model/text.ts';

const LEVELS = 9;

/** The headings of the main text, each by the key of its paragraph. */
export function headingsOf(doc: Doc): WordHeading[] {
  const cascade = cascadeOf(doc);
  const labels = labelsOf(doc, doc.main.blocks);
  const found: WordHeading[] = [];
  for (const p of paragraphsIn(doc.main.blocks)) {
    const { outline = LEVELS } = cascade.paragraph(p);
    // Outlines count from 0 and shown levels from 1, so outline 0 becomes level 1. A paragraph
    // without an outline gets 9 here and is left out.
    if (outline >= LEVELS) continue;
    const text = textOf(p.runs).trim();
    const label = labels.get(p.key);
    const number = label && label.level.format !== 'bullet' ? `${label.text} ` : '';
    if (text) found.push({ id: String(p.key), text: number + text, level: outline + 1 });
  }
  return found;
}

/** The outline beside the page. */
export class DocumentMap {
  readonly el: HTMLElement;
  private readonly docOf: () => Doc;
  private readonly go: (id: string) => boolean;
  private readonly closed = new Set<string>();

  constructor(el: HTMLElement, docOf: () => Doc, go: (id: string) => boolean) {
    this.el = el;
    this.docOf = docOf;
    this.go = go;
  }

  items(): WordHeading[] {
    return headingsOf(this.docOf());
  }

  jump(id: string): boolean {
    return this.go(id);
  }

  /** Reached through its owner each time, as an embedding page wraps it. */
  render = (): void => {
    const items = this.items();
    const rows: HTMLElement[] = [];
    let hiddenBelow = Infinity;
    for (const [i, { id, text, level }] of items.entries()) {
      // What is deeper than a closed heading is passed over until one of the same level or above
      // comes. With levels 1, 2, 3, 1 and the first closed, 2 and 3 are skipped and the last 1
      // resets the limit.
      if (level > hiddenBelow) continue;
      hiddenBelow = this.closed.has(id) ? level : Infinity;
      const hasInner = (items[i + 1]?.level ?? 0) > level;
      const toggle = hasInner && this.toggle(id);
      const link = h(
        'button',
        { type: 'button', class: 'dm-link', translate: 'no', onclick: () => this.jump(id) },
        text,
      );
      rows.push(h('div', { class: 'dm-row', style: { paddingInlineStart: `${(level - 1) * 14}px` } }, toggle, link));
    }
    const empty = h('p', { class: 'tp-note' }, 'Headings of the document show here.');
    this.el.replaceChildren(...(rows.length > 0 ? rows : [empty]));
  };

  private toggle(id: string): HTMLElement {
    const isClosed = this.closed.has(id);
    const flip = () => {
      // `delete` tells whether the id was there, so this both opens and closes.
      if (!this.closed.delete(id)) this.closed.add(id);
      this.render();
    };
    const label = t(isClosed ? 'Expand' : 'Collapse');
    return h('button', { type: 'button', class: 'dm-tog', 'aria-label': label, onclick: flip }, isClosed ? '+' : '−');
  }
}
