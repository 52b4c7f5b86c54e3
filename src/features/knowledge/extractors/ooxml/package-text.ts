import { type PackageFiles, readZipFiles } from './package.ts';
import { pptxText } from './presentation.ts';
import { xlsxText } from './workbook.ts';

export interface PackageText {
  text: string;
  /** A part was too large to read, so an empty text proves nothing. */
  skipped: boolean;
}

const READERS = new Map<string, (files: PackageFiles) => string>([
  ['xlsx', xlsxText],
  ['xlsm', xlsxText],
  ['pptx', pptxText],
  ['pptm', pptxText],
]);

/** The searchable text of a workbook or a presentation; empty for anything that is neither. */
export function ooxmlPackageTextInfo(bytes: Buffer, ext: string): PackageText {
  const read = readZipFiles(bytes);
  if (!read) return { text: '', skipped: false };
  return { text: READERS.get(ext.toLowerCase())?.(read.files) ?? '', skipped: read.skipped };
}
