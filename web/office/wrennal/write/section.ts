/*
 * Writes the properties of a section by comparing it with the one it was read from and replacing
 * the child elements whose values differ. `SETTINGS` ties keys of the model to elements;
 * `sectionXml` walks through it, adds the references to headers and footers, and merges the result
 * into the old element, so that children it does not own stay.
 */
import { equal } from '../../suite/core/data.ts';
import { kid } from '../../suite/drawing/read/elements.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { attributes, merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { parse } from '../../suite/package/source-text.ts';
import { raw } from '../../suite/package/standalone.ts';
import { basisPlaceOf, originalOf, originOf, textAt } from '../../suite/source/origins.ts';
import type { Section } from '../model/props.ts';
import { type PropsContext, twips } from './properties.ts';

export interface SectionContext extends PropsContext {
  /** The id of a relationship to an address, or to a part as "/word/header1.xml". */
  relate: (type: string, target: string, external?: boolean) => string;
}

type Attributes = Record<string, string | number | null | undefined>;

/**
 * `keys` decides whether the element is written at all: one differing key is enough to write it
 * with the values of all of them. `write` returns null if the element should go, and a null
 * attribute is left out. `content` is for elements whose children are rebuilt too.
 */
interface Setting {
  name: string;
  keys: readonly (keyof Section)[];
  write: (section: Section) => Attributes | null;
  content?: (section: Section) => string;
}

const value = (name: string, key: keyof Section): Setting => ({
  name,
  keys: [key],
  write: (section) => (section[key] === undefined ? null : { 'w:val': section[key] as string }),
});
const flag = (name: string, key: keyof Section): Setting => ({
  name,
  keys: [key],
  // An empty object still writes the element, as `<w:titlePg/>`; null removes it.
  write: (section) => (section[key] ? {} : null),
});

const SETTINGS: readonly Setting[] = [
  value('type', 'type'),
  {
    name: 'pgSz',
    keys: ['width', 'height', 'landscape'],
    write: ({ width, height, landscape }) => ({
      'w:w': twips(width),
      'w:h': twips(height),
      'w:orient': landscape ? 'landscape' : null,
    }),
  },
  {
    name: 'pgMar',
    keys: ['margin'],
    write: ({ margin }) =>
      Object.fromEntries(Object.entries(margin).map(([side, points]) => [`w:${side}`, twips(points)])),
  },
  {
    name: 'lnNumType',
    keys: ['lineNumbers'],
    write: ({ lineNumbers: lines }) =>
      lines
        ? {
            'w:countBy': lines.every,
            'w:start': lines.start,
            'w:restart': lines.restart,
            'w:distance': twips(lines.gap),
          }
        : null,
  },
  {
    name: 'pgNumType',
    keys: ['pageNumbers'],
    // `??` lets a start of 0 through, and turns undefined into the null that the later filter
    // drops.
    write: ({ pageNumbers }) =>
      pageNumbers ? { 'w:fmt': pageNumbers.format ?? null, 'w:start': pageNumbers.start ?? null } : null,
  },
  {
    name: 'cols',
    keys: ['columns'],
    write: ({ columns }) => ({
      'w:num': columns.count > 1 ? columns.count : null,
      'w:space': twips(columns.gap),
      'w:sep': columns.line ? 1 : null,
      'w:equalWidth': columns.widths ? 0 : null,
    }),
    // Equal columns give an empty string, not undefined. That makes `sectionXml` build the element
    // anew, so the old `w:col` children go when columns of unequal widths become equal.
    content: ({ columns }) =>
      (columns.widths ?? [])
        .map(({ width, gap }) => tag('w:col', { 'w:w': twips(width), 'w:space': twips(gap) }))
        .join(''),
  },
  {
    name: 'vAlign',
    keys: ['valign'],
    write: ({ valign }) => (valign ? { 'w:val': valign === 'justify' ? 'both' : valign } : null),
  },
  flag('titlePg', 'titlePage'),
  flag('bidi', 'rtl'),
  {
    name: 'docGrid',
    keys: ['grid'],
    write: ({ grid }) => (grid ? { 'w:type': grid.type, 'w:linePitch': twips(grid.pitch) } : null),
  },
];

/** A section's properties. Headers and footers are referred to by the part that holds them. */
export function sectionXml(section: Section, context: SectionContext): string {
  const origin = originOf(section);
  // An unedited section of this very text is copied as it stands.
  if (origin?.text === context.text) return textAt(origin);
  const place = basisPlaceOf(section);
  // A basis from another text is not built upon, since its relationship ids belong to another
  // part. `before` is then undefined, so whatever the section has set counts as changed and goes
  // into an empty element.
  const isHere = place?.text === context.text;
  const before = isHere ? originalOf(section) : undefined;
  const old = place && isHere ? context.carry(place) : `<w:sectPr xmlns:w="${NS.w}" xmlns:r="${NS.rel}"/>`;
  const root = parse(old);
  const owned: Record<string, string | string[]> = {};
  for (const { name, keys, write, content } of SETTINGS) {
    if (keys.every((key) => equal(before?.[key], section[key]))) continue;
    const child = kid(root, name);
    const written = write(section);
    const inner = content?.(section);
    // `tag` gets the attributes without nulls, whereas `attributes` gets them with nulls, because
    // the old element may still have an attribute that is now unset.
    const set = Object.fromEntries(Object.entries(written ?? {}).filter(([, own]) => own !== null)) as never;
    if (!written) owned[`{${NS.w}}${name}`] = [];
    else
      owned[`{${NS.w}}${name}`] =
        child && inner === undefined ? attributes(raw(child), written) : tag(`w:${name}`, set, inner);
  }
  for (const [name, key] of [
    ['header', 'headers'],
    ['footer', 'footers'],
  ] as const) {
    // One change rewrites the references of that kind together: `{ default: 'word/header1.xml' }`
    // becomes one element, related to "/word/header1.xml". Without a `before`, both kinds are
    // written.
    if (before && equal(before[key], section[key])) continue;
    owned[`{${NS.w}}${name}Reference`] = Object.entries(section[key]).map(([type, part]) =>
      tag(`w:${name}Reference`, { 'w:type': type, 'r:id': context.relate(name, `/${part}`) }),
    );
  }
  return merge(old, owned, 'w:CT_SectPr');
}
