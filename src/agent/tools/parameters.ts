/**
 * Describes the JSON Schemas that tools declare for their arguments and derives from a literal
 * schema the TypeScript type of the values it accepts. `ArgsOf` picks a branch by keyword,
 * `ValueOf` turns a type name into a type, and `Members` calls back into `ArgsOf` for each
 * property, so nested schemas resolve recursively. The literal types must be kept, as `as const`
 * does.
 */
type TypeName = 'string' | 'integer' | 'number' | 'boolean' | 'array' | 'object' | 'null';

/** The part of JSON Schema that the argument checker enforces. Other keywords only inform the model. */
export interface Schema {
  readonly type?: TypeName | readonly TypeName[];
  readonly description?: string;
  readonly enum?: readonly unknown[];
  readonly const?: unknown;
  readonly maxLength?: number;
  readonly items?: Schema;
  readonly properties?: Readonly<Record<string, Schema>>;
  readonly required?: readonly string[];
  readonly additionalProperties?: boolean | Schema;
  readonly allOf?: readonly Schema[];
  readonly anyOf?: readonly Schema[];
  readonly oneOf?: readonly Schema[];
  readonly not?: Schema;
  /**
   * Lets a schema carry keywords not listed above without a type error.
   */
  readonly [keyword: string]: unknown;
}

export interface ToolParameters extends Schema {
  readonly type: 'object';
}

/** The type of the values that pass a literal schema. */
export type ArgsOf<S> = S extends { enum: readonly (infer Choice)[] }
  ? Choice
  : S extends { const: infer Value }
    ? Value
    : S extends { type: infer Type }
      ? ValueOf<Type extends readonly (infer Name)[] ? Name : Type, S>
      : S extends { anyOf: readonly (infer Option)[] } | { oneOf: readonly (infer Option)[] }
        ? ArgsOf<Option>
        : unknown;

interface Primitives {
  string: string;
  integer: number;
  number: number;
  boolean: boolean;
  null: null;
}

/**
 * Distributes over a union of names, so `['string', 'null']` gives `string | null`. An object
 * without `properties` becomes a record.
 */
type ValueOf<Name, S> = Name extends keyof Primitives
  ? Primitives[Name]
  : Name extends 'array'
    ? (S extends { items: infer Item } ? ArgsOf<Item> : unknown)[]
    : S extends { properties: infer Properties }
      ? Members<Properties, S extends { required: readonly (infer Key)[] } ? Key : never>
      : Record<string, S extends { additionalProperties: infer Rest extends object } ? ArgsOf<Rest> : unknown>;

/**
 * Keys in `required` stay mandatory and the rest become optional: `required: ['words']` gives a
 * mandatory `words` beside an optional `action`.
 */
type Members<Properties, Mandatory> = Flat<
  { -readonly [Key in keyof Properties as Extract<Key, Mandatory>]: ArgsOf<Properties[Key]> } & {
    -readonly [Key in keyof Properties as Exclude<Key, Mandatory>]?: ArgsOf<Properties[Key]>;
  }
>;

/**
 * Merges the intersection into one plain object type.
 */
type Flat<T> = { [Key in keyof T]: T[Key] };

/** A file-system path. Spread it to add a description. */
export const PATH_PARAMETER = { type: 'string', maxLength: 4096 } as const;
export const URL_PARAMETER = { type: 'string', maxLength: 8192 } as const;
