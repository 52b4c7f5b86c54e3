import type { Item, Paragraph } from './blocks.ts';
import type { Doc, ListLevel, Style, TablePartStyle } from './document.ts';
import type { ParaProps, RunProps, TabStop } from './props.ts';

/**
 * What settings come to once defaults, styles and lists have had their say. Records are shared wherever the same sources
 * meet, so that thousands of paragraphs cost a few merges, and equal looks are told by identity.
 */

/** Set in two styles at once, these take each other back. */
const TOGGLES = [
  'b',
  'i',
  'caps',
  'smallCaps',
  'strike',
  'dstrike',
  'hidden',
  'outline',
  'shadow',
  'emboss',
  'imprint',
] as const;

/** What a table's style adds to the text in one of its cells. */
export interface CellText {
  pPr?: ParaProps;
  rPr?: RunProps;
}

function mergeTabs(under: readonly TabStop[] = [], over: readonly TabStop[] = []): TabStop[] {
  const stops = new Map([...under, ...over].map((stop) => [Math.round(stop.at * 20), stop]));
  return Array.from(stops.values()).sort((a, b) => a.at - b.at);
}

/** One layer of paragraph settings on another. */
function overParagraph(under: ParaProps, over: ParaProps): ParaProps {
  const merged: ParaProps = { ...under, ...over };
  if (under.sp && over.sp) {
    merged.sp = { ...under.sp, ...over.sp };
    // Points set here count for more than lines set further away.
    if (over.sp.before !== undefined && over.sp.beforeLines === undefined) delete merged.sp.beforeLines;
    if (over.sp.after !== undefined && over.sp.afterLines === undefined) delete merged.sp.afterLines;
  }
  if (under.ind && over.ind) {
    merged.ind = { ...under.ind, ...over.ind };
    for (const side of ['left', 'right', 'first'] as const) {
      if (over.ind[side] !== undefined && over.ind[`${side}Chars`] === undefined) delete merged.ind[`${side}Chars`];
    }
  }
  if (under.borders && over.borders) merged.borders = { ...under.borders, ...over.borders };
  if (under.num && over.num) merged.num = { ...under.num, ...over.num };
  if (under.tabs && over.tabs) merged.tabs = mergeTabs(under.tabs, over.tabs);
  return merged;
}

const overRun = (under: RunProps, over: RunProps): RunProps => ({ ...under, ...over });

/** Remembers what was made of two records. */
function pairs<A extends object, B extends object, Made>(make: (a: A, b: B) => Made): (a: A, b: B) => Made {
  const made = new WeakMap<A, WeakMap<B, Made>>();
  return (a, b) => {
    let known = made.get(a);
    if (!known) {
      known = new WeakMap();
      made.set(a, known);
    }
    let result = known.get(b);
    if (result === undefined) {
      result = make(a, b);
      known.set(b, result);
    }
    return result;
  };
}

export interface StyleLook {
  pPr: ParaProps;
  rPr: RunProps;
}

const NO_CELL: CellText = Object.freeze({});
const UNSET = Object.freeze({});

export class Cascade {
  readonly doc: Pick<Doc, 'styles' | 'lists'>;
  private readonly cells = new WeakMap<CellText, Map<string, StyleLook>>();
  private readonly characters = new Map<string, RunProps>();

  constructor(doc: Pick<Doc, 'styles' | 'lists'>) {
    this.doc = doc;
  }

  /** The style that paragraphs without one have. */
  get normal(): string {
    const { byId } = this.doc.styles;
    const marked = Object.values(byId).find(({ type, isDefault }) => type === 'paragraph' && isDefault);
    return marked?.id ?? 'Normal';
  }

  /** The style and those that it is based on, the most general first. */
  chain(id: string | undefined): Style[] {
    const found: Style[] = [];
    for (let style = this.doc.styles.byId[id ?? '']; style && !found.includes(style);) {
      found.unshift(style);
      style = this.doc.styles.byId[style.basedOn ?? ''];
    }
    return found;
  }

  /** What a paragraph style comes to, also within a table that has a style of its own. */
  style(id: string | undefined, cell: CellText = NO_CELL): StyleLook {
    const known = this.cells.get(cell) ?? new Map<string, StyleLook>();
    this.cells.set(cell, known);
    const key = id ?? '';
    let look = known.get(key);
    if (!look) {
      look = this.makeStyle(id, cell);
      known.set(key, look);
    }
    return look;
  }

