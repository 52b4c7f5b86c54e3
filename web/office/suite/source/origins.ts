import type { SourcePackage } from '../package/source-package.ts';
import { placed } from '../package/source-text.ts';
import type { XmlElement } from '../package/xml-tree.ts';

/**
 * A document's records are never changed: an edit makes a new record, and undoing it brings the old one back. So a record
 * that was read from a file still is what the file says, and its own text there can be written again as it stands.
 */

export interface PartPlace {
  readonly pkg: SourcePackage;
  readonly part: string;
}

/** A record's characters in the text of the part that it was read from. */
export interface Origin {
  readonly text: string;
  readonly start: number;
  readonly end: number;
  /** Known of records that may be copied into other parts. */
  readonly from?: PartPlace;
}

const origins = new WeakMap<object, Origin>();
const bases = new WeakMap<object, Origin>();
/** The records that were read, by those made from them. */
const originals = new WeakMap<object, object>();

/** Notes where a record was read. */
export function readFrom<T extends object>(record: T, element: XmlElement, from?: PartPlace): T {
  const { text, start, end } = placed(element);
  origins.set(record, { text, start, end, ...(from && { from }) });
  return record;
}

/** For text that was not read through the XML tree, as the rows of a sheet. */
export function readAt<T extends object>(record: T, origin: Origin): T {
  origins.set(record, origin);
  return record;
}

/** Notes what a new record was made from, whose text then gives whatever the app does not understand. */
export function editedFrom<T extends object>(record: T, old: object): T {
  const basis = origins.get(old) ?? bases.get(old);
  if (basis) bases.set(record, basis);
  const original = originalOf(old);
  if (original) originals.set(record, original);
  return record;
}

/** A record with changes, made from the old one. */
export function edited<T extends object>(record: T, changes: Partial<T>): T {
  return editedFrom({ ...record, ...changes }, record);
}

/** The record as it was read that this one was made from, or the record itself while it is as it was read. */
export function originalOf<T extends object>(record: T): T | undefined {
  return origins.has(record) ? record : (originals.get(record) as T | undefined);
}

/** Where the record stands in its file, as long as it is the one that was read. */
export function originOf(record: object): Origin | undefined {
  return origins.get(record);
}

/** Where the text stands that a record was read or made from. */
export function basisPlaceOf(record: object): Origin | undefined {
  return origins.get(record) ?? bases.get(record);
}

/** The old text of a record, also of one that was made from it by edits. */
export function basisOf(record: object): string | undefined {
  const place = basisPlaceOf(record);
  return place && textAt(place);
}

export function textAt({ text, start, end }: Origin): string {
  return text.slice(start, end);
}

/** Whether a record was read from that part. One that doesn't tell was read where it is. */
export const isWithin = ({ from }: Origin, place: PartPlace | undefined): boolean =>
  !from || (from.pkg === place?.pkg && from.part === place?.part);

/** A record's XML: its own old text while it is as it was read, else what `write` makes of that text. */
export function xmlOf<T extends object>(record: T, write: (record: T, old: string | undefined) => string): string {
  const origin = originOf(record);
  return origin ? textAt(origin) : write(record, basisOf(record));
}
