/*
 * Connects the drawings of a package part to what they point at by relationship id: media, links
 * and diagrams. `partContext` builds the lookups that the drawing readers call, and they load
 * media and diagrams only when asked. `mediaOf` enters a part's bytes into the shared registry and
 * remembers the id by package and part, while `places` leads from that id back to the part.
 */
import { imageSize } from '../../files/image-size.ts';
import { media } from '../../files/media.ts';
import { extToMime } from '../../files/media-types.ts';
import { relationshipType } from '../../package/relationships.ts';
import type { PackageRelationship, SourcePackage } from '../../package/source-package.ts';
import type { PartPlace } from '../../source/origins.ts';
import type { DrawingContext, Theme } from '../model.ts';
import { descAll } from './elements.ts';
import { parse } from './parse.ts';

const ids = new WeakMap<SourcePackage, Map<string, string>>();
const places = new Map<string, PartPlace>();

/** The registry's id of a part that holds a picture, sound or film. Each part is entered once. */
export function mediaOf(pkg: SourcePackage, part: string): string | null {
  const known = ids.get(pkg) ?? new Map<string, string>();
  ids.set(pkg, known);
  const entered = known.get(part);
  // An id that the registry no longer holds is not reused; the part is then read and entered again
  // under a new one.
  if (entered && media.has(entered)) return entered;
  const bytes = pkg.bytes(part);
  // Nothing is remembered for a part without bytes, so a later call looks again.
  if (!bytes) return null;
  const extension = part.slice(part.lastIndexOf('.') + 1);
  const type = pkg.type(part);
  const id = media.add(
    new Blob([bytes], { type: type?.includes('/') ? type : extToMime(extension) }),
    part.slice(part.lastIndexOf('/') + 1),
  );
  const size = imageSize(bytes);
  const entry = media.get(id);
  if (size && entry) entry.size = size;
  known.set(part, id);
  places.set(id, { pkg, part });
  return id;
}

/** The part that an entry of the registry was read from. */
export const mediaPlace = (id: string): PartPlace | undefined => places.get(id);

/** What leads to the shapes of a diagram, whose data have that id. Only those data name it. */
export function diagramShapes({ pkg, part }: PartPlace, id: string | null): PackageRelationship | undefined {
  // The path goes from the id to the data part, from its `dataModelExt` to a `relId`, and from
  // there to a relationship of the original part.
  const data = pkg.rels(part).find((relationship) => relationship.id === id)?.part;
  const text = data === undefined ? null : pkg.text(data);
  const named = text === null ? undefined : descAll(parse(text), 'dataModelExt')[0]?.getAttribute('relId');
  const drawings = pkg.rels(part).filter(({ type }) => relationshipType(type)?.endsWith('/diagramDrawing'));
  // Without a matching name a single drawing is taken, but among several the choice would be a
  // guess, so the result is undefined.
  return (
    drawings.find((relationship) => relationship.id === named) ?? (drawings.length === 1 ? drawings[0] : undefined)
  );
}

/** What reading the drawings of a part needs, as its package has it. */
export function partContext(pkg: SourcePackage, part: string, theme?: Theme): DrawingContext {
  const relationships = new Map(pkg.rels(part).map((relationship) => [relationship.id, relationship]));

  // The drawing gets a context of its own, because relationship ids hold only within the part that
  // declares them. The theme is passed on.
  function diagram(id: string): ReturnType<NonNullable<DrawingContext['diagram']>> {
    const found = diagramShapes({ pkg, part }, id);
    const drawing = found?.part === undefined ? null : pkg.text(found.part);
    if (!found?.part || drawing === null) return null;
    return { root: parse(drawing), context: partContext(pkg, found.part, theme) };
  }

  return {
    ...(theme && { theme }),
    from: { pkg, part },
    media: (id) => {
      const target = relationships.get(id);
      return target?.part === undefined ? null : mediaOf(pkg, target.part);
    },
    // External targets come back as a `url`, internal ones as a `part`; an unknown id gives null.
    target: (id) => {
      const found = relationships.get(id);
      if (!found) return null;
      return found.external ? { url: found.target } : found.part === undefined ? null : { part: found.part };
    },
    diagram,
  };
}
