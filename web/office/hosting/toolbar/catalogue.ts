/*
 * Defines which buttons a document toolbar has for a format, in Chinese or English, and what is
 * left of them in a document open for reading. `buildCatalogue` puts the bars together from shared
 * groups, and `catalogue` keeps one finished set for each language. `toolbarGroups` hands out a
 * format's groups, either as stored or cut down to the buttons marked `edit: false`. The other
 * functions find the format for a file name, name sizes and styles, and build the menu for frozen
 * panes, which depends on the sheet.
 */
import { isEnglish } from '../../markdown/texts.ts';

/** What a document toolbar shows: an office document, a PDF, or one of the layouts of a Markdown document. */
export type ToolbarFormat = 'word' | 'xlsx' | 'pptx' | 'pdf' | 'md' | 'journal' | 'official';

export interface ToolbarOption {
  /** The value, as text. */
  v: string;
  /**
   * The text to show for the value.
   */
  l: string;
}

/** A value, the CSS colour of its swatch, and its name. */
export interface ToolbarColor extends ToolbarOption {
  /**
   * Can differ from the value: the highlight 'yellow' has the swatch '#ffff00', while a font
   * colour uses one code for both.
   */
  c: string;
}

export interface ToolbarItem {
  /**
   * Shared by formats for the same command, so 'find' is one id in office, Markdown and PDF bars.
   * Markdown's formatting commands start with 'fmt-'.
   */
  id: string;
  tip: string;
}

export interface ToolbarButton extends ToolbarItem {
  /** None for a plain command. */
  kind?: 'menu' | 'select' | 'color';
  ico?: string;
  label?: string;
  /** Nominal width, from which the bar decides what fits. */
  w?: number;
  /** False keeps the button in documents that are open for reading. */
  edit?: boolean;
  /** Leaves a crowded bar before the others do. */
  fold?: boolean;
  /**
   * Goes with kind 'menu', as `options` goes with 'select' and `colors` with 'color'. The list may
   * be empty or absent where the choices depend on the open document, as for frozen panes and PDF
   * pages.
   */
  items?: ToolbarItem[];
  options?: ToolbarOption[];
  colors?: ToolbarColor[];
}

export type ToolbarGroup = ToolbarButton[];

export const CN_FONTS = ['宋体', '仿宋_GB2312', '黑体', '楷体_GB2312', '方正小标宋简体', '微软雅黑'];
const WORD_FONTS = [...CN_FONTS, '等线', 'Calibri', 'Arial', 'Times New Roman'];
const PLAIN_FONTS = [...CN_FONTS, '等线', '楷体', 'Arial', 'Calibri', 'Times New Roman'];
/**
 * In points, like the values of `CN_SIZES`, so both kinds of size list yield the same sort of
 * value.
 */
export const PLAIN_SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72];

/** The Chinese type sizes, with their points. */
export const CN_SIZES: readonly (readonly [name: string, points: number])[] = [
  ['初号', 42],
  ['小初', 36],
  ['一号', 26],
  ['小一', 24],
  ['二号', 22],
  ['小二', 18],
  ['三号', 16],
  ['小三', 15],
  ['四号', 14],
  ['小四', 12],
  ['五号', 10.5],
  ['小五', 9],
  ['六号', 7.5],
  ['小六', 6.5],
  ['七号', 5.5],
  ['八号', 5],
];

/** The word processor's styles that the toolbar names. */
export const STYLE_ZH: Readonly<Record<string, string>> = {
  Normal: '正文',
  Heading1: '标题 1',
  Heading2: '标题 2',
  Heading3: '标题 3',
};

const STYLE_EN: Readonly<Record<string, string>> = {
  Normal: 'Normal',
  Heading1: 'Heading 1',
  Heading2: 'Heading 2',
  Heading3: 'Heading 3',
};

/** How a size or style is called in the language of the interface, if it has a name there. */
export function sizeName(size: string): string | undefined {
  // Compared as text, so '10.5' finds 五号 and '12' finds 小四, but '12.0' finds nothing. English has
  // no such names, and the caller gets undefined.
  return isEnglish() ? undefined : CN_SIZES.find(([, points]) => String(points) === size)?.[0];
}

export function styleName(style: string): string | undefined {
  // Undefined for a style outside the four listed, which leaves the caller to choose a text.
  return (isEnglish() ? STYLE_EN : STYLE_ZH)[style];
}

function options(values: readonly (string | number)[]): ToolbarOption[] {
  return values.map((value) => ({ v: String(value), l: String(value) }));
}

