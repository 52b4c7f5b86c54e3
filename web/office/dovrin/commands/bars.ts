import type { BarMenu, MenuEntry, RibbonSpec } from '../../suite/contract.ts';
import { FONT_LIST, fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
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

const fileMenu = (): MenuEntry[] => [
  ...ids('newFile open - save saveAs exportPDF - print - options -'),
  ...recentMenuItems(),
];

const LINE_SPACING: MenuEntry = {
  label: 'Line &Spacing',
  sub: ['lineSpacing9', 'lineSpacing10', 'lineSpacing15', 'lineSpacing20', '-', 'lineSpacing'],
};

const ORDER: MenuEntry = { label: '&Order', sub: ids('bringToFront sendToBack bringForward sendBackward') };
const ALIGN: MenuEntry = {
  label: 'Ali&gn',
  sub: ids(
    'objectsLeft objectsCenter objectsRight - objectsTop objectsMiddle objectsBottom - distributeAcross distributeDown',
  ),
};
const ROTATE: MenuEntry = { label: '&Rotate or Flip', sub: ids('rotateLeft rotateRight - flipAcross flipDown') };
const ARRANGE: MenuEntry[] = ['group', 'ungroup', '-', ORDER, ALIGN, ROTATE];

const TABLE: MenuEntry[] = [
  ...ids('rowAbove rowBelow columnLeft columnRight - deleteRows deleteColumns - mergeCells splitCell - cellFill'),
  { label: '&Borders', sub: [...BORDER_IDS, '-', 'borderColor'] },
  { label: 'Table St&yle', sub: BAND_IDS },
];

export function menusFor(presentation: Presentation): BarMenu[] {
  const fromLayout: MenuEntry = {
    label: 'New Slide &From Layout',
    sub: () => layoutItems(presentation.deck, (layout) => exec('newSlideFrom', layout)),
  };
  return [
    { label: '&File', items: fileMenu },
    {
      label: '&Edit',
      items: ['undo', 'redo', '-', 'cut', 'copy', 'paste', 'delete', 'selectAll', '-', 'find', 'replace', 'goTo'],
    },
    { label: '&View', items: ['viewNormal', 'viewSorter', '-', 'slidesPane', '-', 'zoomFit', 'zoomIn', 'zoomOut'] },
    {
      label: '&Insert',
      items: [
        'newSlide',
        fromLayout,
        ...ids('- insertPicture insertClipArt insertTextBox'),
        { label: '&Shapes', icon: 'autoshapes', sub: shapeItems },
        ...ids('insertTable insertChart - hyperlink removeLink - headerFooter'),
      ],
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
      items: [
        ...ids('newSlide duplicateSlide deleteSlide hideSlide -'),
        { label: '&Layout|slide', icon: 'layout', sub: () => layoutChoices(presentation) },
        { label: 'Desi&gn', icon: 'design', sub: designItems },
        'background',
      ],
    },
    { label: 'Slide Sho&w', items: ids('showFromStart showFromCurrent - rehearse clearTimings') },
  ];
}

/** What a right click offers: first what the text or the objects under it can do. */
export function contextEntries(editor: SlideEditor, format: TextFormat): MenuEntry[] {
  const clipboard = ids('cut copy paste');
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
  const table = selection.length === 1 && selection[0]?.kind === 'table' ? ['-', ...TABLE] : [];
  if (editor.editing()) return [...clipboard, '-', ...text, '-', 'hyperlink', 'removeLink', ...table];
  if (selection.length > 0) {
    const kinds = new Set(selection.map(({ kind }) => kind));
    const own = [kinds.has('chart') && 'editChart', kinds.has('picture') && 'cropPicture'].filter((id) => id !== false);
    return [
      ...clipboard,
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
  return [
    'paste',
    'selectAll',
    '-',
    'newSlide',
    'duplicateSlide',
    'deleteSlide',
    'hideSlide',
    '-',
    'background',
    'headerFooter',
  ];
}

/** Font, size and colour, which are more than buttons. */
function fontControls(app: SlideApp, format: TextFormat): HTMLElement[] {
  const font = combo({
    id: 'font',
    tip: 'Font',
    width: 150,
    value: () => format.state().font ?? '',
    options: () => [...FONT_LIST],
    preview: (name) => fontStack(name),
    note: (name) => fontNote(name) || undefined,
    enabled: () => format.isUsable,
    onChange: (name) => app.setFontName(name),
  });
  const size = combo({
    id: 'font-size',
    tip: 'Font Size',
    width: 56,
    value: () => format.state().sz ?? '',
    options: () => [...SIZE_LIST],
    enabled: () => format.isUsable,
    onChange: (points) => app.setFontSize(Number.parseFloat(points)),
  });
  return [font, size];
}

export function addToolbars(container: HTMLElement, app: SlideApp, format: TextFormat): void {
  const color = tbSplit('fontColor', (_, element) =>
    colorMenu(element, { mode: 'font', grid: true }, (pick) => app.pickFontColor(pick)),
  );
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
      ...fontControls(app, format),
      ...ids('bold italic underline |'),
      color,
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

export const ribbonSpec = (): RibbonSpec => ({
  tabs: [
    {
      id: 'home',
      label: 'Home',
      groups: [
        { label: 'Clipboard', items: ['paste', 'cut', 'copy'] },
        { label: 'Slides', items: ['newSlide', 'duplicateSlide', 'deleteSlide'] },
        {
          label: 'Font',
          items: ['bold', 'italic', 'underline', 'strike', 'growFont', 'shrinkFont', 'fontColor', 'clearFormat'],
        },
        {
          label: 'Paragraph',
          items: [
            'bullets',
            'numbering',
            'decIndent',
            'incIndent',
            'alignLeft',
            'alignCenter',
            'alignRight',
            'justify',
          ],
        },
        { label: 'Editing', items: ['find', 'replace', 'selectAll'] },
      ],
    },
    {
      id: 'insert',
      label: 'Insert',
      groups: [
        { label: 'Slides', items: ['newSlide'] },
        { label: 'Objects', items: ids('insertPicture insertTextBox insertTable insertChart') },
        { label: 'Draw', items: ids('drawLine drawArrow drawRectangle drawOval drawElbow drawFreeform') },
        { label: 'Text', items: ['hyperlink', 'headerFooter'] },
        { label: 'Ground', items: ['background'] },
      ],
    },
    {
      id: 'arrange',
      label: 'Arrange',
      groups: [
        { label: 'Look', items: ids('shapeFill shapeLine formatObject cropPicture') },
        { label: 'Order', items: ids('bringToFront sendToBack bringForward sendBackward group ungroup') },
        { label: 'Align', items: ids('objectsLeft objectsCenter objectsRight objectsTop objectsMiddle objectsBottom') },
        { label: 'Turn', items: ids('rotateLeft rotateRight flipAcross flipDown') },
      ],
    },
    {
      id: 'table',
      label: 'Table',
      groups: [
        { label: 'Rows and Columns', items: ids('rowAbove rowBelow columnLeft columnRight deleteRows deleteColumns') },
        { label: 'Cells', items: ids('mergeCells splitCell cellFill') },
        { label: 'Borders', items: ids('bordersAll bordersOut bordersNone borderColor') },
      ],
    },
    {
      id: 'slideshow',
      label: 'Slide Show',
      groups: [
        { label: 'Start', items: ['showFromStart', 'showFromCurrent'] },
        { label: 'Timings', items: ['rehearse', 'clearTimings'] },
      ],
    },
    {
      id: 'view',
      label: 'View',
      groups: [
        { label: 'Views', items: ['viewNormal', 'viewSorter', 'slidesPane'] },
        { label: 'Zoom', items: ['zoomFit', 'zoomIn', 'zoomOut'] },
      ],
    },
  ],
  contextual: [],
  qat: ['save', 'undo', 'redo'],
  file: fileMenu,
  icons: {},
});
