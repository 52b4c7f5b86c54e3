import { edited } from '../../suite/source/origins.ts';
import { t } from '../../suite/page/i18n.ts';
import { locale } from '../../suite/page/locale.ts';
import type { Doc, Style } from '../model/document.ts';
import { readDocument } from '../read/document.ts';
import { newPackage } from '../write/new-document.ts';

let own: Doc['styles']['byId'] | undefined;

/** The styles that new documents begin with, for those of others that lack one. */
export function ownStyles(): Doc['styles']['byId'] {
  own ??= readDocument(newPackage(locale.get())).styles.byId;
  return own;
}

export const withStyles = (doc: Doc, styles: readonly Style[]): Doc => {
  const byId = { ...doc.styles.byId, ...Object.fromEntries(styles.map((style) => [style.id, style])) };
  return { ...doc, styles: edited(doc.styles, { byId }) };
};

/** A style by its id, or by the name that programs of all languages keep in the file. */
export function findStyle({ styles: { byId } }: Pick<Doc, 'styles'>, name: string): Style | undefined {
  const wanted = name.replaceAll(' ', '').toLowerCase();
  return byId[name] ?? Object.values(byId).find((style) => style.name.replaceAll(' ', '').toLowerCase() === wanted);
}

/** The document with styles that it may lack. */
export function ensureStyles(doc: Doc, ids: readonly string[]): Doc {
  const missing = ids
    .filter((id) => !findStyle(doc, ownStyles()[id]?.name ?? id))
    .flatMap((id) => ownStyles()[id] ?? []);
  if (missing.length === 0) return doc;
  // Free of their place in another file, so that they are written whole.
  return withStyles(
    doc,
    missing.map((style) => ({ ...style, pPr: { ...style.pPr }, rPr: { ...style.rPr } })),
  );
}

/** A style's name as people know it: files have "heading 1". */
export const styleDisplayName = ({ name }: Pick<Style, 'name'>): string =>
  t(name.replace(/^[a-z]/, (letter) => letter.toUpperCase()));
