/*
 * Registers the commands for page setup, orientation, columns, page numbers, headers and footers,
 * along with their menus and dialogs. A command finds the section in question through
 * currentSection, has a new document made from the current one, and commits it to the history
 * under a label. editor.area tells whether the user is writing in the body (null), a header or a
 * footer, and enterArea and leaveArea switch it. Commands that can change which header a page
 * shows call enterArea again after the commit, as the area open before may no longer be the one on
 * the page.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, group, select, spin } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import type { Editor } from '../edit/editor.ts';
import {
  changeSection,
  changeSections,
  changeSettings,
  ensureArea,
  linkToPrevious,
  sectionAt,
  sectionsOf,
} from '../edit/sections.ts';
import { caretAt } from '../edit/text-changes.ts';
import { sectionOf } from '../layout/flows.ts';
import type { PageKind, Section } from '../model/props.ts';
import { lengthField } from './lengths.ts';
import { anchorOf } from './text-commands.ts';

/** Points. */
const PAPERS: readonly (readonly [name: string, width: number, height: number])[] = [
  ['A4', 595.3, 841.9],
  ['A3', 841.9, 1190.55],
  ['A5', 419.55, 595.3],
  ['B5 (JIS)', 515.9, 728.5],
  ['16K', 521.6, 737.1],
  ['Letter', 612, 792],
  ['Legal', 612, 1008],
  ['Tabloid', 792, 1224],
];

/** The section that the caret is in, or that the page in view belongs to. */
export function currentSection(editor: Editor): number {
  const { selection, doc, view } = editor;
  // The selection decides only while the user is in the body. In a header or footer the section
  // comes from the page instead.
  if (selection && editor.area === null) return sectionAt(doc, selection.f.key);
  const sheet = editor.page;
  const shown = view.pages.find(({ el }) => el === sheet) ?? view.pages[view.pageInView()];
  // A page counts for the section of the flow it starts with, even if another section begins
  // further down. With no page at all, flow 0 is used.
  return sectionOf(doc, shown?.page.start.flow ?? 0);
}

const sectionNow = (editor: Editor): Section => sectionsOf(editor.doc)[currentSection(editor)] ?? editor.doc.section;

export function addPageCommands(editor: Editor): void {
  const enabled = () => !editor.readOnly;
  // The section is looked up when the change is made, not when the command is registered. The make
  // function returns just the properties that change.
  const change = (label: string, make: (section: Section) => Partial<Section>) => {
    const doc = changeSection(editor.doc, currentSection(editor), make);
    editor.file.history.commit({ label, doc, selection: editor.selection });
  };
  cmd('pageSetup', { label: 'Page Set&up...', icon: 'pageSetup', enabled, run: () => openSetup(editor) });
  for (const [id, isWide, label] of [
    ['portrait', false, '&Portrait'],
    ['landscape', true, '&Landscape'],
  ] as const) {
    cmd(id, {
      label,
      radio: true,
      enabled,
      // The comparison of sizes is evaluated first and its result is then compared with isWide.
      // For 612 by 792 it gives false, so Portrait is marked; a square page counts as portrait
      // too.
      checked: () => sectionNow(editor).width > sectionNow(editor).height === isWide,
      run: () => change('Orientation', (section) => turned(section, isWide)),
    });
  }
  cmd('columns', {
    label: '&Columns',
    icon: 'columns',
    enabled,
    run: (_, context) => openMenu(columnEntries(editor, change), anchorOf(context)),
  });

  for (const [id, area, label] of [
    ['editHeader', 'header', '&Header'],
    ['editFooter', 'footer', '&Footer'],
  ] as const) {
    cmd(id, {
      label,
      icon: 'headerFooter',
      enabled,
      checked: () => editor.area === area,
      // Choosing the area that is already open closes it, while choosing the other one moves
      // straight there.
      run: () => (editor.area === area ? leaveArea(editor) : enterArea(editor, area)),
    });
  }
  cmd('headerFooter', {
    label: '&Header and Footer',
    icon: 'headerFooter',
    enabled,
    checked: () => editor.area !== null,
    run: () => (editor.area ? leaveArea(editor) : enterArea(editor, 'header')),
  });
  cmd('closeHeader', {
    label: '&Close Header and Footer',
    // Doesn't test readOnly as the others do, since leaving an area commits nothing.
    enabled: () => editor.area !== null,
    run: () => leaveArea(editor),
  });
  cmd('titlePage', {
    label: 'Different &First Page',
    enabled,
    checked: () => sectionNow(editor).titlePage === true,
    run: () => {
      change('Page Setup', ({ titlePage }) => ({ titlePage: !titlePage }));
      // The page may now call for the first-page header instead of the default one, or the
      // reverse, so the area is entered again to open the right one.
      if (editor.area) enterArea(editor, editor.area);
    },
  });
  cmd('evenAndOdd', {
    label: 'Different &Odd and Even Pages',
    enabled,
    checked: () => editor.doc.settings.evenAndOdd === true,
    run: () => {
      // This is a setting of the whole document, whereas titlePage belongs to a section.
      const doc = changeSettings(editor.doc, { evenAndOdd: !editor.doc.settings.evenAndOdd });
      editor.file.history.commit({ label: 'Page Setup', doc, selection: editor.selection });
      if (editor.area) enterArea(editor, editor.area);
    },
  });
  cmd('linkPrev', {
    label: '&Same as Previous',
    icon: 'linkPrev',
    // The first section has nothing before it to link to, hence the index above 0.
    enabled: () => enabled() && editor.area !== null && currentSection(editor) > 0,
    checked: () => {
      const { area } = editor;
      // The key becomes headers or footers. A section without an entry of its own for this kind of
      // page counts as linked to the previous one.
      return area !== null && sectionNow(editor)[`${area}s`][kindNow(editor)] === undefined;
    },
    run: () => {
      const { area } = editor;
      if (!area) return;
      const isLinked = sectionNow(editor)[`${area}s`][kindNow(editor)] === undefined;
      const doc = linkToPrevious(editor.doc, currentSection(editor), area, kindNow(editor), !isLinked);
      // Committed without a selection, because enterArea places the caret right afterwards.
      editor.file.history.commit({ label: 'Header and Footer', doc, selection: null });
      enterArea(editor, area);
    },
  });
  cmd('formatPageNum', {
    label: '&Format Page Numbers...',
    icon: 'formatPageNum',
    enabled,
    run: () => openNumbers(editor, change),
  });
}