function buildCatalogue(english: boolean): Record<ToolbarFormat, ToolbarGroup[]> {
  const say = (chinese: string, inEnglish: string) => (english ? inEnglish : chinese);

  // Value and swatch are the same code here, so the pairs hold it once and `map` fills in both.
  const COLORS: ToolbarColor[] = [
    ['#000000', say('黑', 'black')] as const,
    ['#ff0000', say('红', 'red')] as const,
    ['#ed7d31', say('橙', 'orange')] as const,
    ['#ffc000', say('黄', 'yellow')] as const,
    ['#70ad47', say('绿', 'green')] as const,
    ['#5b9bd5', say('蓝', 'blue')] as const,
    ['#7030a0', say('紫', 'purple')] as const,
    ['#44546a', say('灰', 'grey')] as const,
    ['#c00000', say('深红', 'dark red')] as const,
    ['#ffffff', say('白', 'white')] as const,
  ].map(([v, l]) => ({ v, c: v, l }));
  // The values are colour names and not codes, with 'none' to take a highlight away; hence the
  // separate swatches.
  const HIGHLIGHTS: ToolbarColor[] = [
    { v: 'yellow', c: '#ffff00', l: say('黄', 'yellow') },
    { v: 'green', c: '#00ff00', l: say('绿', 'green') },
    { v: 'cyan', c: '#00ffff', l: say('青', 'cyan') },
    { v: 'magenta', c: '#ff00ff', l: say('品红', 'magenta') },
    { v: 'red', c: '#ff0000', l: say('红', 'red') },
    { v: 'none', c: 'transparent', l: say('无', 'none') },
  ];
  // The value is the size in points in both languages and only the label changes: 10.5 reads 五号 in
  // Chinese and 10.5 in English.
  const SIZES: ToolbarOption[] = CN_SIZES.map(([name, points]) => ({
    v: String(points),
    l: say(name, String(points)),
  }));

  // `edit: false` keeps the menu in documents open for reading, where saving a copy, exporting or
  // printing still makes sense.
  const menu = (tip: string, items: ToolbarItem[]): ToolbarGroup => [
    { id: 'menu', kind: 'menu', ico: 'menu', label: say('菜单', 'Menu'), w: 72, edit: false, tip, items },
  ];
  const exportPDF = (tip: string) => ({ id: 'exportPDF', tip });
  const MENU_OFFICE = menu(say('文件：另存为、导出 PDF', 'File: save as, export as PDF'), [
    { id: 'saveAs', tip: say('另存为', 'Save as') },
    exportPDF(say('导出 PDF', 'Export as PDF')),
  ]);
  const MENU_MD = menu(say('文件：导出', 'File: export'), [exportPDF(say('导出', 'Export'))]);
  const MENU_PDF = menu(say('文件：下载、打印', 'File: download, print'), [
    { id: 'download', tip: say('下载', 'Download') },
    { id: 'print', tip: say('打印', 'Print') },
  ]);
  const HISTORY: ToolbarGroup = [
    { id: 'undo', tip: say('撤销', 'Undo'), ico: 'undo' },
    { id: 'redo', tip: say('重做', 'Redo'), ico: 'redo' },
  ];

  // No `edit` flag, so inserting disappears from a document that is open for reading.
  const insert = (items: ToolbarItem[]): ToolbarGroup => {
    const name = say('插入', 'Insert');
    return [{ id: 'insert', kind: 'menu', ico: 'plus', tip: name, label: name, w: 72, items }];
  };
  const picture = say('图片', 'Picture');
  const table = say('表格', 'Table');
  const INSERT_WORD = insert([
    { id: 'insertPicture', tip: picture },
    { id: 'insertTable', tip: table },
    { id: 'hyperlink', tip: say('链接', 'Link') },
  ]);
  const INSERT_MD = insert([
    { id: 'fmt-upload', tip: picture },
    { id: 'fmt-table', tip: table },
  ]);
  const INSERT_PPT = insert([{ id: 'insertPicture', tip: picture }]);

  const select = (id: string, tip: string, w: number, choices: ToolbarOption[]): ToolbarButton => {
    return { id, tip, kind: 'select', w, options: choices };
  };
  // Values and names are matched by position, so `values` must follow the order of `STYLE_ZH`:
  // body text, then headings 1 to 3. With '', 'h1', 'h2', 'h3' the second entry pairs 'h1' with
  // heading 1.
  const styles = (values: string[], names = english ? STYLE_EN : STYLE_ZH): ToolbarOption[] =>
    Object.values(names).map((l, i) => ({ v: values[i] ?? '', l }));
  const styleTip = say('段落样式：正文 / 标题 1–3', 'Paragraph style: body text, headings 1 to 3');
  const font = say('字体', 'Font');
  // Word takes the style ids themselves as values, whereas Markdown below takes heading tags.
  const FONT_WORD: ToolbarGroup = [
    select('style', styleTip, 72, styles(Object.keys(STYLE_ZH))),
    select('font', font, 148, options(WORD_FONTS)),
    select('size', say('字号（中文字号）', 'Font size'), 64, SIZES),
  ];
  const FONT_MD: ToolbarGroup = [select('style', styleTip, 72, styles(['', 'h1', 'h2', 'h3']))];
  // The values are those of the Markdown styles, but the names tell the typeface that stands for a
  // level, so 'h1' reads 黑体 here.
  const FONT_OFFICIAL: ToolbarGroup = [
    select('style', say('层级和字体', 'Level and typeface'), 92, [
      { v: '', l: say('仿宋', 'FangSong') },
      { v: 'h1', l: say('黑体', 'Hei') },
      { v: 'h2', l: say('楷体', 'Kai') },
      { v: 'h3', l: say('仿宋加粗', 'FangSong bold') },
    ]),
  ];
  // Shared by workbooks and presentations, with sizes as plain numbers in both languages.
  const FONT_PLAIN: ToolbarGroup = [
    select('font', font, 128, options(PLAIN_FONTS)),
    select('size', say('字号', 'Font size'), 52, options(PLAIN_SIZES)),
  ];

  const bold = { id: 'bold', tip: say('加粗', 'Bold'), ico: 'bold' };
  const italic = { id: 'italic', tip: say('斜体', 'Italic'), ico: 'italic' };
  const STYLED: ToolbarGroup = [bold, italic, { id: 'underline', tip: say('下划线', 'Underline'), ico: 'underline' }];
  const color = (id: string, tip: string, ico: string, colors = COLORS): ToolbarButton => {
    return { id, tip, kind: 'color', ico, colors };
  };
  const fontColor = color('fontColor', say('文字颜色', 'Text colour'), 'type');
  const TEXT_WORD = [...STYLED, color('highlight', say('高亮', 'Highlight'), 'highlighter', HIGHLIGHTS), fontColor];
  const TEXT_SHEET = [...STYLED, fontColor, color('fillColor', say('填充色', 'Fill colour'), 'palette')];
  const TEXT_SLIDE = [...STYLED, fontColor];
  // Copies with ids of their own: Markdown gets 'fmt-bold' with the same tip and icon, and the
  // shared `bold` keeps its id for the office bars.
  const written: ToolbarGroup = [
    { ...bold, id: 'fmt-bold' },
    { ...italic, id: 'fmt-italic' },
    { id: 'fmt-strike', tip: say('删除线', 'Strikethrough'), ico: 'strikethrough' },
  ];
  // Used in two groups, but no bar has both of them, so it doesn't appear twice.
  const quote = { id: 'fmt-quote', tip: say('引用', 'Quote'), ico: 'quote' };
  const TEXT_MD: ToolbarGroup = [...written, { id: 'fmt-code', tip: say('行内代码', 'Inline code'), ico: 'code' }];
  // The journal and official bars have no paragraph group, so list and quote stand here among the
  // text buttons.
  const TEXT_PAPER: ToolbarGroup = [
    ...written,
    { id: 'fmt-underline', tip: say('划线', 'Underline'), ico: 'underline' },
    { id: 'fmt-list', tip: say('列表', 'List'), ico: 'list' },
    quote,
    { id: 'fmt-code', tip: say('代码', 'Code'), ico: 'code' },
  ];

  const bulletList = say('无序列表', 'Bulleted list');
  // Without justify, which the text formats add and cells do not have.
  const aligned: ToolbarItem[] = [
    { id: 'alignLeft', tip: say('左对齐', 'Left') },
    { id: 'alignCenter', tip: say('居中', 'Centre') },
    { id: 'alignRight', tip: say('右对齐', 'Right') },
  ];
  const justify = { id: 'justify', tip: say('两端对齐', 'Justify') };
  // `fold` lets alignment leave a crowded bar early.
  const align = (items: ToolbarItem[]): ToolbarButton => {
    return { id: 'align', tip: say('对齐', 'Align'), kind: 'menu', ico: 'alignLeft', fold: true, items };
  };
  const PARA_WORD: ToolbarGroup = [
    { id: 'bullets', tip: bulletList, ico: 'list', fold: true },
    { id: 'numbering', tip: say('编号', 'Numbered list'), ico: 'listOrdered', fold: true },
    align([...aligned, justify]),
  ];
  const PARA_MD: ToolbarGroup = [
    { id: 'fmt-list', tip: bulletList, ico: 'list' },
    { id: 'fmt-ordered', tip: say('有序列表', 'Numbered list'), ico: 'listOrdered' },
    { id: 'fmt-check', tip: say('任务列表', 'Task list'), ico: 'checkSquare' },
    quote,
    { id: 'fmt-code-block', tip: say('代码块', 'Code block'), ico: 'fileCode' },
    { id: 'fmt-line', tip: say('分割线', 'Divider'), ico: 'minus' },
  ];
  const PARA_SLIDE: ToolbarGroup = [
    { id: 'bullets', tip: say('项目符号', 'Bullets'), ico: 'list', fold: true },
    align([...aligned, justify]),
  ];
  const wrap = say('换行', 'Wrap');
  const freeze = say('冻结', 'Freeze');
  // The freeze menu is empty here, because its entries depend on the current row and on whether
  // panes are frozen. `freezeMenuItems` builds them from these two.
  const CELL: ToolbarGroup = [
    align(aligned),
    { id: 'wrapText', tip: wrap, ico: 'wrapText', label: wrap },
    { id: 'autoFilter', tip: say('筛选', 'Filter'), ico: 'filter' },
    { id: 'freezePanes', tip: freeze, kind: 'menu', ico: 'snowflake', label: freeze, w: 72, items: [] },
  ];

  const SLIDE: ToolbarGroup = [
    { id: 'newSlide', tip: say('新建幻灯片', 'New slide'), ico: 'filePlus', label: say('幻灯片', 'Slide'), w: 84 },
  ];
  // The pane button stays in documents open for reading; the one for presenting has no `edit:
  // false` and goes.
  const SHOW: ToolbarGroup = [
    {
      id: 'slidesPane',
      tip: say('幻灯片和大纲窗格', 'Slides and outline pane'),
      ico: 'panelLeft',
      fold: true,
      edit: false,
    },
    {
      id: 'showFromCurrent',
      tip: say('从当前页放映', 'Present from this slide'),
      ico: 'play',
      label: say('放映', 'Present'),
      w: 60,
    },
  ];
  const outline = say('大纲', 'Outline');
  // Part of the office and Markdown tails. As these groups consist of `edit: false` buttons, they
  // come through the reading filter whole.
  const TAIL_FIND: ToolbarGroup = [
    { id: 'find', tip: say('查找替换', 'Find and replace'), ico: 'search', edit: false },
  ];
  const TAIL_OFFICE: ToolbarGroup = [
    { id: 'print', tip: say('打印', 'Print'), ico: 'printer', edit: false, fold: true },
    ...TAIL_FIND,
  ];
  const TAIL_WORD: ToolbarGroup = [
    { id: 'docMap', tip: outline, ico: 'outline', edit: false, fold: true },
    ...TAIL_OFFICE,
  ];
  const TAIL_MD: ToolbarGroup = [
    { id: 'fmt-outline', tip: outline, ico: 'outline', edit: false, fold: true },
    ...TAIL_FIND,
  ];

  // The PDF groups are marked `edit: false` throughout, so a PDF's bar is the same with and
  // without `readonly`.
  const PDF_SIDE: ToolbarGroup = [{ id: 'pdfSidebar', tip: outline, ico: 'outline', edit: false }];
  // The page select has no options, since the number of pages is known only for an open document.
  const PDF_PAGE: ToolbarGroup = [
    { id: 'prevPage', tip: say('上一页', 'Previous page'), ico: 'chevronLeft', edit: false },
    { id: 'page', tip: say('页码', 'Page'), kind: 'select', w: 76, edit: false },
    { id: 'nextPage', tip: say('下一页', 'Next page'), ico: 'chevronRight', edit: false },
  ];
  const PDF_FIND: ToolbarGroup = [{ id: 'find', tip: say('查找', 'Find'), ico: 'search', edit: false }];

  // The order of the groups is their order in the bar. For presentations two pairs are spread into
  // one array each, so that they count as a single group.
  return {
    word: [MENU_OFFICE, HISTORY, INSERT_WORD, FONT_WORD, TEXT_WORD, PARA_WORD, TAIL_WORD],
    md: [MENU_MD, HISTORY, INSERT_MD, FONT_MD, TEXT_MD, PARA_MD, TAIL_MD],
    journal: [MENU_MD, FONT_MD, TEXT_PAPER, TAIL_MD],
    official: [MENU_MD, FONT_OFFICIAL, TEXT_PAPER, TAIL_MD],
    xlsx: [MENU_OFFICE, HISTORY, FONT_PLAIN, TEXT_SHEET, CELL, TAIL_OFFICE],
    pptx: [
      MENU_OFFICE,
      HISTORY,
      [...INSERT_PPT, ...SLIDE],
      FONT_PLAIN,
      TEXT_SLIDE,
      PARA_SLIDE,
      [...SHOW, ...TAIL_OFFICE],
    ],
    pdf: [MENU_PDF, PDF_SIDE, PDF_PAGE, PDF_FIND],
  };
}

