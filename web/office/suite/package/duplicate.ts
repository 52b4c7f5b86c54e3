/*
 * Makes deep copies of plain data that holds XML, and gives the copies GUIDs and object groupings
 * of their own. The value is cloned first; then the old GUIDs are registered with their
 * replacements, and only after that are fields and markup rewritten from the same map. That map is
 * filled in place, so a map handed to several duplications gives an old GUID the same replacement
 * in each. Finally the fragments in the clone get one common copy id, and the renaming of GUID
 * attributes can also be used alone on a piece of XML.
 */
import { isRecord } from '../../../../src/common/json.ts';
import { type Fragment, isRelationshipAttribute } from './fragment.ts';
import { parse, patch, placed, type XmlEdit } from './source-text.ts';
import { guid, newId } from './unique-id.ts';
import { elementsOf, source } from './xml-tree.ts';

/**
 * The capture leaves the braces out. Without the g flag the expression keeps no position between
 * calls, so it can be shared.
 */
const GUID = /^\{?([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\}?$/i;

/** Upper case in braces; undefined for what is no GUID. */
function canonicalGuid(text: string): string | undefined {
  const digits = GUID.exec(text)?.[1];
  return digits && `{${digits.toUpperCase()}}`;
}

const GUID_ATTRIBUTES = ['uid', 'id', 'parentId', 'personId', 'mentionId', 'mentionpersonId'];

/** The GUIDs in the named attributes, with where each stands. */
function guidsIn(xml: string, attributes: readonly string[]): { text: string; found: XmlEdit[] } {
  const root = parse(xml);
  const found: XmlEdit[] = [];
  for (const element of elementsOf(root)) {
    const ranges = source.get(element)?.attrs ?? [];
    for (const attribute of element.attributes) {
      const { name, localName, value } = attribute;
      // Names are compared without their prefix. A relationship id may look like a GUID, but it
      // names an entry of the package's relationships and must stay.
      if (!attributes.includes(localName) || !GUID.test(value) || isRelationshipAttribute(element, attribute)) continue;
      const range = ranges.find((other) => other.name === name);
      if (range) found.push({ start: range.start, end: range.end, value });
    }
  }
  // The offsets are applied to this text, so a caller patches it and not the XML it passed in.
  return { text: placed(root).text, found };
}

/**
 * The exact spelling wins over the canonical one, so a bare lower-case GUID still finds an entry
 * that is keyed in upper case with braces.
 */
const lookUp = (map: ReadonlyMap<string, string>, written: string): string | undefined =>
  map.get(written) ?? map.get(canonicalGuid(written) ?? '');

export type GuidMap = ReadonlyMap<string, string> | ((guid: string) => string | null | undefined);

export function remapGuids(xml: string, map?: GuidMap | null, attributes = GUID_ATTRIBUTES): string {
  if (!map || (typeof map !== 'function' && map.size === 0)) return xml;
  const newValue = typeof map === 'function' ? map : (written: string) => lookUp(map, written);
  const { text, found } = guidsIn(xml, attributes);
  const edits = found.flatMap((edit) => {
    const value = newValue(String(edit.value));
    // An empty or missing answer leaves the attribute as it is.
    return value && value !== edit.value ? [{ ...edit, value }] : [];
  });
  return patch(text, edits);
}

export interface DuplicateOptions {
  /** Shared by duplications that belong together. */
  guidMap?: Map<string, string>;
  /** Members of the records that hold GUIDs. */
  guidFields?: readonly string[];
  /** Attributes whose GUIDs are new in the copy. */
  guidAttributes?: readonly string[];
  /**
   * Old GUIDs to renew. Once this is given, even as an empty list, values in `guidFields` are no
   * longer registered, only rewritten where the map knows them.
   */
  guidValues?: readonly string[];
  /** Further XML to collect GUIDs from. */
  guidSources?: readonly string[];
}

/** Every record in a value of plain data, the outer before the inner. */
function recordsIn(value: unknown): Record<string, unknown>[] {
  if (Array.isArray(value)) return value.flatMap(recordsIn);
  return isRecord(value) ? [value, ...Object.values(value).flatMap(recordsIn)] : [];
}

const isFragment = (value: unknown): value is Fragment =>
  isRecord(value) && typeof value.xml === 'string' && Array.isArray(value.deps) && Array.isArray(value.ids);

/**
 * The search stops at a fragment, so nothing within its own members is taken for another one.
 */
function fragmentsIn(value: unknown): Fragment[] {
  if (isFragment(value)) return [value];
  if (Array.isArray(value)) return value.flatMap(fragmentsIn);
  return isRecord(value) ? Object.values(value).flatMap(fragmentsIn) : [];
}

const isMarkup = (value: unknown): value is string => typeof value === 'string' && value.trimStart().startsWith('<');

function renewGuids(copy: unknown, options: DuplicateOptions): void {
  const { guidMap = new Map(), guidFields = [], guidAttributes = [], guidValues, guidSources = [] } = options;

  function register(written: string): void {
    const canonical = canonicalGuid(written);
    if (!canonical) return;
    // A GUID met again, in either spelling, keeps its first replacement; both spellings are then
    // stored as keys.
    const renewed = guidMap.get(canonical) ?? guidMap.get(written) ?? guid();
    guidMap.set(canonical, renewed);
    guidMap.set(written, renewed);
  }
  function collect(xml: string): void {
    if (guidAttributes.length === 0) return;
    for (const { value } of guidsIn(xml, guidAttributes).found) register(String(value));
  }

  guidValues?.forEach(register);
  guidSources.forEach(collect);
  // Without any choice of GUIDs the copy keeps its own, even if the map already has entries.
  if (guidAttributes.length + guidFields.length + (guidValues?.length ?? 0) === 0) return;
  const records = recordsIn(copy);
  const fieldsOf = (record: Record<string, unknown>) =>
    guidFields.flatMap((field) => (typeof record[field] === 'string' ? [[field, record[field]] as const] : []));
  // All records are registered before one is rewritten, because a record may refer to a GUID that
  // only a later one holds.
  for (const record of records) {
    if (isMarkup(record.xml)) collect(record.xml);
    if (!guidValues) for (const [, value] of fieldsOf(record)) register(value);
  }
  for (const record of records) {
    // This covers the default attributes, not just the collected ones, so an id attribute follows
    // the id field that was renewed.
    if (isMarkup(record.xml)) record.xml = remapGuids(record.xml, guidMap);
    for (const [field, value] of fieldsOf(record)) record[field] = lookUp(guidMap, value) ?? value;
  }
}

/** A deep copy of copied records that is written as new objects, whose references lead to each other. */
export function duplicate<Value>(value: Value, options: DuplicateOptions = {}): Value {
  // The round trip through JSON leaves the caller's value untouched; it drops undefined members
  // and throws on cycles.
  const copy = JSON.parse(JSON.stringify(value)) as Value;
  renewGuids(copy, options);
  const fragments = fragmentsIn(copy);
  const copyId = newId();
  // References are left out: with a definition 1 and a reference 3, the list that all fragments
  // share holds only 1.
  const copyDefinitions = fragments.flatMap(({ ids }) => ids.filter(({ definition }) => definition));
  const alternatives = new Map<string, string>();
  for (const fragment of fragments) {
    fragment.copy = copyId;
    fragment.copyDefinitions = copyDefinitions;
    if (fragment.record === null) continue;
    // Fragments that shared a record share the new one too, so they remain alternatives of one
    // object.
    const record = alternatives.get(fragment.record) ?? newId();
    alternatives.set(fragment.record, record);
    fragment.record = record;
  }
  return copy;
}
