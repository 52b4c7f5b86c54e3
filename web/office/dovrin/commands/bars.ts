/*
 * Arranges command ids into the menu bar, right-click menus, toolbars and ribbon of the slide
 * editor. Most entries are bare id strings, with '-' between groups in menus and '|' in toolbars
 * and ribbon groups. Blocks that several places share are constants near the top, so one edit
 * reaches each place that uses them. Much of what depends on the presentation, the selection or
 * the current text is handed on as a function and read when that is called. Choices go back
 * through exec or the app's methods, so no slide is changed here directly.
 */
import type { BarMenu, MenuAnchor, MenuEntries, MenuEntry, RibbonControl, RibbonSpec } from '../../suite/contract.ts';
import { FONT_LIST, fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { HELP_GROUP, HELP_MENU } from '../../suite/help/help-commands.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
import { ASSISTANT, large, row } from '../../suite/ribbon/items.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { combo } from '../../suite/ui/combo.ts';
import { exec } from '../../suite/ui/commands.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { tbDrop, tbSplit, toolbar } from '../../suite/ui/toolbar.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideApp } from '../slide-app.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import type { TextFormat } from '../slide/text-format.ts';
import { designItems, layoutChoices } from './design-commands.ts';
import { shapeItems } from './object-commands.ts';
import { layoutItems } from './slide-commands.ts';
import { BAND_IDS, BORDER_IDS } from './table-commands.ts';

/** Where commands stand: in menus, on toolbars and in the ribbon. */

const ids = (names: string): string[] => names.split(' ');

/**
 * Stays a function because the recent files are asked for at each call; the menu bar and the
 * ribbon both receive it uncalled. The string is split at single spaces, so two spaces in a row
 * would produce an empty entry.
 */
const fileMenu = (): MenuEntry[] => [
  ...ids('newFile open - save saveAs exportPDF - print - options -'),
  ...recentMenuItems(),
];

/**
 * Kept apart from its submenu below because the ribbon's drop-down opens this list directly, while
 * menus need it wrapped in an entry with a label.
 */
const LINE_SPACINGS = ids('lineSpacing9 lineSpacing10 lineSpacing15 lineSpacing20 - lineSpacing');
const LINE_SPACING: MenuEntry = { label: 'Line &Spacing', sub: LINE_SPACINGS };

/**
 * The Drawing Tools tab of the ribbon names these four ids again in a layout of its own, so a
 * command added here does not appear there by itself.
 */
const ORDER: MenuEntry = { label: '&Order', sub: ids('bringToFront sendToBack bringForward sendBackward') };
/**
 * The ribbon splits these same ids into two rows, across and down, each ending with its distribute
 * command. Changes have to be made in both places.
 */
const ALIGN: MenuEntry = {
  label: 'Ali&gn',
  sub: ids(
    'objectsLeft objectsCenter objectsRight - objectsTop objectsMiddle objectsBottom - distributeAcross distributeDown',
  ),
};
const ROTATE: MenuEntry = { label: '&Rotate or Flip', sub: ids('rotateLeft rotateRight - flipAcross flipDown') };
/**
 * Shared by the Arrange menu, the right click on selected objects, the drawing toolbar and the
 * ribbon's Home tab. All four show the same entries in the same order.
 */
const ARRANGE: MenuEntry[] = ['group', 'ungroup', '-', ORDER, ALIGN, ROTATE];

/**
 * Holds what acts on an existing table. Inserting one is left out, since the right click on a
 * selected table uses this list too; the Table menu puts that command in front itself. Borders and
 * bands come from the table commands, so additions there appear here and in the ribbon.
 */
const TABLE: MenuEntry[] = [
  ...ids('rowAbove rowBelow columnLeft columnRight - deleteRows deleteColumns - mergeCells splitCell - cellFill'),
  { label: '&Borders', sub: [...BORDER_IDS, '-', 'borderColor'] },
  { label: 'Table St&yle', sub: BAND_IDS },
];

/**
 * The function is passed, not its result, so the list of shapes is made when the submenu asks for
 * it.
 */