/**
 * One entry for each language, at most two. Bars are built on first use and kept, so switching
 * back and forth costs nothing more.
 */
const catalogues = new Map<boolean, Record<ToolbarFormat, ToolbarGroup[]>>();

/** The bars of all formats in the language of the interface. */
function catalogue(): Record<ToolbarFormat, ToolbarGroup[]> {
  // Asked on each call, so a change of language takes effect with the next one.
  const english = isEnglish();
  const built = catalogues.get(english) ?? buildCatalogue(english);
  catalogues.set(english, built);
  return built;
}

export function hasDocumentToolbar(format?: string): format is ToolbarFormat {
  // An own-property check, so undefined and inherited names such as 'toString' are no formats. It
  // also narrows the type for the lookup in `toolbarGroups`.
  return Object.hasOwn(catalogue(), format ?? '');
}

/** A format's bar, group by group; nothing for a format without one. */
export function toolbarGroups(format: string, { readonly = false } = {}): ToolbarGroup[] {
  if (!hasDocumentToolbar(format)) return [];
  const groups = catalogue()[format];
  // These are the stored arrays themselves and not copies. A caller that changed them would change
  // the bar for later calls too.
  if (!readonly) return groups;
  // A missing flag means that the button edits, so only an explicit false stays. Groups left empty
  // are dropped, or they would leave gaps: a workbook's six groups shrink to the menu and the
  // tail.
  return groups.map((group) => group.filter(({ edit }) => edit === false)).filter(({ length }) => length > 0);
}

