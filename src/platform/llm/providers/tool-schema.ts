// Function-calling APIs take only a plain object schema, so combinations at a tool's root are folded into
// properties. The result may accept more than the tool does, never less; every call is still checked against the
// tool's own schema.

import { isDeepStrictEqual } from 'node:util';
import { tEnglish, type Translate } from '../../foundation/i18n/i18n.ts';
import type { ToolDefinition } from '../types.ts';
import { encodeOnce } from './request-bytes.ts';
import { asList, asRecord, asText, isRecord, isStringList, type JsonObject } from '../../../common/json.ts';

type Combination = (typeof COMBINATIONS)[number];
/**
 * Each reason is the tail of a `schema.` text key, which `refusal` puts together.
 */
type Reason = 'limit' | 'invalidDefinition' | 'unsupported' | 'conflict' | 'objectRoot';

/**
 * What folding gives for the root and for each branch. `properties` is present even when empty,
 * whereas an empty `required` is left out.
 */
interface ObjectSchema extends JsonObject {
  properties: JsonObject;
  required?: string[];
}

/** One run over one tool's schema. */
interface Projection {
  t: Translate;
  /** Counts a node against the limits. */
  visit(path: string, depth: number): void;
  /**
   * Only builds the error; the caller has to throw it.
   */
  refusal(reason: Reason, path: string, keyword?: string): Error;
}

const COMBINATIONS = ['allOf', 'anyOf', 'oneOf'] as const;
const UNSUPPORTED = ['$ref', '$dynamicRef', 'if', 'then', 'else', 'patternProperties'];
/**
 * Left out of the result: combinations because they have been folded in, `not` because leaving it
 * out can only accept more.
 */
const DROPPED = new Set([...COMBINATIONS, 'not']);
const ENUM_MEMBERS = new Set(['const', 'enum', 'type', 'description', 'title']);
const MAX_DEPTH = 64;
/**
 * One budget for checking and folding together, so a root or branch that passes through both
 * counts twice.
 */
const MAX_VISITS = 4096;

const isFilledList = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > 0;
const isUnconstrained = (schema: unknown) => schema === true || (isRecord(schema) && Object.keys(schema).length === 0);

const MEMBER_SHAPES = { required: isStringList, properties: isRecord, enum: isFilledList };
const SCHEMA_MAPS = ['properties', '$defs', 'definitions'];
const SCHEMA_MEMBERS = ['not', 'items', 'additionalProperties'];
/** Most schemas have none of these members, and nothing that could be wrong. */
const CHECKED = new Set([
  ...Object.keys(MEMBER_SHAPES),
  ...UNSUPPORTED,
  ...COMBINATIONS,
  ...SCHEMA_MAPS,
  ...SCHEMA_MEMBERS,
]);

/**
 * Keyed by the identity of the parameters object, so a change made inside that object later would
 * not be noticed.
 */
const projected = new WeakMap<object, { t: Translate; schema: JsonObject }>();

/** The parameters of a tool as `sanitizeFunctionParameters` gives them, made once: every request tells of every tool. */
export function functionParameters({ name, parameters = {} }: ToolDefinition, t = tEnglish): JsonObject {
  const known = projected.get(parameters);
  // The description may hold translated hints, so a schema made with another translator cannot be
  // reused.
  if (known?.t === t) return known.schema;
  // The JSON bytes are fixed here. Changing the returned schema afterwards would not change what
  // jsonBytes writes for it.
  const schema = encodeOnce(sanitizeFunctionParameters(parameters, { name, t }));
  projected.set(parameters, { t, schema });
  return schema;
}

/** The schema as one object schema; throws, naming the tool and the place, where that cannot be done safely. */
export function sanitizeFunctionParameters(
  schema: unknown,
  { name, t = tEnglish }: { name?: string; t?: Translate } = {},
): JsonObject {
  let visits = 0;
  const projection: Projection = {
    t,
    visit(path, depth) {
      // The root has depth 0, so depth 64 passes and 65 is refused; likewise visit 4096 passes and
      // 4097 does not.
      if (depth > MAX_DEPTH || ++visits > MAX_VISITS) throw projection.refusal('limit', path);
    },
    refusal: (reason, path, keyword = '') =>
      new Error(t('schema.toolDefinition', { name: name || '?', path, reason: t(`schema.${reason}`, { keyword }) })),
  };
  // Checking comes first, since folding reads lists and records without testing their shape, and
  // never enters the schemas of single properties.
  check(projection, schema ?? {}, 'parameters', 0);
  return project(projection, schema ?? {}, 'parameters', 0);
}

