/*
 * Registers the style commands and the Styles pane, and holds the actions that create, change and
 * delete styles. The pane draws a row for each of the shownStyles; a click applies the style and a
 * right click offers the other actions. Each action builds a new document from the current one and
 * hands it to commitStyles, which records it in the history. The listener on the file then redraws
 * the pane if the styles differ, so the actions never redraw it themselves.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import { fontStack } from '../../suite/core/fonts.ts';
import { t } from '../../suite/page/i18n.ts';
import { edited } from '../../suite/source/origins.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, field, select, spin } from '../../suite/ui/fields.ts';
import { contextMenu } from '../../suite/ui/menus.ts';
import { msg } from '../../suite/ui/message.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import type { TaskPanes } from '../../suite/ui/task-panes.ts';
import type { Editor } from '../edit/editor.ts';
import { styleDisplayName, withStyles } from '../edit/styles.ts';
import { changedProps, wholeOf } from '../edit/text-changes.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc, Style } from '../model/document.ts';
import { changeParagraph, paragraphsIn } from '../model/places.ts';
import type { Align, RunProps } from '../model/props.ts';
import { splitRuns } from '../model/text.ts';
import type { WordApp } from '../word-app.ts';

const BUILT_IN = [
  ['styleNormal', 'Normal', 'Normal', 'Ctrl+Shift+N'],
  ['styleH1', 'Heading1', 'Heading &1', 'Ctrl+Alt+1'],
  ['styleH2', 'Heading2', 'Heading &2', 'Ctrl+Alt+2'],
  ['styleH3', 'Heading3', 'Heading &3', 'Ctrl+Alt+3'],
] as const;

const isUsual = (style: Style): boolean => !style.hidden && (style.type === 'paragraph' || style.type === 'character');

/**
 * A lower rank comes first. The default style gets -1 to lead the list, and a style without a
 * priority gets 99, so one with priority 9 stands before it; equal ranks are sorted by name.
 */
const rankOf = ({ isDefault, priority = 99 }: Style): number => (isDefault ? -1 : priority);

/** The styles that people choose from, the most important first. */
export const shownStyles = ({ styles: { byId } }: Doc): Style[] =>
  Object.values(byId)
    .filter((style) => isUsual(style) && (style.quick || style.custom || style.isDefault))
    .sort((a, b) => rankOf(a) - rankOf(b) || a.name.localeCompare(b.name));

export function addStyleCommands(app: WordApp, editor: Editor, panes: TaskPanes): void {
  const enabled = () => !editor.readOnly && editor.selection !== null;
  for (const [id, style, label, key] of BUILT_IN) {
    cmd(id, {
      label,
      key,
      radio: true,
      enabled,
      checked: () => app.styleState() === style,
      run: () => app.applyStyleByName(style),
    });
  }
  panes.register({ id: 'styles', title: 'Styles', render: (element) => drawStyles(element, app, editor) });
  cmd('styles', {
    label: '&Styles',
    icon: 'stylesPane',
    checked: () => panes.current === 'styles',
    run: () => (panes.current === 'styles' ? panes.close() : panes.show('styles')),
  });
  cmd('newStyle', { label: '&New Style...', enabled, run: () => newStyle(editor) });
  // Compares the styles objects by identity, which is cheap enough for every change to the file.
  // Code that altered the styles in place would leave the pane out of date, so a changed set must
  // be a new object.
  editor.file.onChange((now, before) => {
    if (panes.current === 'styles' && now.doc.styles !== before?.doc.styles) panes.refresh('styles');
  });
}

function drawStyles(element: HTMLElement, app: WordApp, editor: Editor): void {
  const cascade = cascadeOf(editor.doc);
  const rows = shownStyles(editor.doc).map((style) => {
    // A paragraph style is shown with what it inherits, resolved through the cascade. A character
    // style shows only what it sets itself.
    const look: RunProps = style.type === 'paragraph' ? cascade.style(style.id).rPr : { ...style.rPr };
    const row = h(
      'button',
      { type: 'button', class: 'style-row', translate: 'no', onclick: () => app.applyStyleByName(style.id) },
      styleDisplayName(style),
    );
    // The row previews the style, but its size stops at 18 pt so that large headings don't stretch
    // the list: 26 is drawn as 18, and a missing size as 11.
    Object.assign(row.style, {
      fontFamily: fontStack(look.font, look.fontEA),
      fontWeight: look.b ? 'bold' : '',
      fontStyle: look.i ? 'italic' : '',
      fontSize: `${Math.min(18, look.sz ?? 11)}pt`,
    });
    row.addEventListener('contextmenu', (event) => contextMenu(event, entriesFor(style, app, editor)));
    return row;
  });
  const add = h('button', { type: 'button', class: 'btn', onclick: () => newStyle(editor) }, 'New Style...');
  element.replaceChildren(h('div', { class: 'style-list' }, rows), add);
}

/**
 * The menu of one row. Selecting text stays possible in a read-only document, the other actions
 * don't, and only custom styles can be deleted.
 */
