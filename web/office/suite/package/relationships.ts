/*
 * Gathers the relationships of a part being written and turns them into the XML of its
 * relationships part. `Rels` starts from what the part had before, `add` hands out ids while
 * content is written, and `xml` comes last, when targets given as functions can be worked out.
 * Types are compared and written in their Transitional form, so a Strict original still matches.
 */
import { NS, STRICT_ROOT } from './namespaces.ts';
import { escapeTarget } from './part-names.ts';
import { esc } from './xml-tree.ts';

export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/**
 * In these two the last segment changes as well, so swapping the root alone would give a type that
 * doesn't exist.
 */
const RENAMED = new Map([
  [`${NS.strictRel}/extendedProperties`, `${NS.rel}/extended-properties`],
  [`${NS.strictRel}/customProperties`, `${NS.rel}/custom-properties`],
]);

/** The Transitional form of a relationship type. */
export function relationshipType<Type extends string | null | undefined>(type: Type): Type | string {
  if (!type?.includes(STRICT_ROOT)) return type;
  return RENAMED.get(type) ?? type.replace(`${NS.strictRel}/`, `${NS.rel}/`);
}

/** A target that is only known when the relationships are written. */
export type Target = string | (() => string);

/** A relationship as its part had it. */
export interface ReadRelationship {
  id: string | null;
  type: string | null;
  target: string;
  external: boolean;
}

export interface WrittenRelationship {
  id: string;
  type: string;
  target: Target;
  external: boolean;
}

/** The relationships of a part that is being written. What the part had before keeps its id. */
export class Rels {
  readonly original: readonly ReadRelationship[];
  readonly list: WrittenRelationship[] = [];
  /**
   * Holds the ids of the originals too, so a new relationship can't take one that its old owner
   * may still claim.
   */
  readonly reserved: Set<string>;
  high = 0;
  private readonly ids = new Map<string, WrittenRelationship>();
  /**
   * Targets given as functions match by identity: two functions with the same result make two
   * entries.
   */
  private readonly byTarget = new Map<Target, WrittenRelationship[]>();
  private readonly originalByTarget: Map<Target, ReadRelationship[]>;

  constructor(original: readonly ReadRelationship[] = []) {
    this.original = original;
    this.originalByTarget = Map.groupBy(original, ({ target }) => target);
    this.reserved = new Set(original.flatMap(({ id }) => (id === null ? [] : [id])));
    // Ids of another form count as 0. From `rId3`, `rId7` and `img1` the highest is 7, so the
    // first new id is `rId8`.
    for (const id of this.reserved) this.high = Math.max(this.high, Number(/^rId(\d+)$/.exec(id)?.[1] ?? 0));
  }

  /** Gives the id: the one asked for, else that of an equal relationship, else a new one. */
  add(type: string, target: Target, external = false, wanted?: string | null): string {
    const added = { type: relationshipType(type), target, external };
    const equals = (other: { type: string | null; external: boolean }): boolean =>
      relationshipType(other.type) === added.type && other.external === external;
    const alike = this.byTarget.get(target) ?? [];

    if (wanted) {
      const holder = this.ids.get(wanted);
      if (holder && alike.includes(holder) && equals(holder)) return wanted;
      // Content already written may use this id, so it must not come to mean something else.
      if (holder) throw new Error(`Relationship identity rebound: ${wanted}`);
    } else {
      const listed = alike.find((entry) => entry.type === added.type && entry.external === external);
      if (listed) return listed.id;
    }
    // An original lends its id once. One without an id can match too, but then a fresh id is made.
    const lender = this.originalByTarget.get(target)?.find((entry) => !this.ids.has(entry.id ?? '') && equals(entry));
    const id = wanted || lender?.id || this.freshId();
    const entry = { id, ...added };
    this.reserved.add(id);
    this.ids.set(id, entry);
    this.byTarget.set(target, [...alike, entry]);
    this.list.push(entry);
    return id;
  }

  xml(): string {
    const entries = this.list.map(({ id, type, target, external }) => {
      const text = typeof target === 'string' ? target : target();
      const mode = external ? ' TargetMode="External"' : '';
      // External targets are escaped for XML only; percent-encoding is for references inside the
      // package.
      return `<Relationship Id="${esc(id)}" Type="${esc(type)}" Target="${esc(external ? text : escapeTarget(text))}"${mode}/>`;
    });
    return `${XML_DECLARATION}<Relationships xmlns="${NS.pkg}">${entries.join('')}</Relationships>`;
  }

  private freshId(): string {
    // A wanted id is reserved without raising `high`, so the next number may be taken: with `high`
    // at 7 and `rId8` wanted earlier, this gives `rId9`.
    do this.high++;
    while (this.reserved.has(`rId${this.high}`));
    return `rId${this.high}`;
  }
}
