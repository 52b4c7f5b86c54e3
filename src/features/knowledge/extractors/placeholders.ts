import type { JsonObject } from '../../../common/json.ts';

/** Fills the first `{name}` of each given name, and leaves other braces alone. What is put in is not searched again. */
export function fillOnce(template: string, values: Record<string, string>): string {
  const unused = new Set(Object.keys(values));
  return template.replace(/\{(\w+)\}/g, (slot, name: string) => (unused.delete(name) ? (values[name] ?? '') : slot));
}

/** Fills every `{name}`; one without a value becomes nothing. */
export function fillAll(template: string, values: Record<string, string>): string {
  return template.replace(/\{(\w+)\}/g, (_, name: string) => (Object.hasOwn(values, name) ? (values[name] ?? '') : ''));
}

/** The arguments of a tool with `fill` applied to those that are texts. */
export function fillArguments(template: JsonObject, fill: (text: string) => string): JsonObject {
  const filled = Object.entries(template).map(([name, value]) => [
    name,
    typeof value === 'string' ? fill(value) : value,
  ]);
  return Object.fromEntries(filled);
}
