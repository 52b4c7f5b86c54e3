import type { OutputSession, RelationshipBuilder } from '../../suite/package/output.ts';
import { copyOwnPart, isOwnPart } from '../../suite/package/own-parts.ts';
import { relative } from '../../suite/package/part-names.ts';
import { relationshipType } from '../../suite/package/relationships.ts';
import type { PartPlace } from '../../suite/source/origins.ts';

/** What a copied part doesn't take along. */
const OWN = /\/(?:slideLayout|notesSlide|comments|tags)$/;

/**
 * A copied part gets the relationships of the first, under their old ids; those to parts that are copied with it lead to
 * their copies, by name. Charts, diagrams and embedded files are copied, as each slide edits its own. Gives the ids of
 * those that lead to nothing now.
 */
export function copyRelationships(
  { pkg, part }: PartPlace,
  rels: RelationshipBuilder,
  { writer }: OutputSession,
  copies: ReadonlyMap<string, string> = new Map(),
): Set<string> {
  const lost = new Set<string>();
  for (const relationship of pkg.rels(part)) {
    const { id, target, external, part: to, fragment = '' } = relationship;
    const type = relationshipType(relationship.type) ?? '';
    const copy = copies.get(to ?? '');
    if (copy !== undefined) {
      rels.add(type, `/${copy}`, false, id);
      continue;
    }
    if (OWN.test(type)) {
      if (id !== null) lost.add(id);
      continue;
    }
    if (pkg !== writer.pkg && type.endsWith('/slide')) {
      // A link to another slide of the presentation that this one was copied from.
      if (id !== null) lost.add(id);
      continue;
    }
    if (external || to === undefined || !pkg.has(to)) {
      rels.list.add(type, external ? target : writer.keepDangling(rels.owner, target), external, id);
      continue;
    }
    const copied = (isOwnPart(type) ? copyOwnPart(writer, pkg, to) : null) ?? writer.carry(pkg, to);
    if (copied !== null) rels.list.add(type, relative(rels.owner, copied) + fragment, false, id);
    else if (id !== null) lost.add(id);
  }
  return lost;
}
