import { colorOf } from '../../suite/drawing/read/colors.ts';
import { at, bool, kid, kids, num, path, rid } from '../../suite/drawing/read/elements.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { KeptXml } from '../model/deck.ts';

/** What the animations of a slide do, and when. Times are in milliseconds from the start of their step. */

/** A stretch of time that runs unevenly, several times, or there and back. */
export interface Clock {
  start: number;
  length: number;
  times: number;
  turnsBack: boolean;
  /** Shares of the stretch in which it gets faster and slower. */
  accel: number;
  decel: number;
}

export interface Target {
  /** The object's id; absent for the slide itself. */
  id?: string;
  /** Some of the object's paragraphs. */
  paragraphs?: readonly [from: number, to: number];
  /** The object without its text. */
  ground?: true;
  /** One letter or word of the text. */
  piece?: { by: PieceKind; at: number };
}

export type PieceKind = 'letter' | 'word';

/** What the animations of a slide need to know of it. */
export interface Scene {
  theme?: Theme;
  /** How many letters or words a text has. */
  piecesIn?: (target: Target, by: PieceKind) => number;
}

/** A value on the way, between 0 and 1; a text may be a formula. */
export interface Frame {
  at: number;
  value: string;
  formula?: string;
}

export type Change =
  | { t: 'values'; attribute: string; frames: readonly Frame[]; isDiscrete: boolean }
  | { t: 'reveal'; filter: string; hides: boolean }
  | { t: 'move'; path: string }
  | { t: 'turn'; from?: number; by: number }
  | {
      t: 'scale';
      from?: readonly [x: number, y: number];
      to?: readonly [x: number, y: number];
      by?: readonly [x: number, y: number];
    }
  | { t: 'color'; attribute: string; to: string; from?: string }
  | { t: 'media'; command: string }
  /** A sound of the slide's part, by its relationship. */
  | { t: 'sound'; id: string };

export interface Effect {
  target: Target;
  start: number;
  length: number;
  /** From the outermost to the effect's own. */
  clocks: readonly Clock[];
  /** Once it has ended, nothing of it is left. */
  passes: boolean;
  change: Change;
}

export interface Step {
  effects: readonly Effect[];
  /** When all is done; what repeats without an end counts once. */
  length: number;
  /** Begins by itself, after the step before it. */
  isAutomatic: boolean;
}

export interface Timeline {
  steps: readonly Step[];
  /** Steps that begin with a click on an object, by its id. */
  triggered: ReadonlyMap<string, readonly Step[]>;
  /** How films and sounds play, by their objects. */
  players: ReadonlyMap<string, Player>;
}

export interface Player {
  volume: number;
  isMuted: boolean;
  loops: boolean;
  startsWithSlide: boolean;
  /** The speaker's own voice, recorded with the slides. */
  isNarration: boolean;
}

const THOUSAND = 100_000;
const DEGREE = 60_000;
export const EMPTY: Timeline = { steps: [], triggered: new Map(), players: new Map() };

const time = (element: XmlElement | null, name: string, dflt: number): number => {
  const value = at(element, name);
  return value === 'indefinite' ? Infinity : (num(element, name) ?? dflt);
};

const startConditions = (node: XmlElement | null): XmlElement[] => kids(kid(node, 'stCondLst'), 'cond');

function delayOf(node: XmlElement | null): number {
  const delay = Math.min(...startConditions(node).map((condition) => time(condition, 'delay', 0)));
  return Number.isFinite(delay) ? delay : 0;
}

function targetOf(element: XmlElement): Target {
  const shape = path(element, 'cBhvr', 'tgtEl', 'spTgt') ?? path(element, 'cMediaNode', 'tgtEl', 'spTgt');
  const id = at(shape, 'spid');
  if (id === null) return {};
  const range = path(shape, 'txEl', 'pRg');
  if (range) return { id, paragraphs: [num(range, 'st', 0), num(range, 'end', 0)] };
  return kid(shape, 'bg') ? { id, ground: true } : { id };
}

/** A value as text: formulas, numbers and colours alike. */
function valueOf(element: XmlElement | null, theme: Theme | undefined): string {
  const value = element?.firstElementChild;
  if (value?.localName === 'clrVal') return colorOf(value, { ...(theme && { theme }) })?.c ?? '';
  return at(value, 'val') ?? '';
}

const pair = (element: XmlElement | null): readonly [number, number] | undefined =>
  element ? [num(element, 'x', THOUSAND) / THOUSAND, num(element, 'y', THOUSAND) / THOUSAND] : undefined;

