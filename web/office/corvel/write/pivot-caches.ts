import { mergeBag } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { relationshipType } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { placed } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { Workbook } from '../model/workbook.ts';
import { asRead } from '../read/as-read.ts';
import { childOf, childrenOf, numberOf } from '../read/fonts.ts';

const textOf = (element: XmlElement): string => {
  const { text, start, end } = placed(element);
  return text.slice(start, end);
};

/**
 * The workbook's list of pivot caches without those that are not written. Nothing when it stays as it is, and an empty
 * list when none is left.
 */
export function pivotCaches(
  { pkg }: Workbook,
  workbook: XmlElement,
  { pivotOmitted }: { pivotOmitted: ReadonlySet<number> },
): string | [] | undefined {
  const source = childOf(pkg?.xml(pkg.main ?? ''), 'pivotCaches');
  const list = childOf(workbook, 'pivotCaches');
  if (!source || !list || pivotOmitted.size === 0) return undefined;
  const entries = childrenOf(source, 'pivotCache');
  // Both lists are in the same order.
  const kept = childrenOf(list, 'pivotCache').flatMap((_, i) => {
    const entry = entries[i];
    return entry && !pivotOmitted.has(numberOf(entry, 'cacheId') ?? -1) ? textOf(entry) : [];
  });
  return kept.length > 0 ? mergeBag(textOf(source), new Map([[`{${NS.s}}pivotCache`, kept]]), keyIn(source)) : [];
}

/** Cut out of its document, an element no longer knows its namespace. */
const keyIn = (list: XmlElement) => (child: XmlElement) =>
  child.prefix === list.prefix ? `{${NS.s}}${child.localName}` : null;

const linked = (pkg: SourcePackage, part: string, kind: string): string[] =>
  pkg
    .rels(part)
    .flatMap((entry) => (relationshipType(entry.type)?.endsWith(`/${kind}`) && entry.part ? entry.part : []));

/** What only served the pivot tables of deleted sheets: the numbers of their caches, and all their parts. */
export function lostPivots(wb: Workbook): { numbers: Set<number>; parts: string[] } {
  const { pkg } = wb;
  const gone = (asRead(wb)?.sheets ?? []).filter((sheet) => !wb.sheets.includes(sheet));
  if (!pkg?.main || gone.length === 0) return { numbers: new Set(), parts: [] };
  const tablesOf = (sheets: readonly { part: string | null }[]) =>
    sheets.flatMap(({ part }) => (part ? linked(pkg, part, 'pivotTable') : []));
  const cachesOf = (tables: readonly string[]) =>
    new Set(tables.flatMap((table) => linked(pkg, table, 'pivotCacheDefinition')));
  const tables = tablesOf(gone);
  const caches = cachesOf(tables).difference(cachesOf(tablesOf(wb.sheets)));
  const links = new Map(pkg.rels(pkg.main).map(({ id, part }) => [id, part]));
  const entries = childrenOf(childOf(pkg.xml(pkg.main), 'pivotCaches'), 'pivotCache');
  const numbers = entries.flatMap((entry) => {
    const id = entry.attributes.find(({ prefix, localName }) => prefix && localName === 'id')?.value;
    return caches.has(links.get(id ?? '') ?? '') ? (numberOf(entry, 'cacheId') ?? []) : [];
  });
  return { numbers: new Set(numbers), parts: [...tables, ...caches] };
}
