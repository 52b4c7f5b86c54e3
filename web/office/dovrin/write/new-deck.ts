import { themeXml } from '../../suite/drawing/new-theme.ts';
import { STANDARD_TABLE_STYLE } from '../../suite/drawing/paint/table-styles.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { buildPackage, type SourcePackage } from '../../suite/package/source-package.ts';
import { pt2emu } from '../../suite/core/units.ts';
import { encode } from '../../suite/package/zip.ts';
import type { DocumentPart } from '../../suite/source/save-package.ts';

/** What a new presentation begins with: a theme, a master and its layouts, and one title slide. */

const [W, H] = [960, 540];
/** The page's margins, and what stands between two blocks of content. */
const [SIDE, GAP] = [60, 24];
const FULL = W - 2 * SIDE;
const HALF = (FULL - GAP) / 2;

interface Place {
  type: string;
  idx?: number;
  box?: readonly [x: number, y: number, w: number, h: number];
  name: string;
  /** How the text stands in its box, and how large its first level is. */
  anchor?: 't' | 'ctr' | 'b';
  align?: 'l' | 'ctr' | 'r';
  sz?: number;
  bold?: boolean;
  plain?: boolean;
}

const TITLE: Place = { type: 'title', name: 'Title', box: [SIDE, 30, FULL, 90], anchor: 'ctr' };
const CONTENT_TOP = 138;
const CONTENT_HEIGHT = 342;
const content = (idx: number, x: number, w: number, y = CONTENT_TOP, h = CONTENT_HEIGHT): Place => ({
  type: 'obj',
  idx,
  name: `Content ${idx}`,
  box: [x, y, w, h],
});
const RIGHT = SIDE + HALF + GAP;

const LAYOUTS: readonly { type: string; name: string; places: readonly Place[] }[] = [
  {
    type: 'title',
    name: 'Title Slide',
    places: [
      { type: 'ctrTitle', name: 'Title', box: [120, 108, 720, 162], anchor: 'b', align: 'ctr', sz: 54 },
      { type: 'subTitle', idx: 1, name: 'Subtitle', box: [120, 286, 720, 110], align: 'ctr', sz: 24, plain: true },
    ],
  },
  { type: 'obj', name: 'Title and Content', places: [TITLE, content(1, SIDE, FULL)] },
  {
    type: 'secHead',
    name: 'Section Header',
    places: [
      { ...TITLE, box: [SIDE, 130, FULL, 200], anchor: 'b', sz: 48 },
      { type: 'body', idx: 1, name: 'Text', box: [SIDE, 344, FULL, 110], sz: 24, plain: true },
    ],
  },
  { type: 'twoObj', name: 'Two Content', places: [TITLE, content(1, SIDE, HALF), content(2, RIGHT, HALF)] },
  {
    type: 'twoTxTwoObj',
    name: 'Comparison',
    places: [
      TITLE,
      {
        type: 'body',
        idx: 1,
        name: 'Text 1',
        box: [SIDE, 126, HALF, 56],
        anchor: 'b',
        sz: 24,
        bold: true,
        plain: true,
      },
      content(2, SIDE, HALF, 190, 290),
      {
        type: 'body',
        idx: 3,
        name: 'Text 2',
        box: [RIGHT, 126, HALF, 56],
        anchor: 'b',
        sz: 24,
        bold: true,
        plain: true,
      },
      content(4, RIGHT, HALF, 190, 290),
    ],
  },
  { type: 'titleOnly', name: 'Title Only', places: [TITLE] },
  { type: 'blank', name: 'Blank', places: [] },
  {
    type: 'objTx',
    name: 'Content with Caption',
    places: [
      { ...TITLE, box: [SIDE, 42, 300, 120], anchor: 'b', sz: 32 },
      content(1, 390, W - SIDE - 390, 54, 426),
      { type: 'body', idx: 2, name: 'Text', box: [SIDE, 172, 300, 308], sz: 16, plain: true },
    ],
  },
  {
    type: 'picTx',
    name: 'Picture with Caption',
    places: [
      { ...TITLE, box: [SIDE, 42, 300, 120], anchor: 'b', sz: 32 },
      { type: 'pic', idx: 1, name: 'Picture', box: [390, 54, W - SIDE - 390, 426], sz: 24, plain: true },
      { type: 'body', idx: 2, name: 'Text', box: [SIDE, 172, 300, 308], sz: 16, plain: true },
    ],
  },
];