/**
 * Sorts the two sides first, so the result doesn't depend on how the page lies now. 612 by 792
 * turned wide gives 792 by 612, and doing it again changes nothing.
 */
const turned = ({ width, height }: Section, isWide: boolean): Partial<Section> => {
  const [short, long] = [Math.min(width, height), Math.max(width, height)];
  return isWide
    ? { width: long, height: short, landscape: true }
    : { width: short, height: long, landscape: undefined };
};

type ChangeNow = (label: string, make: (section: Section) => Partial<Section>) => void;

function columnEntries(editor: Editor, change: ChangeNow): MenuEntry[] {
  const now = sectionNow(editor).columns;
  const names = ['&One', '&Two', 'T&hree'];
  return [
    ...names.map((label, i) => ({
      label,
      radio: true,
      checked: () => now.count === i + 1,
      run: () =>
        change('Columns', ({ columns }) => ({
          columns: { ...columns, count: i + 1, widths: undefined, gap: columns.gap || 36 },
        })),
    })),
    '-',
    {
      label: '&Line Between',
      checked: () => now.line,
      run: () => change('Columns', ({ columns }) => ({ columns: { ...columns, line: !columns.line } })),
    },
  ];
}

/* ------------------------------------------------------- headers and footers */

/** The page that the user is writing on, or else looks at. */
const pageNow = ({ view, page }: Editor) => view.pages.find(({ el }) => el === page) ?? view.pages[view.pageInView()];

/** Which header the page in question shows. */
function kindNow(editor: Editor): PageKind {
  const { doc } = editor;
  const shown = pageNow(editor);
  const section = sectionNow(editor);
  // The first page of a section with a title page wins over the even test, even when its number is
  // even.
  if (section.titlePage && shown?.page.start.inSection === 0) return 'first';
  // Goes by the page's number, not its place in the document: if numbering starts at 2, the first
  // page is even. Without a page, 1 is assumed, which gives default.
  return doc.settings.evenAndOdd && (shown?.page.start.number ?? 1) % 2 === 0 ? 'even' : 'default';
}

