/*
 * Registers the commands that put something into the text: breaks, fields, notes, contents,
 * symbols, pictures, links and bookmarks. Many of them hand `editor.edit` or `editor.insert` a
 * function that returns the changed document or the new items; documents are replaced and not
 * altered, so a comparison by identity tells whether anything changed. Links are properties on
 * runs, while bookmarks are pairs of marks among the runs, joined by an id. Finding either means
 * walking a paragraph's runs and adding up `ilen` to get offsets.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { linkAddress } from '../../suite/core/link-address.ts';
import { pickFiles } from '../../suite/files/pick.ts';
import { t } from '../../suite/page/i18n.ts';
import { pickClipArt } from '../../suite/picture/clip-art-dialog.ts';
import { picturesFrom } from '../../suite/picture/picture-from-file.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field } from '../../suite/ui/fields.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { msg } from '../../suite/ui/message.ts';
import { linkDialog } from '../../suite/ui/prompts.ts';
import { type ContentsOptions, insertContents, updateContents, updateFields } from '../edit/contents.ts';
import type { Editor } from '../edit/editor.ts';
import { objectsIn } from '../edit/fragments.ts';
import { insertNote, type NoteKind } from '../edit/notes.ts';
import { tracking } from '../edit/reviewer.ts';
import { withItems } from '../edit/runs.ts';
import { breakSection } from '../edit/sections.ts';
import { isCaret, ordered, spansOf } from '../edit/spans.ts';
import { ensureStyles, findStyle } from '../edit/styles.ts';
import { changedProps, insertItems, replaceText, splitParagraph, typedLook } from '../edit/text-changes.ts';
import type { Item, WordLink } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { changeParagraph, paragraphOf, paragraphsIn, type Point, type Selection } from '../model/places.ts';
import type { Section } from '../model/props.ts';
import { ilen, splitRuns, textRange } from '../model/text.ts';
import { anchorOf } from './text-commands.ts';

export interface InsertOptions extends ContentsOptions {
  /** The height that a picture may take. */
  height: number;
}

const BREAKS: readonly (readonly [id: string, type: NonNullable<Section['type']>, label: string])[] = [
  ['sectionNextPage', 'nextPage', 'Section Break: &Next Page'],
  ['sectionContinuous', 'continuous', 'Section Break: &Continuous'],
  ['sectionEvenPage', 'evenPage', 'Section Break: &Even Page'],
  ['sectionOddPage', 'oddPage', 'Section Break: &Odd Page'],
];

/** Fields whose result the page works out itself, and those that hold the moment. */
const FIELDS: readonly (readonly [id: string, code: string, label: string, icon: string])[] = [
  ['pageNum', 'PAGE', 'Page &Number', 'pageNum'],
  ['numPages', 'NUMPAGES', 'N&umber of Pages', 'numPages'],
  ['date', 'DATE \\@ "yyyy-MM-dd"', '&Date', 'date'],
  ['time', 'TIME \\@ "HH:mm"', '&Time', 'time'],
];

/**
 * Uses local time. Months count from 0, hence the 1 added, and `two` pads, so March comes out as
 * "03". A code that is neither DATE nor TIME gets "1" as its first result.
 */