/**
 * Macro workbooks and CSV files share the workbook bar. Markdown has no entry, so its names yield
 * no format here.
 */
const FORMAT_OF: Readonly<Record<string, ToolbarFormat>> = {
  docx: 'word',
  xlsx: 'xlsx',
  xlsm: 'xlsx',
  csv: 'xlsx',
  pptx: 'pptx',
  pdf: 'pdf',
};

export function toolbarFormatForName(name: string): ToolbarFormat | '' {
  // Takes what follows the last dot, in lower case: 'Plan.v2.DOCX' gives 'word'. A name without an
  // extension, or with one not listed, gives an empty string.
  return FORMAT_OF[/\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''] ?? '';
}

/** What a toolbar still does for a document that is open for reading. */
export const READONLY_EXEC: ReadonlySet<string> = new Set([
  'find',
  'print',
  'fmt-outline',
  'docMap',
  'exportPDF',
  'saveAs',
  'download',
  'zoom',
  'zoomIn',
  'zoomOut',
  'prevPage',
  'nextPage',
  'page',
  'pdfSidebar',
  'slidesPane',
]);

/** The menu for frozen panes; `row` counts from 1. */
export function freezeMenuItems(frozen: boolean, row: unknown): ToolbarItem[] {
  // A missing row, 0, a negative number or text that is no number all become row 1, so the label
  // always names a real row.
  const n = Math.max(1, Number(row) || 1);
  const english = isEnglish();
  const items = [
    { id: 'freezeToRow', tip: english ? `Freeze up to row ${n}` : `冻结至第${n}行` },
    { id: 'freezeHeader', tip: english ? 'Freeze header row' : '冻结表头' },
    { id: 'freezeTopRow', tip: english ? 'Freeze top row' : '冻结首行' },
    { id: 'freezeFirstCol', tip: english ? 'Freeze first column' : '冻结首列' },
  ];
  // Unfreezing comes first and only when there is something to unfreeze. The other entries stay,
  // so a freeze can be changed directly.
  return frozen ? [{ id: 'unfreezePanes', tip: english ? 'Unfreeze panes' : '取消冻结窗格' }, ...items] : items;
}