/** Goes to the header or footer of the page in view, which is made if there is none. */
export function enterArea(editor: Editor, area: 'header' | 'footer'): void {
  const { view } = editor;
  const shown = pageNow(editor);
  if (!shown) return;
  editor.setArea(null);
  // Taken from the page itself, so it doesn't depend on the selection or on which area is open.
  const number = sectionOf(editor.doc, shown.page.start.flow);
  // The position is noted before the commit, because the page object may be replaced by the redraw
  // and the index is then the way back to it.
  const i = view.pages.indexOf(shown);
  editor.enterPage(shown.el);
  const { doc, at } = ensureArea(editor.doc, number, area, kindNow(editor));
  // ensureArea hands back the same document when there was nothing to make. Comparing the two
  // keeps merely opening a header from adding a history step.
  if (doc !== editor.doc) editor.file.history.commit({ label: 'Header and Footer', doc, selection: caretAt(at) });
  // Pages are drawn anew when they get another header.
  editor.setArea(area, (view.pages[i] ?? shown).el);
  editor.select(caretAt(at));
  editor.reveal();
}

/**
 * Puts the caret at the first place on the page in view, or at the first place of the document if
 * that page has none. The area is closed first, so the selection made here belongs to the body.
 */
export function leaveArea(editor: Editor): void {
  editor.setArea(null);
  const { view } = editor;
  const shown = view.pages[view.pageInView()];
  const place = (shown && view.firstPlaceOn(shown)) ?? editor.firstPlace();
  if (place) editor.select(caretAt(place));
}

/* ------------------------------------------------------------------ dialogs */

