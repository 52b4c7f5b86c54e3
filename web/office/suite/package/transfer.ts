import { fromBase64, toBase64 } from '../../../widgets/base64.ts';
import { NS } from './namespaces.ts';
import { relative, relsPath } from './part-names.ts';
import { buildPackage, registeredPackage, type SourcePackage, subtree } from './source-package.ts';
import { newId } from './unique-id.ts';
import { esc } from './xml-tree.ts';
import { encode } from './zip.ts';

/** Copied objects cross from one page to another as plain data, together with the parts that they depend on. */

export interface ExportedPackage {
  /** The id of the package in the page that it comes from. */
  source: string;
  parts: { name: string; type: string | null; data: string }[];
}

export function exportParts(references: readonly { source: string; part: string }[]): ExportedPackage[] {
  const wanted = new Map<SourcePackage, Set<string>>();
  for (const { source, part } of references) {
    const pkg = registeredPackage(source);
    if (!pkg) throw new Error('Source package is no longer available');
    const names = wanted.get(pkg) ?? new Set();
    wanted.set(pkg, names);
    for (const name of subtree(pkg, part).parts) {
      names.add(name);
      if (pkg.has(relsPath(name))) names.add(relsPath(name));
    }
  }
  return Array.from(wanted, ([pkg, names]) => ({
    source: pkg.id,
    parts: Array.from(names, (name) => ({
      name,
      type: pkg.type(name),
      data: toBase64(pkg.bytes(name) ?? new Uint8Array()),
    })),
  }));
}

/** Rebuilds the packages. The result leads from the ids that they had to what they are here. */
export function importParts(exported: readonly ExportedPackage[]): Map<string, SourcePackage> {
  return new Map(
    exported.map(({ source, parts }) => {
      const overrides = parts.map(({ name, type }) =>
        type === null ? '' : `<Override PartName="/${esc(relative('', name))}" ContentType="${esc(type)}"/>`,
      );
      const types = encode(`<Types xmlns="${NS.ct}">${overrides.join('')}</Types>`);
      const content = parts.map(({ name, data }) => [name, fromBase64(data)] as const);
      return [source, buildPackage(new Map([...content, ['[Content_Types].xml', types]]), { id: newId() })];
    }),
  );
}

/** A deep copy of copied records that points at the packages as they were rebuilt here. */
export function remapSources<Value>(value: Value, packages: ReadonlyMap<string, { readonly id: string }>): Value {
  return JSON.parse(JSON.stringify(value), (key, member: unknown) =>
    key === 'source' && typeof member === 'string' ? (packages.get(member)?.id ?? member) : member,
  ) as Value;
}
