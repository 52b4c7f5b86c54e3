import type { BarMenu, MenuEntry, RibbonSpec } from '../../suite/contract.ts';
import { FONT_LIST, fontNote, fontStack, SIZE_LIST } from '../../suite/core/fonts.ts';
import { recentMenuItems } from '../../suite/page/recent/recovery.ts';
import { colorMenu } from '../../suite/ui/color-menu.ts';
import { combo } from '../../suite/ui/combo.ts';
import { exec } from '../../suite/ui/commands.ts';
import { tbSplit, toolbar } from '../../suite/ui/toolbar.ts';
import type { Presentation } from '../model/presentation.ts';
import type { SlideApp } from '../slide-app.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import type { TextFormat } from '../slide/text-format.ts';
import { layoutItems } from './slide-commands.ts';

/** Where commands stand: in menus, on toolbars and in the ribbon. */

const ids = (names: string): string[] => names.split(' ');

const fileMenu = (): MenuEntry[] => [...ids('newFile open - save saveAs exportPDF - print -'), ...recentMenuItems()];

const LINE_SPACING: MenuEntry = {
  label: 'Line &Spacing',
  sub: ['lineSpacing9', 'lineSpacing10', 'lineSpacing15', 'lineSpacing20', '-', 'lineSpacing'],
};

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
    { label: '&Insert', items: ['newSlide', fromLayout, '-', 'insertPicture', 'insertTextBox', '-', 'headerFooter'] },
    {
      label: 'F&ormat',
      items: [
        ...ids('bold italic underline strike superscript subscript - growFont shrinkFont -'),
        ...ids('alignLeft alignCenter alignRight justify'),
        LINE_SPACING,
        '-',
        ...ids('bullets numbering incIndent decIndent - clearFormat'),
      ],
    },
    { label: '&Slide', items: ['newSlide', 'duplicateSlide', 'deleteSlide', 'hideSlide'] },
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
  if (editor.editing()) return [...clipboard, '-', ...text];
  if (editor.objects.ids.size > 0) return [...clipboard, 'delete', ...(format.isUsable ? ['-', ...text] : [])];
  return ['paste', 'selectAll', '-', 'newSlide', 'duplicateSlide', 'deleteSlide', 'hideSlide', '-', 'headerFooter'];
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
    colorMenu(element, { mode: 'font', scheme: false }, (pick) => app.pickFontColor(pick)),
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
      groups: [{ label: 'Insert', items: ['newSlide', 'insertPicture', 'insertTextBox'] }],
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
