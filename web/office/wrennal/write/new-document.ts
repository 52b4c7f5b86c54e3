import { themeXml } from '../../suite/drawing/new-theme.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { buildPackage, type SourcePackage } from '../../suite/package/source-package.ts';
import { encode } from '../../suite/package/zip.ts';
import type { LocaleDefaults } from '../../suite/page/locale.ts';

/** What a new document begins with: one empty paragraph, and the styles that people look for. */

const twips = (points: number): number => Math.round(points * 20);
const val = (name: string, value: string | number): string => tag(`w:${name}`, { 'w:val': value });

interface NewStyle {
  id: string;
  name: string;
  type?: 'paragraph' | 'character' | 'table' | 'numbering';
  isDefault?: boolean;
  basedOn?: string;
  next?: string;
  priority?: number;
  quick?: boolean;
  hidden?: boolean;
  pPr?: string;
  rPr?: string;
  other?: string;
}

const sizes = (points: number): string => val('sz', points * 2) + val('szCs', points * 2);
const color = (hex: string): string => val('color', hex);
const space = (before: number, after: number): string =>
  tag('w:spacing', { 'w:before': twips(before), 'w:after': twips(after) });
const indent = (left: number): string => tag('w:ind', { 'w:left': twips(left) });

const INK = '24425C';
const ACCENT = '2F6FB0';
const MAJOR =
  '<w:rFonts w:asciiTheme="majorHAnsi" w:hAnsiTheme="majorHAnsi" w:eastAsiaTheme="majorEastAsia" w:cstheme="majorBidi"/>';

function heading(level: number): NewStyle {
  const size = [18, 15, 13, 12, 11.5, 11, 11, 11, 11][level - 1] ?? 11;
  return {
    id: `Heading${level}`,
    name: `heading ${level}`,
    basedOn: 'Normal',
    next: 'Normal',
    priority: 9,
    quick: true,
    pPr: `<w:keepNext/><w:keepLines/>${space(level === 1 ? 18 : 12, 4)}${val('outlineLvl', level - 1)}`,
    rPr: `${MAJOR}<w:b/><w:bCs/>${level > 5 ? '<w:i/>' : ''}${color(INK)}${sizes(size)}`,
  };
}

const BORDER = { 'w:val': 'single', 'w:sz': 4, 'w:space': 0, 'w:color': 'auto' };
const GRID = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map((side) => tag(`w:${side}`, BORDER)).join('');
const CELL_MARGINS =
  '<w:tblCellMar><w:top w:w="0" w:type="dxa"/><w:left w:w="108" w:type="dxa"/><w:bottom w:w="0" w:type="dxa"/><w:right w:w="108" w:type="dxa"/></w:tblCellMar>';
const UNSPACED = tag('w:spacing', { 'w:after': 0, 'w:line': 240, 'w:lineRule': 'auto' });