/** Walks only the places that hold schemas: values of `enum`, defaults and examples may look like anything. */
function check(projection: Projection, node: unknown, path: string, depth: number): void {
  projection.visit(path, depth);
  if (typeof node === 'boolean') return;
  if (!isRecord(node)) throw projection.refusal('invalidDefinition', path);
  if (!Object.keys(node).some((member) => CHECKED.has(member))) return;

  for (const [member, fits] of Object.entries(MEMBER_SHAPES)) {
    if (node[member] !== undefined && !fits(node[member])) {
      throw projection.refusal('invalidDefinition', `${path}/${member}`);
    }
  }
  // Any value but undefined counts, even `false`. With several such keywords, the refusal names
  // the one listed first in UNSUPPORTED.
  const unsupported = UNSUPPORTED.find((keyword) => node[keyword] !== undefined);
  if (unsupported) throw projection.refusal('unsupported', `${path}/${unsupported}`, unsupported);

  const descend = (child: unknown, step: string) => check(projection, child, `${path}/${step}`, depth + 1);
  for (const keyword of COMBINATIONS) {
    const branches = node[keyword];
    if (branches === undefined) continue;
    if (!isFilledList(branches)) throw projection.refusal('invalidDefinition', `${path}/${keyword}`);
    branches.forEach((branch, index) => descend(branch, `${keyword}/${index}`));
  }
  for (const keyword of SCHEMA_MAPS) {
    for (const [name, child] of Object.entries(asRecord(node[keyword]))) descend(child, `${keyword}/${name}`);
  }
  for (const keyword of SCHEMA_MEMBERS) {
    if (node[keyword] !== undefined) descend(node[keyword], keyword);
  }
}

/**
 * Folds from the inside out: each branch becomes a plain object schema first, then its properties,
 * required names and descriptions are merged into those of this node.
 */
function project(projection: Projection, node: unknown, path: string, depth: number): ObjectSchema {
  projection.visit(path, depth);
  // A missing type counts as `object`. A boolean schema is refused here, although the check lets
  // it pass, because it has no properties to fold.
  if (!isRecord(node) || (node.type ?? 'object') !== 'object') throw projection.refusal('objectRoot', path);
  const constant = ['enum', 'const'].find((keyword) => node[keyword] !== undefined);
  if (constant) throw projection.refusal('unsupported', `${path}/${constant}`, constant);

  // A map, since a property may be called anything, `__proto__` included.
  const properties = new Map(Object.entries(asRecord(node.properties)));
  const required = new Set(asList(node.required).map(String));
  const hints: string[] = [];
  for (const keyword of COMBINATIONS.filter((each) => node[each])) {
    const branches = asList(node[keyword]).map((branch, index) =>
      project(projection, branch, `${path}/${keyword}/${index}`, depth + 1),
    );
    for (const name of new Set(branches.flatMap((branch) => Object.keys(branch.properties)))) {
      // What the branches say of a property is narrowed by what the node itself says: an own
      // `type: 'string'` and the choices `a` and `b` give a string with `enum: ['a', 'b']`.
      const merged = mergeProperty(projection, keyword, branches, name, path);
      const own = properties.get(name);
      properties.set(
        name,
        own === undefined ? merged : intersect(projection, own, merged, `${path}/properties/${name}`),
      );
    }
    const groups = branches.map((branch) => branch.required ?? []);
    // All parts of `allOf` apply, so one requiring a name is enough. For a choice every branch
    // must: of `[action, id]` and `[text, id, action]`, `action` and `id` stay required and `text`
    // becomes optional.
    for (const name of groups.flat()) {
      if (keyword === 'allOf' || groups.every((group) => group.includes(name))) required.add(name);
    }
    // Folding a choice loses which names belong together, so the description lists the required
    // names of each branch.
    if (keyword !== 'allOf') hints.push(projection.t('schema.choiceHint', { keyword, groups: JSON.stringify(groups) }));
    hints.push(...branches.map(({ description }) => asText(description)).filter(Boolean));
  }
  // A name that is required but not described gets an open schema. This happens in branches too,
  // so the name takes part when they are merged.
  for (const name of required) if (!properties.has(name)) properties.set(name, {});

  // Other members stay, among them `additionalProperties`, which mergeProperty reads from the
  // folded branches.
  const kept = Object.entries(node).filter(([key]) => !DROPPED.has(key) && (key !== 'required' || required.size > 0));
  return {
    ...Object.fromEntries(kept),
    type: 'object',
    properties: Object.fromEntries(properties),
    ...(required.size > 0 && { required: [...required] }),
    ...(hints.length > 0 && { description: [asText(node.description), ...hints].filter(Boolean).join('\n') }),
  };
}

