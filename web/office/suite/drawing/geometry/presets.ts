/*
 * Turns the rows of a text table into preset records that can draw themselves at any size. The
 * table is indexed by name when the module loads, but a row is parsed only when getPreset is first
 * asked for it, and the record is then kept. A record's functions all go through guidesFor, which
 * works out the named guides for a size and a set of adjustments; paths, text and sites then look
 * their operands up in these and scale them back to the shape's size.
 */
import { PRESET_ADJUST } from '../../package/preset-adjust.ts';
import { evaluate, type GuideFormula, type Guides, shapeGuides, valueOf } from './guides.ts';
import { handleOf } from './handles.ts';
import { pathData } from './path-data.ts';
import { labelOf } from './preset-labels.ts';
import { PRESET_TABLE } from './preset-table.ts';
import type { Adjustments, PathCommand, PathFill, PresetRecord, SubPath } from './types.ts';

/** Guides count in the standard's small units, which some of their formulas rely on. */
const UNIT = 12_700;
/**
 * Divides angle guides into degrees, which pathData and the connection sites count in: 5,400,000
 * becomes 90.
 */
const ANGLE = 60_000;

/**
 * How many operands follow each letter. A takes two radii, a start and a sweep, not the seven
 * values of an SVG arc.
 */
const COORDINATES: Record<string, number> = { M: 2, L: 2, C: 6, Q: 4, A: 4, Z: 0 };

interface PresetPath {
  w: number;
  h: number;
  fill: PathFill;
  stroke: boolean;
  commands: { letter: string; operands: string[] }[];
}

/**
 * Reads width, height, fill and stroke, and then the commands, all parted by single spaces. A
 * letter that is not in COORDINATES takes no operands, so the loop still moves on by one word and
 * ends.
 */
function parsePath(text: string): PresetPath {
  const [w, h, fill, stroke, ...words] = text.split(' ');
  const commands: PresetPath['commands'] = [];
  for (let at = 0; at < words.length;) {
    const letter = words[at] ?? '';
    const count = COORDINATES[letter] ?? 0;
    commands.push({ letter, operands: words.slice(at + 1, at + 1 + count) });
    at += count + 1;
  }
  return {
    w: Number(w) || 0,
    h: Number(h) || 0,
    fill: fill === '-' ? 'norm' : (fill as PathFill),
    stroke: stroke !== 'false',
    commands,
  };
}

/** The figures of a preset, from its guides worked out for a size. */
function drawPaths(paths: readonly PresetPath[], guides: Guides, w: number, h: number): SubPath[] {
  return paths.map((path) => {
    // A path with an extent of its own counts in that; all others in the shape's units.
    const [sx, sy] = [path.w ? w / path.w : 1 / UNIT, path.h ? h / path.h : 1 / UNIT];
    // Operands are guide names or plain numbers, and are looked up anew for each size, while the
    // parsed path stays unchanged.
    const commands = path.commands.map(({ letter, operands }) => {
      const values = operands.map((operand) => valueOf(guides, operand));
      if (letter !== 'A') return [letter, ...values] as PathCommand;
      const [wR = 0, hR = 0, start = 0, sweep = 0] = values;
      return ['A', wR, hR, start / ANGLE, sweep / ANGLE] as PathCommand;
    });
    const d = pathData(commands, sx, sy);
    return { d, fill: path.fill, stroke: path.stroke, ...(!d.endsWith('Z') && { open: true }) };
  });
}

/**
 * Splitting an empty text would give one empty entry, so that case is answered with an empty list.
 */
const list = (text: string) => (text ? text.split(',') : []);

function recordOf(row: string): PresetRecord {
  const [name = '', guideText = '', handleText = '', siteText = '', rect = '', pathText = ''] = row.split('|');
  const formulas = list(guideText).map((guide) => guide.split(' ') as unknown as GuideFormula);
  const adj: Adjustments = Object.fromEntries(PRESET_ADJUST[name] ?? []);
  // A drawing asks for paths, text and handles at one size in turn.
  let last: { key: string; guides: Guides } | null = null;

  // Keeps only the latest result, which is enough while one size is asked for repeatedly. Callers
  // get the kept map itself, so they must only read it.
  function guidesFor(w: number, h: number, adjustments: Adjustments): Guides {
    const key = `${w} ${h} ${Object.values(adjustments).join(' ')}`;
    if (last?.key === key) return last.guides;
    const guides = shapeGuides(w * UNIT, h * UNIT);
    // Adjustments go in before evaluate runs, because the formulas read them by name; the shape's
    // own values override the defaults.
    for (const [adjust, value] of Object.entries({ ...adj, ...adjustments })) guides.set(adjust, value);
    last = { key, guides: evaluate(guides, formulas) };
    return last.guides;
  }

  let paths: PresetPath[] | undefined;
  const length = (guides: Guides, operand: string | undefined) => valueOf(guides, operand) / UNIT;
  return {
    name,
    label: labelOf(name),
    adj,
    isLine: /^(?:line|lineInv|.*Connector\d)$/.test(name),
    fn: (w, h, adjustments) => {
      // Paths are parsed at the first drawing and reused after that, since they do not depend on
      // size or adjustments.
      paths ??= list(pathText).map(parsePath);
      return drawPaths(paths, guidesFor(w, h, adjustments), w, h);
    },
    text: (w, h, adjustments) => {
      const guides = guidesFor(w, h, adjustments);
      // A rectangle given as "-" stands for the whole box.
      const [left, top, right, bottom] = rect.startsWith('-') ? ['l', 't', 'r', 'b'] : rect.split(' ');
      return [length(guides, left), length(guides, top), length(guides, right), length(guides, bottom)];
    },
    sites: (w, h, adjustments) => {
      const guides = guidesFor(w, h, adjustments);
      return list(siteText).map((site) => {
        const [angle, x, y] = site.split(' ');
        return { x: length(guides, x), y: length(guides, y), angle: valueOf(guides, angle) / ANGLE };
      });
    },
    handles: list(handleText).map((handle) => handleOf(handle, adj, guidesFor, UNIT)),
  };
}

const rows = new Map(
  PRESET_TABLE.trim()
    .split('\n')
    .map((row) => [row.slice(0, row.indexOf('|')), row]),
);
const records = new Map<string, PresetRecord>();

export const PRESET_NAMES: readonly string[] = [...rows.keys()];

export function hasPreset(name: string): boolean {
  return rows.has(name);
}

/** The named shape; a rectangle for a name that nobody knows. */
export function getPreset(name: string): PresetRecord {
  // Unknown names share the one record of rect, so they add no entries to the cache. The same
  // record goes to every caller, so its adj must not be changed in place.
  const known = rows.has(name) ? name : 'rect';
  let record = records.get(known);
  if (!record) {
    record = recordOf(rows.get(known) ?? '');
    records.set(known, record);
  }
  return record;
}