const STYLES: readonly NewStyle[] = [
  ...Array.from({ length: 9 }, (_, i) => heading(i + 1)),
  {
    id: 'DefaultParagraphFont',
    name: 'Default Paragraph Font',
    type: 'character',
    isDefault: true,
    priority: 1,
    hidden: true,
  },
  {
    id: 'TableNormal',
    name: 'Normal Table',
    type: 'table',
    isDefault: true,
    priority: 99,
    hidden: true,
    other: `<w:tblPr><w:tblInd w:w="0" w:type="dxa"/>${CELL_MARGINS}</w:tblPr>`,
  },
  { id: 'NoList', name: 'No List', type: 'numbering', isDefault: true, priority: 99, hidden: true },
  {
    id: 'Title',
    name: 'Title',
    basedOn: 'Normal',
    next: 'Normal',
    priority: 10,
    quick: true,
    pPr: space(0, 6),
    rPr: `${MAJOR}${color(INK)}${sizes(28)}`,
  },
  {
    id: 'Subtitle',
    name: 'Subtitle',
    basedOn: 'Normal',
    next: 'Normal',
    priority: 11,
    quick: true,
    pPr: space(0, 12),
    rPr: `${color('5B6875')}${sizes(14)}`,
  },
  { id: 'Strong', name: 'Strong', type: 'character', priority: 22, quick: true, rPr: '<w:b/><w:bCs/>' },
  { id: 'Emphasis', name: 'Emphasis', type: 'character', priority: 20, quick: true, rPr: '<w:i/><w:iCs/>' },
  {
    id: 'Quote',
    name: 'Quote',
    basedOn: 'Normal',
    next: 'Normal',
    priority: 29,
    quick: true,
    pPr: indent(28.35),
    rPr: `<w:i/>${color('5B6875')}`,
  },
  {
    id: 'ListParagraph',
    name: 'List Paragraph',
    basedOn: 'Normal',
    priority: 34,
    quick: true,
    pPr: `${indent(36)}<w:contextualSpacing/>`,
  },
  {
    id: 'Caption',
    name: 'caption',
    basedOn: 'Normal',
    next: 'Normal',
    priority: 35,
    quick: true,
    pPr: space(0, 10),
    rPr: `<w:i/>${color(INK)}${sizes(9)}`,
  },
  { id: 'Hyperlink', name: 'Hyperlink', type: 'character', priority: 99, rPr: `${color(ACCENT)}<w:u w:val="single"/>` },
  { id: 'FootnoteText', name: 'footnote text', basedOn: 'Normal', priority: 99, pPr: UNSPACED, rPr: sizes(10) },
  {
    id: 'FootnoteReference',
    name: 'footnote reference',
    type: 'character',
    priority: 99,
    rPr: val('vertAlign', 'superscript'),
  },
  { id: 'EndnoteText', name: 'endnote text', basedOn: 'Normal', priority: 99, pPr: UNSPACED, rPr: sizes(10) },
  {
    id: 'EndnoteReference',
    name: 'endnote reference',
    type: 'character',
    priority: 99,
    rPr: val('vertAlign', 'superscript'),
  },
  ...Array.from({ length: 3 }, (_, i): NewStyle => ({
    id: `TOC${i + 1}`,
    name: `toc ${i + 1}`,
    basedOn: 'Normal',
    next: 'Normal',
    priority: 39,
    pPr: `${space(0, 5)}${indent(i * 11)}`,
  })),
  {
    id: 'TableGrid',
    name: 'Table Grid',
    type: 'table',
    basedOn: 'TableNormal',
    priority: 39,
    pPr: UNSPACED,
    other: `<w:tblPr><w:tblBorders>${GRID}</w:tblBorders></w:tblPr>`,
  },
];

function styleXml(style: NewStyle): string {
  const { id, name, type = 'paragraph', isDefault, basedOn, next, priority, quick, hidden, pPr, rPr, other } = style;
  return tag(
    'w:style',
    { 'w:type': type, 'w:default': isDefault, 'w:styleId': id },
    val('name', name),
    basedOn && val('basedOn', basedOn),
    next && val('next', next),
    priority !== undefined && val('uiPriority', priority),
    hidden && '<w:semiHidden/><w:unhideWhenUsed/>',
    quick && '<w:qFormat/>',
    pPr && tag('w:pPr', {}, pPr),
    rPr && tag('w:rPr', {}, rPr),
    other,
  );
}

const part = (name: string, content: string): string =>
  `${XML_DECLARATION}<w:${name} xmlns:w="${NS.w}" xmlns:r="${NS.rel}">${content}</w:${name}>`;

function stylesXml({ rPr = {}, pPr = {}, sect }: LocaleDefaults): string {
  const { font, fontEA, sz = 11, lang = 'en-US', langEA = 'zh-CN' } = rPr;
  const fonts = font
    ? tag('w:rFonts', { 'w:ascii': font, 'w:hAnsi': font, 'w:eastAsia': fontEA ?? font, 'w:cs': font })
    : '<w:rFonts w:asciiTheme="minorHAnsi" w:hAnsiTheme="minorHAnsi" w:eastAsiaTheme="minorEastAsia" w:cstheme="minorBidi"/>';
  const language = tag('w:lang', { 'w:val': lang, 'w:eastAsia': langEA, 'w:bidi': 'ar-SA' });
  // Chinese and Japanese texts stand on a line grid and need no room of their own between paragraphs.
  const spacing = pPr.jc ? '' : tag('w:spacing', { 'w:after': 160, 'w:line': 259, 'w:lineRule': 'auto' });
  const normal: NewStyle = {
    id: 'Normal',
    name: 'Normal',
    isDefault: true,
    quick: true,
    pPr: `${pPr.widow === false ? val('widowControl', 0) : ''}${pPr.jc ? val('jc', pPr.jc) : ''}`,
  };
  const { pgW = 612, ml = 72, mr = 72 } = sect ?? {};
  const width = twips(pgW - ml - mr);
  const stops = [
    tag('w:tab', { 'w:val': 'center', 'w:pos': Math.round(width / 2) }),
    tag('w:tab', { 'w:val': 'right', 'w:pos': width }),
  ];
  const heads = ['Header', 'Footer'].map((id): NewStyle => {
    const pPr = tag('w:tabs', {}, ...stops) + UNSPACED;
    return { id, name: id.toLowerCase(), basedOn: 'Normal', priority: 99, pPr };
  });
  const defaults = `<w:docDefaults><w:rPrDefault><w:rPr>${fonts}${sizes(sz)}${language}</w:rPr></w:rPrDefault><w:pPrDefault><w:pPr>${spacing}</w:pPr></w:pPrDefault></w:docDefaults>`;
  return part('styles', defaults + [normal, ...STYLES, ...heads].map(styleXml).join(''));
}

