/*
 * Pins down how sanitizeFunctionParameters folds root combinations into one object schema, and
 * which schemas it refuses. One full example checks the whole result, a table then compares only
 * the resulting properties, and a second table checks the error text for the place, the reason and
 * the tool.
 */
import { expect, test } from 'vitest';
import { sanitizeFunctionParameters } from './tool-schema.ts';

const having = (x: unknown, rest = {}) => ({ properties: { x }, ...rest });
/**
 * Each level wraps one more `items`, so nested(64) ends at depth 64, which is still allowed, and
 * nested(65) goes one past it.
 */
const nested = (levels: number): object => (levels === 0 ? {} : { items: nested(levels - 1) });

test('folds a choice of actions into one object and leaves the original alone', () => {
  const schema = {
    description: 'Files.',
    not: { required: ['never'] },
    oneOf: [
      { properties: { action: { const: 'read' } }, required: ['action', 'id'], description: 'Reads.' },
      {
        properties: { action: { enum: ['write', 'read'] }, text: { type: 'string' } },
        required: ['text', 'id', 'action'],
      },
    ],
  };
  const before = structuredClone(schema);
  // `id` is required by both branches and so stays required. `text` is named by the second alone;
  // the first leaves it open, which makes its united schema `{}`.
  expect(sanitizeFunctionParameters(schema)).toEqual({
    type: 'object',
    properties: { action: { enum: ['read', 'write'] }, id: {}, text: {} },
    required: ['action', 'id'],
    description: expect.stringMatching(/^Files\.\n.*oneOf.*\[\["action","id"\],\["text","id","action"\]\]\nReads\.$/),
  });
  expect(schema).toEqual(before);
});

test.each([
  [undefined, {}],
  [
    { allOf: [having({ enum: [1, 2], title: 'A' }), having({ enum: [2, 3], title: 'B' })] },
    { x: { enum: [2], title: 'A' } },
  ],
  [
    having({ type: 'string' }, { anyOf: [having({ const: 'a' }), having({ const: 'b' })] }),
    { x: { type: 'string', enum: ['a', 'b'] } },
  ],
  [
    { anyOf: [having({ type: 'string' }), { additionalProperties: false }] },
    { x: { anyOf: [{ type: 'string' }, false] } },
  ],
  [{ allOf: [having({ type: 'string' }), { additionalProperties: false }] }, { x: false }],
  [having({ default: { $ref: 'only data' } }), { x: { default: { $ref: 'only data' } } }],
  [{ required: ['__proto__'] }, JSON.parse('{"__proto__":{}}')],
  [nested(64), {}],
])('projects the properties of schema %#', (schema, properties) => {
  // Comparing the JSON text also checks the order of members and shows an own `__proto__` key.
  expect(JSON.stringify(sanitizeFunctionParameters(schema).properties)).toBe(JSON.stringify(properties));
});

// The 2100 branches are counted once while checking and again while folding, which together passes
// the limit of 4096 visits.
test.each([
  [{ type: 'string' }, 'parameters). The root'],
  [{ anyOf: [{}, true] }, 'parameters/anyOf/1). The root'],
  [
    having({ items: { $ref: '#' } }),
    'parameters/properties/x/items/$ref). The schema uses the unsupported keyword $ref',
  ],
  [{ const: {} }, 'unsupported keyword const'],
  [having({ enum: [] }), 'parameters/properties/x/enum). The schema is not a valid'],
  [{ allOf: [having({ type: 'string' }), having({ type: 'number' })] }, 'parameters/allOf/properties/x/type). Two of'],
  [nested(65), 'too deep'],
  [{ anyOf: Array.from({ length: 2100 }, () => ({})) }, 'too large'],
])('refuses schema %#, naming the tool and the place', (schema, message) => {
  expect(() => sanitizeFunctionParameters(schema, { name: 'probe' })).toThrow(message);
  expect(() => sanitizeFunctionParameters(schema, { name: 'probe' })).toThrow('tool probe');
});
