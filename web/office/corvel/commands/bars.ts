/*
 * Places command ids in the spreadsheet's menu bar, right-click menus, toolbars and ribbon; what a
 * command does is registered apart from this, under the same id. The lists are written as spaced
 * strings, split by `ids` and shared, so an id added to a shared list shows up wherever that list
 * is used. Content that can change, such as recent files, comes from functions called when a list
 * is built. The font, size and colour pickers don't run commands by id: they send the user's
 * choice straight to the app.
 */
import type { BarMenu, MenuAnchor, MenuEntry, MenuItem, RibbonSpec } from '../../suite/contract.ts';
import { fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { addRecentFont, fontSections } from '../../suite/core/font-menu.ts';
import { HELP_GROUP, HELP_MENU } from '../../suite/help/help-commands.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
import { ASSISTANT, labelled, large, row } from '../../suite/ribbon/items.ts';
import { colorMenu, type ColorPick } from '../../suite/ui/color-menu.ts';
import { combo } from '../../suite/ui/combo.ts';
import { enabled } from '../../suite/ui/commands.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { tbButton, tbSplit, toolbar } from '../../suite/ui/toolbar.ts';
import { fontFamily } from '../grid/fonts.ts';
import type { SheetObjects } from '../objects/sheet-objects.ts';
import type { SheetApp } from '../sheet-app.ts';
import type { Workspace } from '../workspace.ts';
import { shapeMenu } from './object-commands.ts';
import { structureEntries } from './structure-commands.ts';

/** Where commands stand: in menus, on toolbars and in the ribbon. */

const ids = (names: string): string[] => names.split(' ');

/**
 * Kept as one string because it is used in two ways: spliced into the clipboard list, and split on
 * its own. `paste` has to stay first, since the context menu drops the first id and offers the
 * other three under Paste Special.
 */
const PASTE = 'paste pasteValues pasteFormats pasteTransposed';
/**
 * The template is filled in before the split, so the four paste ids become separate entries after
 * cut and copy, six in all.
 */
const CLIPBOARD = ids(`cut copy ${PASTE}`);
/**
 * The dash splits off like an id and parts the horizontal alignments from the vertical ones. The
 * Format menu spreads this list flat, while the context menu puts it in a submenu.
 */
const ALIGNMENT = ids('alignLeft alignCenter alignRight - alignTop alignMiddle alignBottom');
/**
 * Typed as MenuItem, not the wider MenuEntry, because the ribbon opens the same submenu through
 * `subOf`, which reads the `sub` property.
 */
const NUMBERS: MenuItem = {
  label: '&Number Format',
  sub: ids(
    'formatGeneral formatNumber formatCurrency formatPercent formatDate formatText - incDecimal decDecimal - formatCells',
  ),
};
/**
 * The ribbon hangs this submenu on its bordersAll split button, so a kind of border added here
 * appears in the Format menu, the context menu and the ribbon at once.
 */
const BORDERS: MenuItem = {
  label: '&Borders',
  sub: ids('bordersAll bordersOut bordersTop bordersBottom bordersNone'),
};
/**
 * The ribbon doesn't use this submenu: its View tab names four of the freeze commands by id, so a
 * change here may have to be repeated there.
 */
const FREEZE: MenuEntry = {
  label: '&Freeze Panes',
  sub: ids('freezePanes freezeToRow freezeHeader freezeTopRow freezeFirstCol - unfreezePanes'),
};

/**
 * The ribbon's Styles group opens this same submenu, so it too needs the MenuItem type.
 */
const RULES: MenuItem = {
  label: '&Conditional Formatting',
  sub: ids('conditionalFormat manageRules - clearRules'),
};
/**
 * Has to stand above PAGE, which reads it while the module loads; a const can't be read before its
 * own line has run.
 */
const PRINTING: MenuEntry = { label: 'Print A&rea', sub: ids('setPrintArea clearPrintArea') };
/**
 * Reaches the user through `data()`. The ribbon's Outline group lists the same four ids by itself.
 */
const OUTLINE: MenuEntry = {
  label: '&Group and Outline',
  sub: ids('groupLines ungroupLines - hideDetail showDetail'),
};
/**
 * insertTable is enabled only outside a table and the other three only inside one, so for a given
 * cell either the first entry or the rest can be used, never both.
 */
const TABLE: MenuEntry = {
  label: '&Table',
  sub: ids('insertTable renameTable tableTotals dissolveTable'),
};

/**
 * The File menu puts a dash before this list and follows it with print, so it carries no dash at
 * its own ends.
 */
const PAGE: MenuEntry[] = ['pageSetup', PRINTING, 'pageBreak'];
/**
 * The View menu continues this list with a dash and the zoom commands; the context menu shows it
 * as it is, without zoom.
 */
const VIEW: MenuEntry[] = [FREEZE, ...ids('- viewGridlines viewHeadings viewFormulas viewZeros')];
/**
 * Holds defineName as well, so names come along wherever a menu offers links; the ribbon keeps the
 * two in separate groups.
 */
const LINKS = ids('hyperlink removeLinks - defineName');

/**
 * A function, so that `shapeMenu` is called anew for each menu that is built. Inside `ribbonSpec`
 * a parameter of the same name hides it.
 */
const objects = (): MenuEntry[] => [
  ...ids('insertChart newSheetChart insertPicture insertClipArt'),
  shapeMenu(),
  ...ids('insertTextBox insertLine'),
];
/**
 * Has no dash at its ends, because both the Data menu and the context menu spread it after a list
 * that already ends in one.
 */
const data = (): MenuEntry[] => [
  TABLE,
  OUTLINE,
  ...ids('- validation chooseFromList nameManager - protectSheet lockCells hideFormulas'),
];

/**
 * Handed over as a function both to the menu bar and to the ribbon's File entry, so the recent
 * files are those of the moment the list is asked for, not of the moment the bars are set up.
 */
const fileMenu = (): MenuEntry[] => [
  ...ids('newFile open - save saveAs exportPDF -'),
  ...PAGE,
  ...ids('print - options -'),
  ...recentMenuItems(),
];

/**
 * ROWS, COLUMNS and SHEETS stand together in the Format menu and make up the whole of the ribbon's
 * Format drop-down. The context menu takes its entries for rows and columns from
 * `structureEntries` instead.
 */
const ROWS: MenuItem = { label: '&Row', sub: ids('rowHeight autoFitRows hideRows showRows') };
const COLUMNS: MenuItem = {
  label: '&Column|sheet',
  sub: ids('columnWidth autoFitColumns hideColumns showColumns'),
};
/**
 * The right-click menu of a sheet's tab isn't built from this list: `sheetEntries` names its ids
 * separately and offers hidden sheets by name.
 */
const SHEETS: MenuItem = {
  label: '&Sheet',
  sub: ids('renameSheet copySheet tabColor sheetLeft sheetRight hideSheet showSheet'),
};

/**
 * Of the menus written out here, only File passes its builder along. The other lists are built
 * when `menus` is called, so the shapes under Insert are those of that moment. The letters after
 * the ampersands differ along the bar; Format is marked on its second letter because File has the
 * F.
 */
export const menus = (): BarMenu[] => [
  { label: '&File', items: fileMenu },
  {
    label: '&Edit',
    items: [
      ...ids('undo redo -'),
      ...CLIPBOARD,
      ...ids('- fillDown fillRight clearContents - selectAll find replace goTo - autoSum calculateNow'),
    ],
  },
  {
    label: '&View',
    items: [...VIEW, ...ids('- zoomIn zoomOut zoom100 zoomToSelection')],
  },
  {
    label: '&Insert',
    items: [
      ...ids('insertCells insertRows insertColumns insertSheet -'),
      ...ids('deleteCells deleteRows deleteColumns deleteSheet -'),
      ...objects(),
      '-',
      ...LINKS,
    ],
  },
  {
    label: 'F&ormat',
    items: [
      ...ids('formatCells - bold italic underline strike -'),
      ...ALIGNMENT,
      ...ids('wrapText mergeCells -'),
      NUMBERS,
      BORDERS,
      '-',
      ROWS,
      COLUMNS,
      SHEETS,
      RULES,
    ],
  },
  {
    label: '&Data',
    items: [...ids('sortAsc sortDesc sort - autoFilter clearFilter reapplyFilter -'), ...data()],
  },
  { label: '&Tools', items: ids('spelling autoCorrect - showAssistant') },
  HELP_MENU,
];

/** What a right click on a sheet's tab offers. */
export const sheetEntries = ({ wb }: Workspace): MenuEntry[] => {
  // Only the state 'hidden' counts; a sheet in another state that isn't shown would not be
  // offered. With Jan visible and Feb hidden, the submenu holds Feb alone, and choosing it runs
  // showSheet with 'Feb' as the argument. With nothing hidden, the expression below gives false in
  // place of an entry.
  const hidden = wb.sheets.filter(({ state }) => state === 'hidden');
  return [
    ...ids('insertSheet copySheet renameSheet deleteSheet - sheetLeft sheetRight - tabColor - hideSheet'),
    hidden.length > 0 && {
      label: '&Unhide Sheet',
      sub: hidden.map(({ name }) => ({ label: name, raw: true, cmd: 'showSheet', arg: name })),
    },
  ];
};

/**
 * What a right click on cells or headings offers. An embedding page hides the menus, so that whatever its own bar lacks is
 * found here alone.
 */
export const contextEntries = (workspace: Workspace, on: 'column' | 'row' | 'cell'): MenuEntry[] => [
  ...ids('cut copy paste'),
  { label: 'Paste &Special', sub: ids(PASTE).slice(1) },
  '-',
  ...structureEntries(workspace, on),
  'clearContents',
  '-',
  'formatCells',
  { label: '&Font', sub: ids('bold italic underline strike') },
  { label: '&Alignment', sub: [...ALIGNMENT, '-', 'wrapText', 'mergeCells'] },
  NUMBERS,
  BORDERS,
  RULES,
  '-',
  { label: '&Insert', sub: [...objects(), '-', ...LINKS] },
  ...(on === 'cell' ? ids('sortAsc sortDesc autoFilter') : [on === 'column' ? 'autoFitColumns' : 'autoFitRows']),
  { label: '&Data', sub: [...ids('sort clearFilter reapplyFilter -'), ...data()] },
  { label: '&Page Layout', sub: PAGE },
  { label: '&View', sub: VIEW },
  ...ids('- find spelling autoCorrect'),
];

/**
 * A pick that isn't a string reaches the app as an empty string, so `applyFontColor` and
 * `applyFill` get a string in every case.
 */
const hexOf = (pick: ColorPick): string => (typeof pick === 'string' ? pick : '');

/**
 * Reads the active cell alone, so over a selection with mixed fonts both boxes show that cell's
 * font. Sheet and selection are taken from the workspace at each call, which keeps the boxes right
 * after a change of sheet.
 */
const fontHere = ({ sheet, selection }: Workspace) => sheet.styleOf(selection.r, selection.c).font;

/**
 * Makes a new element at each call. The toolbar and the ribbon each need their own, since a DOM
 * element can stand in one place only.
 */
const fontBox = (workspace: Workspace, app: SheetApp): HTMLElement =>
  combo({
    tip: 'Font',
    width: 140,
    // A function and not a fixed value, so the box can follow the selection as it moves.
    value: () => fontFamily(workspace.wb, fontHere(workspace)),
    // Spreading a missing theme gives an empty object, so a workbook without a theme still gets
    // its list of fonts.
    options: () => fontSections({ ...workspace.wb.theme?.fonts }),
    preview: (name) => fontStack(name),
    // An empty note becomes undefined, so a font without one has no note at all.
    note: (name) => fontNote(name) || undefined,
    enabled: workspace.mayEditCells,
    // The name joins the recent fonts first, then the selection is formatted as a step called
    // Font.
    onChange: (name) => {
      addRecentFont(name);
      // Clearing `scheme` along with the name cuts the font's tie to the theme; a font that kept
      // it could go on showing the theme's face instead of the chosen one.
      app.format({ font: { name, scheme: undefined } }, 'Font');
    },
  });

/**
 * Works like the font box, but its text can be typed freely and so has to be checked before it is
 * applied.
 */
const sizeBox = (workspace: Workspace, app: SheetApp): HTMLElement =>
  combo({
    tip: 'Font Size',
    width: 62,
    // A font record without a size counts as 11 points.
    value: () => fontHere(workspace).sz ?? 11,
    // Copied, so the box can't change the shared list.
    options: () => [...SIZE_LIST],
    enabled: workspace.mayEditCells,
    onChange: (points) => {
      // parseFloat reads a leading number and ignores what follows: '10.5 pt' gives 10.5, while
      // 'big' gives NaN.
      const sz = Number.parseFloat(points);
      // 409 points is the largest size that Excel accepts. NaN fails both comparisons, so text
      // without a number, zero, a negative size or 410 changes nothing.
      if (sz > 0 && sz <= 409) app.format({ font: { sz } }, 'Font Size');
    },
  });

/**
 * Takes the app first and returns the handler that the split button calls; the button's element
 * serves as the menu's anchor. Only the font menu offers the automatic colour.
 */
const pickFontColor = (app: SheetApp) => (_: unknown, element: HTMLElement) =>
  colorMenu(element, { mode: 'font', automatic: true }, (pick) => app.applyFontColor(hexOf(pick)));
const pickFill = (app: SheetApp) => (_: unknown, element: HTMLElement) =>
  colorMenu(element, { mode: 'fill' }, (pick) => app.applyFill(hexOf(pick)));

/**
 * Adds the two classic bars to the container, in this order. In their id strings a bar sign parts
 * the groups, where menus use a dash.
 */
export function addToolbars(container: HTMLElement, workspace: Workspace, app: SheetApp): void {
  container.append(
    toolbar(
      'standard',
      'Standard',
      ids(
        'newFile open save print | undo redo | cut copy paste | find autoSum sortAsc autoFilter insertChart freezePanes',
      ),
    ),
    toolbar('formatting', 'Formatting', [
      fontBox(workspace, app),
      sizeBox(workspace, app),
      ...ids('bold italic underline |'),
      tbSplit('fontColor', pickFontColor(app)),
      tbSplit('fillColor', pickFill(app)),
      ...ids('bordersAll | alignLeft alignCenter alignRight wrapText mergeCells |'),
      tbButton('formatPercent', { label: '%' }),
    ]),
  );
}

/**
 * Turns a list builder into an opener for a button. The builder runs at each opening, so its
 * entries are fresh every time.
 */
const below = (entries: () => MenuEntry[]) => (anchor: MenuAnchor) => openMenu(entries(), anchor);
/**
 * Opens the submenu of an existing item under a ribbon button, so menu and ribbon share one list.
 * An item without a submenu opens an empty menu.
 */
const subOf = (menu: MenuItem) => (anchor: MenuAnchor) => openMenu(menu.sub ?? [], anchor);

/**
 * Describes the ribbon as data. Menus are given as openers and the boxes as `make` functions, so
 * neither exists until it is asked for. The `icons` table at the end gives an icon name to
 * commands by id; a command added to a group may need a line there.
 */
export const ribbonSpec = (workspace: Workspace, app: SheetApp, objects: SheetObjects): RibbonSpec => ({
  tabs: [
    {
      id: 'home',
      label: 'Home',
      groups: [
        {
          label: 'Clipboard',
          items: [{ split: 'paste', size: 'large', menu: below(() => ids(PASTE)) }, ...ids('cut copy')],
        },
        {
          label: 'Font',
          items: [
            row({ make: () => fontBox(workspace, app) }, { make: () => sizeBox(workspace, app) }),
            row(
              ...ids('bold italic underline strike |'),
              { split: 'bordersAll', menu: subOf(BORDERS) },
              { cmd: 'fillColor' },
              { cmd: 'fontColor' },
            ),
          ],
          icon: 'font',
        },
        {
          label: 'Alignment',
          items: [
            row(...ids('alignTop alignMiddle alignBottom |'), labelled('wrapText')),
            row(...ids('alignLeft alignCenter alignRight |'), labelled('mergeCells')),
          ],
        },
        {
          label: 'Number',
          items: [
            row({ drop: 'Number Format', size: 'medium', menu: subOf(NUMBERS) }),
            row(...ids('formatCurrency formatPercent formatDate | incDecimal decDecimal')),
          ],
        },
        {
          label: 'Styles',
          items: [{ drop: 'Conditional Formatting', icon: 'condFormat', size: 'large', menu: subOf(RULES) }],
        },
        {
          label: 'Cells',
          items: [
            {
              drop: 'Insert',
              icon: 'insertCells',
              menu: below(() => ids('insertCells insertRows insertColumns insertSheet')),
            },
            {
              drop: 'Delete',
              icon: 'delete',
              menu: below(() => ids('deleteCells deleteRows deleteColumns deleteSheet')),
            },
            { drop: 'Format', icon: 'formatCells', menu: below(() => [ROWS, COLUMNS, SHEETS]) },
          ],
        },
        {
          label: 'Editing',
          icon: 'find',
          items: [
            ...ids('autoSum fillDown clearContents'),
            '|',
            ...ids('sortAsc sortDesc autoFilter | find replace goTo'),
          ],
        },
      ],
    },
    {
      id: 'insert',
      label: 'Insert',
      groups: [
        { label: 'Tables', items: [large('insertTable')] },
        { label: 'Charts', items: [large('insertChart'), 'newSheetChart'] },
        {
          label: 'Illustrations',
          items: [
            large('insertPicture'),
            { drop: 'Shapes', icon: 'square', size: 'large', menu: subOf(shapeMenu()) },
            ...ids('insertClipArt insertTextBox insertLine'),
          ],
        },
        { label: 'Links', items: ids('hyperlink removeLinks') },
        { label: 'Names', items: ids('defineName nameManager') },
      ],
    },
    {
      id: 'page',
      label: 'Page Layout',
      groups: [
        { label: 'Page Setup', items: [large('pageSetup'), ...ids('setPrintArea clearPrintArea pageBreak')] },
        { label: 'Sheet', items: ids('viewGridlines viewHeadings') },
      ],
    },
    {
      id: 'data',
      label: 'Data',
      groups: [
        {
          label: 'Sort & Filter',
          items: [...ids('sortAsc sortDesc sort'), large('autoFilter'), ...ids('clearFilter reapplyFilter')],
        },
        { label: 'Data Tools', items: ids('validation chooseFromList calculateNow') },
        { label: 'Outline', items: ids('groupLines ungroupLines | showDetail hideDetail') },
        { label: 'Proofing', items: [large('spelling'), 'autoCorrect'] },
        { label: 'Protection', items: [large('protectSheet'), ...ids('lockCells hideFormulas')] },
      ],
    },
    {
      id: 'view',
      label: 'View',
      groups: [
        { label: 'Show', items: [...ids('viewGridlines viewHeadings viewFormulas viewZeros'), ASSISTANT] },
        {
          label: 'Window',
          items: [large('freezePanes'), ...ids('freezeTopRow freezeFirstCol unfreezePanes')],
        },
        { label: 'Zoom', items: [...ids('zoomIn zoomOut'), '|', ...ids('zoom100 zoomToSelection')] },
        HELP_GROUP,
      ],
    },
  ],
  contextual: [
    {
      id: 'drawingTools',
      set: 'Drawing Tools',
      // The drawing tab depends on the selected objects, not on the selected cells.
      when: () => objects.selection.length > 0,
      tabs: [
        {
          id: 'drawingFormat',
          label: 'Format',
          groups: [
            { label: 'Styles', items: ids('objectFill objectLine editChart') },
            { label: 'Order', items: ids('bringToFront bringForward | sendToBack sendBackward') },
            {
              label: 'Align',
              items: [
                row(...ids('objectsLeft objectsCenter objectsRight')),
                row(...ids('objectsTop objectsMiddle objectsBottom')),
              ],
            },
            { label: 'Arrange', items: ids('groupObjects ungroupObjects | rotateObjects flipObjects deleteObjects') },
          ],
        },
      ],
    },
    {
      id: 'tableTools',
      set: 'Table Tools',
      // Borrows the condition of the dissolveTable command: cells may be edited and the active
      // cell lies in a table. A change to when that command is enabled also changes when this tab
      // shows.
      when: () => enabled('dissolveTable'),
      tabs: [
        {
          id: 'tableDesign',
          label: 'Table',
          groups: [{ label: 'Table', items: ids('renameTable tableTotals dissolveTable') }],
        },
      ],
    },
  ],
  qat: ids('save undo redo'),
  file: fileMenu,
  icons: {
    formatCurrency: 'currency',
    formatPercent: 'percent',
    formatDate: 'date',
    fillDown: 'moveDown',
    clearContents: 'eraser',
    goTo: 'target',
    newSheetChart: 'chart',
    removeLinks: 'close',
    defineName: 'nameBox',
    nameManager: 'nameBox',
    setPrintArea: 'print',
    clearPrintArea: 'eraser',
    pageBreak: 'pageBreak',
    viewGridlines: 'grid',
    viewHeadings: 'headerFooter',
    viewFormulas: 'fx',
    viewZeros: 'hash',
    clearFilter: 'eraser',
    reapplyFilter: 'refresh',
    chooseFromList: 'bullets',
    calculateNow: 'calcNow',
    groupLines: 'incIndent',
    ungroupLines: 'decIndent',
    showDetail: 'expandAll',
    hideDetail: 'collapseAll',
    lockCells: 'lock',
    hideFormulas: 'eyeOff',
    freezeTopRow: 'freezeRow',
    freezeFirstCol: 'freezeColumn',
    unfreezePanes: 'grid',
    zoomOut: 'zoomOut',
    zoom100: 'actualSize',
    zoomToSelection: 'maximize',
    objectFill: 'fillColor',
    objectLine: 'lineColor',
    editChart: 'chart',
    bringToFront: 'bringFront',
    bringForward: 'bringForward',
    sendToBack: 'sendBack',
    sendBackward: 'sendBackward',
    objectsLeft: 'alignL',
    objectsCenter: 'alignC',
    objectsRight: 'alignR',
    objectsTop: 'alignT',
    objectsMiddle: 'alignM',
    objectsBottom: 'alignB',
    groupObjects: 'group',
    ungroupObjects: 'ungroup',
    rotateObjects: 'rotateR',
    flipObjects: 'flipAcross',
    deleteObjects: 'delete',
    renameTable: 'pen',
    tableTotals: 'autoSum',
    dissolveTable: 'grid',
  },
});
