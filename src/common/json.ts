export type JsonObject = Record<string, unknown>;

/** `T` with every member optional at every depth; lists stay whole, as they do in a merge. */
export type DeepPartial<T> = T extends readonly unknown[]
  ? T
  : T extends object
    ? { [K in keyof T]?: DeepPartial<T[K]> }
    : T;

/** Anything whose members can be read by name: an object that is not a list. */
export function isRecord(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A record that is nothing but its members, so not a date, a map, an error or a byte array. */
export function isPlainObject(value: unknown): value is JsonObject {
  return Object.prototype.toString.call(value) === '[object Object]';
}

export function isStringList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}

/** A text that holds more than white space. */
export function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

export function isOneOf<const T>(choices: readonly T[], value: unknown): value is T {
  return choices.some((choice) => choice === value);
}

/** The value when it is a record, else an empty one: outside data can then be read without a test at each step. */
export function asRecord(value: unknown): JsonObject {
  return isRecord(value) ? value : {};
}

/** A scalar as text; anything else, null and undefined included, is the empty text. */
export function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : '';
}

/** As `asText`, without the white space around it. */
export function asTrimmed(value: unknown): string {
  return asText(value).trim();
}

/** The value when it is a list, else an empty one. */
export function asList(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The items of a list as texts, without the empty ones. */
export function asTexts(value: unknown): string[] {
  return asList(value).map(asText).filter(Boolean);
}

/** The items of a list that are texts already; unlike `asTexts`, it converts nothing and keeps the empty ones. */
export function stringsIn(value: unknown): string[] {
  return asList(value).filter((item) => typeof item === 'string');
}

/** A finite number, or a text that holds one; anything else is 0. */
export function asNumber(value: unknown): number {
  const number = typeof value === 'number' ? value : Number(asText(value));
  return Number.isFinite(number) ? number : 0;
}

/** The parsed value, or undefined when the text is not JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // JSON has no undefined, so the result alone tells the caller that parsing failed.
    return undefined;
  }
}

/** One line of a JSON-lines stream or file. */
export function jsonLine(value: unknown): string {
  return `${JSON.stringify(value)}\n`;
}

/** Names through which an assignment could reach a prototype. */
export function isUnsafeKey(key: string): boolean {
  return key === '__proto__' || key === 'constructor' || key === 'prototype';
}

/**
 * Overlays `base` with `override`. Objects merge member by member; lists, scalars and a nested null replace.
 * Neither input changes, but the result shares with them whatever was not merged.
 */
export function deepMerge(base: JsonObject, override: JsonObject): JsonObject;
export function deepMerge(base: unknown, override: unknown): unknown;
export function deepMerge(base: unknown, override: unknown): unknown {
  if (!isPlainObject(base) || !isPlainObject(override)) return override ?? base;
  const merged = { ...base };
  for (const [key, value] of Object.entries(override)) {
    if (value === undefined || isUnsafeKey(key)) continue;
    merged[key] = isPlainObject(value) ? deepMerge(base[key], value) : value;
  }
  return merged;
}

/** Makes a tree of objects and lists read-only at run time. */
export function deepFreeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