function resultOf(code: string): string {
  const now = new Date();
  const two = (value: number) => String(value).padStart(2, '0');
  if (code.startsWith('DATE')) return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`;
  return code.startsWith('TIME') ? `${two(now.getHours())}:${two(now.getMinutes())}` : '1';
}

/**
 * The five items belong together and in this order: begin, instruction, separator, result, end.
 * All carry the same look. The default `result` is worked out on each call, so a date is that of
 * the insertion.
 */
export const fieldItems = (code: string, look: Pick<Item, 'rPr'>, result = resultOf(code)): Item[] => [
  { t: 'fb', ...look },
  { t: 'instr', text: ` ${code} `, ...look },
  { t: 'fs', ...look },
  { t: 'text', text: result, ...look },
  { t: 'fe', ...look },
];

/** A link is followed by a click with Ctrl, and by a mere one where nothing is written. */
export function followsLinks(
  editor: Editor,
  pointAt: (event: MouseEvent) => Point | null,
): (event: MouseEvent) => boolean {
  return (event) => {
    const isLink = event.target instanceof Element && event.target.closest('.lk') !== null;
    // Only the main button counts, with Ctrl or the Meta key, or without either in a read-only
    // document. False tells the caller that the click was not used.
    if (!isLink || event.button !== 0 || !(event.ctrlKey || event.metaKey || editor.readOnly)) return false;
    const at = pointAt(event);
    if (!at) return false;
    event.preventDefault();
    // Has to come before `linkAt`, which looks at the editor's selection and knows nothing of the
    // event.
    editor.select({ a: at, f: at });
    const link = linkAt(editor);
    if (link) followLink(editor, link);
    return true;
  };
}

/**
 * `options` is a function, so sizes and contents settings are those at the time of a command, not
 * of registration. The returned function inserts picture files, for a caller that gets them by a
 * way other than these commands.
 */
export function addInsertCommands(
  editor: Editor,
  options: () => InsertOptions,
): (files: readonly File[]) => Promise<void> {
  const enabled = () => !editor.readOnly && editor.selection !== null;
  for (const [id, type, label, key] of [
    ['pageBreak', 'page', '&Page Break', 'Ctrl+Enter'],
    ['columnBreak', 'column', '&Column Break', 'Ctrl+Shift+Enter'],
    ['lineBreak', 'line', '&Line Break', 'Shift+Enter'],
  ] as const) {
    cmd(id, { label, icon: 'pageBreak', key, enabled, run: () => insertBreak(editor, type) });
  }
  for (const [id, type, label] of BREAKS) {
    const run = () =>
      editor.edit('Section Break', (doc, selection) => {
        // The break goes into the document that `cleared` returns, since `at` is a place in that
        // one and not in `doc`.
        const { doc: cleared, at } = editor.cleared(doc, selection);
        return breakSection(cleared, at, type);
      });
    cmd(id, { label, enabled, run });
  }
  for (const [id, code, label, icon] of FIELDS) {
    cmd(id, { label, icon, enabled, run: () => editor.insert('Field', (look) => fieldItems(code, look)) });
  }
  for (const [id, kind, label, key] of [
    ['footnote', 'footnote', '&Footnote', 'Ctrl+Alt+F'],
    ['endnote', 'endnote', '&Endnote', 'Ctrl+Alt+D'],
  ] as const) {
    cmd(id, { label, icon: id, key, enabled: () => enabled() && isInMain(editor), run: () => addNote(editor, kind) });
  }
  const commit = (label: string, doc: Doc, joins: string) =>
    editor.file.history.commit({ label, doc, selection: editor.clamped(doc), joins });
  /** Twice, as a table that has grown has moved what it tells of. */
  const renewContents = (label: string, joins: string) => {
    // Each pass reads `editor.doc` afresh, so the second works on what the first has committed.
    // When `updateContents` returns nothing, no step is committed.
    for (let pass = 0; pass < 2; pass++) {
      const doc = updateContents(editor.doc, options());
      if (doc) commit(label, doc, joins);
    }
  };
  cmd('toc', {
    label: '&Table of Contents',
    icon: 'toc',
    enabled: () => enabled() && isInMain(editor),
    run: () => {
      // One key for the insertion and the passes after it marks them as belonging together; the
      // time sets it apart from the key of an earlier run.
      const joins = `contents/${Date.now()}`;
      editor.edit('Table of Contents', (doc, { f }) => insertContents(doc, f, options()), joins);
      renewContents('Table of Contents', joins);
    },
  });
  cmd('updateTOC', {
    label: '&Update Fields and Contents',
    icon: 'updateTOC',
    key: 'F9',
    enabled: () => !editor.readOnly,
    run: () => {
      // Only dates and times are given a new result here; for other codes the callback returns
      // `undefined`. The `\b` keeps a longer word that merely starts with DATE from matching.
      const renewed = updateFields(editor.doc, (code) => (/^(?:DATE|TIME)\b/.test(code) ? resultOf(code) : undefined));
      const joins = `contents/${Date.now()}`;
      // Kept to tell at the end, by identity, whether the fields or the contents brought a change;
      // if neither did, the user gets a message.
      const before = editor.doc;
      if (renewed !== before) commit('Update', renewed, joins);
      renewContents('Update', joins);
      if (editor.doc === before) void msg('This document has nothing to update.');
    },
  });
  cmd('symbol', {
    label: '&Symbol...',
    icon: 'symbol',
    enabled,
    run: (_, context) => chooseSymbol(editor, anchorOf(context)),
  });
  addLinkCommands(editor, enabled);

  const insertPictures = async (files: readonly File[]): Promise<void> => {
    const { width, height } = options();
    // One more than the highest numeric id: 3, 7 and "a" give 8, as text that is no number counts
    // as 0. With no objects it gives 1.
    const nextId = () => Math.max(0, ...Array.from(objectsIn(editor.doc), ({ id }) => Number(id) || 0)) + 1;
    const pictures = await picturesFrom(files, () => ({ x: 0, y: 0, w: width, h: height }), nextId);
    if (pictures.length === 0) return;
    editor.insert('Insert Picture', (look) =>
      pictures.map((picture) => ({ t: 'drawing', object: { ...picture, x: 0, y: 0 }, ...look })),
    );
  };
  cmd('insertPicture', {
    label: '&Picture...',
    icon: 'picture',
    enabled,
    run: async () => insertPictures(await pickFiles('image/*', true)),
  });
  cmd('insertClipArt', {
    label: 'Clip &Art...',
    icon: 'clipart',
    enabled,
    run: async () => insertPictures(await pickClipArt()),
  });
  return insertPictures;
}

/** What follows a page's break begins in a paragraph of its own, as a heading would. */
function insertBreak(editor: Editor, type: 'page' | 'column' | 'line'): void {
  editor.edit('Break', (doc, selection) => {
    const { doc: cleared, at } = editor.cleared(doc, selection);
    const { rPr } = typedLook(cleared, at);
    const { revision } = tracking(doc);
    // If there is a revision, the break is marked as inserted by it, and the split below gets it
    // too; without one the spread adds no `ins` at all.
    const broken = insertItems(cleared, at, [{ t: 'br', type, rPr, ...(revision && { ins: revision }) }]);
    // A line break stays within its paragraph. For the others the split happens at the place that
    // `insertItems` returns, in the document that already holds the break.
    return type === 'line' ? broken : splitParagraph(broken.doc, broken.at, { keepsStyle: true, revision });
  });
}

/**
 * Looks through the main blocks alone and, unlike the bookmark searches, without the `boxes`
 * option. A caret whose paragraph is not among them gives false, which switches notes and contents
 * off.
 */
const isInMain = ({ doc, selection }: Editor): boolean =>
  selection !== null && Array.from(paragraphsIn(doc.main.blocks)).some(({ key }) => key === selection.f.key);

function addNote(editor: Editor, kind: NoteKind): void {
  // `ordered` puts the two ends in document order, so index 1 is the later end even for a
  // selection made backwards. The selected text is not cleared.
  editor.edit(kind === 'footnote' ? 'Footnote' : 'Endnote', (doc, selection) =>
    insertNote(doc, ordered(doc, selection)[1], kind),
  );
}

const SYMBOLS =
  '€ £ ¥ © ® ™ § ¶ † ‡ • … – — ° ± × ÷ ≠ ≤ ≥ ≈ ∞ √ ∑ ∏ ∫ ∂ ∆ Ω µ π α β γ δ ε θ λ σ φ ω ← ↑ → ↓ ↔ ⇒ ⇔ ✓ ✗ ★ ☆ ○ ● □ ■ △ ▲ ◇ ◆ 、 。 「 」 『 』 【 】 《 》 ① ② ③ ④ ⑤';

function chooseSymbol(editor: Editor, anchor: { left: number; bottom: number }): void {
  const custom: MenuEntry = {
    custom: (close) => {
      const panel = h('div', { class: 'symbols' });
      for (const sign of SYMBOLS.split(' ')) {
        const run = () => {
          // Closes first and then inserts, so the menu is dealt with before the editor changes.
          close();
          editor.insert('Symbol', (look) => [{ t: 'text', text: sign, ...look }]);
        };
        panel.append(h('button', { type: 'button', translate: 'no', onclick: run }, sign));
      }
      return panel;
    },
  };
  openMenu([custom], anchor);
}

/* ------------------------------------------------------- links and bookmarks */

/** The link at the caret or in the selected text. */
export function linkAt(editor: Editor): WordLink | undefined {
  // Only the first span is looked at, so for a selection over several paragraphs a link in a later
  // one is not found.
  const [span] = editor.spans();
  if (!span) return undefined;
  if (editor.collapsed()) return linkAround(editor, span.start)?.link;
  // Cuts the selected part out of the runs. After the first cut offsets count from `start`, so
  // with start 4 and end 9 the second cut is at 5. The first link in that part is taken.
  return splitRuns(splitRuns(span.p.runs, span.start, { marks: 'after' })[1], span.end - span.start)[0].find(
    ({ link }) => link,
  )?.link;
}

function linkAround(editor: Editor, o: number): { link: WordLink; from: number; to: number } | undefined {
  const p = editor.curPara();
  let at = 0;
  const found: { link: WordLink; from: number; to: number }[] = [];
  for (const item of p?.runs ?? []) {
    const end = at + ilen(item);
    const last = found.at(-1);
    // Runs join when they share the same link object. Items of length 3 and 4 from offset 5 first
    // give 5 to 8, then 5 to 12.
    if (item.link && last?.link === item.link) last.to = end;
    else if (item.link) found.push({ link: item.link, from: at, to: end });
    at = end;
  }
  // Both edges count as inside, so a caret right after a link still finds it; between two
  // adjoining links the earlier one wins.
  return found.find(({ from, to }) => o >= from && o <= to);
}

/** What a command for links is about: the selected text, or the whole link that the caret is in. */
function linkedRange(editor: Editor, selection: Selection): Selection {
  const { key, o } = selection.f;
  const around = editor.collapsed() ? linkAround(editor, o) : undefined;
  return around ? { a: { key, o: around.from }, f: { key, o: around.to } } : selection;
}

/** Gives text a link, or takes it away. */
function linkText(doc: Doc, selection: Selection, link: WordLink | undefined, style: string | undefined): Doc {
  // Each span builds on the document of the span before it. The offsets taken from `doc` stay
  // good, as a link or a style changes no text length.
  return spansOf(doc, selection).reduce(
    (now, { p, start, end }) =>
      changeParagraph(now, p.key, (old) => {
        const [head, rest] = splitRuns(old.runs, start, { marks: 'after' });
        const [inside, tail] = splitRuns(rest, end - start);
        const linked = inside.map((item): Item => {
          const { link: _, ...free } = item;
          // On removal a run loses its style only if that is the link style; a different one
          // stays. Adding a link sets the link style on every run inside.
          const isLinkStyle = item.rPr.style === style;
          const rPr = link
            ? changedProps(item.rPr, { style })
            : isLinkStyle
              ? changedProps(item.rPr, { style: undefined })
              : item.rPr;
          return editedFrom({ ...free, rPr, ...(link && { link }) } as Item, item);
        });
        return { ...old, runs: [...head, ...linked, ...tail] };
      }),
    doc,
  );
}

/** Brings a place that a link or a bookmark names into view. */
export function goToBookmark(editor: Editor, name: string): boolean {
  // Text boxes are searched as well. The first mark with the name wins, and its offset is the
  // length of the runs before it.
  for (const p of paragraphsIn(editor.doc.main.blocks, { boxes: true })) {
    let at = 0;
    for (const item of p.runs) {
      if (item.t === 'bms' && item.name === name) {
        const point = { key: p.key, o: at };
        editor.view.reveal(point);
        editor.select({ a: point, f: point });
        return true;
      }
      at += ilen(item);
    }
  }
  return false;
}

export function followLink(editor: Editor, { url, anchor }: WordLink): void {
  // An anchor alone leads to a place in this document. With a url, the anchor is put back after a
  // # and the whole goes to `linkDialog`.
  if (anchor && !url) {
    if (!goToBookmark(editor, anchor)) void msg('The place that this link leads to is gone.', { icon: 'warn' });
  } else if (url) linkDialog(anchor ? `${url}#${anchor}` : url);
}

