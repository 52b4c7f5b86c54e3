/*
 * Finds the line drawing for a command and wraps it in an svg element. Three maps are built once
 * when the module loads: drawings by glyph name, glyph names by command, and tints by glyph name.
 * A lookup goes from the command to its glyph, then to the drawing and the tint. The drawings lie
 * on a grid of 24 units and mostly carry no colour or stroke width, since they inherit both from
 * the wrapper. An empty result means that there is no line icon, on which `icons.get` turns to the
 * coloured ones.
 */
import { DRAWN_ICONS } from '../../../widgets/icons/drawn-icons.ts';
import { STOCK_ICON_FILES } from '../../../widgets/icons/stock-icons.ts';
import { drawingOf } from '../../../widgets/icons/svg.ts';

/**
 * Sets no stroke or fill of its own, so the attributes of the surrounding svg element apply.
 */
const path = (d: string) => `<path d="${d}"/>`;
/**
 * The cell at about a third of the stroke's strength. The border icons lay full strokes on the
 * sides they mean, which is why their paths run between 5 and 19 as well.
 */
const faint = '<rect x="5" y="5" width="14" height="14" rx="1" stroke-opacity=".35"/>';
/**
 * Has to stay one self-closing element: `bordersNone` puts its dash pattern in by replacing the
 * first closing mark in this string.
 */
const frame = '<rect x="5" y="5" width="14" height="14" rx="1"/>';
/**
 * One drawing under two names, `textWrap` and `wrapText`, so a change here shows in both.
 */
const wrap = path('M4 6h16M4 12h13a3 3 0 0 1 0 6h-4m2-2-2 2 2 2M4 18h5');
/**
 * Stays left of x 13, which leaves the right side free for the arrows of `growFont` and
 * `shrinkFont`.
 */
const letterA = path('m3 19 5-13 5 13M4.7 14.6h6.6');
/**
 * Ends at x 12, so that the small figure from `two`, which begins at 16, stands clear of it.
 */
const letterX = path('m4 7 8 10M12 7 4 17');
/**
 * `y` moves the whole figure. two(14) ends on a base line at 20.5, below the letter, and two(3) on
 * one at 9.5, beside its upper half.
 */
const two = (y: number) => path(`M16 ${y + 1.5}a2 2 0 1 1 3.6 1.2L16 ${y + 6.5}h4`);
/**
 * Takes the centre, not a corner; the radii are fixed, so the four toes of `assistant` differ in
 * place alone.
 */
const toe = (x: number, y: number) => `<ellipse cx="${x}" cy="${y}" rx="1.4" ry="2"/>`;

/** Signs for text, alignment and borders, which only documents need. */
const OWN: Record<string, string> = {
  outline: `<rect x="3" y="4" width="18" height="16" rx="2.5"/>${path('M9 4v16M5.9 8h.1M5.9 12h.1M5.9 16h.1M12 8h6M12 12h6M12 16h3.5')}`,
  assistant:
    toe(5, 11.5) +
    toe(9.5, 6.5) +
    toe(14.5, 6.5) +
    toe(19, 11.5) +
    path(
      'M12 12.5c-2.8 0-5 2.2-5 4.6 0 1.5 1 2.4 2.4 2.4 1 0 1.6-.4 2.6-.4s1.6.4 2.6.4c1.4 0 2.4-.9 2.4-2.4 0-2.4-2.2-4.6-5-4.6Z',
    ),
  keyboard: `<rect x="2" y="5" width="20" height="14" rx="2"/>${path('M6 9h.1M10 9h.1M14 9h.1M18 9h.1M6 12h.1M10 12h.1M14 12h.1M18 12h.1M8 15.5h8')}`,
  showMarks: path('M13 20V4M17 20V4M19.5 4H10a4.5 4.5 0 0 0 0 9h3'),
  growFont: letterA + path('M18.5 16V7m-2.5 2.5L18.5 7 21 9.5'),
  shrinkFont: letterA + path('M18.5 7v9m-2.5-2.5 2.5 2.5 2.5-2.5'),
  subscript: letterX + two(14),
  superscript: letterX + two(3),
  lineSpacing: path('M4 6h9M4 12h9M4 18h9M18 5v14m-2.5-11.5L18 5l2.5 2.5m-5 9L18 19l2.5-2.5'),
  textWrap: wrap,
  wrapText: wrap,
  alignTop: path('M4 4.5h16M9 8v11M15 8v7'),
  alignMiddle: path('M4 12h16M9 5.5v13M15 8v8'),
  alignBottom: path('M4 19.5h16M9 5v11M15 9v7'),
  bordersOut: frame,
  bordersAll: frame + path('M12 5v14M5 12h14'),
  bordersNone: frame.replace('/>', ' stroke-dasharray="2.2 2"/>'),
  bordersTop: faint + path('M5 5h14'),
  bordersBottom: faint + path('M5 19h14'),
  bordersLeft: faint + path('M5 5v14'),
  bordersRight: faint + path('M19 5v14'),
  bordersIn: faint + path('M12 5v14M5 12h14'),
  bordersInH: faint + path('M5 12h14'),
  bordersInV: faint + path('M12 5v14'),
  bordersDiagDown: faint + path('m5 5 14 14'),
  bordersDiagUp: faint + path('M5 19 19 5'),
  hline: path('M4 12h16'),
  listLevels: path('M4 6h.1M8 6h12M8 12h.1M12 12h8M12 18h.1M16 18h4'),
  portrait: `<rect x="6" y="3" width="12" height="18" rx="1.5"/>`,
  landscape: `<rect x="3" y="6" width="18" height="12" rx="1.5"/>`,
  zoomOut: `<circle cx="11" cy="11" r="7"/>${path('m20 20-4-4M8 11h6')}`,
  fitWidth: `<rect x="4" y="4" width="16" height="16" rx="1.5"/>${path('M7.5 12h9m-6.5-2.5-2.5 2.5 2.5 2.5m4-5 2.5 2.5-2.5 2.5')}`,
  actualSize: `<rect x="3" y="5" width="18" height="14" rx="1.5"/>${path('m7 10 1.5-1v6M12 10.5v.1M12 14v.1M15 10l1.5-1v6')}`,
  flipAcross: path('M12 3v18M9 7v10H3.5ZM15 7v10h5.5Z'),
  flipDown: path('M3 12h18M7 9h10V3.5ZM7 15h10v5.5Z'),
  freezeRow: `<rect x="4" y="4" width="16" height="16" rx="1"/>${path('M4 9.5h16M6.5 6.8h11')}`,
  freezeColumn: `<rect x="4" y="4" width="16" height="16" rx="1"/>${path('M9.5 4v16M6.8 6.5v11')}`,
};