const SHAPES: MenuEntry = { label: '&Shapes', icon: 'autoshapes', sub: shapeItems };
/**
 * Used by the Insert menu and by the right click on a slide with nothing selected.
 */
const OBJECTS: MenuEntry[] = [
  ...ids('insertPicture insertClipArt insertTextBox'),
  SHAPES,
  'insertTable',
  'insertChart',
];
/**
 * The menu bar shows these as a menu of their own; the right-click menus use the wrapped form
 * below as a submenu.
 */
const SHOWS = ids('showFromStart showFromCurrent - rehearse clearTimings');
const SHOW: MenuEntry = { label: 'Slide Sho&w', sub: SHOWS };

const fromLayout = (presentation: Presentation): MenuEntry => ({
  label: 'New Slide &From Layout',
  // The deck is read when the submenu is asked for, not when the menu is built, so layouts that
  // have changed since are seen. The chosen layout travels to the command as its argument.
  sub: () => layoutItems(presentation.deck, (layout) => exec('newSlideFrom', layout)),
});

/** What lies behind the objects of a slide. */
const ground = (presentation: Presentation): MenuEntry[] => [
  { label: '&Layout|slide', icon: 'layout', sub: () => layoutChoices(presentation) },
  { label: 'Desi&gn', icon: 'design', sub: designItems },
  'background',
];

/**
 * The lists are put together once for each call. The parts that can change afterwards, such as
 * recent files, layouts, designs and shapes, sit in them as functions, so the bar need not be
 * rebuilt for those.
 */
export function menusFor(presentation: Presentation): BarMenu[] {
  return [
    { label: '&File', items: fileMenu },
    {
      label: '&Edit',
      items: [
        'undo',
        'redo',
        '-',
        'cut',
        'copy',
        'paste',
        'duplicate',
        'delete',
        'selectAll',
        '-',
        'find',
        'replace',
        'goTo',
      ],
    },
    { label: '&View', items: ['viewNormal', 'viewSorter', '-', 'slidesPane', '-', 'zoomFit', 'zoomIn', 'zoomOut'] },
    {
      label: '&Insert',
      items: ['newSlide', fromLayout(presentation), '-', ...OBJECTS, ...ids('- hyperlink removeLink - headerFooter')],
    },
    {
      label: 'F&ormat',
      items: [
        ...ids('bold italic underline strike superscript subscript - growFont shrinkFont -'),
        ...ids('alignLeft alignCenter alignRight justify'),
        LINE_SPACING,
        '-',
        ...ids('bullets numbering incIndent decIndent - clearFormat'),
        ...ids('- shapeFill shapeLine formatObject'),
      ],
    },
    { label: '&Arrange', items: ARRANGE },
    { label: '&Table', items: ['insertTable', '-', ...TABLE] },
    {
      label: '&Slide',
      items: [...ids('newSlide duplicateSlide deleteSlide hideSlide -'), ...ground(presentation)],
    },
    { label: 'Slide Sho&w', items: SHOWS },
    { label: 'T&ools', items: ids('spelling autoCorrect - showAssistant') },
    HELP_MENU,
  ];
}

/** What a right click on slides in their pane offers. */
export const slideEntries = (presentation: Presentation): MenuEntry[] => [
  'newSlide',
  fromLayout(presentation),
  ...ids('duplicateSlide deleteSlide - cutSlide copySlide pasteSlide - hideSlide -'),
  ...ground(presentation),
  '-',
  SHOW,
];

/**
 * What a right click on the slide offers: first what the text or the objects under it can do. An embedding page hides the
 * menus, so that whatever its own bar lacks is found here alone.
 */
