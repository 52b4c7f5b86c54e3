import type { BarMenu, MenuEntry, RibbonSpec } from '../../suite/contract.ts';
import { fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { addRecentFont, fontSections } from '../../suite/core/font-menu.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
import { colorMenu, type ColorPick } from '../../suite/ui/color-menu.ts';
import { combo } from '../../suite/ui/combo.ts';
import { tbButton, tbSplit, toolbar } from '../../suite/ui/toolbar.ts';
import { fontFamily } from '../grid/fonts.ts';
import type { SheetApp } from '../sheet-app.ts';
import type { Workspace } from '../workspace.ts';
import { shapeMenu } from './object-commands.ts';
import { structureEntries } from './structure-commands.ts';

/** Where commands stand: in menus, on toolbars and in the ribbon. */

const ids = (names: string): string[] => names.split(' ');

const CLIPBOARD = ids('cut copy paste pasteValues pasteFormats pasteTransposed');
const ALIGNMENT = ids('alignLeft alignCenter alignRight - alignTop alignMiddle alignBottom');
const NUMBERS: MenuEntry = {
  label: '&Number Format',
  sub: ids('formatGeneral formatNumber formatCurrency formatPercent formatDate formatText - incDecimal decDecimal'),
};
const BORDERS: MenuEntry = {
  label: '&Borders',
  sub: ids('bordersAll bordersOut bordersTop bordersBottom bordersNone'),
};
const FREEZE: MenuEntry = {
  label: '&Freeze Panes',
  sub: ids('freezePanes freezeToRow freezeHeader freezeTopRow freezeFirstCol - unfreezePanes'),
};

const fileMenu = (): MenuEntry[] => [
  ...ids('newFile open - save saveAs exportPDF - pageSetup'),
  PRINTING,
  ...ids('pageBreak print - options -'),
  ...recentMenuItems(),
];

const RULES: MenuEntry = {
  label: '&Conditional Formatting',
  sub: ids('conditionalFormat manageRules - clearRules'),
};
const PRINTING: MenuEntry = { label: 'Print A&rea', sub: ids('setPrintArea clearPrintArea') };
const OUTLINE: MenuEntry = {
  label: '&Group and Outline',
  sub: ids('groupLines ungroupLines - hideDetail showDetail'),
};
const TABLE: MenuEntry = {
  label: '&Table',
  sub: ids('insertTable renameTable tableTotals dissolveTable'),
};

export const menus = (): BarMenu[] => [
  { label: '&File', items: fileMenu },
  {
    label: '&Edit',
    items: [
      ...ids('undo redo -'),
      ...CLIPBOARD,
      ...ids('- fillDown fillRight clearContents - selectAll find replace goTo - calculateNow'),
    ],
  },
  {
    label: '&View',
    items: [
      FREEZE,
      ...ids('- viewGridlines viewHeadings viewFormulas viewZeros - zoomIn zoomOut zoom100 zoomToSelection'),
    ],
  },
  {
    label: '&Insert',
    items: [
      ...ids('insertCells insertRows insertColumns insertSheet -'),
      ...ids('deleteCells deleteRows deleteColumns deleteSheet -'),
      ...ids('insertChart newSheetChart insertPicture insertClipArt'),
      shapeMenu(),
      ...ids('insertTextBox insertLine - hyperlink removeLinks defineName'),
    ],
  },
  {
    label: 'F&ormat',
    items: [
      ...ids('bold italic underline strike -'),
      ...ALIGNMENT,
      ...ids('wrapText mergeCells -'),
      NUMBERS,
      BORDERS,
      '-',
      { label: '&Row', sub: ids('rowHeight autoFitRows hideRows showRows') },
      { label: '&Column|sheet', sub: ids('columnWidth autoFitColumns hideColumns showColumns') },
      { label: '&Sheet', sub: ids('renameSheet copySheet tabColor sheetLeft sheetRight hideSheet showSheet') },
      RULES,
    ],
  },
  {
    label: '&Data',
    items: [
      ...ids('sortAsc sortDesc sort - autoFilter clearFilter reapplyFilter -'),
      TABLE,
      OUTLINE,
      ...ids('- validation chooseFromList nameManager - protectSheet lockCells hideFormulas'),
    ],
  },
];

/** What a right click on a sheet's tab offers. */
export const sheetEntries = ({ wb }: Workspace): MenuEntry[] => {
  const hidden = wb.sheets.filter(({ state }) => state === 'hidden');
  return [
    ...ids('insertSheet copySheet renameSheet deleteSheet - sheetLeft sheetRight - tabColor - hideSheet'),
    hidden.length > 0 && {
      label: '&Unhide Sheet',
      sub: hidden.map(({ name }) => ({ label: name, raw: true, cmd: 'showSheet', arg: name })),
    },
  ];
};

/** What a right click on cells or headings offers. */
export const contextEntries = (workspace: Workspace, on: 'column' | 'row' | 'cell'): MenuEntry[] => [
  ...CLIPBOARD,
  '-',
  ...structureEntries(workspace, on),
  'clearContents',
  '-',
  { label: '&Font', sub: ids('bold italic underline strike') },
  { label: '&Alignment', sub: [...ALIGNMENT, '-', 'wrapText', 'mergeCells'] },
  NUMBERS,
  BORDERS,
  RULES,
  ...(on === 'cell' ? ['-', 'sortAsc', 'sortDesc', 'autoFilter', 'validation', 'hyperlink'] : []),
  ...(on === 'cell' ? [] : ['-', on === 'column' ? 'autoFitColumns' : 'autoFitRows']),
  '-',
  FREEZE,
];

const hexOf = (pick: ColorPick): string => (typeof pick === 'string' ? pick : '');

export function addToolbars(container: HTMLElement, workspace: Workspace, app: SheetApp): void {
  const fontHere = () => workspace.sheet.styleOf(workspace.selection.r, workspace.selection.c).font;
  const usable = () => !workspace.readOnly && workspace.sheet.kind === 'worksheet';
  const font = combo({
    id: 'font',
    tip: 'Font',
    width: 140,
    value: () => fontFamily(workspace.wb, fontHere()),
    options: () => fontSections({ ...workspace.wb.theme?.fonts }),
    preview: (name) => fontStack(name),
    note: (name) => fontNote(name) || undefined,
    enabled: usable,
    onChange: (name) => {
      addRecentFont(name);
      app.format({ font: { name, scheme: undefined } }, 'Font');
    },
  });
  const size = combo({
    id: 'font-size',
    tip: 'Font Size',
    width: 56,
    value: () => fontHere().sz ?? 11,
    options: () => [...SIZE_LIST],
    enabled: usable,
    onChange: (points) => {
      const sz = Number.parseFloat(points);
      if (sz > 0 && sz <= 409) app.format({ font: { sz } }, 'Font Size');
    },
  });
  const color = tbSplit('fontColor', (_, element) =>
    colorMenu(element, { mode: 'font', automatic: true }, (pick) => app.applyFontColor(hexOf(pick))),
  );
  const fill = tbSplit('fillColor', (_, element) =>
    colorMenu(element, { mode: 'fill' }, (pick) => app.applyFill(hexOf(pick))),
  );
  container.append(
    toolbar(
      'standard',
      'Standard',
      ids('newFile open save print | undo redo | cut copy paste | find sortAsc autoFilter insertChart freezePanes'),
    ),
    toolbar('formatting', 'Formatting', [
      font,
      size,
      ...ids('bold italic underline |'),
      color,
      fill,
      ...ids('bordersAll | alignLeft alignCenter alignRight wrapText mergeCells |'),
      tbButton('formatPercent', { label: '%' }),
    ]),
  );
}

export const ribbonSpec = (): RibbonSpec => ({
  tabs: [
    {
      id: 'home',
      label: 'Home',
      groups: [
        { label: 'Clipboard', items: ids('paste cut copy') },
        { label: 'Font', items: ids('bold italic underline strike fontColor fillColor bordersAll') },
        {
          label: 'Alignment',
          items: ids('alignLeft alignCenter alignRight alignTop alignMiddle alignBottom wrapText mergeCells'),
        },
        { label: 'Number', items: ids('formatGeneral formatCurrency formatPercent formatDate incDecimal decDecimal') },
        { label: 'Editing', items: ids('fillDown clearContents find replace selectAll') },
      ],
    },
    {
      id: 'insert',
      label: 'Insert',
      groups: [
        { label: 'Cells', items: ids('insertRows insertColumns insertCells insertSheet') },
        { label: 'Delete', items: ids('deleteRows deleteColumns deleteCells deleteSheet') },
        { label: 'Tables', items: ids('insertTable') },
        { label: 'Charts', items: ids('insertChart newSheetChart') },
        {
          label: 'Drawing',
          items: [
            'insertPicture',
            { label: 'Shapes', icon: 'square', menu: [shapeMenu()] },
            ...ids('insertTextBox insertLine'),
          ],
        },
        { label: 'Links', items: ids('hyperlink defineName') },
      ],
    },
    {
      id: 'data',
      label: 'Data',
      groups: [
        { label: 'Sort & Filter', items: ids('sortAsc sortDesc sort autoFilter clearFilter reapplyFilter') },
        { label: 'Rules', items: ids('validation conditionalFormat manageRules nameManager') },
        { label: 'Outline', items: ids('groupLines ungroupLines showDetail hideDetail') },
        { label: 'Protection', items: ids('protectSheet lockCells hideFormulas') },
      ],
    },
    {
      id: 'page',
      label: 'Page Layout',
      groups: [{ label: 'Page', items: ids('pageSetup setPrintArea clearPrintArea pageBreak') }],
    },
    {
      id: 'view',
      label: 'View',
      groups: [
        { label: 'Show', items: ids('viewGridlines viewHeadings viewFormulas') },
        { label: 'Window', items: ids('freezePanes freezeTopRow freezeFirstCol') },
        { label: 'Zoom', items: ids('zoomIn zoomOut zoom100 zoomToSelection') },
      ],
    },
  ],
  contextual: [],
  qat: ids('save undo redo'),
  file: fileMenu,
  icons: {},
});