  private makeStyle(id: string | undefined, { pPr = UNSET, rPr = UNSET }: CellText): StyleLook {
    const { defaults, byId } = this.doc.styles;
    const base = { pPr: overParagraph(defaults.pPr, pPr), rPr: overRun(defaults.rPr, rPr) };
    return this.chain(byId[id ?? ''] ? id : this.normal).reduce(
      (look, style) => ({
        pPr: overParagraph(this.withList(look.pPr, style.pPr), style.pPr),
        rPr: overRun(look.rPr, style.rPr),
      }),
      base,
    );
  }

  /** A list's own indents lie under what is set beside it. */
  private withList(under: ParaProps, { num }: ParaProps): ParaProps {
    if (!num) return under;
    const merged = { ...under.num, ...num };
    const level = this.level(merged.id, merged.level ?? 0);
    // A paragraph taken out of its list loses the list's indents as well.
    if (!level) return under;
    return overParagraph(under, level.pPr);
  }

  level(id: string | undefined, at: number): ListLevel | undefined {
    const use = this.doc.lists.nums[id ?? ''];
    if (!use || id === '0') return undefined;
    const own = use.overrides[at]?.level;
    return own ?? this.levelsOf(use.template)[at];
  }

  private levelsOf(id: string): readonly (ListLevel | undefined)[] {
    const template = this.doc.lists.templates[id];
    if (!template?.styleLink || template.levels.length > 0) return template?.levels ?? [];
    const linked = Object.values(this.doc.lists.templates).find(({ style }) => style === template.styleLink);
    return linked?.levels ?? [];
  }

  private readonly mergedParagraph = pairs((look: ParaProps, own: ParaProps) =>
    overParagraph(this.withList(look, own), own),
  );

  /** All that is set for a paragraph. Its `rPr` is that of its mark alone. */
  paragraph({ pPr }: Pick<Paragraph, 'pPr'>, cell?: CellText): ParaProps {
    return this.mergedParagraph(this.style(pPr.style, cell).pPr, pPr);
  }

  private readonly mergedRun = pairs((look: RunProps, own: RunProps) => {
    if (own.style === undefined) return overRun(look, own);
    const character = this.character(own.style);
    const styled: RunProps = overRun(look, character);
    for (const key of TOGGLES) if (character[key] && look[key]) styled[key] = false;
    return overRun(styled, own);
  });

  private character(id: string): RunProps {
    let props = this.characters.get(id);
    if (!props) {
      props = this.chain(id).reduce<RunProps>((under, { rPr }) => overRun(under, rPr), UNSET);
      this.characters.set(id, props);
    }
    return props;
  }

  /** All that is set for an item of a paragraph. */
  run({ pPr }: Pick<Paragraph, 'pPr'>, { rPr }: Pick<Item, 'rPr'>, cell?: CellText): RunProps {
    return this.mergedRun(this.style(pPr.style, cell).rPr, rPr);
  }

  /** The look of the paragraph's mark, and of what is typed into an empty one. */
  mark({ pPr }: Pick<Paragraph, 'pPr'>, cell?: CellText): RunProps {
    return this.mergedRun(this.style(pPr.style, cell).rPr, pPr.rPr ?? UNSET);
  }

  /** The table styles from the most general to the one named. */
  table(
    id: string | undefined,
  ): { whole: TablePartStyle; parts: NonNullable<Style['table']>['parts']; text: CellText }[] {
    return this.chain(id).flatMap(({ table, pPr, rPr }) =>
      table ? [{ whole: table, parts: table.parts, text: { pPr, rPr } }] : [],
    );
  }
}

const cascades = new WeakMap<object, WeakMap<object, Cascade>>();

/** The cascade of a document, the same one for as long as its styles and lists stay the same. */
export function cascadeOf({ styles, lists }: Pick<Doc, 'styles' | 'lists'>): Cascade {
  const known = cascades.get(styles) ?? new WeakMap<object, Cascade>();
  cascades.set(styles, known);
  const cascade = known.get(lists) ?? new Cascade({ styles, lists });
  known.set(lists, cascade);
  return cascade;
}