function framesOf(element: XmlElement, theme: Theme | undefined): Frame[] {
  const listed = kids(kid(element, 'tavLst'), 'tav').map((frame) => {
    const formula = at(frame, 'fmla');
    const moment = at(frame, 'tm') === 'indefinite' ? 1 : num(frame, 'tm', 0) / THOUSAND;
    return { at: moment, value: valueOf(kid(frame, 'val'), theme), ...(formula && { formula }) };
  });
  if (listed.length > 0) return listed;
  const [from, to, by] = ['from', 'to', 'by'].map((name) => at(element, name));
  const first = { at: 0, value: from ?? 'now' };
  if (to) return [first, { at: 1, value: to }];
  return by ? [first, { at: 1, value: `${first.value}+(${by})` }] : [];
}

function changeOf(element: XmlElement, theme: Theme | undefined): Change | null {
  const attribute = path(element, 'cBhvr', 'attrNameLst', 'attrName')?.textContent.trim() ?? '';
  switch (element.localName) {
    case 'set':
      return {
        t: 'values',
        attribute,
        frames: [{ at: 0, value: valueOf(kid(element, 'to'), theme) }],
        isDiscrete: true,
      };
    case 'anim':
      return {
        t: 'values',
        attribute,
        frames: framesOf(element, theme),
        isDiscrete: at(element, 'calcmode') === 'discrete',
      };
    case 'animEffect':
      return { t: 'reveal', filter: at(element, 'filter') ?? '', hides: at(element, 'transition') === 'out' };
    case 'animMotion':
      return { t: 'move', path: at(element, 'path') ?? '' };
    case 'animRot': {
      const [from, to, by] = ['from', 'to', 'by'].map((name) => num(element, name));
      const start = from === undefined ? {} : { from: from / DEGREE };
      return { t: 'turn', ...start, by: (by ?? (to ?? 0) - (from ?? 0)) / DEGREE };
    }
    case 'animScale': {
      const [from, to, by] = ['from', 'to', 'by'].map((name) => pair(kid(element, name)));
      return { t: 'scale', ...(from && { from }), ...(to && { to }), ...(by && { by }) };
    }
    case 'animClr': {
      const [from, to] = ['from', 'to'].map((name) => colorOf(kid(element, name), { ...(theme && { theme }) })?.c);
      return to ? { t: 'color', attribute, to, ...(from && { from }) } : null;
    }
    case 'cmd':
      return { t: 'media', command: at(element, 'cmd') ?? '' };
    default:
      return null;
  }
}

interface Walk {
  scene: Scene;
  effects: Effect[];
  /** What waits for the step after. */
  later: Effect[];
}

const PIECES: Readonly<Record<string, PieceKind>> = { lt: 'letter', wd: 'word' };

/** Effects that run for each letter or word in its turn, from those for the whole text. Gives how much longer they take. */
function spread(node: XmlElement, length: number, outer: number, first: number, { effects, scene }: Walk): number {
  const iterate = kid(node, 'iterate');
  const by = PIECES[at(iterate, 'type') ?? ''];
  const plays = ({ change: { t } }: Effect) => t === 'sound' || t === 'media';
  const whole = effects.slice(first).filter((one) => !plays(one));
  const [effect] = whole;
  const count = (by && effect && scene.piecesIn?.(effect.target, by)) ?? 0;
  if (!by || !effect || count === 0) return 0;
  const share = num(kid(iterate, 'tmPct'), 'val', 0) / THOUSAND;
  const gap = num(kid(iterate, 'tmAbs'), 'val') ?? share * length;
  const isBackwards = bool(at(iterate, 'backwards'), false);
  const shifted = (one: Effect, by: number): Pick<Effect, 'start' | 'clocks'> => ({
    start: one.start + by,
    clocks: one.clocks.map((clock, i) => (i < outer ? clock : { ...clock, start: clock.start + by })),
  });
  // The object itself comes and goes with its first piece.
  const grounds = whole.filter(({ target }) => !target.paragraphs);
  effects.splice(first, Infinity, ...effects.slice(first).filter(plays));
  effects.push(...grounds.map((one) => ({ ...one, target: { ...one.target, ground: true as const } })));
  for (let i = 0; i < count; i++) {
    const piece = { by, at: isBackwards ? count - 1 - i : i };
    effects.push(...whole.map((one) => ({ ...one, ...shifted(one, i * gap), target: { ...one.target, piece } })));
  }
  return (count - 1) * gap;
}