function documentXml({ sect }: LocaleDefaults): string {
  const { pgW = 612, pgH = 792, mt = 72, mr = 72, mb = 72, ml = 72, hdr = 36, ftr = 36, docGrid } = sect ?? {};
  const margins = { top: mt, right: mr, bottom: mb, left: ml, header: hdr, footer: ftr, gutter: 0 };
  const section = [
    tag('w:pgSz', { 'w:w': twips(pgW), 'w:h': twips(pgH) }),
    tag('w:pgMar', Object.fromEntries(Object.entries(margins).map(([name, points]) => [`w:${name}`, twips(points)]))),
    '<w:cols w:space="720"/>',
    docGrid && tag('w:docGrid', { 'w:type': docGrid.type, 'w:linePitch': docGrid.linePitch }),
  ];
  return part('document', `<w:body><w:p/>${tag('w:sectPr', {}, ...section)}</w:body>`);
}

function settingsXml({ defTab = 36, charSpacing, themeLang }: LocaleDefaults): string {
  const mode = `<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat>`;
  const language = tag('w:themeFontLang', { 'w:val': themeLang?.val ?? 'en-US', 'w:eastAsia': themeLang?.eastAsia });
  return part(
    'settings',
    `${val('defaultTabStop', twips(defTab))}${charSpacing ? val('characterSpacingControl', charSpacing) : ''}${mode}${language}`,
  );
}

const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml';
const TYPES: Record<string, string> = {
  'word/document.xml': `${WORD}.document.main+xml`,
  'word/styles.xml': `${WORD}.styles+xml`,
  'word/settings.xml': `${WORD}.settings+xml`,
  'word/numbering.xml': `${WORD}.numbering+xml`,
  'word/theme/theme1.xml': 'application/vnd.openxmlformats-officedocument.theme+xml',
};

const relationships = (links: readonly (readonly [type: string, target: string])[]): string =>
  `${XML_DECLARATION}${tag(
    'Relationships',
    { xmlns: NS.pkg },
    ...links.map(([type, target], i) =>
      tag('Relationship', { Id: `rId${i + 1}`, Type: `${NS.rel}/${type}`, Target: target }),
    ),
  )}`;

/** A new document is a file that has just been read, so that there is one way to save it. */
export function newPackage(locale: LocaleDefaults = {}): SourcePackage {
  const types = [
    tag('Default', { Extension: 'rels', ContentType: 'application/vnd.openxmlformats-package.relationships+xml' }),
    tag('Default', { Extension: 'xml', ContentType: 'application/xml' }),
    ...Object.entries(TYPES).map(([name, type]) => tag('Override', { PartName: `/${name}`, ContentType: type })),
  ];
  const texts = {
    '[Content_Types].xml': `${XML_DECLARATION}${tag('Types', { xmlns: NS.ct }, ...types)}`,
    '_rels/.rels': relationships([['officeDocument', 'word/document.xml']]),
    'word/document.xml': documentXml(locale),
    'word/_rels/document.xml.rels': relationships([
      ['styles', 'styles.xml'],
      ['settings', 'settings.xml'],
      ['numbering', 'numbering.xml'],
      ['theme', 'theme/theme1.xml'],
    ]),
    'word/styles.xml': stylesXml(locale),
    'word/settings.xml': settingsXml(locale),
    'word/numbering.xml': part('numbering', ''),
    'word/theme/theme1.xml': themeXml(),
  };
  return buildPackage(new Map(Object.entries(texts).map(([name, text]) => [name, encode(text)])));
}