const FOOTERS: readonly Place[] = [
  { type: 'dt', idx: 10, name: 'Date', box: [SIDE, 500, 216, 28], anchor: 'ctr', align: 'l' },
  { type: 'ftr', idx: 11, name: 'Footer', box: [318, 500, 324, 28], anchor: 'ctr', align: 'ctr' },
  { type: 'sldNum', idx: 12, name: 'Slide Number', box: [684, 500, 216, 28], anchor: 'ctr', align: 'r' },
];

const NAMES = `xmlns:a="${NS.a}" xmlns:r="${NS.rel}" xmlns:p="${NS.p}"`;
const part = (name: string, attributes: string, ...content: string[]) =>
  `${XML_DECLARATION}<p:${name} ${NAMES}${attributes}>${content.join('')}</p:${name}>`;

const solid = (color: string) => tag('a:solidFill', {}, tag('a:schemeClr', { val: color }));
const levels = (each: (level: number) => string) => Array.from({ length: 9 }, (_, level) => each(level)).join('');

const FACES = '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/>';

/** How the placeholder differs from the master's text, level by level. */
function ownStyle({ type, align, sz, bold, plain }: Place): string {
  const isFooter = FOOTERS.some((footer) => footer.type === type);
  const run = tag('a:defRPr', { sz: isFooter ? 1200 : sz && sz * 100, b: bold }, isFooter && solid('tx2'));
  if (!align && !sz && !plain && !isFooter) return tag('a:lstStyle');
  if (!plain) return tag('a:lstStyle', {}, tag('a:lvl1pPr', { algn: align }, run));
  const first = tag('a:lvl1pPr', { marL: 0, indent: 0, algn: align }, tag('a:buNone'), run);
  return tag('a:lstStyle', {}, first);
}

const FIELDS: Record<string, string> = {
  sldNum:
    '<a:fld id="{6F1C2B74-93A5-4D0E-8B57-2E9A4C61D3F8}" type="slidenum"><a:rPr lang="en-US"/><a:t>‹#›</a:t></a:fld>',
  dt: '<a:fld id="{A8D35E10-7C42-4F9B-B6E1-50D79C3B2A46}" type="datetime1"><a:rPr lang="en-US"/><a:t>1/1/2000</a:t></a:fld>',
};
const PROMPTS: Record<string, string> = { title: 'Click to edit title', ctrTitle: 'Click to edit title' };

function textOf({ type, plain }: Place): string {
  const line = (text: string, lvl?: number) =>
    tag(
      'a:p',
      {},
      lvl !== undefined && tag('a:pPr', { lvl }),
      tag('a:r', {}, tag('a:rPr', { lang: 'en-US' }), `<a:t>${text}</a:t>`),
    );
  const field = FIELDS[type];
  if (field) return tag('a:p', {}, field);
  if (type === 'ftr') return tag('a:p', {}, tag('a:endParaRPr', { lang: 'en-US' }));
  if (PROMPTS[type]) return line(PROMPTS[type]);
  const names = plain
    ? ['Click to edit text']
    : ['Click to edit text', 'Second level', 'Third level', 'Fourth level', 'Fifth level'];
  return names.map((name, level) => line(name, level)).join('');
}

function placeholder(place: Place, id: number): string {
  const { type, idx, box, name, anchor } = place;
  const [x, y, w, h] = (box ?? []).map(pt2emu);
  const xfrm = box && `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${w}" cy="${h}"/></a:xfrm>`;
  const kind = type === 'obj' ? undefined : type;
  return tag(
    'p:sp',
    {},
    tag(
      'p:nvSpPr',
      {},
      tag('p:cNvPr', { id, name: `${name} Placeholder` }),
      '<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>',
      tag('p:nvPr', {}, tag('p:ph', { type: kind, idx })),
    ),
    tag('p:spPr', {}, xfrm, '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'),
    tag('p:txBody', {}, tag('a:bodyPr', { anchor }, '<a:normAutofit/>'), ownStyle(place), textOf(place)),
  );
}

const TREE_START =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';

const tree = (places: readonly Place[]) =>
  `<p:spTree>${TREE_START}${places.map((place, i) => placeholder(place, i + 2)).join('')}</p:spTree>`;

const MASTER_MAPPING = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>';

const BODY_SIZES = [2800, 2400, 2000, 1800];