interface Bookmark {
  name: string;
  at: Point;
}

const bookmarksIn = (doc: Doc): Bookmark[] =>
  Array.from(paragraphsIn(doc.main.blocks, { boxes: true })).flatMap((p) => {
    let at = 0;
    return p.runs.flatMap((item): Bookmark[] => {
      const o = at;
      at += ilen(item);
      // Names that begin with an underscore are left out, as Word treats them as hidden, so they
      // show neither in the list nor among the link places.
      return item.t === 'bms' && item.name && !item.name.startsWith('_')
        ? [{ name: item.name, at: { key: p.key, o } }]
        : [];
    });
  });

function addLinkCommands(editor: Editor, enabled: () => boolean): void {
  cmd('hyperlink', { label: '&Link...', icon: 'hyperlink', key: 'Ctrl+K', enabled, run: () => openLink(editor) });
  cmd('removeLink', {
    label: '&Remove Link',
    enabled: () => enabled() && linkAt(editor) !== undefined,
    run: () =>
      editor.edit('Remove Link', (doc, selection) => {
        // At a caret this widens to the whole link, yet the caret itself is returned unchanged as
        // the selection.
        const range = linkedRange(editor, selection);
        return { doc: linkText(doc, range, undefined, findStyle(doc, 'Hyperlink')?.id), selection };
      }),
  });
  cmd('openLink', {
    label: '&Open Link',
    enabled: () => linkAt(editor) !== undefined,
    run: () => {
      const link = linkAt(editor);
      if (link) followLink(editor, link);
    },
  });
  cmd('bookmark', {
    label: '&Bookmark...',
    icon: 'bookmark',
    enabled: () => editor.selection !== null,
    run: () => openBookmarks(editor),
  });
}

