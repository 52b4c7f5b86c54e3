import { asRecord, isOneOf } from '../../../../common/json.ts';
import { isWholeNumber } from '../../../../common/numbers.ts';
import type { MessageKey, Translate } from '../../i18n/i18n.ts';

export type Test = (value: unknown) => boolean;

/** Says that the setting at a dotted key, when it is present, must pass a test; else the message is an issue. */
export type Rule = readonly [
  key: string,
  test: Test,
  message: MessageKey extends infer Key ? (Key extends `config.errors.${infer Name}` ? Name : never) : never,
  /** The message's `{key}`; by default the last name of the dotted key. */
  label?: string,
];

/** The value at a dotted key; undefined when anything on the way is missing or no object. */
export function valueAt(tree: unknown, key: string): unknown {
  return key.split('.').reduce((holder, name) => asRecord(holder)[name], tree);
}

export function fails(value: unknown, test: Test): boolean {
  return value !== undefined && !test(value);
}

export function ruleIssues(tree: unknown, rules: readonly Rule[], t: Translate): string[] {
  return rules
    .filter(([key, test]) => fails(valueAt(tree, key), test))
    .map(([key, , message, label]) =>
      t<MessageKey>(`config.errors.${message}`, { key: label ?? key.split('.').at(-1) }),
    );
}

export const isBoolean: Test = (value) => typeof value === 'boolean';
export const isString: Test = (value) => typeof value === 'string';
export const isHttpUrl: Test = (value) => typeof value === 'string' && /^https?:\/\//.test(value);

export function isPositive(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}

export function integerFrom(min: number, max = Infinity): Test {
  return (value) => isWholeNumber(value, min, max);
}

export function oneOf(...choices: readonly unknown[]): Test {
  return (value) => isOneOf(choices, value);
}

export function emptyOr(test: Test): Test {
  return (value) => value === '' || value === null || test(value);
}