/** Drawings under the names that the rest of the program has for them. */
const SHARED_NAMES = `
  filePlus folderOpen printer eye scissors clipboard paintbrush alignJustify alignCenter alignLeft alignRight list
  listOrdered outdent indent search zoomIn image barChart3 link messageSquare highlighter type palette trash gear
  helpCircle alertTriangle check close logout checkCircle strikethrough fileText rows columns fileXls play clock
  calendar film volume2 globe lock filter functionSquare mail users maximize sidebar table2 layers square circle
  eraser pen spline mousePointer table sortAsc history gitCompare target checkSquare clipboardList hash refresh
  sun eyeOff chevronRight chevronLeft chevronUp chevronDown chevronFirst layout minus arrowRight network bold
  bookmark collapseAll copy crop expand expandAll forward home info italic menu moveDown moveUp percent redo
  reveal save shrink sortDesc split underline undo watch
`;

/** What each glyph also stands for: the commands that show it. */
const GLYPH_USERS: Record<string, string> = {
  filePlus: 'new newSlide duplicate insertFile insertSlides',
  folderOpen: 'open',
  printer: 'print printView',
  eye: 'preview read',
  scissors: 'cut',
  clipboard: 'paste',
  paintbrush: 'painter',
  alignJustify: 'justify',
  alignCenter: 'alignC',
  alignLeft: 'alignL',
  alignRight: 'alignR',
  alignTop: 'alignT',
  alignBottom: 'alignB',
  alignMiddle: 'alignM',
  list: 'bullets toc gotoTOC updateTOC outlineView',
  listOrdered: 'numbering',
  outdent: 'decIndent demote demoteBody',
  indent: 'incIndent promote promoteH1 firstLine',
  search: 'find replace research',
  zoomIn: 'zoom',
  image: 'picture clipart photoAlbum colorPic formatPicture background',
  barChart3: 'chart chartWizard',
  link: 'hyperlink hyperlinkCell linkPrev',
  messageSquare: 'comment',
  highlighter: 'highlight',
  type: 'font fontColor changeCase showFormatting wordart dropCap textbox vtextbox editText textDir vertText',
  palette: 'fillColor themes lineColor shadowStyle shadowText design transparentColor',
  trash: 'delete deleteCol deleteRow deleteSheet deleteTable removeArrows',
  gear: 'options actionSettings properties tableProps',
  helpCircle: 'help about question',
  alertTriangle: 'warn error circleInvalid',
  check: 'accept',
  close: 'reject',
  logout: 'exit',
  checkCircle: 'spell',
  strikethrough: 'strike',
  fileText: 'pageSetup wordCount notesView templates',
  rows: 'headerFooter hfSwitch insertRows rowAbove rowBelow rowHeight',
  columns: 'insertCols colLeft colRight colWidth arrangeAll',
  fileXls: 'insertSheet excel sheetIcon',
  play: 'slideshow animation transition macros',
  clock: 'rehearse time',
  calendar: 'date',
  film: 'movie',
  volume2: 'sound',
  globe: 'language webView webPage',
  lock: 'protect permission freeze',
  filter: 'autoFilter filterOn',
  functionSquare: 'fx evaluate calcNow autoSum showFormulas',
  mail: 'mailMerge envelope mmMain',
  users: 'mmRecipients',
  maximize: 'fullScreen',
  sidebar: 'taskpane reviewingPane stylesPane',
  outline: 'docMap',
  table2: 'grid normalGrid',
  layers: 'bringFront bringForward sendBack sendBackward group ungroup',
  square: 'rect autoshapes',
  circle: 'oval grayscale',
  eraser: 'clearCircles',
  pen: 'drawing draw scribble freeform',
  spline: 'curve',
  mousePointer: 'select selectAll',
  table: 'selectTable pivot mergeCells mergeCenter insertCells',
  sortAsc: 'sortDlg',
  history: 'trackChanges nextChange prevChange',
  gitCompare: 'compare',
  target: 'goalSeek',
  checkSquare: 'validation',
  clipboardList: 'dataForm',
  hash: 'symbol pageNum numPages slideNumber formatPageNum',
  refresh: 'resetPicture rotateL rotateR freeRotate',
  sun: 'moreBright lessBright',
  eyeOff: 'hideSlide',
  chevronRight: 'showNext last',
  chevronLeft: 'showPrev',
  chevronUp: 'browseUp',
  chevronDown: 'browseDown',
  chevronFirst: 'first',
  layout: 'normalView sorterView thumbnails pageBreakView newWindow master',
  minus: 'line lineStyle dashStyle pageBreak',
  arrowRight: 'arrowStyle arrowTool',
  network: 'diagram',
  showMarks: 'paragraph',
};