function textStyles(): string {
  const title = tag(
    'a:lvl1pPr',
    { algn: 'l', defTabSz: 914400 },
    '<a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:spcBef><a:spcPct val="0"/></a:spcBef><a:buNone/>',
    tag('a:defRPr', { sz: 4000, kern: 1200 }, solid('tx1'), FACES.replaceAll('+mn', '+mj')),
  );
  const body = levels((level) =>
    tag(
      `a:lvl${level + 1}pPr`,
      { marL: 228600 + level * 457200, indent: -228600, algn: 'l', defTabSz: 914400 },
      `<a:lnSpc><a:spcPct val="90000"/></a:lnSpc><a:spcBef><a:spcPts val="${level ? 500 : 1000}"/></a:spcBef>`,
      '<a:buFont typeface="Arial"/><a:buChar char="•"/>',
      tag('a:defRPr', { sz: BODY_SIZES[level] ?? 1800, kern: 1200 }, solid('tx1'), FACES),
    ),
  );
  return `<p:txStyles><p:titleStyle>${title}</p:titleStyle><p:bodyStyle>${body}</p:bodyStyle><p:otherStyle>${plainLevels()}</p:otherStyle></p:txStyles>`;
}

const plainLevels = () =>
  levels((level) =>
    tag(
      `a:lvl${level + 1}pPr`,
      { marL: level * 457200, algn: 'l', defTabSz: 914400 },
      tag('a:defRPr', { sz: 1800, kern: 1200 }, solid('tx1'), FACES),
    ),
  );

const MAPPING =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';

const master = (): string =>
  part(
    'sldMaster',
    '',
    `<p:cSld><p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>${tree([TITLE, { ...content(1, SIDE, FULL), type: 'body', name: 'Text' }, ...FOOTERS])}</p:cSld>`,
    MAPPING,
    `<p:sldLayoutIdLst>${LAYOUTS.map((_, i) => `<p:sldLayoutId id="${2 ** 31 + 1 + i}" r:id="rId${i + 1}"/>`).join('')}</p:sldLayoutIdLst>`,
    textStyles(),
  );

const presentation = (): string =>
  part(
    'presentation',
    ' saveSubsetFonts="1"',
    `<p:sldMasterIdLst><p:sldMasterId id="${2 ** 31}" r:id="rId1"/></p:sldMasterIdLst>`,
    '<p:sldIdLst><p:sldId id="256" r:id="rId2"/></p:sldIdLst>',
    `<p:sldSz cx="${pt2emu(W)}" cy="${pt2emu(H)}"/><p:notesSz cx="6858000" cy="9144000"/>`,
    `<p:defaultTextStyle>${plainLevels()}</p:defaultTextStyle>`,
  );

function firstSlide(): string {
  const shapes = (LAYOUTS[0]?.places ?? []).map((place, i) => shapeOf(place, i + 2));
  return part('sld', '', `<p:cSld><p:spTree>${TREE_START}${shapes.join('')}</p:spTree></p:cSld>`, MASTER_MAPPING);
}

/** A page for a slide's notes: the slide's picture, and the text below. */
const NOTES: readonly Place[] = [
  { type: 'sldImg', name: 'Slide Image', box: [54, 54, 432, 243] },
  { type: 'body', idx: 1, name: 'Notes', box: [54, 324, 432, 342], sz: 12 },
];

const shapeOf = ({ type, idx, name }: Place, id: number) =>
  tag(
    'p:sp',
    {},
    `<p:nvSpPr><p:cNvPr id="${id}" name="${name} ${id - 1}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr>${tag('p:ph', { type, idx })}</p:nvPr></p:nvSpPr><p:spPr/>`,
    type !== 'sldImg' && '<p:txBody><a:bodyPr/><a:lstStyle/><a:p/></p:txBody>',
  );

/** A slide without objects, or a page for notes with its two places. */
export function emptySheet(name: 'sld' | 'notes'): string {
  const shapes = name === 'notes' ? NOTES.map((place, i) => shapeOf(place, i + 2)).join('') : '';
  return part(name, '', `<p:cSld><p:spTree>${TREE_START}${shapes}</p:spTree></p:cSld>`, MASTER_MAPPING);
}

export const NOTES_MASTER = 'ppt/notesMasters/notesMaster1.xml';

