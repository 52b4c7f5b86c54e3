/*
 * Judges a value against a subset of JSON schema and returns translated messages, where an empty
 * list means a match. It works in two passes: `definitionFaults` walks the definition alone, and
 * only a definition without faults reaches `valueErrors`. That second pass recurses through
 * `combinatorErrors` and `childErrors`, and sets no limits of its own because the first has
 * already bounded the depth and size of the schema.
 */
import { asRecord, isPlainObject, type JsonObject } from '../../common/json.ts';
import { tEnglish, type Translate } from './i18n/i18n.ts';

const ROOT = '(root)';
const MAX_DEPTH = 64;
const MAX_NODES = 4096;
/**
 * These can change the verdict but are not carried out here, so a definition that has one is
 * refused rather than half checked.
 */
const UNSUPPORTED_KEYWORDS = ['$ref', '$dynamicRef', 'if', 'then', 'else', 'patternProperties'];
const COMBINATORS = ['allOf', 'anyOf', 'oneOf'] as const;

/** Whether the value is of a JSON-schema type. A name that is no type matches everything. */
export function checkType(type: unknown, value: unknown): boolean {
  switch (type) {
    case 'string':
      return typeof value === 'string';
    case 'number':
      return typeof value === 'number' && !Number.isNaN(value);
    case 'integer':
      // JSON does not tell 2.0 from 2, and neither does this; an integer therefore matches
      // `number` as well.
      return Number.isInteger(value);
    case 'boolean':
      return typeof value === 'boolean';
    case 'object':
      return isPlainObject(value);
    case 'array':
      return Array.isArray(value);
    case 'null':
      return value === null;
    // Also taken when `type` is undefined, which is how a schema without a type accepts every
    // value.
    default:
      return true;
  }
}

/**
 * Checks a value against the subset of JSON schema that tool parameters use, and lists what is wrong. A definition
 * that cannot be judged in full is reported instead, whatever the value. Bounds, formats and patterns are ignored.
 */
export function validateSchema(schema: unknown, value: unknown, location = '', t: Translate = tEnglish): string[] {
  const faults = definitionFaults(schema, t);
  return faults.length > 0 ? faults : valueErrors(schema, value, location || ROOT, t);
}

function definitionFaults(schema: unknown, t: Translate): string[] {
  const faults: string[] = [];
  // Counted over the whole tree, not per branch, so a wide definition is stopped as well as a deep
  // one.
  let visited = 0;

  function inspect(node: unknown, depth: number): void {
    // A node beyond a limit is not descended into, which ends the walk even for a definition that
    // contains itself.
    if (depth > MAX_DEPTH || visited++ >= MAX_NODES) faults.push(t('schema.limit'));
    else if (isPlainObject(node)) inspectKeywords(node, depth);
    else if (node !== undefined && typeof node !== 'boolean') faults.push(t('schema.invalidDefinition'));
  }

  function inspectKeywords(node: JsonObject, depth: number): void {
    const descend = (child: unknown) => inspect(child, depth + 1);
    for (const keyword of UNSUPPORTED_KEYWORDS) {
      if (node[keyword] !== undefined) faults.push(t('schema.unsupported', { keyword }));
    }
    for (const keyword of COMBINATORS) {
      const branches = node[keyword];
      if (Array.isArray(branches) && branches.length > 0) branches.forEach(descend);
      else if (branches !== undefined) faults.push(t('schema.invalidDefinition'));
    }
    Object.values(asRecord(node.properties)).forEach(descend);
    // Absent keywords are filtered out so that they do not use up the node budget.
    [node.not, node.items, node.additionalProperties].filter((child) => child !== undefined).forEach(descend);
  }

  inspect(schema, 0);
  return faults;
}

function valueErrors(node: unknown, value: unknown, loc: string, t: Translate): string[] {
  if (node === false) return [t('schema.forbidden', { loc })];
  // `true` and an absent schema both accept everything.
  if (!isPlainObject(node)) return [];

  const types = [node.type].flat();
  // A wrong type ends the check here, since further messages about the same value would only
  // repeat the mismatch.
  if (!types.some((type) => checkType(type, value))) return [t('schema.expectedType', { loc, type: types.join('|') })];

  const errors: string[] = [];
  // `const` is treated as an `enum` of one. It is compared with undefined, not tested for truth,
  // so `const: null` still counts.
  for (const allowed of [node.enum, node.const !== undefined && [node.const]]) {
    if (Array.isArray(allowed) && !allowed.some((member) => sameJson(member, value))) {
      errors.push(t('schema.enumValue', { loc, values: JSON.stringify(allowed) }));
    }
  }
  const max = node.maxLength;
  if (typeof max === 'number' && Number.isInteger(max) && typeof value === 'string' && value.length > max) {
    errors.push(t('schema.maxLength', { loc, max }));
  }
  return errors.concat(combinatorErrors(node, value, loc, t), childErrors(node, value, loc, t));
}

function combinatorErrors(node: JsonObject, value: unknown, loc: string, t: Translate): string[] {
  const errors = COMBINATORS.flatMap((keyword) => {
    const branches = node[keyword];
    if (!Array.isArray(branches)) return [];
    // Each branch is judged in full at the same location, because the messages of failed branches
    // are listed below the combinator's own.
    const results = branches.map((branch) => valueErrors(branch, value, loc, t));
    if (keyword === 'allOf') return results.flat();
    const matches = results.filter((result) => result.length === 0).length;
    // For `oneOf` of `number` and `integer`, the value 2 matches both, so `matches` is 2 and the
    // check fails, with no branch messages to add.
    const satisfied = keyword === 'anyOf' ? matches > 0 : matches === 1;
    return satisfied ? [] : [t(`schema.${keyword}`, { loc }), ...results.flat()];
  });
  // Without the first test, an absent `not` would match like any absent schema and forbid every
  // value.
  if (node.not !== undefined && valueErrors(node.not, value, loc, t).length === 0) {
    errors.push(t('schema.forbidden', { loc }));
  }
  return errors;
}

function childErrors(node: JsonObject, value: unknown, loc: string, t: Translate): string[] {
  if (Array.isArray(value)) return value.flatMap((item, index) => valueErrors(node.items, item, `${loc}[${index}]`, t));
  if (!isPlainObject(value)) return [];

  const required = Array.isArray(node.required) ? node.required.map(String) : [];
  // Only own members count; otherwise a required `toString` would be found on the prototype of an
  // empty object.
  const missing = required.filter((field) => !Object.hasOwn(value, field));
  const properties = asRecord(node.properties);
  return [
    ...missing.map((field) => t('schema.required', { loc, field })),
    ...Object.entries(value).flatMap(([name, member]) => {
      // An own-property lookup again, so a member named `constructor` falls to
      // `additionalProperties` instead of finding an inherited function.
      const memberSchema = Object.hasOwn(properties, name) ? properties[name] : node.additionalProperties;
      // The root marker is dropped before a name, giving `a`, then `a.b`, and `a.b[1]` for an
      // item; an item of a root array keeps it, as in `(root)[0]`.
      return valueErrors(memberSchema, member, loc === ROOT ? name : `${loc}.${name}`, t);
    }),
  ];
}

/**
 * Compares by content: the order of array items matters, the order of object members does not.
 */
function sameJson(a: unknown, b: unknown): boolean {
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.every((item, i) => sameJson(item, b[i]));
  if (!isPlainObject(a) || !isPlainObject(b)) return a === b;
  const names = Object.keys(a);
  // With equal counts, finding every name of `a` in `b` proves that `b` has no extra ones.
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && sameJson(a[name], b[name]))
  );
}
