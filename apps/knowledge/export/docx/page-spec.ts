import { normalizePreviewStyle, type PreviewStyle } from '../../../../src/common/knowledge/official-doc.ts';

const TWIPS_PER_INCH = 1440;
const MM_PER_INCH = 25.4;

/** Lengths in a Word file are twentieths of a point. */
export const mmToTwip = (mm: number) => Math.round((mm * TWIPS_PER_INCH) / MM_PER_INCH);

const A4 = { width: 11906, height: 16838 };

/** Top, right, bottom, left. */
const PAGE_MM: Record<PreviewStyle, readonly [number, number, number, number]> = {
  halvorn: [37, 26, 35, 28],
  official: [37, 26, 35, 28],
  journal: [22, 20, 24, 22],
  note: [25.4, 26, 25.4, 26],
};

/** The pitch of the lines of text. */
const LINES: Record<PreviewStyle, number> = { halvorn: 560, official: mmToTwip(10.23), journal: 440, note: 420 };

export type ExportPageSpec = ReturnType<typeof exportPageSpec>;

/** The page of a style, in twips. */
export function exportPageSpec(style: unknown) {
  const id = normalizePreviewStyle(style);
  const [top, right, bottom, left] = PAGE_MM[id];
  const margin = { top: mmToTwip(top), right: mmToTwip(right), bottom: mmToTwip(bottom), left: mmToTwip(left) };
  return {
    id,
    paper: id !== 'note',
    size: A4,
    margin,
    contentWidth: A4.width - margin.left - margin.right,
    contentHeight: A4.height - margin.top - margin.bottom,
    line: LINES[id],
  };
}
