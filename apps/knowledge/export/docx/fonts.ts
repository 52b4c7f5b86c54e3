/*
 * Lists the fonts of the export under short keys and writes them as the font table of a Word
 * package. Each entry can name a substitute, so that a word processor without the font still takes
 * a similar one.
 */
import { escapeXml } from '../../../../src/common/xml.ts';

export interface ExportFont {
  name: string;
  /** What a word processor takes that lacks the font. */
  altName?: string;
  /**
   * Written as two hexadecimal digits, the way the font table stores it.
   */
  charset: string;
  family: string;
  pitch: string;
}

export type FontKey = 'fang' | 'kai' | 'hei' | 'xbs' | 'song' | 'yahei' | 'latin' | 'mono';

/**
 * Fills in the charset that the Chinese fonts share; the pitch is variable unless stated.
 */
const chinese = (name: string, altName: string, family: string, pitch = 'variable'): ExportFont => ({
  name,
  altName,
  charset: '86',
  family,
  pitch,
});

export const EXPORT_FONTS: Readonly<Record<FontKey, ExportFont>> = {
  fang: chinese('FangSong_GB2312', '仿宋', 'modern', 'fixed'),
  kai: chinese('KaiTi_GB2312', '楷体', 'modern', 'fixed'),
  hei: chinese('SimHei', '黑体', 'modern', 'fixed'),
  xbs: chinese('方正小标宋简体', '华文中宋', 'auto'),
  song: chinese('SimSun', '宋体', 'auto'),
  yahei: chinese('微软雅黑', 'Microsoft YaHei', 'swiss'),
  latin: { name: 'Times New Roman', charset: '00', family: 'roman', pitch: 'variable' },
  mono: { name: 'Consolas', altName: 'Courier New', charset: '00', family: 'modern', pitch: 'fixed' },
};

/** The part of the package that names a stand-in for each font. */
export function exportFontTableXml(fonts: Readonly<Record<string, ExportFont>>): string {
  const field = (name: string, value: string) => `<w:${name} w:val="${escapeXml(value)}"/>`;
  // The order of the fields is fixed by the schema: `altName` first, then charset, family and
  // pitch. Names are escaped.
  const rows = Object.values(fonts).map(
    ({ name, altName, charset, family, pitch }) =>
      `<w:font w:name="${escapeXml(name)}">${altName ? field('altName', altName) : ''}` +
      `${field('charset', charset)}${field('family', family)}${field('pitch', pitch)}</w:font>`,
  );
  return `${XML_HEAD}<w:fonts xmlns:w="${WORD_NS}">${rows.join('')}</w:fonts>`;
}

/**
 * Declared below the function that uses it, which works because the function runs only after the
 * module has loaded.
 */
export const XML_HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
export const WORD_NS = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