function openNumbers(editor: Editor, change: ChangeNow): void {
  const { pageNumbers = {} } = sectionNow(editor);
  const format = select(
    [
      ['decimal', '1, 2, 3'],
      ['lowerLetter', 'a, b, c'],
      ['upperLetter', 'A, B, C'],
      ['lowerRoman', 'i, ii, iii'],
      ['upperRoman', 'I, II, III'],
      ['chineseCounting', '一, 二, 三'],
    ],
    pageNumbers.format ?? 'decimal',
    undefined,
    { translate: 'no' },
  );
  const starts = check('&Start at:', pageNumbers.start !== undefined);
  const start = spin({ value: pageNumbers.start ?? 1, min: 0, max: 32_767, dec: 0 });
  // Replaces pageNumbers as a whole and stores only what differs from the defaults. Decimal
  // without a start gives an empty object, and upper Roman from 5 gives both format and start.
  // Unticking the box thus removes an earlier start value.
  const apply = () =>
    change('Page Numbers', () => ({
      pageNumbers: {
        ...(format.value !== 'decimal' && { format: format.value }),
        ...(starts.input.checked && { start: start.get() }),
      },
    }));
  dialog({
    title: 'Page Numbers',
    body: h('div', null, field('&Number format:', format), starts, start),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}

/**
 * Fills the dialog from the current section and turns the fields back into one commit on OK.
 * Values the user left alone are compared with the ones at opening, so that rounding in the fields
 * doesn't count as a change.
 */
function openSetup(editor: Editor): void {
  const now = sectionNow(editor);
  const { margin } = now;
  const sides = [
    ['top', '&Top:'],
    ['bottom', '&Bottom:'],
    ['left', '&Left:'],
    ['right', '&Right:'],
    ['gutter', '&Gutter:'],
    ['header', '&Header:'],
    ['footer', '&Footer:'],
  ] as const;
  // Margins can be negative, but the fields have a minimum of 0, so they show the size without the
  // sign. The sign is brought back in apply.
  const fields = sides.map(([side, label]) => ({ side, label, input: lengthField(Math.abs(margin[side])) }));
  const isWide = now.width > now.height;
  const [short, long] = [Math.min(now.width, now.height), Math.max(now.width, now.height)];
  // Compares short side with short and long with long, so orientation doesn't matter, and allows
  // just under 2 points of difference. A page of 792 by 612 is found as Letter. No match gives -1,
  // which is also the value of Custom size.
  const known = PAPERS.findIndex(([, width, height]) => Math.abs(width - short) < 2 && Math.abs(height - long) < 2);
  const width = lengthField(now.width, { min: 36 });
  const height = lengthField(now.height, { min: 36 });
  // fit is called through an arrow function and must not run before the code below has set up wide
  // and factor, which it reads.
  const paper = select([...PAPERS.map(([name], i) => [i, name] as const), [-1, 'Custom size'] as const], known, () =>
    fit(),
  );
  const wide = select(
    [
      ['portrait', 'Portrait'],
      ['landscape', 'Landscape'],
    ],
    isWide ? 'landscape' : 'portrait',
    () => fit(),
  );
  // Points per shown unit, worked out from the field itself: 612 points shown as 8.5 inches give
  // 72. The fallback to 1 avoids dividing by zero.
  const { factor } = { factor: width.points() / (width.get() || 1) };
  /** The size follows the paper and how it lies. */
  function fit(): void {
    // For Custom size the index -1 finds no paper, so the defaults take the sides now in the
    // fields, shorter first. A custom 500 by 700 switched to landscape thus becomes 700 by 500.
    const [, w = Math.min(width.points(), height.points()), l = Math.max(width.points(), height.points())] =
      PAPERS[Number(paper.value)] ?? [];
    const lies = wide.value === 'landscape';
    width.set((lies ? l : w) / factor);
    height.set((lies ? w : l) / factor);
  }
  const valign = select(
    [
      ['top', 'Top'],
      ['center', 'Center'],
      ['bottom', 'Bottom'],
    ],
    now.valign ?? 'top',
  );
  const first = check('Different first &page', now.titlePage);
  const oddEven = check('Different odd and &even', editor.doc.settings.evenAndOdd);
  const mirror = check('&Mirror margins', editor.doc.settings.mirrorMargins);
  // With a single section the two choices cover the same pages, so the whole document is
  // preselected.
  const applies = select(
    [
      ['section', 'This section'],
      ['all', 'Whole document'],
    ],
    sectionsOf(editor.doc).length > 1 ? 'section' : 'all',
  );
  const apply = () => {
    const [w, l] = [width.points(), height.points()];
    const margins = Object.fromEntries(
      fields.map(({ side, input }) => [
        side,
        Math.abs(input.points() - Math.abs(margin[side])) < 0.1 ? margin[side] : input.points(),
      ]),
    ) as Section['margin'];
    // Size, alignment and title page are included only if they differ from what the dialog showed
    // at first. When applied to the whole document, sections that have other values for these keep
    // them unless the user changed that field. A condition that is false spreads to nothing.
    const change = (section: Section): Partial<Section> => ({
      ...((Math.abs(w - now.width) > 0.1 || Math.abs(l - now.height) > 0.1) && {
        width: w,
        height: l,
        landscape: w > l ? true : undefined,
      }),
      margin: { ...section.margin, ...margins },
      ...(valign.value !== (now.valign ?? 'top') && { valign: valign.value as Section['valign'] }),
      ...(first.input.checked !== Boolean(now.titlePage) && { titlePage: first.input.checked }),
    });
    const set =
      applies.value === 'all'
        ? changeSections(editor.doc, null, change)
        : changeSection(editor.doc, currentSection(editor), change);
    const { evenAndOdd, mirrorMargins } = editor.doc.settings;
    // Boolean treats a setting that was never set like one that is off, so an untouched box
    // doesn't write false into the settings.
    const isSame = oddEven.input.checked === Boolean(evenAndOdd) && mirror.input.checked === Boolean(mirrorMargins);
    // The settings are changed on top of the new sections, so both end up in the single commit
    // below.
    const doc = isSame
      ? set
      : changeSettings(set, { evenAndOdd: oddEven.input.checked, mirrorMargins: mirror.input.checked });
    editor.file.history.commit({ label: 'Page Setup', doc, selection: editor.selection });
  };
  dialog({
    title: 'Page Setup',
    width: 460,
    body: h(
      'div',
      null,
      group('Margins', ...fields.map(({ label, input }) => field(label, input)), mirror),
      group(
        'Paper',
        field('Paper si&ze:', paper),
        field('&Orientation:', wide),
        field('&Width:', width),
        field('Heigh&t:', height),
      ),
      group('Layout', first, oddEven, field('&Vertical alignment:', valign)),
      field('&Apply to:', applies),
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: t('Cancel'), cancel: true },
    ],
  });
}

/**
 * Command ids in menu order, with '-' between groups; labels and enabled states come from the
 * registered commands.
 */
export const headerEntries = (): MenuEntry[] => [
  'editHeader',
  'editFooter',
  '-',
  'titlePage',
  'evenAndOdd',
  'linkPrev',
  '-',
  'pageNum',
  'numPages',
  'formatPageNum',
  '-',
  'closeHeader',
];
