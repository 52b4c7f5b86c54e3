// Servers describe their tools with all of JSON Schema, and models are told of a part of it. What is left out here only
// widens the description: the server still checks what it is sent.

import type { ToolParameters } from '../../agent/tools/parameters.ts';
import { asList, asRecord, asText, isRecord, isStringList, type JsonObject } from '../../common/json.ts';
import { sanitizeFunctionParameters } from '../../platform/llm/providers/tool-schema.ts';

/** Each node counts several times on its way to a provider, where a limit applies to the whole. */
const MAX_NODES = 1000;
const MAX_DEPTH = 30;

const DROPPED = new Set(
  '$ref $dynamicRef $schema $id $anchor $dynamicAnchor $defs definitions if then else patternProperties'.split(' '),
);
const ONE_SCHEMA = new Set(['items', 'additionalProperties', 'not']);
/** What is left of a schema whose parts cannot be brought together. */
const PLAIN = new Set(['properties', 'required', 'description']);
const COMBINATIONS = new Set(['allOf', 'anyOf', 'oneOf']);

/** The schema with its local references put in place, and without what cannot be expressed. */
export function expressibleSchema(schema: unknown): ToolParameters {
  const whole = new Expander(schema).expand(schema, []);
  const { type = 'object', enum: _enum, const: _const, ...root } = asRecord(whole);
  const plain = Object.entries(root).filter(([name]) => PLAIN.has(name));
  const candidates = [type].flat().includes('object') ? [root, Object.fromEntries(plain)] : [];
  return { properties: {}, ...candidates.find(canBeTold), type: 'object' };
}

function canBeTold(schema: JsonObject): boolean {
  try {
    sanitizeFunctionParameters(schema);
    return true;
  } catch {
    // The next, simpler form may do.
    return false;
  }
}

class Expander {
  readonly #root: unknown;
  #nodes = 0;

  constructor(root: unknown) {
    this.#root = root;
  }

  /** `within` holds the references that led here: one that leads back to itself allows anything. */
  expand(node: unknown, within: readonly string[], depth = 0): unknown {
    if (typeof node === 'boolean') return node;
    if (!isRecord(node) || ++this.#nodes > MAX_NODES || depth > MAX_DEPTH) return {};
    const reference = asText(node.$ref);
    if (!reference) return this.#members(node, within, depth);
    if (within.includes(reference)) return {};
    const target = this.expand(this.#find(reference), [...within, reference], depth + 1);
    return { ...asRecord(target), ...this.#members(node, within, depth) };
  }

  #members(node: JsonObject, within: readonly string[], depth: number): JsonObject {
    const expand = (child: unknown) => this.expand(child, within, depth + 1);
    const members = Object.entries(node).flatMap(([name, value]): [string, unknown][] => {
      if (DROPPED.has(name)) return [];
      if (name === 'properties') {
        return [
          [name, Object.fromEntries(Object.entries(asRecord(value)).map(([key, child]) => [key, expand(child)]))],
        ];
      }
      // An older draft has a switch here, where all others want the limit.
      if (name.startsWith('exclusive') && typeof value === 'boolean') return [];
      if (name === 'required') return isStringList(value) ? [[name, value]] : [];
      if (ONE_SCHEMA.has(name)) return isRecord(value) || typeof value === 'boolean' ? [[name, expand(value)]] : [];
      if (name === 'enum' || COMBINATIONS.has(name)) {
        const items = asList(value);
        if (items.length === 0) return [];
        return [[name, name === 'enum' ? items : items.map(expand)]];
      }
      return [[name, value]];
    });
    const made: JsonObject = Object.fromEntries(members);
    // Models' servers insist on a description of the items, even if it says nothing.
    return made.type === 'array' && !isRecord(made.items) ? { ...made, items: {} } : made;
  }

  /** Follows a pointer such as "#/$defs/Place". */
  #find(reference: string): unknown {
    if (!reference.startsWith('#')) return undefined;
    const steps = reference.slice(1).split('/').slice(1);
    return steps.reduce<unknown>((node, step) => {
      const name = decoded(step).replaceAll('~1', '/').replaceAll('~0', '~');
      if (Array.isArray(node)) return node[Number(name)];
      return isRecord(node) && Object.hasOwn(node, name) ? node[name] : undefined;
    }, this.#root);
  }
}

function decoded(step: string): string {
  try {
    return decodeURIComponent(step);
  } catch {
    // A name with a bare percent sign was not encoded in the first place.
    return step;
  }
}