function entriesFor(style: Style, app: WordApp, editor: Editor): MenuEntry[] {
  const mayEdit = () => !editor.readOnly;
  return [
    { label: '&Apply', enabled: mayEdit, run: () => app.applyStyleByName(style.id) },
    { label: '&Select All Text with This Style', run: () => selectStyled(app, editor, style.id) },
    '-',
    { label: '&Modify...', enabled: mayEdit, run: () => openStyle(editor, style) },
    { label: '&Update to Match Selection', enabled: mayEdit, run: () => matchSelection(editor, style) },
    { label: '&Delete', enabled: () => mayEdit() && Boolean(style.custom), run: () => deleteStyle(editor, style) },
  ];
}

/** From the first to the last paragraph that uses a style. */
export function selectStyled(app: WordApp, editor: Editor, id: string): void {
  // A paragraph that names no style counts as Normal. Runs are searched too, so that a character
  // style finds the paragraphs in which it is used.
  const found = Array.from(paragraphsIn(editor.doc.main.blocks)).filter(
    (p) => (p.pPr.style ?? 'Normal') === id || p.runs.some(({ rPr }) => rPr.style === id),
  );
  const whole = wholeOf(found);
  const style = editor.doc.styles.byId[id];
  // Stops if no paragraph uses the style or the id is unknown, leaving the selection as it was.
  if (!whole || !style) return;
  editor.select(whole, { reveals: true });
  app.status(t('{0} paragraph(s) use {1}; the selection spans all of them.', found.length, styleDisplayName(style)));
}

/**
 * The common end of the style actions. The selection is fitted to the new document before the
 * commit.
 */
function commitStyles(editor: Editor, label: string, doc: Doc): void {
  editor.file.history.commit({ label, doc, selection: editor.clamped(doc) });
}

/** The look of the selected text, as far as it is set there itself. */
function selectedLook(editor: Editor): Pick<Style, 'pPr' | 'rPr'> {
  const p = editor.curPara();
  // The first selected span decides: the text run at or after its start gives the character look,
  // even if the selection goes on into other formatting.
  const [span] = editor.spans();
  const item =
    p && span
      ? splitRuns(span.p.runs, span.start, { marks: 'after' })[1].find(({ t: kind }) => kind === 'text')
      : undefined;
  // Takes out what belongs to this one paragraph and is not a look: its section, its style, the
  // properties of its mark and its tracked changes. Left in, these would be copied into the style.
  const { section: _, style: _style, rPr: _mark, ins: _ins, del: _del, change: _change, ...pPr } = p?.pPr ?? {};
  const { style: _character, change: _changed, ...rPr } = item?.rPr ?? {};
  return { pPr, rPr };
}

async function newStyle(editor: Editor): Promise<void> {
  const name = (
    await prompt('Name:', t('Style {0}', Object.keys(editor.doc.styles.byId).length + 1), 'New Style')
  )?.trim();
  if (!name) return;
  const { byId } = editor.doc.styles;
  // Names are compared without regard to case, so 'quote' is refused when there is a 'Quote'.
  if (Object.values(byId).some((style) => style.name.toLowerCase() === name.toLowerCase())) {
    await msg('There is already a style of that name.', { icon: 'warn' });
    return;
  }
  // The id keeps only the letters and digits of the name, in any script: 'My Style!' gives
  // 'MyStyle'. A name made up of signs alone falls back to 'Style'.
  const stem = name.replaceAll(/[^\p{L}\p{N}]/gu, '') || 'Style';
  // If the id is taken, the number of styles is added: with 12 styles 'MyStyle' becomes
  // 'MyStyle12'. Two different names can meet here, since 'My Style' and 'MyStyle' give the same
  // stem.
  const id = byId[stem] ? `${stem}${Object.keys(byId).length}` : stem;
  // The new style builds on the style of the current paragraph, or on the normal one if the
  // paragraph names none.
  const basedOn = editor.curPara()?.pPr.style ?? cascadeOf(editor.doc).normal;
  const style: Style = { id, name, type: 'paragraph', basedOn, custom: true, quick: true, ...selectedLook(editor) };
  const key = editor.curPara()?.key;
  // The style is added first and the paragraph is then changed in that same document, so one
  // commit holds both and the paragraph never refers to a style that isn't there. Without a
  // current paragraph the style is only added.
  const added = withStyles(editor.doc, [style]);
  commitStyles(
    editor,
    'New Style',
    key === undefined ? added : changeParagraph(added, key, (p) => ({ ...p, pPr: changedProps(p.pPr, { style: id }) })),
  );
}

/** The style takes on what is set for the selected text, which then needs it no more. */
function matchSelection(editor: Editor, style: Style): void {
  const { pPr, rPr } = selectedLook(editor);
  // What the selection sets itself is laid over the style's own properties, for the paragraph and
  // for the text separately.
  const next = edited<Style>(style, { pPr: changedProps(style.pPr, pPr), rPr: changedProps(style.rPr, rPr) });
  commitStyles(editor, 'Style', withStyles(editor.doc, [next]));
}

