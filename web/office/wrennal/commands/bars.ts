/*
 * Lays out the word processor's commands as data: menu bar, right-click menu, two toolbars and
 * ribbon. Commands appear as id strings, split from space-separated lists by `ids`, with a dash or
 * a bar between groups. Entries that depend on the editor's state are functions, called when that
 * state is wanted. The menus share a few id lists, and the toolbar and the ribbon share the
 * factories for the style, font and size boxes, so a change to one of these shows in each place
 * that uses it.
 */
import type { BarMenu, MenuEntry, RibbonSpec } from '../../suite/contract.ts';
import { FONT_LIST, fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { HELP_GROUP, HELP_MENU } from '../../suite/help/help-commands.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
import { ASSISTANT, labelled, large, row } from '../../suite/ribbon/items.ts';
import { combo } from '../../suite/ui/combo.ts';
import { tbSplit, toolbar } from '../../suite/ui/toolbar.ts';
import type { Editor } from '../edit/editor.ts';
import type { ObjectLayer } from '../edit/objects.ts';
import { revisionAt } from '../edit/review.ts';
import { tableAround } from '../edit/spans.ts';
import { styleDisplayName } from '../edit/styles.ts';
import type { WordApp } from '../word-app.ts';
import { linkAt } from './insert-commands.ts';
import { wrapEntries } from './object-commands.ts';
import { headerEntries } from './page-commands.ts';
import { listEntries, spacingEntries } from './paragraph-commands.ts';
import { shownStyles } from './style-commands.ts';
import { borderEntries } from './table-commands.ts';
import { caseEntries, fontColorMenu, highlightMenu } from './text-commands.ts';

/** Where commands stand: in menus, on toolbars and in the ribbon. */

const ids = (names: string): string[] => names.split(' ');

/**
 * A function rather than a list, since the recent documents are asked for on each call. The
 * trailing dash of the id list divides them from the fixed commands.
 */
const fileMenu = (): MenuEntry[] => [
  ...ids('newFile open - save saveAs exportPDF - pageSetup print - options -'),
  ...recentMenuItems(),
];

/**
 * Used by the Format menu and by the right-click menu, so an id added here appears in both.
 */
const TEXT = ids(
  'bold italic underline strike superscript subscript smallCaps allCaps hiddenText - growFont shrinkFont - font clearFormat',
);
const ALIGN = ids('alignLeft alignCenter alignRight justify');
/**
 * Shared by the Table menu and the right-click menu; the ribbon spells out lists of its own.
 */
const TABLE_PARTS = ids(
  'rowAbove rowBelow colLeft colRight - deleteRow deleteCol deleteTable - selectRow selectColumn selectTable',
);
/**
 * Cell borders are not in the list, as they need a submenu built from the editor; both users
 * append it themselves.
 */
const CELLS = ids(
  'mergeCells splitCells splitTable - distributeCols headingRows - cellTop cellMiddle cellBottom cellShading',
);
/**
 * Leaves out text wrapping, because the two users add it in different forms: the Format menu as
 * the command `textWrapping`, the right-click menu as a submenu from `wrapEntries`.
 */
const DRAWINGS = ids('rotateLeft rotateRight cropPicture - shapeFill shapeLine - objectSize altText');

/**
 * Builds fresh entries on each call for the Format menu and the right-click menu. The two inner
 * submenus are functions again, so that they read the editor when they are called, not when this
 * list is made.
 */
function paragraphEntries(editor: Editor): MenuEntry[] {
  return [
    ...ALIGN,
    '-',
    ...ids('bullets numbering'),
    { label: 'List St&yles', sub: () => listEntries(editor) },
    '-',
    ...ids('decIndent incIndent'),
    { label: 'Line &Spacing', sub: () => spacingEntries(editor) },
    '-',
    ...ids('paragraph tabs bordersShading'),
  ];
}

/**
 * Plain id lists are spread in place, while the `sub` functions close over `editor` and look at it
 * later, so their entries can follow the caret although this structure is built once per call.
 */
export function menusFor(editor: Editor): BarMenu[] {
  return [
    { label: '&File', items: fileMenu },
    { label: '&Edit', items: ids('undo redo - cut copy paste pastePlain delete - selectAll - find replace goTo') },
    {
      label: '&View',
      items: ids('viewPrint viewWeb viewReading - docMap styles ruler - headerFooter - zoomIn zoomOut zoomPageWidth'),
    },
    {
      label: '&Insert',
      items: [
        ...ids('pageBreak columnBreak lineBreak'),
        { label: '&Section Break', sub: ids('sectionNextPage sectionContinuous sectionEvenPage sectionOddPage') },
        '-',
        ...ids('insertTable insertPicture insertChart insertTextBox'),
        { label: 'S&hapes', sub: ids('insertLine insertArrow insertRect insertEllipse insertShape') },
        '-',
        ...ids('hyperlink bookmark'),
        { label: 'F&ields', sub: ids('pageNum numPages date time') },
        ...ids('symbol'),
        '-',
        ...ids('footnote endnote toc updateTOC'),
      ],
    },
    {
      label: 'F&ormat',
      items: [
        ...ids('font paragraph tabs bordersShading styles -'),
        { label: '&Text', sub: TEXT },
        { label: 'Change Cas&e', sub: () => caseEntries(editor) },
        { label: 'Pa&ragraph', sub: () => paragraphEntries(editor) },
        { label: 'P&icture and Shape', sub: ['textWrapping', ...DRAWINGS] },
        '-',
        ...ids('columns portrait landscape pageSetup'),
        { label: '&Header and Footer', sub: headerEntries },
        '-',
        ...ids('painter clearFormat'),
      ],
    },
    {
      label: 'T&able',
      items: [
        'insertTable',
        '-',
        ...TABLE_PARTS,
        '-',
        ...CELLS,
        { label: 'Cell Bor&ders', sub: () => borderEntries(editor) },
        '-',
        ...ids('textToTable tableToText - tableProps'),
      ],
    },
    {
      label: '&Tools',
      items: ids(
        'spelling autoCorrect wordCount - trackChanges prevChange nextChange acceptChange rejectChange acceptAll rejectAll - reviewerName - showAssistant',
      ),
    },
    HELP_MENU,
  ];
}

/** What a right click offers: first what the text or the table under it can do. */
export function contextEntries(editor: Editor, objects: ObjectLayer): MenuEntry[] {
  const { selection, doc } = editor;
  const clipboard = ids('cut copy paste pastePlain');
  // A selected object wins over the text selection, which is not looked at in this branch. Only a
  // chart gets `editChart`.
  if (objects.selected)
    return [
      ...ids('cut copy paste delete -'),
      ...(objects.selected.object.kind === 'chart' ? ids('editChart -') : []),
      { label: 'Text &Wrapping', sub: () => wrapEntries(objects) },
      ...DRAWINGS,
    ];
  // The tests below read `selection.f`, so with no selection the clipboard commands are all that
  // is offered.
  if (!selection) return clipboard;
  // Only the focus end counts: a selection that starts in a table and ends after it gets no table
  // entries.
  const isInTable = tableAround(doc, selection.f.key) !== undefined;
  const link = linkAt(editor);
  // At a caret the question is whether it stands in a revision. For a range, the runs of each
  // touched paragraph are searched for an insertion or deletion, whole paragraphs rather than the
  // selected part.
  const isChanged = editor.collapsed()
    ? revisionAt(doc, selection.f) !== undefined
    : editor.spans().some(({ p }) => p.runs.some((item) => item.ins ?? item.del));
  // Each optional group brings its own trailing dash, or a leading one in the header case, so a
  // group that is left out leaves no doubled divider behind.
  return [
    ...clipboard,
    '-',
    ...(link ? ids('openLink hyperlink removeLink -') : []),
    ...(isChanged ? ids('acceptChange rejectChange -') : []),
    ...(isInTable
      ? [
          { label: '&Rows and Columns', sub: TABLE_PARTS },
          { label: 'C&ells', sub: [...CELLS, { label: 'Cell Bor&ders', sub: () => borderEntries(editor) }] },
          'tableProps',
          '-',
        ]
      : []),
    { label: '&Text', sub: [...TEXT, { label: 'Change Cas&e', sub: () => caseEntries(editor) }] },
    { label: 'Pa&ragraph', sub: () => paragraphEntries(editor) },
    { label: '&Style', sub: () => styleEntries(editor) },
    ...(editor.area ? ['-', ...headerEntries()] : []),
    '-',
    {
      label: '&Insert',
      sub: [
        ...ids(
          'insertTable insertPicture insertClipArt insertChart insertTextBox insertShape - hyperlink bookmark symbol pageNum date - footnote endnote toc updateTOC - pageBreak',
        ),
        { label: '&Section Break', sub: ids('sectionNextPage sectionContinuous sectionEvenPage sectionOddPage') },
      ],
    },
    {
      label: 'Pa&ge',
      sub: [
        ...ids('pageSetup columns portrait landscape ruler -'),
        { label: '&Header and Footer', sub: headerEntries },
      ],
    },
    {
      label: 'Re&view',
      sub: ids('trackChanges prevChange nextChange acceptAll rejectAll - reviewerName autoCorrect wordCount'),
    },
  ];
}

/**
 * Up to 16 paragraph styles as radio entries, followed by two style commands. The filter runs
 * before the cut, so styles of other types take up none of the 16 places.
 */
function styleEntries(editor: Editor): MenuEntry[] {
  // A paragraph that names no style counts as `Normal`, so that entry is the one marked.
  const now = editor.curPara()?.pPr.style ?? 'Normal';
  return [
    ...shownStyles(editor.doc)
      .filter(({ type }) => type === 'paragraph')
      .slice(0, 16)
      .map((style) => ({
        label: styleDisplayName(style),
        raw: true,
        radio: true,
        // Compares with the style read when the entries were built, so the list must be built anew
        // to follow the caret.
        checked: () => style.id === now,
        run: () => editor.applyStyle(style),
      })),
    '-',
    'styles',
    'newStyle',
  ];
}

/**
 * Gives back a function, so a box can ask again at any time: when the editor turns read-only or
 * loses its selection, the answer changes without the box being rebuilt.
 */
const mayFormat = (editor: Editor) => () => !editor.readOnly && editor.selection !== null;

/**
 * A factory, as the toolbar and the ribbon each need an element of their own: a DOM node can stand
 * in one place only.
 */
const styleBox = (app: WordApp, editor: Editor): HTMLElement =>
  combo({
    tip: 'Style',
    width: 120,
    value: () => app.styleBox(),
    // Options carry the style's id as value and its display name as label. They are worked out on
    // each call, so styles added to the document later can turn up.
    options: () => shownStyles(editor.doc).map((each) => ({ value: each.id, label: styleDisplayName(each) })),
    enabled: mayFormat(editor),
    onChange: (name) => app.applyStyleByName(name),
  });

const fontBox = (app: WordApp, editor: Editor): HTMLElement =>
  combo({
    tip: 'Font',
    width: 150,
    // An empty string stands in when `uniformRun` gives null or undefined, so the box has a string
    // to show in that case too.
    value: () => editor.uniformRun('font') ?? '',
    options: () => [...FONT_LIST],
    preview: (name) => fontStack(name),
    // An empty note is turned into `undefined`, so the box gets either real text or nothing.
    note: (name) => fontNote(name) || undefined,
    enabled: mayFormat(editor),
    onChange: (name) => app.setFont(name),
  });

const sizeBox = (app: WordApp, editor: Editor): HTMLElement =>
  combo({
    tip: 'Font Size',
    width: 62,
    value: () => editor.uniformRun('sz') ?? '',
    options: () => [...SIZE_LIST],
    enabled: mayFormat(editor),
    // The box hands over text; `parseFloat` keeps halves, so "10.5" becomes 10.5, and drops a
    // trailing unit, so "12 pt" becomes 12.
    onChange: (points) => app.setFontSize(Number.parseFloat(points)),
  });

/**
 * Appends both bars to the container, standard first. The three boxes are made here with the same
 * factories as in the ribbon, and the two colour controls ignore the anchor and open their menus
 * from the element.
 */
export function addToolbars(container: HTMLElement, app: WordApp, editor: Editor): void {
  container.append(
    toolbar('standard', 'Standard', [
      ...ids(
        'newFile open save print | undo redo | painter | insertTable insertPicture hyperlink | docMap styles trackChanges',
      ),
    ]),
    toolbar('formatting', 'Formatting', [
      ...[styleBox, fontBox, sizeBox].map((make) => make(app, editor)),
      ...ids('bold italic underline |'),
      tbSplit('highlight', (_, element) => highlightMenu(app, element)),
      tbSplit('fontColor', (_, element) => fontColorMenu(app, element)),
      ...ids('| alignLeft alignCenter alignRight justify lineSpacing | bullets numbering decIndent incIndent'),
    ]),
  );
}

/** Tabs for what is selected, beside the ones that are always there. */
const toolsFor = (editor: Editor, objects: ObjectLayer): RibbonSpec['contextual'] => [
  {
    id: 'tableTools',
    set: 'Table Tools',
    // The null check has to come first, since the next part reads `selection.f`. Like the
    // right-click menu, this goes by the focus end alone.
    when: () => editor.selection !== null && tableAround(editor.doc, editor.selection.f.key) !== undefined,
    tabs: [
      {
        id: 'tableLayout',
        label: 'Table',
        groups: [
          { label: 'Select', items: ids('selectTable selectRow selectColumn') },
          {
            label: 'Rows and Columns',
            items: ids('rowAbove rowBelow colLeft colRight deleteRow deleteCol deleteTable'),
          },
          { label: 'Merge', items: ids('mergeCells splitCells splitTable') },
          {
            label: 'Cells',
            items: ids('cellBorders cellShading cellTop cellMiddle cellBottom distributeCols headingRows'),
            launcher: 'tableProps',
          },
        ],
      },
    ],
  },
  {
    id: 'drawingTools',
    set: 'Drawing Tools',
    // Independent of the text selection: only a selected object counts.
    when: () => objects.selected !== undefined,
    tabs: [
      {
        id: 'drawingFormat',
        label: 'Format',
        groups: [
          { label: 'Styles', items: ids('shapeFill shapeLine altText') },
          { label: 'Arrange', items: ids('textWrapping rotateLeft rotateRight') },
          { label: 'Size', items: ids('cropPicture objectSize') },
        ],
      },
    ],
  },
  {
    id: 'headerTools',
    set: 'Header and Footer Tools',
    open: true,
    // A non-null `area` is also what adds the header entries to the right-click menu, so the two
    // agree.
    when: () => editor.area !== null,
    tabs: [
      {
        id: 'headerDesign',
        label: 'Header and Footer',
        groups: [
          { label: 'Insert', items: ids('pageNum numPages date insertPicture'), launcher: 'formatPageNum' },
          { label: 'Options', items: ids('titlePage evenAndOdd linkPrev') },
          { label: 'Close', items: ids('closeHeader') },
        ],
      },
    ],
  },
];

/**
 * Describes the ribbon without building the boxes: they are wrapped in `make` functions and come
 * into being when those are called. `contextual` holds tabs with a `when` test of their own,
 * `file` reuses the File menu of the menu bar, and `icons` pairs command ids with icon names for
 * this ribbon.
 */
export const ribbonSpec = (app: WordApp, editor: Editor, objects: ObjectLayer): RibbonSpec => ({
  tabs: [
    {
      id: 'home',
      label: 'Home',
      groups: [
        { label: 'Clipboard', items: [large('paste'), ...ids('cut copy painter')] },
        {
          label: 'Font',
          items: [
            row(
              { make: () => fontBox(app, editor) },
              { make: () => sizeBox(app, editor) },
              ...ids('growFont shrinkFont changeCase'),
            ),
            row(
              ...ids('bold italic underline strike subscript superscript |'),
              { split: 'highlight', menu: (_, element) => highlightMenu(app, element) },
              { split: 'fontColor', menu: (_, element) => fontColorMenu(app, element) },
              'clearFormat',
            ),
          ],
          launcher: 'font',
          icon: 'font',
        },
        {
          label: 'Paragraph',
          items: [
            row(...ids('bullets numbering listStyles | decIndent incIndent')),
            row(...ids('alignLeft alignCenter alignRight justify | lineSpacing bordersShading')),
          ],
          launcher: 'paragraph',
          icon: 'paragraph',
        },
        {
          label: 'Styles',
          items: [row({ make: () => styleBox(app, editor) }), row(...ids('styleNormal styleH1 styleH2').map(labelled))],
          launcher: 'styles',
          icon: 'stylesPane',
        },
        { label: 'Editing', items: ids('find replace selectAll') },
      ],
    },
    {
      id: 'insert',
      label: 'Insert',
      groups: [
        { label: 'Pages|group', items: ids('pageBreak columnBreak sectionNextPage') },
        { label: 'Tables', items: [large('insertTable')] },
        {
          label: 'Illustrations',
          items: [large('insertPicture'), large('insertShape'), ...ids('insertClipArt insertChart insertTextBox')],
        },
        { label: 'Links', items: ids('hyperlink bookmark') },
        { label: 'Header and Footer', items: ids('editHeader editFooter pageNum') },
        { label: 'Text', items: ids('date time symbol') },
      ],
    },
    {
      id: 'layout',
      label: 'Layout',
      groups: [
        { label: 'Page Setup', items: ids('portrait landscape columns sectionContinuous'), launcher: 'pageSetup' },
        { label: 'Paragraph', items: ids('decIndent incIndent tabs'), launcher: 'paragraph' },
      ],
    },
    {
      id: 'references',
      label: 'References',
      groups: [
        { label: 'Table of Contents', items: [large('toc'), 'updateTOC'] },
        { label: 'Notes', items: [large('footnote'), 'endnote'] },
      ],
    },
    {
      id: 'review',
      label: 'Review',
      groups: [
        { label: 'Proofing', items: [large('spelling'), ...ids('autoCorrect wordCount')] },
        { label: 'Tracking', items: [large('trackChanges'), 'reviewerName'] },
        {
          label: 'Changes',
          items: [large('acceptChange'), large('rejectChange'), ...ids('prevChange nextChange | acceptAll rejectAll')],
        },
      ],
    },
    {
      id: 'view',
      label: 'View',
      groups: [
        { label: 'Views', items: ids('viewPrint viewWeb viewReading').map(large) },
        { label: 'Show', items: [...ids('docMap styles ruler'), ASSISTANT] },
        { label: 'Zoom', items: ids('zoomIn zoomOut zoomPageWidth') },
        HELP_GROUP,
      ],
    },
  ],
  contextual: toolsFor(editor, objects),
  qat: ['save', 'undo', 'redo'],
  file: fileMenu,
  icons: {
    listStyles: 'listLevels',
    portrait: 'portrait',
    landscape: 'landscape',
    sectionNextPage: 'pageBreak',
    sectionContinuous: 'pageBreak',
    reviewerName: 'users',
    acceptAll: 'checkSquare',
    rejectAll: 'close',
    zoomPageWidth: 'fitWidth',
    splitCells: 'split',
    distributeCols: 'columns',
    altText: 'comment',
    objectSize: 'expand',
    titlePage: 'pageSetup',
    evenAndOdd: 'copy',
    closeHeader: 'close',
  },
});