export function contextEntries(presentation: Presentation, editor: SlideEditor, format: TextFormat): MenuEntry[] {
  const clipboard = ids('cut copy paste');
  // The same commands as in the Format menu, folded into two submenus to keep the right-click menu
  // short. It is built up front because two of the branches below can use it.
  const text: MenuEntry[] = [
    {
      label: '&Font',
      sub: ids('bold italic underline strike superscript subscript - growFont shrinkFont - clearFormat'),
    },
    {
      label: 'Pa&ragraph',
      sub: ids('alignLeft alignCenter alignRight justify - bullets numbering - decIndent incIndent'),
    },
    LINE_SPACING,
  ];
  const { selection } = editor.objects;
  // Filled only if the selection is exactly one object and that is a table; two tables, or a table
  // with a shape, give an empty list. The leading separator is part of the list, so nothing stray
  // remains when it is empty.
  const table = selection.length === 1 && selection[0]?.kind === 'table' ? ['-', ...TABLE] : [];
  // Text editing is asked about before the selection, because the object that holds the text can
  // be selected at the same time. Typing in a table cell therefore offers the text commands
  // together with those of the table.
  if (editor.editing()) return [...clipboard, '-', ...text, '-', 'hyperlink', 'removeLink', ...table];
  if (selection.length > 0) {
    const kinds = new Set(selection.map(({ kind }) => kind));
    // A command for one kind is offered as soon as an object of that kind is among the selected. A
    // chart beside a plain shape gives just editChart; the false left by the absent picture is
    // filtered out.
    const own = [kinds.has('chart') && 'editChart', kinds.has('picture') && 'cropPicture'].filter((id) => id !== false);
    // Text commands appear only while the format can be applied, and they give way to the table
    // commands when a single table is selected.
    return [
      ...clipboard,
      'duplicate',
      'delete',
      '-',
      ...own,
      ...table,
      ...(format.isUsable && table.length === 0 ? text : []),
      '-',
      ...ARRANGE,
      ...ids('- hyperlink removeLink formatObject'),
    ];
  }
  // Reached with no text being edited and nothing selected, so the entries concern the slide
  // itself and what can be put on it.
  return [
    ...ids('paste selectAll -'),
    { label: '&Insert', sub: OBJECTS },
    ...ids('newSlide duplicateSlide deleteSlide hideSlide -'),
    ...ground(presentation),
    'headerFooter',
    '-',
    SHOW,
    ...ids('find replace autoCorrect'),
  ];
}

/**
 * Makes a new element at each call. The toolbar and the ribbon need one each, because a DOM
 * element can stand in only one place and would be moved out of the first by the second.
 */
const fontBox = (app: SlideApp, format: TextFormat): HTMLElement =>
  combo({
    tip: 'Font',
    width: 150,
    // Asked through a function so that the box can follow the text under the cursor; without a
    // font in the state it shows an empty field.
    value: () => format.state().font ?? '',
    // The copy keeps the shared list out of reach of whatever the box does with its options.
    options: () => [...FONT_LIST],
    preview: (name) => fontStack(name),
    // An empty note becomes undefined, which the box can tell apart from a note with text.
    note: (name) => fontNote(name) || undefined,
    enabled: () => format.isUsable,
    onChange: (name) => app.setFontName(name),
  });

const sizeBox = (app: SlideApp, format: TextFormat): HTMLElement =>
  combo({
    tip: 'Font Size',
    width: 62,
    value: () => format.state().sz ?? '',
    options: () => [...SIZE_LIST],
    enabled: () => format.isUsable,
    // The box deals in text, the app in numbers: 10.5 typed as text arrives as the number 10.5.
    onChange: (points) => app.setFontSize(Number.parseFloat(points)),
  });

/**
 * Takes the app first and returns the handler that split buttons expect, so the toolbar and the
 * ribbon share one colour menu. The element that was pressed serves as its anchor; the first
 * argument is not needed.
 */
const pickFontColor = (app: SlideApp) => (_: unknown, element: HTMLElement) =>
  colorMenu(element, { mode: 'font', grid: true }, (pick) => app.pickFontColor(pick));

/** The button gives the last colour again, the arrow lets the user choose another. */
const shapeColor = (id: string): RibbonControl => ({ split: id, menu: (_, element) => exec(id, element) });

/**
 * Appends three toolbars in the order given and leaves what the container already holds, so a
 * second call would add a second set. Finished elements, such as the font box, stand among plain
 * ids in the same list.
 */
