type Characters<Text extends string, Found = never> = Text extends `${infer First}${infer Rest}`
  ? Characters<Rest, Found | First>
  : Found;

type Letter = Characters<'abcdefghijklmnopqrstuvwxyz'>;
type NameCharacter = Letter | Uppercase<Letter> | Characters<'0123456789_'>;

/** The name that `Text` opens with, when a closing brace follows it at once. */
type LeadingName<Text extends string, Name extends string = ''> = Text extends `${infer First}${infer Rest}`
  ? First extends NameCharacter
    ? LeadingName<Rest, `${Name}${First}`>
    : First extends '}'
      ? Exclude<Name, ''>
      : never
  : never;

/** The names of the `{placeholders}` in a text. Braces around anything else, such as JSON, are plain text. */
export type PlaceholderNames<Text, Found extends string = never> = Text extends `${string}{${infer Rest}`
  ? PlaceholderNames<Rest, Found | LeadingName<Rest>>
  : Found;

type PlaceholderValue = string | number | boolean | null | undefined;
export type PlaceholderValues = Readonly<Record<string, PlaceholderValue>>;

/** The arguments that follow a key: a value for each name, or nothing when there are no names. */
export type PlaceholderArguments<Names extends string> = [Names] extends [never]
  ? [vars?: PlaceholderValues]
  : [vars: Readonly<Record<Names, PlaceholderValue>>];

type TextWithAll<Names extends string> = (
  Names extends unknown ? (text: `${string}{${Names}}${string}`) => void : never
) extends (text: infer Text) => void
  ? Text & string
  : never;

/** Another language's version of a table of English texts: the same keys, each with all its placeholders. */
export type Translation<English> = { readonly [Key in keyof English]: TextWithAll<PlaceholderNames<English[Key]>> };

/** Replaces each `{name}` by its value; a name without one becomes empty. */
export function fillPlaceholders(text: string, vars: PlaceholderValues = {}): string {
  return text.replace(/\{(\w+)\}/g, (_, name: string) => (Object.hasOwn(vars, name) ? String(vars[name] ?? '') : ''));
}
