/*
 * Works out how each animated object looks at one moment, from the steps that run or are over.
 * Every call starts from fresh looks that cover all steps, begun or not, and then applies the
 * effects in order to these shared objects. For each effect the elapsed time goes through its
 * clocks, becomes a share from 0 to 1 and changes the look. Since later effects build on or
 * overwrite what earlier ones left, the order of runs and effects matters.
 */
import { clamp } from '../../../../src/common/clamp.ts';
import { mix } from '../../suite/core/color.ts';
import { evaluate } from './formula.ts';
import { pointOn } from './motion-path.ts';
import type { Change, Clock, Effect, Frame, Step, Target } from './timeline.ts';

/** How animated objects look at one moment. */

/** Where an object stands: its middle and its size, in widths and heights of the slide. */
export interface Place {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Look extends Place {
  target: Target;
  isVisible: boolean;
  turn: number;
  opacity: number;
  /** How much of the object shows by a kind of reveal. */
  reveal?: { filter: string; share: number };
  /** Colours and text looks by the names that animations give them. */
  colors: Record<string, string>;
  styles: Record<string, string>;
}

/** A step that has begun, with the time since then; Infinity for one that is over. */
export interface Run {
  step: Step;
  elapsed: number;
}

/**
 * Targets with equal keys share one look. Id 4 gives "4/", and its ground "4/ground"; a piece adds
 * its kind and number, so letters of one text are animated apart.
 */
export const keyOf = ({ id = '', paragraphs, ground, piece }: Target): string =>
  [id, ...(paragraphs ?? []), ground ? 'ground' : '', ...(piece ? [piece.by, piece.at] : [])].join('/');

/**
 * Speeds up over the first `accel` of the time and slows down over the last `decel`. With 0.5 for
 * both the speed is 2: a share of 0.25 becomes 0.125, 0.5 stays, and 0.75 becomes 0.875.
 */
const eased = (share: number, { accel, decel }: Clock): number => {
  if (accel + decel <= 0) return share;
  // The greatest speed, with which the whole way still takes the whole time.
  const speed = 1 / (1 - accel / 2 - decel / 2);
  if (share < accel) return (speed * share * share) / (2 * accel);
  if (share > 1 - decel) return 1 - (speed * (1 - share) ** 2) / (2 * decel);
  return speed * (share - accel / 2);
};

/** The time within an effect, after all clocks around it. */
function localTime(elapsed: number, clocks: readonly Clock[]): number {
  // Each clock maps the time and hands its result to the next, so their order counts. Times before
  // a clock's start pass unchanged.
  let time = elapsed;
  for (const clock of clocks) {
    const { start, length, times, turnsBack } = clock;
    if (time < start || length <= 0) continue;
    // With `turnsBack` one round is the way there and back, twice the length. For length 500, time
    // 750 is 0.75 of a round, which gives a share of 0.5 and thus time 250.
    const rounds = (time - start) / length / (turnsBack ? 2 : 1);
    // Infinity has to be caught here, as `Infinity % 1` is NaN. A clock that is over rests at its
    // end, or at its start if it turns back.
    const isOver = time === Infinity || rounds >= times;
    const part = isOver ? 1 : rounds % 1;
    const share = turnsBack ? 1 - Math.abs(2 * part - 1) : part;
    time = start + length * eased(share, clock);
  }
  return time;
}

function valueAt(frames: readonly Frame[], share: number, isDiscrete: boolean, look: Look, base: Place): string {
  // Finds the first frame that lies ahead. If there is none, the last frame holds; before the
  // first frame, `from` and `to` are the same one.
  const after = frames.findIndex(({ at }) => at > share);
  const [from, to] = after < 0 ? [frames.at(-1), undefined] : [frames[Math.max(0, after - 1)], frames[after]];
  if (!from) return '';
  const variables: Record<string, number> = { $: share, now: Number.NaN, pi: Math.PI, e: Math.E };
  for (const name of ['x', 'y', 'w', 'h'] as const) {
    // With "#" the name means the object's own place; without it, the place that earlier effects
    // have left it in.
    variables[`#ppt_${name}`] = base[name];
    variables[`ppt_${name}`] = look[name];
  }
  // A frame's formula receives the frame's number as `$`. Values that are no numbers skip the
  // formula.
  const worth = ({ value, formula }: Frame) => {
    const plain = evaluate(value, variables);
    return formula && !Number.isNaN(plain) ? evaluate(formula, { ...variables, $: plain }) : plain;
  };
  const [start, end] = [worth(from), to ? worth(to) : Number.NaN];
  if (Number.isNaN(start)) return from.value;
  if (isDiscrete || !to || Number.isNaN(end)) return String(start);
  // Going from 1.05 to 0.5, halfway gives 0.775. The `|| 1` avoids dividing zero by zero when both
  // frames are the same.
  return String(start + ((end - start) * (share - from.at)) / (to.at - from.at || 1));
}

const PLACES: Readonly<Record<string, keyof Place>> = { ppt_x: 'x', ppt_y: 'y', ppt_w: 'w', ppt_h: 'h' };
const COLORS = new Set(['fillcolor', 'stroke.color', 'style.color', 'ppt_c']);

/**
 * Numbers arrive as text. What can't be used, such as a word for a place or a colour without "#",
 * leaves the look as it was.
 */
function setValue(look: Look, attribute: string, value: string): void {
  const number = Number.parseFloat(value);
  const place = PLACES[attribute];
  if (attribute === 'style.visibility') look.isVisible = value !== 'hidden';
  else if (place && Number.isFinite(number)) look[place] = number;
  else if ((attribute === 'r' || attribute === 'style.rotation') && Number.isFinite(number)) look.turn = number;
  else if (attribute === 'style.opacity' && Number.isFinite(number)) look.opacity = clamp(number, 0, 1);
  else if (COLORS.has(attribute) && value.startsWith('#')) look.colors[attribute] = value;
  else if (/^style\.(font|text)/.test(attribute)) look.styles[attribute] = value;
}

function apply(look: Look, change: Change, share: number, base: Place): void {
  switch (change.t) {
    case 'values':
      setValue(look, change.attribute, valueAt(change.frames, share, change.isDiscrete, look, base));
      break;
    case 'reveal': {
      const { filter, hides } = change;
      // A finished reveal is removed even if it hides. The object goes away only when a change of
      // visibility says so.
      if (share < 1) look.reveal = { filter, share: hides ? 1 - share : share };
      else delete look.reveal;
      break;
    }
    case 'move': {
      const [x, y] = pointOn(change.path, share);
      // Counted from the base and not from the current look, so a later move replaces an earlier
      // one instead of adding to it.
      look.x = base.x + x;
      look.y = base.y + y;
      break;
    }
    case 'turn':
      // Without `from` it goes on from the turn that earlier effects left.
      look.turn = (change.from ?? look.turn) + change.by * share;
      break;
    case 'scale': {
      // Sizes are factors of the base. Without `from` the current size counts, and `to` goes
      // before `by`: from 1, a `by` of 2 ends at 2, so a width of 0.2 is 0.3 halfway.
      const { from = [look.w / (base.w || 1), look.h / (base.h || 1)], to, by = [1, 1] } = change;
      const end = to ?? [from[0] * by[0], from[1] * by[1]];
      look.w = base.w * (from[0] + (end[0] - from[0]) * share);
      look.h = base.h * (from[1] + (end[1] - from[1]) * share);
      break;
    }
    case 'color': {
      const from = change.from ?? look.colors[change.attribute];
      look.colors[change.attribute] = from ? mix(from, change.to, share) : change.to;
      break;
    }
    case 'media':
    case 'sound':
  }
}

const isEntrance = ({ change }: Effect): boolean =>
  change.t === 'values' && change.attribute === 'style.visibility' && change.frames[0]?.value === 'visible';
const hides = ({ change }: Effect): boolean =>
  change.t === 'values' && change.attribute === 'style.visibility' && change.frames[0]?.value === 'hidden';

/** Whatever an animation brings in is away until then. */
function firstLooks(steps: Iterable<Step>, placeOf: (id: string) => Place): Map<string, Look> {
  const looks = new Map<string, Look>();
  // A target's first change of visibility decides how it begins: hidden if it is brought in,
  // visible if it is taken away. Later ones must not overturn that.
  const decided = new Set<string>();
  for (const { effects } of steps) {
    for (const effect of effects) {
      const key = keyOf(effect.target);
      const look = looks.get(key) ?? {
        ...placeOf(effect.target.id ?? ''),
        target: effect.target,
        isVisible: true,
        turn: 0,
        opacity: 1,
        colors: {},
        styles: {},
      };
      looks.set(key, look);
      if (decided.has(key) || !(isEntrance(effect) || hides(effect))) continue;
      decided.add(key);
      look.isVisible = !isEntrance(effect);
    }
  }
  return looks;
}

/** The looks of all objects that `steps` animate, while some of these steps run or are over. */
export function looksAt(steps: Iterable<Step>, runs: readonly Run[], placeOf: (id: string) => Place): Look[] {
  const looks = firstLooks(steps, placeOf);
  for (const { step, elapsed } of runs) {
    for (const { target, start, length, clocks, passes, change } of step.effects) {
      const look = looks.get(keyOf(target));
      if (!look || elapsed < start) continue;
      const time = localTime(elapsed, clocks);
      // A passing effect leaves no trace once over. The local time is tested too, because a
      // repeating clock may have led back into the effect.
      if (passes && elapsed >= start + length && time >= start + length) continue;
      // Effects without length are complete as soon as they start, which also avoids a division by
      // zero.
      apply(look, change, length > 0 ? clamp((time - start) / length, 0, 1) : 1, placeOf(target.id ?? ''));
    }
  }
  return [...looks.values()];
}