function openLink(editor: Editor): void {
  const { selection, doc } = editor;
  if (!selection) return;
  // Fixed when the dialog opens; `apply` works on this range later, whatever the selection is by
  // then.
  const range = linkedRange(editor, selection);
  const [from, to] = ordered(doc, range);
  const known = linkAt(editor);
  const shown = textRange(doc, from, to, ' ');
  const text = h('input', { type: 'text', class: 'wide' });
  text.value = shown;
  const address = h('input', { type: 'text', class: 'wide', list: 'link-places', spellcheck: 'false' });
  // A link to a bookmark is shown with a leading #, the same form that `apply` reads back.
  address.value = known?.url ?? (known?.anchor ? `#${known.anchor}` : '');
  const places = h(
    'datalist',
    { id: 'link-places' },
    bookmarksIn(doc).map(({ name }) => h('option', { value: `#${name}` })),
  );
  const apply = () => {
    const typed = address.value.trim();
    if (!typed) return false;
    // `#intro` becomes the anchor `intro`; other input goes through `linkAddress` first.
    const link: WordLink = typed.startsWith('#') ? { anchor: typed.slice(1) } : { url: linkAddress(typed) };
    return editor.edit('Link', (now) => {
      const styled = ensureStyles(now, ['Hyperlink']);
      const style = findStyle(styled, 'Hyperlink')?.id;
      const words = text.value || typed;
      const isSame = shown !== '' && words === shown;
      // Unchanged words keep their runs, and with them their looks; replacing them would give the
      // whole link one look.
      if (isSame) return { doc: linkText(styled, range, link, style), selection: range };
      const look = typedLook(styled, from);
      const replaced = replaceText(styled, range, words, { look: { rPr: look.rPr }, ...tracking(now) });
      // Finds the new words by counting back from their end: 5 characters ending at offset 17 run
      // from 12 to 17.
      const own = { a: { key: replaced.at.key, o: replaced.at.o - words.length }, f: replaced.at };
      return { doc: linkText(replaced.doc, own, link, style), at: replaced.at };
    });
  };
  dialog({
    title: 'Link',
    width: 420,
    body: h('div', null, field('&Text to display:', text), field('&Address:', address), places),
    focus: shown && !known ? address : shown ? address : text,
    buttons: [
      { label: 'OK', primary: true, onClick: () => (apply() === false && !address.value.trim() ? false : undefined) },
      { label: 'Cancel', cancel: true },
    ],
  });
}