/** Adds what a node plays, and gives the time when it has ended. */
function walk(element: XmlElement, from: number, clocks: readonly Clock[], passes: boolean, into: Walk): number {
  const behaviour = kid(element, 'cBhvr');
  const sound = path(element, 'cMediaNode', 'tgtEl', 'sndTgt');
  const node = kid(behaviour ?? (sound ? kid(element, 'cMediaNode') : element), 'cTn');
  if (!node) return from;
  const start = from + delayOf(node);
  if (sound) {
    const change = { t: 'sound', id: rid(sound, 'embed') ?? '' } as const;
    into.effects.push({ target: {}, start, length: 0, clocks, passes: false, change });
    return start;
  }
  const first = into.effects.length;
  const times = time(node, 'repeatCount', 1000) / 1000;
  const [accel, decel] = [num(node, 'accel', 0) / THOUSAND, num(node, 'decel', 0) / THOUSAND];
  const turnsBack = bool(at(node, 'autoRev'), false);
  const clock: Clock = { start, length: 0, times, turnsBack, accel, decel };
  const isUneven = times !== 1 || turnsBack || accel + decel > 0;
  const own = isUneven ? [...clocks, clock] : clocks;
  const isPassing = passes || at(node, 'fill') === 'remove';
  const duration = time(node, 'dur', 0);
  let end = start + (Number.isFinite(duration) ? duration : 0);
  if (behaviour) {
    const change = changeOf(element, into.scene.theme);
    const list = at(node, 'masterRel') === 'nextClick' ? into.later : into.effects;
    const effect = { target: targetOf(element), start, length: end - start, clocks: own, passes: isPassing };
    if (change) list.push({ ...effect, change });
  } else {
    let next = start;
    for (const name of ['childTnLst', 'subTnLst']) {
      for (const child of kids(kid(node, name))) {
        const ended = walk(child, next, own, isPassing, into);
        end = Math.max(end, ended);
        if (element.localName === 'seq') next = ended;
      }
    }
  }
  clock.length = end - start;
  const rounds = Number.isFinite(times) ? times : 1;
  const length = clock.length * rounds * (turnsBack ? 2 : 1);
  return start + length + spread(node, length, clocks.length, first, into);
}

/** The steps of a sequence, each of which waits for a click or for the one before. */
function stepsOf(sequence: XmlElement, scene: Scene): Step[] {
  let waiting: Effect[] = [];
  return kids(path(sequence, 'cTn', 'childTnLst')).map((element) => {
    const into: Walk = { scene, effects: waiting, later: [] };
    const length = walk(element, 0, [], false, into);
    waiting = into.later;
    const conditions = startConditions(kid(element, 'cTn'));
    const isAutomatic = conditions.some((one) => at(one, 'evt') === 'onBegin' || at(one, 'delay') !== 'indefinite');
    return { effects: into.effects, length, isAutomatic };
  });
}

export function readTimeline(timing: KeptXml | undefined, scene: Scene = {}): Timeline {
  if (!timing) return EMPTY;
  const root = path(parse(timing.xml), 'tnLst', 'par', 'cTn', 'childTnLst');
  const steps: Step[] = [];
  const triggered = new Map<string, Step[]>();
  const players = new Map<string, Player>();
  for (const element of kids(root)) {
    const { localName } = element;
    if (localName === 'seq') {
      const trigger = startConditions(kid(element, 'cTn')).find((one) => at(one, 'evt') === 'onClick');
      const id = at(path(trigger, 'tgtEl', 'spTgt'), 'spid');
      if (id === null) steps.push(...stepsOf(element, scene));
      else triggered.set(id, [...(triggered.get(id) ?? []), ...stepsOf(element, scene)]);
    } else if (localName === 'video' || localName === 'audio') {
      const media = kid(element, 'cMediaNode');
      const node = kid(media, 'cTn');
      const { id } = targetOf(element);
      if (id === undefined) continue;
      players.set(id, {
        volume: num(media, 'vol', THOUSAND) / THOUSAND,
        isMuted: bool(at(media, 'mute'), false),
        loops: at(node, 'repeatCount') === 'indefinite',
        isNarration: bool(at(element, 'isNarration'), false),
        startsWithSlide: startConditions(node).some((one) => at(one, 'delay') !== 'indefinite' && !at(one, 'evt')),
      });
    }
  }
  return { steps, triggered, players };
}
