import type { Config } from '../../../src/common/config.ts';

type Leaf = string | number | boolean | null | undefined | readonly unknown[];
type PathIn<T> = {
  [Key in keyof T & string]: NonNullable<T[Key]> extends Leaf ? Key : `${Key}.${PathIn<NonNullable<T[Key]>>}`;
}[keyof T & string];

/** The dotted names of single settings. One that the configuration doesn't have does not compile. */
export type SettingKey = PathIn<
  Pick<
    Config,
    'agent' | 'asr' | 'fetch' | 'logging' | 'memory' | 'security' | 'session' | 'ui' | 'web' | 'webSearch'
  > & {
    llm: Pick<Config['llm'], 'defaultModel' | 'fallback'>;
    mcp: Pick<Config['mcp'], 'enabled' | 'timeoutMs'>;
    skills: Config['skills'];
  }
>;

interface Setting<Type extends string> {
  key: SettingKey;
  type: Type;
  /** What shows while the server gives no value. */
  def?: string | boolean;
  /** It takes a row of its own. */
  wide?: true;
}

/** A stored value and its label, which is the name of a text or stands as it is. */
export type Choice = readonly [value: string, label: string];

export type Field =
  | Setting<'bool' | 'lines' | 'tags' | 'secret' | 'asrPick'>
  /** With `folder`, the text is the path of one. */
  | (Setting<'text'> & { folder?: true })
  | (Setting<'select'> & { options: readonly Choice[] })
  | (Setting<'number'> & { min?: number; max?: number; step?: number })
  | (Setting<'modelPick'> & { test?: true })
  | { key: 'secAccess' | 'secEngine'; type: 'static'; text?: string; wide?: true }
  | { key: 'secEvents'; type: 'events'; wide?: true }
  /** Begins a group: the fields up to the next one. */
  | { type: 'group'; id: string; label: string; collapsed?: true };

export interface Section {
  id: string;
  icon: string;
  hint?: string;
  fields: readonly Field[];
}

export interface FieldGroup {
  id: string;
  label: string;
  folded: boolean;
  fields: Exclude<Field, { type: 'group' }>[];
}

/** Fields before the first group belong to one without a heading. */
export function fieldGroups({ id }: Pick<Section, 'id'>, fields: readonly Field[]): FieldGroup[] {
  const groups: FieldGroup[] = [];
  for (const field of fields) {
    if (field.type === 'group') {
      groups.push({ id: field.id, label: field.label, folded: field.collapsed === true, fields: [] });
      continue;
    }
    if (groups.length === 0) groups.push({ id, label: '', folded: false, fields: [] });
    groups.at(-1)?.fields.push(field);
  }
  return groups;
}