export function addToolbars(container: HTMLElement, app: SlideApp, format: TextFormat): void {
  container.append(
    toolbar('standard', 'Standard', [
      'newFile',
      'open',
      'save',
      'print',
      '|',
      'undo',
      'redo',
      '|',
      'newSlide',
      'insertPicture',
      'insertTextBox',
    ]),
    toolbar('formatting', 'Formatting', [
      fontBox(app, format),
      sizeBox(app, format),
      ...ids('bold italic underline |'),
      tbSplit('fontColor', pickFontColor(app)),
      ...ids('| alignLeft alignCenter alignRight | bullets numbering decIndent incIndent'),
    ]),
    toolbar('drawing', 'Drawing', [
      tbDrop('', 'autoshapes', (anchor) => openMenu(shapeItems(), anchor), 'Shapes'),
      ...ids('drawLine drawArrow drawRectangle drawOval |'),
      ...['shapeFill', 'shapeLine'].map((id) => tbSplit(id, (_, element) => exec(id, element))),
      '|',
      'insertTable',
      'insertChart',
      '|',
      tbDrop('', 'bringFront', (anchor) => openMenu(ARRANGE, anchor), 'Arrange'),
    ]),
  );
}

/** Tabs for what is selected, beside the ones that are always there. */
const toolsFor = ({ objects }: SlideEditor): RibbonSpec['contextual'] => [
  {
    id: 'drawingTools',
    set: 'Drawing Tools',
    // One object that is not a table is enough. With a shape and a table selected together this
    // tab shows and the table tab does not. The objects are taken from the editor once, but their
    // selection is read anew at each call.
    when: () => objects.selection.some(({ kind }) => kind !== 'table'),
    tabs: [
      {
        id: 'drawingFormat',
        label: 'Format',
        groups: [
          {
            label: 'Styles',
            items: [...['shapeFill', 'shapeLine'].map(shapeColor), 'editChart', large('cropPicture')],
            launcher: 'formatObject',
          },
          {
            label: 'Order',
            items: ids('bringToFront bringForward | sendToBack sendBackward | group ungroup'),
          },
          {
            label: 'Align',
            items: [
              row(...ids('objectsLeft objectsCenter objectsRight | distributeAcross')),
              row(...ids('objectsTop objectsMiddle objectsBottom | distributeDown')),
            ],
          },
          { label: 'Rotate', items: ids('rotateLeft rotateRight | flipAcross flipDown') },
        ],
      },
    ],
  },
  {
    id: 'tableTools',
    set: 'Table Tools',
    // The same condition as for the table entries of the right-click menu; both should change
    // together, or the tab and the menu will disagree about when table commands apply.
    when: () => objects.selection.length === 1 && objects.selection[0]?.kind === 'table',
    tabs: [
      {
        id: 'tableLayout',
        label: 'Table',
        groups: [
          {
            label: 'Rows and Columns',
            items: ids('rowAbove rowBelow deleteRows | columnLeft columnRight deleteColumns'),
          },
          { label: 'Merge', items: ids('mergeCells splitCell') },
          {
            label: 'Cells',
            items: [
              'cellFill',
              { drop: 'Borders', icon: 'bordersAll', menu: opening([...BORDER_IDS, '-', 'borderColor']) },
              { drop: 'Table Style', icon: 'tableAutoFormat', menu: opening(BAND_IDS) },
            ],
          },
        ],
      },
    ],
  },
];

/**
 * Turns a list, or a function that makes one, into a handler that opens it at the pressed control.
 * The constant stands below toolsFor, which works because that function's body runs only when it
 * is called; calling it while the module is still loading, above this line, would throw.
 */
const opening = (entries: MenuEntries) => (anchor: MenuAnchor) => openMenu(entries, anchor);

/**
 * Builds a description and draws nothing. The font boxes are wrapped in make functions, so their
 * elements come into being when the ribbon asks for them. Menus that depend on the presentation
 * are likewise opened through functions. The tabs for selected objects are listed apart from the
 * fixed ones, with their own conditions. The icons at the end are keyed by command id, so renaming
 * a command means changing its key there as well as its place in the groups.
 */
