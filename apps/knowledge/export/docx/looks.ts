import type * as Docx from 'docx';
import { EXPORT_FONTS } from './fonts.ts';
import type { Edge, ExportRole } from './roles.ts';

/** The library that writes Word files. */
export type DocxLibrary = typeof Docx;

export const fontOf = ({ font, latin, mono }: Pick<ExportRole, 'font' | 'latin' | 'mono'>) => {
  const name = mono ? EXPORT_FONTS.mono.name : latin;
  return { ascii: name, hAnsi: name, cs: name, eastAsia: EXPORT_FONTS[font].name };
};

export function runLook(role: ExportRole) {
  const { size, bold, color, characterSpacing } = role;
  return {
    font: fontOf(role),
    size,
    bold,
    italics: false,
    color,
    ...(characterSpacing !== 0 && { characterSpacing }),
  } satisfies Docx.IRunPropertiesOptions;
}

/** A line of a border. A paragraph without any of its own takes none from its style. */
export const borderOf = ({ size, color, space }: Edge) => ({ style: 'single', size, color, space }) as const;

/** In full, so that nothing comes from the style of plain text. */
export function paragraphLook(role: ExportRole) {
  const { align, before, after, line, firstLine, firstLineChars, left, right, border, shade } = role;
  const edges = Object.entries(border ?? {}).map(([side, edge]) => [side, borderOf(edge)]);
  return {
    alignment: align,
    spacing: { before, after, line: line.value, lineRule: line.rule },
    indent: { firstLine, left, right, ...(firstLineChars !== undefined && { firstLineChars }) },
    ...(role.keepNext && { keepNext: true }),
    ...(role.keepLines && { keepLines: true }),
    ...(border && { border: Object.fromEntries(edges) as Docx.IBordersOptions }),
    ...(shade && { shading: { type: 'clear', fill: shade, color: 'auto' } as const }),
  } satisfies Docx.IParagraphOptions;
}

export const NO_FIRST_LINE = { firstLine: 0, firstLineChars: 0 };

/** An empty paragraph of a certain height. */
export function gap(lib: DocxLibrary, { value, rule }: ExportRole['line']): Docx.Paragraph {
  return new lib.Paragraph({
    spacing: { before: 0, after: 0, line: value, lineRule: rule },
    indent: NO_FIRST_LINE,
  });
}