function deleteStyle(editor: Editor, { id, basedOn }: Style): void {
  // Copies all the entries but this one, so the styles of the current document stay untouched and
  // can still serve the history.
  const { [id]: _, ...byId } = editor.doc.styles.byId;
  let doc: Doc = { ...editor.doc, styles: edited(editor.doc.styles, { byId }) };
  // The loop walks the blocks of the document as it stood at the start, while each change puts a
  // new document into doc. This works because paragraphs are found by key and not by object.
  for (const p of paragraphsIn(doc.main.blocks)) {
    if (p.pPr.style === id)
      doc = changeParagraph(doc, p.key, (old) => ({ ...old, pPr: changedProps(old.pPr, { style: basedOn }) }));
  }
  commitStyles(editor, 'Delete Style', doc);
}

function openStyle(editor: Editor, style: Style): void {
  // The fields show the resolved look, including what a paragraph style inherits, but apply writes
  // to the style's own properties. The two must be kept apart, or inherited values would be fixed
  // in the style.
  const look = style.type === 'paragraph' ? cascadeOf(editor.doc).style(style.id) : { pPr: {}, rPr: style.rPr };
  // Only styles of the same type are offered, and never the style itself, so it can't be chosen as
  // its own base.
  const others = Object.values(editor.doc.styles.byId).filter(({ type, id }) => type === style.type && id !== style.id);
  const options = (none: string) => [
    ['', none] as const,
    ...others.map((other) => [other.id, styleDisplayName(other)] as const),
  ];
  const basedOn = select(options('(no style)'), style.basedOn ?? '', undefined, { translate: 'no' });
  const next = select(options('(the same)'), style.next ?? '', undefined, { translate: 'no' });
  const font = h('input', { type: 'text', class: 'wide' });
  font.value = look.rPr.font ?? '';
  const size = spin({ value: look.rPr.sz ?? 11, min: 1, max: 1638, dec: 1, unit: ' pt' });
  const bold = check('&Bold', look.rPr.b);
  const italic = check('&Italic', look.rPr.i);
  const color = h('input', { type: 'color' });
  const ownColor = look.rPr.color && look.rPr.color !== 'auto' ? `#${look.rPr.color.toLowerCase()}` : '#000000';
  color.value = ownColor;
  const align = select(
    [
      ['left', 'Left'],
      ['center', 'Centered'],
      ['right', 'Right'],
      ['justify', 'Justified'],
    ],
    look.pPr.align ?? 'left',
  );
  const above = spin({ value: look.pPr.sp?.before ?? 0, min: 0, max: 1584, step: 6, dec: 1, unit: ' pt' });
  const below = spin({ value: look.pPr.sp?.after ?? 0, min: 0, max: 1584, step: 6, dec: 1, unit: ' pt' });
  const apply = () => {
    // Takes in a value only if it differs from the look shown. An emptied font field is no change,
    // and a new color is stored without '#' and in capitals: '#1a2b3c' becomes '1A2B3C'.
    const rPr: Partial<RunProps> = {
      ...(font.value && font.value !== look.rPr.font && { font: font.value }),
      ...(size.get() !== look.rPr.sz && { sz: size.get() }),
      ...(bold.input.checked !== Boolean(look.rPr.b) && { b: bold.input.checked }),
      ...(italic.input.checked !== Boolean(look.rPr.i) && { i: italic.input.checked }),
      ...(color.value !== ownColor && { color: color.value.slice(1).toUpperCase() }),
    };
    const isSpaced = above.get() !== (look.pPr.sp?.before ?? 0) || below.get() !== (look.pPr.sp?.after ?? 0);
    // Space before and after are written together, on top of the style's own spacing, so that its
    // line value and rule survive. For a character style these fields aren't shown and keep their
    // first values, which leaves this object empty.
    const pPr = {
      ...(align.value !== (look.pPr.align ?? 'left') && { align: align.value as Align }),
      ...(isSpaced && { sp: { ...style.pPr.sp, before: above.get(), after: below.get() } }),
    };
    const made: Style = edited(style, { rPr: changedProps(style.rPr, rPr), pPr: changedProps(style.pPr, pPr) });
    for (const [key, value] of [
      ['basedOn', basedOn.value],
      ['next', next.value],
    ] as const) {
      // The first option of both lists has an empty value. It removes the key, so that the style
      // has no base or no following style, where an empty string would be stored as an id.
      if (value) made[key] = value;
      else delete made[key];
    }
    commitStyles(editor, 'Style', withStyles(editor.doc, [made]));
  };
  dialog({
    title: t('Modify Style: {0}', styleDisplayName(style)),
    width: 420,
    body: h(
      'div',
      null,
      field('Based &on:', basedOn),
      style.type === 'paragraph' && field('Style for the &next paragraph:', next),
      field('&Font:', font),
      field('&Size:', size),
      field('&Color:', color),
      bold,
      italic,
      style.type === 'paragraph' && [
        field('&Alignment:', align),
        field('Space be&fore:', above),
        field('Space af&ter:', below),
      ],
    ),
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}
