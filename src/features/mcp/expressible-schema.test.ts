/*
 * Checks, as pairs of a schema and its expected form, that whatever a server sends becomes an
 * object schema with properties.
 */
import { expect, test } from 'vitest';
import { expressibleSchema } from './expressible-schema.ts';

const object = (properties: object) => ({ type: 'object', properties });

// In a pointer ~1 stands for a slash, so Place~1Time finds 'Place/Time'. A reference back to
// itself becomes {}. In the last pair the two types of `a` conflict, so allOf is dropped and the
// plain members stay.
test.each([
  [undefined, object({})],
  [{ type: 'string' }, object({})],
  [{ type: ['object', 'null'], properties: { a: { type: 'string' } } }, object({ a: { type: 'string' } })],
  [
    { ...object({ at: { $ref: '#/$defs/Place~1Time', title: 'Where' } }), $defs: { 'Place/Time': { type: 'string' } } },
    object({ at: { type: 'string', title: 'Where' } }),
  ],
  [
    { $ref: '#/definitions/Node', definitions: { Node: object({ next: { $ref: '#/definitions/Node' } }) } },
    object({ next: {} }),
  ],
  [
    { ...object({ a: { $ref: 'https://example.com/a' } }), if: {}, patternProperties: { '^x': true } },
    object({ a: {} }),
  ],
  [
    { ...object({ a: { type: 'string' } }), allOf: [object({ a: { type: 'number' } })], required: ['a'] },
    { ...object({ a: { type: 'string' } }), required: ['a'] },
  ],
])('%j is told as %j', (schema, told) => {
  expect(expressibleSchema(schema)).toEqual(told);
});
