/*
 * Gathers a sheet's print settings from several children of its root into one `PageSetup`. Each
 * part may be missing, and then a default takes its place, partly from `PAGE_SETUP` and partly
 * written here.
 */
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { type HeaderFooter, PAGE_SETUP, type PageSetup } from '../model/page-setup.ts';
import { childOf, childrenOf, flagOf, numberOf } from './fonts.ts';

export function readPageSetup(root: XmlElement): PageSetup {
  const [setup, margins, options] = ['pageSetup', 'pageMargins', 'printOptions'].map((name) => childOf(root, name));
  const texts = childOf(root, 'headerFooter');
  // Whether the page is fitted is told by the sheet's properties; the numbers of pages stand in
  // `pageSetup` and count only if this is set.
  const fits = flagOf(childOf(childOf(root, 'sheetPr'), 'pageSetUpPr'), 'fitToPage');
  const side = (name: keyof PageSetup['margins']) => numberOf(margins, name) ?? PAGE_SETUP.margins[name];

  function textOf(what: 'Header' | 'Footer'): HeaderFooter {
    // The two words make the element's name: "odd" and "Header" give `oddHeader`.
    const text = (which: string) => childOf(texts, which + what)?.textContent ?? '';
    return {
      odd: text('odd'),
      ...(flagOf(texts, 'differentOddEven') && { even: text('even') }),
      ...(flagOf(texts, 'differentFirst') && { first: text('first') }),
    };
  }
  // Breaks without a numeric id are dropped. The sort needs its comparison, since by default 10
  // would come before 9 as text.
  const breaks = (name: string) =>
    childrenOf(childOf(root, name), 'brk')
      .flatMap((entry) => numberOf(entry, 'id') ?? [])
      .sort((a, b) => a - b);

  // Paper has two defaults: 1 if `pageSetup` is there without a size, and that of `PAGE_SETUP` if
  // the element is missing.
  return {
    landscape: setup?.getAttribute('orientation') === 'landscape',
    paper: numberOf(setup, 'paperSize') ?? (setup ? 1 : PAGE_SETUP.paper),
    scale: numberOf(setup, 'scale') ?? 100,
    fit: fits ? { width: numberOf(setup, 'fitToWidth') ?? 1, height: numberOf(setup, 'fitToHeight') ?? 1 } : null,
    margins: {
      left: side('left'),
      right: side('right'),
      top: side('top'),
      bottom: side('bottom'),
      header: side('header'),
      footer: side('footer'),
    },
    centerAcross: flagOf(options, 'horizontalCentered'),
    centerDown: flagOf(options, 'verticalCentered'),
    gridLines: flagOf(options, 'gridLines'),
    headings: flagOf(options, 'headings'),
    overThenDown: setup?.getAttribute('pageOrder') === 'overThenDown',
    blackAndWhite: flagOf(setup, 'blackAndWhite'),
    firstPage: flagOf(setup, 'useFirstPageNumber') ? (numberOf(setup, 'firstPageNumber') ?? 1) : null,
    header: textOf('Header'),
    footer: textOf('Footer'),
    rowBreaks: breaks('rowBreaks'),
    columnBreaks: breaks('colBreaks'),
  };
}