export const ribbonSpec = (
  app: SlideApp,
  presentation: Presentation,
  editor: SlideEditor,
  format: TextFormat,
): RibbonSpec => ({
  tabs: [
    {
      id: 'home',
      label: 'Home',
      groups: [
        { label: 'Clipboard', items: [large('paste'), ...ids('cut copy')] },
        {
          label: 'Slides',
          items: [
            large('newSlide'),
            { drop: 'Layout|slide', icon: 'layout', menu: opening(() => layoutChoices(presentation)) },
            ...ids('duplicateSlide deleteSlide'),
          ],
        },
        {
          label: 'Font',
          items: [
            row(
              { make: () => fontBox(app, format) },
              { make: () => sizeBox(app, format) },
              ...ids('growFont shrinkFont'),
            ),
            row(
              ...ids('bold italic underline strike subscript superscript |'),
              { split: 'fontColor', menu: pickFontColor(app) },
              'clearFormat',
            ),
          ],
          icon: 'font',
        },
        {
          label: 'Paragraph',
          items: [
            row(...ids('bullets numbering | decIndent incIndent |'), {
              drop: 'Line Spacing',
              icon: 'lineSpacing',
              menu: opening(LINE_SPACINGS),
            }),
            row(...ids('alignLeft alignCenter alignRight justify')),
          ],
          icon: 'paragraph',
        },
        {
          label: 'Drawing',
          items: [
            { drop: 'Shapes', icon: 'autoshapes', size: 'large', menu: opening(shapeItems) },
            { drop: 'Arrange', icon: 'bringFront', size: 'large', menu: opening(ARRANGE) },
            ...['shapeFill', 'shapeLine'].map(shapeColor),
          ],
        },
        { label: 'Editing', items: ids('find replace selectAll') },
      ],
    },
    {
      id: 'insert',
      label: 'Insert',
      groups: [
        { label: 'Slides', items: [large('newSlide')] },
        { label: 'Tables', items: [large('insertTable')] },
        {
          label: 'Illustrations',
          items: [
            large('insertPicture'),
            { drop: 'Shapes', icon: 'autoshapes', size: 'large', menu: opening(shapeItems) },
            ...ids('insertClipArt insertChart insertTextBox'),
          ],
        },
        { label: 'Lines', items: ids('drawLine drawArrow drawElbow | drawFreeform drawCurve') },
        { label: 'Links', items: ids('hyperlink removeLink') },
        { label: 'Text', items: [large('headerFooter')] },
      ],
    },
    {
      id: 'design',
      label: 'Design',
      groups: [
        {
          label: 'Themes',
          items: [{ drop: 'Design', icon: 'design', size: 'large', menu: opening(designItems) }],
        },
        { label: 'Customize', items: [large('background')] },
      ],
    },
    {
      id: 'slideshow',
      label: 'Slide Show',
      groups: [
        { label: 'Start', items: ids('showFromStart showFromCurrent').map(large) },
        { label: 'Set Up', items: ids('hideSlide rehearse clearTimings') },
      ],
    },
    {
      id: 'review',
      label: 'Review',
      groups: [{ label: 'Proofing', items: [large('spelling'), 'autoCorrect'] }],
    },
    {
      id: 'view',
      label: 'View',
      groups: [
        { label: 'Views', items: ids('viewNormal viewSorter').map(large) },
        { label: 'Show', items: ['slidesPane', ASSISTANT] },
        { label: 'Zoom', items: ids('zoomFit zoomIn zoomOut') },
        HELP_GROUP,
      ],
    },
  ],
  contextual: toolsFor(editor),
  qat: ids('save undo redo showFromCurrent'),
  file: fileMenu,
  icons: {
    removeLink: 'close',
    splitCell: 'split',
    flipAcross: 'flipAcross',
    flipDown: 'flipDown',
    clearTimings: 'eraser',
  },
});