/** What all pages for notes go by, for a presentation that has none yet. */
export function notesMasterParts(): DocumentPart[] {
  const theme = 'ppt/theme/notesTheme1.xml';
  const ground = '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>';
  const styles = `<p:notesStyle>${plainLevels().replaceAll('sz="1800"', 'sz="1200"')}</p:notesStyle>`;
  return [
    {
      name: NOTES_MASTER,
      contentType: `${TYPE}.presentationml.notesMaster+xml`,
      changed: true,
      write: (rels) => {
        rels.add(`${NS.rel}/theme`, `/${theme}`);
        return part('notesMaster', '', `<p:cSld>${ground}${tree(NOTES)}</p:cSld>`, MAPPING, styles);
      },
    },
    { name: theme, contentType: `${TYPE}.theme+xml`, changed: true, write: () => themeXml() },
  ];
}

const relationships = (...targets: readonly (readonly [type: string, target: string])[]) =>
  `${XML_DECLARATION}<Relationships xmlns="${NS.pkg}">${targets
    .map(([type, target], i) => `<Relationship Id="rId${i + 1}" Type="${NS.rel}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`;

const TYPE = 'application/vnd.openxmlformats-officedocument';
const XML_TYPES: readonly (readonly [pattern: RegExp, type: string])[] = [
  [/^ppt\/presentation/, `${TYPE}.presentationml.presentation.main+xml`],
  [/^ppt\/slideMasters/, `${TYPE}.presentationml.slideMaster+xml`],
  [/^ppt\/slideLayouts/, `${TYPE}.presentationml.slideLayout+xml`],
  [/^ppt\/slides/, `${TYPE}.presentationml.slide+xml`],
  [/^ppt\/theme/, `${TYPE}.theme+xml`],
  [/^ppt\/tableStyles/, `${TYPE}.presentationml.tableStyles+xml`],
];

function contentTypes(names: readonly string[]): string {
  const overrides = names.flatMap((name) => {
    const type = name.endsWith('.rels') ? undefined : XML_TYPES.find(([pattern]) => pattern.test(name))?.[1];
    return type ? [`<Override PartName="/${name}" ContentType="${type}"/>`] : [];
  });
  return `${XML_DECLARATION}<Types xmlns="${NS.ct}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${overrides.join('')}</Types>`;
}

export function newDeckPackage(): SourcePackage {
  const layouts = LAYOUTS.flatMap(({ type, name, places }, i): [string, string][] => [
    [
      `ppt/slideLayouts/slideLayout${i + 1}.xml`,
      part(
        'sldLayout',
        ` type="${type}" preserve="1"`,
        `<p:cSld name="${name}">${tree([...places, ...FOOTERS])}</p:cSld>`,
        MASTER_MAPPING,
      ),
    ],
    [
      `ppt/slideLayouts/_rels/slideLayout${i + 1}.xml.rels`,
      relationships(['slideMaster', '../slideMasters/slideMaster1.xml']),
    ],
  ]);
  const texts = new Map<string, string>([
    ['_rels/.rels', relationships(['officeDocument', 'ppt/presentation.xml'])],
    ['ppt/presentation.xml', presentation()],
    [
      'ppt/_rels/presentation.xml.rels',
      relationships(
        ['slideMaster', 'slideMasters/slideMaster1.xml'],
        ['slide', 'slides/slide1.xml'],
        ['theme', 'theme/theme1.xml'],
        ['tableStyles', 'tableStyles.xml'],
      ),
    ],
    ['ppt/slideMasters/slideMaster1.xml', master()],
    [
      'ppt/slideMasters/_rels/slideMaster1.xml.rels',
      relationships(...LAYOUTS.map((_, i) => ['slideLayout', `../slideLayouts/slideLayout${i + 1}.xml`] as const), [
        'theme',
        '../theme/theme1.xml',
      ]),
    ],
    ...layouts,
    ['ppt/theme/theme1.xml', themeXml()],
    // Some programs know the usual styles of tables only where there is such a list.
    ['ppt/tableStyles.xml', `${XML_DECLARATION}<a:tblStyleLst xmlns:a="${NS.a}" def="${STANDARD_TABLE_STYLE}"/>`],
    ['ppt/slides/slide1.xml', firstSlide()],
    ['ppt/slides/_rels/slide1.xml.rels', relationships(['slideLayout', '../slideLayouts/slideLayout1.xml'])],
  ]);
  const named = new Map([['[Content_Types].xml', contentTypes([...texts.keys()])], ...texts]);
  return buildPackage(new Map(Array.from(named, ([name, text]) => [name, encode(text)])));
}
