import { NS } from '../../package/namespaces.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import { EMU } from '../../core/units.ts';

/** Looks into DrawingML by local names, which all documents share whatever prefixes they use. */

type Maybe = XmlElement | null | undefined;

export const ANGLE = 60_000;
export const SHARE = 100_000;

/** A length of the file in points; 0 for what is none. */
export function emu(value?: string | number | null): number {
  const points = Number(value ?? 0) / EMU;
  return Number.isFinite(points) ? points : 0;
}

export function kids(element: Maybe, name?: string): XmlElement[] {
  const children = element?.children ?? [];
  return children.filter((child) => name === undefined || child.localName === name);
}

export function kid(element: Maybe, name: string): XmlElement | null {
  return element?.children.find((child) => child.localName === name) ?? null;
}

/** The first child with one of these names. */
export function kidOf(element: Maybe, names: ReadonlySet<string>): XmlElement | null {
  return element?.children.find((child) => names.has(child.localName)) ?? null;
}

/** Goes down name by name. */
export function path(element: Maybe, ...names: string[]): XmlElement | null {
  let found = element ?? null;
  for (const name of names) found = kid(found, name);
  return found;
}

export function descAll(element: Maybe, name: string): XmlElement[] {
  return element?.getElementsByTagNameNS('*', name) ?? [];
}

export function desc(element: Maybe, name: string): XmlElement | null {
  for (const child of element?.children ?? []) {
    const found = child.localName === name ? child : desc(child, name);
    if (found) return found;
  }
  return null;
}

/** An attribute by its local name. Word processors prefix theirs, which then win over plain ones. */
export function at(element: Maybe, name: string): string | null {
  if (!element) return null;
  const names = element.prefix === 'w' ? [`w:${name}`, name] : [name, `w:${name}`];
  for (const full of names) {
    const value = element.getAttribute(full);
    if (value !== null) return value;
  }
  return element.attributes.find(({ localName }) => localName === name)?.value ?? null;
}

export function num(element: Maybe, name: string, dflt: number): number;
export function num(element: Maybe, name: string, dflt?: number): number | undefined;
export function num(element: Maybe, name: string, dflt?: number): number | undefined {
  const value = Number.parseFloat(at(element, name) ?? '');
  return Number.isNaN(value) ? dflt : value;
}

/** The id of a relationship. */
export function rid(element: Maybe, name = 'id'): string | null {
  if (!element) return null;
  return (
    element.getAttributeNS(NS.rel, name) ??
    element.getAttributeNS(NS.strictRel, name) ??
    element.getAttribute(`r:${name}`)
  );
}

const TRUE = new Set(['1', 'true', 'on', 't']);

export function bool<T>(value: string | null | undefined, dflt: T): boolean | T {
  return value === null || value === undefined ? dflt : TRUE.has(value);
}

/** The fields that have a value: a record says nothing of what its file leaves out. */
export function present<T extends object>(fields: T): { [K in keyof T]?: Exclude<T[K], undefined> } {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as never;
}