function mergeProperty(
  projection: Projection,
  keyword: Combination,
  branches: ObjectSchema[],
  name: string,
  path: string,
) {
  // A branch that does not describe the property judges it by `additionalProperties`, or accepts
  // anything without that. `hasOwn` keeps a name such as `constructor` from finding an inherited
  // member.
  const schemas = branches.map(({ properties, additionalProperties = {} }) =>
    Object.hasOwn(properties, name) ? properties[name] : additionalProperties,
  );
  if (keyword !== 'allOf') return unite(schemas);
  // The empty start value is unconstrained, so the first schema passes through intersect
  // unchanged.
  return schemas.reduce((all, next) => intersect(projection, all, next, `${path}/allOf/properties/${name}`), {});
}

/**
 * A schema for what both accept. Where the two cannot be combined member by member it throws
 * instead of guessing.
 */
function intersect(projection: Projection, a: unknown, b: unknown, path: string): unknown {
  if (isDeepStrictEqual(a, b)) return a;
  if (isUnconstrained(a)) return b;
  if (isUnconstrained(b)) return a;
  // After the check a schema is a record or a boolean, and `true` was handled above, so one side
  // is `false` and nothing fits both.
  if (!isRecord(a) || !isRecord(b)) return false;

  const merged = new Map(Object.entries(a));
  for (const [member, value] of Object.entries(b)) {
    if (!merged.has(member)) {
      merged.set(member, value);
    } else if (member === 'enum') {
      // `[1, 2]` and `[2, 3]` leave `[2]`. With nothing in common no value could fit, and an empty
      // `enum` is not valid.
      const common = asList(a.enum).filter((item) => includesDeep(asList(value), item));
      if (common.length === 0) throw projection.refusal('conflict', path);
      // Differing descriptions and titles do no harm, and those of `a` stay. Other members must be
      // equal: `minimum` 1 against `minimum` 2 is refused, not narrowed.
      merged.set(member, common);
    } else if (member !== 'description' && member !== 'title' && !isDeepStrictEqual(a[member], value)) {
      throw projection.refusal('conflict', `${path}/${member}`);
    }
  }
  return Object.fromEntries(merged);
}

/**
 * A schema for what at least one accepts. `const: 'read'` and `enum: ['write', 'read']` become
 * `enum: ['read', 'write']`; a single open schema makes the whole result open.
 */
function unite(schemas: unknown[]): unknown {
  if (schemas.some(isUnconstrained)) return {};
  const choices = distinct(schemas);
  if (choices.length === 1) return choices[0];
  const values = choices.map(listedValues);
  // `null` marks a schema that is more than a list of values. One of them is enough to keep all
  // choices whole under `anyOf`.
  return values.every(Boolean) ? { enum: distinct(values.flat()) } : { anyOf: choices };
}

/** The values of a schema that does nothing but list some, as branches that differ in an action name do. */
function listedValues(schema: unknown): unknown[] | null {
  if (!isRecord(schema) || !Object.keys(schema).every((member) => ENUM_MEMBERS.has(member))) return null;
  // `in` also finds a `const` whose value is null or false.
  const values = [...('const' in schema ? [schema.const] : []), ...asList(schema.enum)];
  return values.length > 0 ? values : null;
}

function includesDeep(values: readonly unknown[], wanted: unknown): boolean {
  return values.some((value) => isDeepStrictEqual(value, wanted));
}

/**
 * Keeps the first of equal values, in order. A Set would compare objects by identity and let equal
 * schemas through twice.
 */
function distinct(values: unknown[]): unknown[] {
  const seen: unknown[] = [];
  for (const value of values) if (!includesDeep(seen, value)) seen.push(value);
  return seen;
}
