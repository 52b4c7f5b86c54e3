/*
 * Checks `validateSchema` case by case, comparing the complete list of messages in its order. The
 * cases cover value errors, definitions that are refused, and both sides of the depth limit.
 */
import { expect, test } from 'vitest';
import type { Translate } from './i18n/i18n.ts';
import { validateSchema } from './schema.ts';

/**
 * Gives the key without its prefix, then the variables in order: `schema.required` with `loc` and
 * `field` becomes `required (root) path`.
 */
const t: Translate = (key, ...[vars]) => [key.replace('schema.', ''), ...Object.values(vars ?? {})].join(' ');
/**
 * `nested(2)` is `{ items: { items: {} } }`, so the innermost schema of `nested(64)` lies at depth
 * 64, the last one allowed.
 */
const nested = (depth: number): object => (depth ? { items: nested(depth - 1) } : {});

// In the last case the root and its 4096 branches make 4097 nodes, one too many, hence a single
// `limit`.
test.each<[schema: unknown, value: unknown, errors: string[]]>([
  [{ type: 'object', required: ['path', 'toString'] }, {}, ['required (root) path', 'required (root) toString']],
  [{ type: ['integer', 'null'], enum: [1] }, 1.5, ['expectedType (root) integer|null']],
  [
    { properties: { a: { properties: { b: { items: { type: 'string' } } } } } },
    { a: { b: ['', 1] } },
    ['expectedType a.b[1] string'],
  ],
  [{ properties: { a: true }, additionalProperties: false }, { a: 1, constructor: 2 }, ['forbidden constructor']],
  [{ enum: [{ a: [1], b: 2 }] }, { b: 2, a: [1] }, []],
  [{ const: null, maxLength: 1 }, 'ab', ['enumValue (root) [null]', 'maxLength (root) 1']],
  [{ anyOf: [{ type: 'string' }, false] }, 1, ['anyOf (root)', 'expectedType (root) string', 'forbidden (root)']],
  [{ oneOf: [{ type: 'number' }, { type: 'integer' }] }, 2, ['oneOf (root)']],
  [{ allOf: [{ not: { type: 'number' } }, { minimum: 5 }] }, 2, ['forbidden (root)']],
  [{ enum: 3, required: 'a', properties: 7 }, { a: 1 }, []],
  [{ anyOf: [true, { $ref: '#' }] }, 1, ['unsupported $ref']],
  [{ oneOf: [], items: [] }, 1, ['invalidDefinition', 'invalidDefinition']],
  [nested(64), [], []],
  [nested(65), [], ['limit']],
  [{ allOf: Array(4096).fill(true) }, 1, ['limit']],
])('case %# gives its errors', (schema, value, errors) => {
  expect(validateSchema(schema, value, '', t)).toEqual(errors);
});
