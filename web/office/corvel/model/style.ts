/** How cells look. Records are never changed, so equal ones can be shared and compared. */

export interface Color {
  /** "#" and six digits. */
  readonly rgb?: string;
  /** A colour of the theme, lightened or darkened by `tint` from -1 to 1. */
  readonly theme?: number;
  readonly tint?: number;
  /** A colour of the workbook's palette; 64 and 65 are the system's text and background. */
  readonly indexed?: number;
  readonly auto?: true;
}

export interface Font {
  readonly name?: string;
  /** Points. */
  readonly sz?: number;
  readonly b?: boolean;
  readonly i?: boolean;
  readonly strike?: boolean;
  readonly u?: 'single' | 'double' | 'singleAccounting' | 'doubleAccounting';
  readonly va?: 'superscript' | 'subscript';
  readonly color?: Color;
  /** The name follows the theme. */
  readonly scheme?: 'major' | 'minor';
  readonly family?: number;
  readonly charset?: number;
}

export type Fill =
  | { readonly pattern: string; readonly fg?: Color; readonly bg?: Color }
  | {
      readonly gradient: 'linear' | 'path';
      readonly degree?: number;
      /** Where a path's last colour lies, as shares of the cell. */
      readonly box?: { readonly l: number; readonly t: number; readonly r: number; readonly b: number };
      readonly stops: readonly { readonly at: number; readonly color: Color }[];
    };

/** A line's style is a name of the file format, as "thin" or "mediumDashed". */
export interface Edge {
  readonly style: string;
  readonly color?: Color;
}

export interface Border {
  readonly left?: Edge;
  readonly right?: Edge;
  readonly top?: Edge;
  readonly bottom?: Edge;
  readonly diagonal?: Edge;
  readonly diagonalUp?: boolean;
  readonly diagonalDown?: boolean;
}

export interface Alignment {
  readonly h?: 'general' | 'left' | 'center' | 'right' | 'fill' | 'justify' | 'centerContinuous' | 'distributed';
  readonly v?: 'top' | 'center' | 'bottom' | 'justify' | 'distributed';
  readonly wrap?: boolean;
  readonly shrink?: boolean;
  readonly indent?: number;
  /** Degrees from -90 to 90, up being positive; 255 sets the letters one below the other. */
  readonly rotation?: number;
  /** 1 is from left to right, 2 from right to left. */
  readonly reading?: number;
}

export interface Style {
  readonly font: Font;
  readonly fill: Fill;
  readonly border: Border;
  /** The number format's code. */
  readonly code: string;
  readonly align: Alignment;
  readonly locked: boolean;
  /** The formula does not show while the sheet is protected. */
  readonly hidden: boolean;
  /** What looks like a number or a formula is text. */
  readonly quoted: boolean;
  /** The name of the cell style that it is based on, as "Normal". */
  readonly base: string;
}

/** Changes to a format. Undefined clears a field, and what is not named stays. */
export interface StyleChange {
  readonly font?: { readonly [K in keyof Font]?: Font[K] | undefined };
  readonly fill?: Fill;
  readonly border?: { readonly [K in keyof Border]?: Border[K] | undefined };
  readonly align?: { readonly [K in keyof Alignment]?: Alignment[K] | undefined };
  readonly code?: string;
  readonly locked?: boolean;
  readonly hidden?: boolean;
  readonly quoted?: boolean;
}

/** What a rule or a table lays over a cell's format. */
export interface Overlay {
  readonly font?: Font;
  readonly fill?: Fill;
  readonly border?: Border;
  readonly code?: string;
}

const NO_FILL: Fill = { pattern: 'none' };

export const PLAIN: Style = {
  font: { name: 'Calibri', sz: 11, family: 2, scheme: 'minor', color: { theme: 1 } },
  fill: NO_FILL,
  border: {},
  code: 'General',
  align: {},
  locked: true,
  hidden: false,
  quoted: false,
  base: 'Normal',
};

/** Only what is said, so that equal records have equal texts. */
function merged<T extends object>(old: T, change: { readonly [K in keyof T]?: T[K] | undefined } | undefined): T {
  if (!change) return old;
  const fields = Object.entries({ ...old, ...change }).filter(([, value]) => value !== undefined && value !== false);
  return Object.fromEntries(fields) as T;
}

export function changedStyle(style: Style, change: StyleChange): Style {
  return {
    ...style,
    ...change,
    font: merged(style.font, change.font),
    border: merged(style.border, change.border),
    align: merged(style.align, change.align),
    fill: change.fill ?? style.fill,
  };
}

/** Equal for equal records, whatever the order of their fields. */
export function keyOf(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    typeof part === 'object' && part !== null && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
}

export interface NamedStyle {
  readonly name: string;
  readonly style: Style;
}

/** The formats of a workbook's cells. Numbers once given stay good, so formats are only added. */
export class StyleTable {
  private readonly styles: Style[];
  private readonly numbers = new Map<string, number>();
  /** How many the file has. Those after them are to be written. */
  readonly stored: number;
  /** The styles that cells can be based on. */
  readonly named: readonly NamedStyle[];

  constructor(styles: readonly Style[] = [PLAIN], { stored = 0, named = [] as readonly NamedStyle[] } = {}) {
    this.styles = styles.length > 0 ? [...styles] : [PLAIN];
    this.stored = stored;
    this.named = named.length > 0 ? named : [{ name: PLAIN.base, style: PLAIN }];
    for (const [i, style] of this.styles.entries()) {
      const key = keyOf(style);
      if (!this.numbers.has(key)) this.numbers.set(key, i);
    }
  }

  get all(): readonly Style[] {
    return this.styles;
  }

  get(number: number | undefined): Style {
    return this.styles[number ?? 0] ?? this.styles[0] ?? PLAIN;
  }

  numberOf(style: Style): number {
    const key = keyOf(style);
    const known = this.numbers.get(key);
    if (known !== undefined) return known;
    this.numbers.set(key, this.styles.length);
    return this.styles.push(style) - 1;
  }

  /** The number of a format with changes. */
  changed(number: number | undefined, change: StyleChange): number {
    return this.numberOf(changedStyle(this.get(number), change));
  }
}