/**
 * The words are names of glyphs, not of commands, because the tint is looked up after the command
 * has been turned into its glyph. A command id that is no glyph name would have no effect here.
 */
const TINTS: Record<string, string> = {
  '#3e7a4d': 'clipboard copy',
  '#8a5a3b': 'scissors',
  '#c47a2c': 'paintbrush palette messageSquare folderOpen',
  '#c45c4a': 'eraser mail',
  '#d97706': 'highlighter sun',
  '#3d78b4': 'image film table table2 rows columns barChart3 functionSquare fileXls',
  '#c2410c': 'trash alertTriangle',
  '#3d5ccc': 'link globe',
};

/** From each word of a table's rows to the row's key. */
function byWord(table: Record<string, string>): Map<string, string> {
  // A row such as scissors with the word cut becomes an entry from cut to scissors. Words have to
  // be parted by exactly one space, as the split keeps line breaks and makes empty words of double
  // spaces. Where a word stands in two rows, the later row wins.
  return new Map(Object.entries(table).flatMap(([key, words]) => words.split(' ').map((word) => [word, key] as const)));
}

/**
 * A drawn icon replaces a stock one of the same name, because it is spread last.
 */
const shared: Record<string, string> = { ...STOCK_ICON_FILES, ...DRAWN_ICONS };
/**
 * A stock or drawn icon is reachable only when its name stands in `SHARED_NAMES`; adding it to the
 * source alone is not enough. The entries of `OWN` come last and so win over a shared name that is
 * the same. They skip `drawingOf`, being bare drawings already.
 */
const glyphs = new Map([
  ...SHARED_NAMES.trim()
    .split(/\s+/)
    .map((name) => [name, drawingOf(shared[name] ?? '')] as const),
  ...Object.entries(OWN),
]);
/**
 * Needed for ids that differ from the glyph's name; a glyph answers to its own name without a row.
 */
const glyphOf = byWord(GLYPH_USERS);
const tintOf = byWord(TINTS);

/** The line icon of a command, or nothing when there is none for it. */
export function ostrelOfficeIcon(id: string | null | undefined, size = 16): string {
  // The command table is asked first: cut gives scissors, while copy has no row and stays copy. An
  // id that is both a word in a row and a glyph's name therefore shows the row's glyph. Null and
  // undefined become an empty name.
  const name = glyphOf.get(id ?? '') ?? id ?? '';
  const drawing = glyphs.get(name);
  if (!drawing) return '';
  // Goes by glyph, so commands that share one share its tint: `picture` and `clipart` both show
  // `image` in the same blue.
  const tint = tintOf.get(name);
  // The default covers a missing size alone; this turns 0 into 16 as well.
  const pixels = size || 16;
  const box = `class="ico" width="${pixels}" height="${pixels}" viewBox="0 0 24 24"`;
  const stroke = 'fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"';
  // The strokes use currentColor, so setting the colour on the element tints the whole drawing.
  // Without a tint they take the colour of the text around the icon.
  return `<svg ${box}${tint ? ` style="color:${tint}"` : ''} ${stroke} aria-hidden="true">${drawing}</svg>`;
}