function openBookmarks(editor: Editor): void {
  const name = h('input', { type: 'text', class: 'wide', spellcheck: 'false' });
  const list = h('select', { size: 8, class: 'wide', translate: 'no', 'aria-label': 'Bookmarks' });
  const show = () =>
    list.replaceChildren(
      ...bookmarksIn(editor.doc).map((mark) => h('option', { value: mark.name, translate: 'no' }, mark.name)),
    );
  list.addEventListener('change', () => {
    name.value = list.value;
  });
  const add = () => {
    // Other programs take letters, digits and underscores alone.
    const chosen = name.value
      .trim()
      .replaceAll(/[^\p{L}\p{N}_]/gu, '_')
      .slice(0, 40);
    // By now "my mark!" has become "my_mark_". Nothing left, or a digit in front, brings a message
    // and false.
    if (!chosen || /^\d/.test(chosen)) {
      void msg('A bookmark’s name begins with a letter.', { icon: 'warn' });
      return false;
    }
    editor.edit('Bookmark', (doc, selection) => {
      // A bookmark of that name that the list knows goes first, so that adding it again moves it.
      const free = withoutBookmark(doc, chosen);
      const [from, to] = ordered(free, selection);
      const marks = Array.from(paragraphsIn(free.main.blocks, { boxes: true })).flatMap((p) =>
        p.runs.flatMap((item) => (item.t === 'bms' ? [Number(item.id) || 0] : [])),
      );
      // The pair's common id, one above the highest in use: with 2 and 5 it is 6. The end mark has
      // no name, so the id is the only tie between the two.
      const id = String(Math.max(0, ...marks) + 1);
      const begin: Item = { t: 'bms', id, name: chosen, rPr: {} };
      const end: Item = { t: 'bme', id, rPr: {} };
      if (isCaret(selection)) return { ...insertItems(free, from, [begin, end]), selection };
      // The end goes in before the beginning, so that `to.o` is used while the offsets are still
      // those it was worked out on.
      const ended = changeParagraph(free, to.key, (p) => ({ ...p, runs: withItems(p.runs, to.o, [end]) }));
      return { ...insertItems(ended, from, [begin]), selection };
    });
    return undefined;
  };
  const remove = () => {
    const doc = withoutBookmark(editor.doc, name.value);
    editor.file.history.commit({ label: 'Bookmark', doc, selection: editor.selection });
    show();
    // False keeps the dialog open, so the shortened list can be seen.
    return false;
  };
  show();
  dialog({
    title: 'Bookmark',
    body: h('div', null, field('&Name:', name), list),
    buttons: [
      { label: '&Add', primary: true, onClick: add },
      { label: '&Delete', onClick: remove },
      { label: '&Go To', onClick: () => void goToBookmark(editor, name.value) },
      { label: t('Close'), cancel: true },
    ],
  });
}

function withoutBookmark(doc: Doc, name: string): Doc {
  const found = bookmarksIn(doc).filter((mark) => mark.name === name);
  // Ends carry no name, so the ids of the beginnings are gathered first, for each mark of that
  // name.
  const ids = new Set(
    found.flatMap(
      ({ at }) =>
        paragraphOf(doc, at.key)?.runs.flatMap((item) => (item.t === 'bms' && item.name === name ? [item.id] : [])) ??
        [],
    ),
  );
  if (ids.size === 0) return doc;
  // Walks the paragraphs of `doc` while `now` gathers the changes. A mark's end may lie in another
  // paragraph than its beginning, so the loop covers them all.
  let now = doc;
  for (const p of paragraphsIn(doc.main.blocks, { boxes: true })) {
    if (!p.runs.some((item) => (item.t === 'bms' || item.t === 'bme') && ids.has(item.id))) continue;
    now = changeParagraph(now, p.key, (old) => ({
      ...old,
      runs: old.runs.filter((item) => !((item.t === 'bms' || item.t === 'bme') && ids.has(item.id))),
    }));
  }
  return now;
}
