/*
 * Holds the table of supported office formats and picks one for saving a document. The table is
 * built once and frozen, keyed by file extension, and lookups go both ways: from extension to
 * format, and from the main part's content type back to the extension.
 */
import type { SourcePackage } from './source-package.ts';

export type FormatFamily = 'wordprocessingml' | 'spreadsheetml' | 'presentationml';

/** A kind of office file. */
export interface OfficeFormat {
  ext: string;
  /** Whether it may hold macros. */
  macro: boolean;
  template: boolean;
  family: FormatFamily;
  /** Of the main part. */
  contentType: string;
  /** Of the file. */
  mime: string;
}

/**
 * Builds one table entry; a `macroKind` replaces the whole open-format name. For docm,
 * "ms-word.document" gives the content type application/vnd.ms-word.document.macroEnabled.main+xml
 * and the MIME type application/vnd.ms-word.document.macroEnabled.12.
 */
function formatOf(family: FormatFamily, ext: string, kind: string, macroKind = ''): [string, OfficeFormat] {
  const macro = macroKind !== '';
  const base = `application/vnd.${macro ? macroKind : `openxmlformats-officedocument.${family}.${kind}`}`;
  // Only dotm has the longer suffix, and only in its content type; xltm and potm take the common
  // one.
  const suffix = !macro ? '' : ext === 'dotm' ? '.macroEnabledTemplate' : '.macroEnabled';
  const contentType = `${base}${suffix}.main+xml`;
  const mime = macro ? `${base}.macroEnabled.12` : base;
  return [ext, Object.freeze({ ext, macro, template: kind === 'template', family, contentType, mime })];
}

export const formats: Readonly<Record<string, OfficeFormat>> = Object.freeze(
  Object.fromEntries([
    formatOf('wordprocessingml', 'docx', 'document'),
    formatOf('wordprocessingml', 'docm', 'document', 'ms-word.document'),
    formatOf('wordprocessingml', 'dotx', 'template'),
    formatOf('wordprocessingml', 'dotm', 'template', 'ms-word.template'),
    formatOf('spreadsheetml', 'xlsx', 'sheet'),
    formatOf('spreadsheetml', 'xlsm', 'sheet', 'ms-excel.sheet'),
    formatOf('spreadsheetml', 'xltx', 'template'),
    formatOf('spreadsheetml', 'xltm', 'template', 'ms-excel.template'),
    formatOf('presentationml', 'pptx', 'presentation'),
    formatOf('presentationml', 'pptm', 'presentation', 'ms-powerpoint.presentation'),
    formatOf('presentationml', 'ppsx', 'slideshow'),
    formatOf('presentationml', 'ppsm', 'slideshow', 'ms-powerpoint.slideshow'),
    formatOf('presentationml', 'potx', 'template'),
    formatOf('presentationml', 'potm', 'template', 'ms-powerpoint.template'),
  ]),
);

/** The extension that the package's main part calls for. */
export function variant(pkg: SourcePackage | null | undefined, fallback: string): string {
  const contentType = pkg?.main ? pkg.type(pkg.main) : null;
  // No main part, or a content type outside the table, leads to the fallback, which is not checked
  // here.
  return Object.values(formats).find((known) => known.contentType === contentType)?.ext ?? fallback;
}

export interface FormattedDocument {
  ooxmlFormat?: string;
  pkg?: SourcePackage | null;
}

/** The format to save a document in: the one asked for, else its own. */
export function format(doc: FormattedDocument, ext: string | null | undefined, fallback: string): OfficeFormat {
  // An empty extension counts as none, so the document's own format is tried next.
  const wanted = ext || doc.ooxmlFormat || variant(doc.pkg, fallback);
  // The own-property check keeps inherited names such as "constructor" from passing as formats.
  // Case matters: "DOCX" throws.
  const known = Object.hasOwn(formats, wanted) ? formats[wanted] : undefined;
  if (!known) throw new Error(`Unsupported Office file variant: ${wanted}`);
  return known;
}
