import { relationshipType } from './relationships.ts';
import type { SourcePackage } from './source-package.ts';
import { splitName, type Writer } from './writer.ts';

/** What belongs to one object, as its data. Programs change it in place, so a copy that led there would change as well. */
const OWN = /\/(?:chart|chartEx|diagram[A-Z]\w*|package|oleObject|control)$/;

/** What may serve any number of parts. */
const SHARED = /\/(?:image|audio|video|media|slide)$/;

export const isOwnPart = (type: string | null | undefined): boolean => OWN.test(relationshipType(type) ?? '');

/**
 * Writes the part of an object once more, with the workbook and the styles behind it, and gives its name. Null for one that
 * leads to something deleted, as its own text is then written anew.
 */
export function copyOwnPart(writer: Writer, pkg: SourcePackage, part: string): string | null {
  const inside = pkg
    .rels(part)
    .flatMap(({ type, part: to }) =>
      to !== undefined && pkg.has(to) ? [{ type: relationshipType(type) ?? '', to }] : [],
    );
  if (inside.some(({ to }) => writer.omitted.has(writer.key(pkg, to)))) return null;
  const copyOf = (name: string) => {
    const { folder, stem, ext } = splitName(name);
    return writer.name(folder, stem.replace(/\d+$/, ''), ext);
  };
  const own = inside.filter(({ type }) => !SHARED.test(type));
  const copies = new Map(own.map(({ to }) => [to, copyOf(to)]));
  for (const [name, outName] of copies) writer.copyPart(pkg, name, outName);
  return writer.copyPart(pkg, part, copyOf(part), copies);
}
