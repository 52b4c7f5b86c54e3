import { schema } from './schema.ts';

/** The largest integer that a number holds exactly. */
const UNBOUNDED = { min: 0, max: Number.MAX_SAFE_INTEGER };
const HEXADECIMAL = { min: 1, max: 0xffffffff };

interface IdentitySpace {
  used: Set<string>;
  /** The highest whole number reserved. */
  high: number;
  /** Once the numbers above `high` have run out: nothing below this one is free. */
  searchFrom: number;
}

/** What names an identity wherever it is met. */
export interface IdentityName {
  source: string;
  scope: string;
  kind: string;
  id: string | number;
}

export interface ResolveOptions {
  /** The package that is being saved, whose own identities stay. */
  primary?: string | null;
  copy?: string | null;
  /** The scope that the identity is written into. */
  scope?: string;
}

/**
 * The object ids of one save. What comes from the document itself keeps its id; what comes from another document, or is
 * a duplicate, gets a free one, and whatever refers to it gets the same.
 */
export class Identities {
  readonly spaces = new Map<string, IdentitySpace>();
  readonly mapping = new Map<string, string>();
  readonly copies = new Map<string, Set<string>>();

  /** 007 and 7 are one identity. */
  canonical(id: string | number): string {
    const text = String(id);
    const number = Number(text);
    return /^[+-]?\d+$/.test(text) && Number.isSafeInteger(number) ? String(number) : text;
  }

  space(scope: string, kind: string): IdentitySpace {
    // Slide layouts and slide masters draw from the same numbers.
    const key = JSON.stringify([scope, kind === 'sldLayoutId' ? 'sldMasterId' : kind]);
    const known = this.spaces.get(key) ?? { used: new Set(), high: 0, searchFrom: 0 };
    this.spaces.set(key, known);
    return known;
  }

  reserve(scope: string, kind: string, id: string | number): string {
    const space = this.space(scope, kind);
    const canonical = this.canonical(id);
    space.used.add(canonical);
    if (/^\d+$/.test(canonical)) space.high = Math.max(space.high, Number(canonical));
    return String(id);
  }

  fresh(scope: string, kind: string): string {
    const space = this.space(scope, kind);
    const limits = Object.hasOwn(schema.limits, kind) ? schema.limits[kind] : undefined;
    const { min, max } = kind === 'nsid' ? HEXADECIMAL : (limits ?? UNBOUNDED);
    let candidate = Math.max(min, space.high + 1);
    if (candidate > max) {
      candidate = Math.max(1, min, space.searchFrom);
      while (space.used.has(String(candidate))) candidate++;
      space.searchFrom = candidate;
    }
    if (candidate > max) throw new Error(`No available ${kind} identity`);
    return this.reserve(scope, kind, candidate);
  }

  key(source: string, scope: string, kind: string, id: string | number): string {
    return JSON.stringify([source, scope, kind, this.canonical(id)]);
  }

  /** Notes what a copy brings along, so that its references follow it. */
  copy(copyId: string, identities: readonly IdentityName[]): void {
    this.copies.set(
      copyId,
      new Set(identities.map(({ source, scope, kind, id }) => this.key(source, scope, kind, id))),
    );
  }

  /** Fixes what an identity becomes. */
  bind(
    source: string,
    scope: string,
    kind: string,
    id: string | number,
    newId: string | number,
    targetScope = scope,
    copyId = '',
  ): void {
    const entry = JSON.stringify([this.key(source, scope, kind, id), targetScope, copyId]);
    this.mapping.set(entry, this.reserve(targetScope, kind, newId));
  }

  /** The identity to write for one of a source package. */
  resolve(
    source: string,
    scope: string,
    kind: string,
    id: string | number,
    { primary, copy, scope: targetScope = scope }: ResolveOptions = {},
  ): string {
    const key = this.key(source, scope, kind, id);
    const copied = copy ? (this.copies.get(copy)?.has(key) ?? false) : false;
    const entry = JSON.stringify([key, targetScope, copied ? copy : '']);
    const known = this.mapping.get(entry);
    if (known !== undefined) return known;
    if (source === primary && targetScope === scope && !copied) return this.reserve(scope, kind, id);
    const fresh = this.fresh(targetScope, kind);
    this.mapping.set(entry, fresh);
    return fresh;
  }
}
