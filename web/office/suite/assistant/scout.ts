/*
 * Runs one animated character: it takes requests for poses, speech and walks, and turns them into
 * frames. Ordinary requests pass through a queue and reach `#start`, which makes a pose the
 * current one; its promise stays open until `#end` lets go of that pose. The shared ticker calls
 * `#tick`, which moves the clock, pose, walk and reflexes on and then has `#draw` build and render
 * a fresh state. `#clock` is the common time of walks, reflexes, balloon and idling, and it lags
 * while the ticker sleeps. So code that notes a starting time must call `#wake` first.
 */
import { h } from '../core/dom.ts';
import { type Choice, ScoutBalloon, type SpeechOptions, type SpeechResult } from './balloon.ts';
import { bindDesktop } from './desktop-input.ts';
import { ScoutDrawing } from './drawing/drawing.ts';
import { scoutRig } from './figure/rig.ts';
import { automaticLayer, type Moment } from './automatic.ts';
import { ACTIONS, ALIASES, ANY_IDLE, ASLEEP, EXTRAS, NO_TRICKS, scoutPoses } from './poses/library.ts';
import type { PoseEntry } from './poses/pose-entry.ts';
import { BLENDED, newPoseState, type PoseState } from './poses/pose-state.ts';
import { IdleSchedule } from './idle-schedule.ts';
import { Reflexes } from './reflexes.ts';
import { RequestQueue } from './request-queue.ts';
import { scoutTicker } from './ticker.ts';
import { clamp, ease, lerp, lerpPoint, type Point } from './timing.ts';

export interface ScoutOptions {
  /** "desktop" sits over the page, "still" is a picture in it, anything else lives in the page's flow. */
  mode: string;
  parent?: Element;
  /** Width in pixels. */
  size: number;
  /**
   * Left edge in window pixels, used on the desktop only. Left out, a width of 168 in a window
   * 1280 wide gives 1280 - 168 - 20 = 1092.
   */
  x?: number;
  y?: number;
  /** Does something by himself when nobody needs him. */
  idle: boolean;
  balloon: boolean;
  label: string;
  onclick?: () => void;
  onmenu?: (x: number, y: number) => void;
  onmoved?: (x: number, y: number) => void;
}

export interface PlayOptions {
  /** Stops everything and starts now. */
  interrupt?: boolean;
  /** Comes after what he is doing, before all that waits, and takes the place of another one that came so. */
  next?: boolean;
  /** Seconds into the pose. */
  at?: number;
  loop?: boolean;
  paused?: boolean;
  /**
   * Marks a pastime of his own: a `next` request cuts it short unless he is asleep, and
   * `userActive` lets it run out if it loops.
   */
  idle?: boolean;
  /** Goes on in a loop for so many milliseconds, or until the promise settles. */
  duration?: number;
  /**
   * A rejected promise ends the loop just as a fulfilled one does.
   */
  until?: PromiseLike<unknown>;
}

interface Animation {
  name: string;
  def: PoseEntry;
  t: number;
  loop: boolean;
  paused: boolean;
  idle: boolean;
  /** Clock time at which looping ends; 0 for none. */
  stopAt: number;
  settle: (completed: boolean) => void;
}

/**
 * `start` is a time of `#clock`, `progress` runs evenly from 0 to 1 before any easing, and
 * `direction` is -1, 0 or 1 along x.
 */
interface Walk {
  from: Point;
  to: Point;
  start: number;
  seconds: number;
  progress: number;
  hops: number;
  direction: number;
  settle: () => void;
}

/**
 * Seconds in which one pose passes over into the next. A `#blend` at or above this means that no
 * transition is going on.
 */
const BLEND = 0.2;
/**
 * Milliseconds between frames for sleep and held poses, about 11 frames a second.
 */
const SLOW_FRAME = 90;
/**
 * These bring him into view themselves, so `#start` doesn't play Show ahead of them.
 */
const ENTRANCES = ['Show', 'Greeting'];
/**
 * Clockwise from the right in steps of 45 degrees, as the angles of `#angleTo` grow. The even
 * places are the four straight directions. `gestureAt` and `lookAt` both count on this order.
 */
const ROUND = ['Right', 'DownRight', 'Down', 'DownLeft', 'Left', 'UpLeft', 'Up', 'UpRight'];

const DEFAULTS: ScoutOptions = { mode: 'desktop', size: 168, idle: true, balloon: true, label: 'Scout, the assistant' };

/**
 * Asked anew at each use, so a change of the setting counts without a reload.
 */
const isCalm = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

let made = 0;

/** A dog who keeps people company: he plays poses, speaks, and sits still most of the time. */
export class Scout {
  static version = '1.0.0';
  static readonly actions = [...ACTIONS];
  static readonly extras = [...EXTRAS];
  static readonly all = [...ACTIONS, ...EXTRAS];
  static readonly office = Object.fromEntries(ALIASES);

  /**
   * Own keys only, so that a name such as "toString" isn't found on the prototype. A pose's own
   * name goes before an alias.
   */
  static resolve(name: string): string | undefined {
    return Object.hasOwn(scoutPoses, name) ? name : ALIASES.get(name);
  }

  /**
   * Hands out copies of the lists, so a caller can't change the library through them.
   */
  static info(name: string) {
    const known = Scout.resolve(name);
    const entry = known === undefined ? undefined : scoutPoses[known];
    if (known === undefined || !entry) return undefined;
    const { cat, dur, key, desc, seg, loop = false, hides = false, extra = false, office = [] } = entry;
    return { name: known, cat, dur, key, loop, seg: seg ? [...seg] : null, hides, extra, desc, office: [...office] };
  }

  readonly o: ScoutOptions;
  readonly uid: number;
  readonly el: HTMLElement;
  readonly svg: SVGSVGElement;
  readonly P: ScoutDrawing['P'];
  readonly balloon: HTMLElement | undefined;
  /**
   * Stretches the time of poses only. Blends, walks and the `duration` of a loop keep to real
   * time.
   */
  speed = 1;
  /**
   * Also called while a pose is paused. The frame on which a pose runs out isn't reported here but
   * through `onend`.
   */
  onframe?: (name: string, t: number, dur: number) => void;
  onend?: (name: string, completed: boolean) => void;

  readonly #drawing: ScoutDrawing;
  readonly #speech: ScoutBalloon | undefined;
  readonly #reflexes = new Reflexes();
  readonly #idle = new IdleSchedule();
  readonly #queue = new RequestQueue(() => this.#idle.rest(this.#clock));
  readonly #releaseInput: (() => void) | undefined;

  #current: Animation | null = null;
  /**
   * One place and no list: a newcomer settles the one before it with false.
   */
  #next: { name: string; options: PlayOptions; settle: (completed: boolean) => void } | null = null;
  /**
   * Shown only while there is no current pose, and given up as soon as one starts.
   */
  #stillFrame: { def: PoseEntry; t: number } | null = null;
  #walk: Walk | null = null;
  #position: Point = [0, 0];
  #isHidden: boolean;
  #isFrozen = false;
  #isDragged = false;

  #clock = 0;
  /** Seconds since the last change of pose, which he blends over. */
  #blend = 9;
  /**
   * What the blend starts from, and what was drawn last.
   */
  #from: PoseState | null = null;
  #last: PoseState | null = null;
  /**
   * Radians, added up frame by frame: at 2 wags a second, 0.05 seconds add about 0.63. Working it
   * out from the clock instead would make the tail jump whenever the rate changes.
   */
  #wagPhase = 0;
  #openedAt = -9;
  /** Nothing has moved since the last frame, and no other one is needed. */
  #isDrawnSteady = false;

  constructor(options: Partial<ScoutOptions> = {}) {
    this.o = { ...DEFAULTS, ...options };
    made += 1;
    this.uid = made;
    const isDesktop = this.o.mode === 'desktop';
    this.#isHidden = isDesktop;
    this.el = h('div', { class: `scout-agent ${isDesktop ? 'is-desktop' : 'is-inline'}` });
    this.el.style.setProperty('--scout-w', `${this.o.size}px`);
    this.#drawing = new ScoutDrawing(this.uid);
    this.svg = this.#drawing.svg;
    this.P = this.#drawing.P;
    this.el.append(this.svg);
    if (this.o.balloon && this.o.mode !== 'still') {
      this.#speech = new ScoutBalloon(() => this.#wake());
      this.balloon = this.#speech.element;
      this.el.append(this.balloon);
    }
    (this.o.parent ?? document.body).append(this.el);
    if (isDesktop) {
      // A group and not a picture, as a picture's contents, here the balloon, don't exist for a screen reader.
      const semantics = { tabindex: '0', role: 'group', 'aria-label': this.o.label };
      for (const [name, value] of Object.entries(semantics)) this.el.setAttribute(name, value);
      const { x = innerWidth - this.o.size - 20, y = innerHeight - this.#height - 16 } = this.o;
      this.placeAt(x, y);
      this.el.classList.add('is-hidden');
      this.#releaseInput = bindDesktop(this, (isDragged) => {
        this.#isDragged = isDragged;
        if (!isDragged) this.#idle.rest(this.#clock);
      });
    }
    // Puts a first picture there without the ticker, which a "still" one isn't scheduled with at
    // all.
    this.#draw(0);
    if (this.o.mode !== 'still') this.#wake();
  }

  get #height(): number {
    return (this.o.size * 235) / 260;
  }

  /* ------------------------------------------------------------- requests */

  animations(): string[] {
    return [...ACTIONS];
  }

  hasAnimation(name: string): boolean {
    return Scout.resolve(name) !== undefined;
  }

  /** Settles with true when the pose has run to its end, and with false when it was cut off or isn't known. */
  play(name: string, options: PlayOptions = {}): Promise<boolean> {
    // Goes past the queue, after `stop` has emptied it.
    if (options.interrupt) {
      this.stop();
      return this.#start(name, options);
    }
    if (options.next) return this.#playNext(name, options);
    return this.#queue.add(() => this.#start(name, options));
  }

  /** The user is there: he stays quiet, and wakes up. */
  userActive(): this {
    this.#idle.userActive(this.#clock);
    return this.#current?.idle && this.#current.loop ? this.finish() : this;
  }

  show(instant = false): Promise<boolean> {
    return this.#queue.add(async () => {
      // Looked at when the turn comes and not when asked, so `hide()` followed at once by `show()`
      // does both.
      if (!this.#isHidden) return true;
      if (!instant) return this.#start('Show');
      this.#setHidden(false);
      return true;
    });
  }

  hide(instant = false): Promise<boolean> {
    return this.#queue.add(async () => {
      if (this.#isHidden) return true;
      if (!instant) return this.#start('Hide');
      this.#setHidden(true);
      return true;
    });
  }

  speak<T = string>(text: string, options: SpeechOptions<T> = {}): Promise<SpeechResult<T>> {
    return this.#queue.add(async () => {
      const speech = this.#speech;
      if (!speech) return false;
      if (this.o.mode === 'desktop' && this.#isHidden) await this.#start('Show');
      // Before the clock is read: after a sleep it would be behind, and the balloon would count as
      // older than it is.
      this.#wake();
      this.#openedAt = this.#clock;
      return speech.speak(text, options, () => this.#balloonPlace(), isCalm());
    });
  }

  ask<T = string>(
    text: string,
    choices: readonly Choice<T>[],
    options: SpeechOptions<T> = {},
  ): Promise<SpeechResult<T>> {
    return this.speak(text, { ...options, choices });
  }

  /** Hops to another place. It takes as long as asked for, however slow the frames are. */
  moveTo(x: number, y: number, ms = 900): Promise<boolean> {
    return this.#queue.add(() => {
      if (this.o.mode !== 'desktop') return Promise.resolve(false);
      this.#wake();
      const from = this.#position;
      // One hop for about every 70 pixels, and at least one: 350 pixels make 5.
      const hops = Math.max(1, Math.round(Math.hypot(x - from[0], y - from[1]) / 70));
      return new Promise<boolean>((resolve) => {
        this.#walk = {
          from,
          to: [x, y],
          start: this.#clock,
          seconds: Math.max(0.3, ms / 1000),
          progress: 0,
          hops,
          direction: Math.sign(x - from[0]),
          settle: () => resolve(true),
        };
      });
    });
  }

  gestureAt(x: number, y: number): Promise<boolean> {
    // Turns by 45 degrees so that each quarter is centred on its direction. Straight up is -90:
    // (-90 + 45 + 360) % 360 = 315, which falls in quarter 3, doubled to 6, "Up".
    const quarter = Math.floor(((this.#angleTo(x, y) + 45 + 360) % 360) / 90) * 2;
    return this.play(`Gesture${ROUND[quarter]}`);
  }

  lookAt(x: number, y: number): Promise<boolean> {
    // Rounds to the nearest eighth. -10 degrees become 350, 350 / 45 rounds to 8, and the last
    // remainder brings that back to 0, "Right".
    return this.play(`Look${ROUND[Math.round(((this.#angleTo(x, y) + 360) % 360) / 45) % 8]}`);
  }

  /** Shows any trick. */
  animate(): Promise<boolean> {
    const tricks = Scout.all.filter((name) => !NO_TRICKS.includes(name));
    return this.play(tricks[Math.floor(Math.random() * tricks.length)] ?? '');
  }

  delay(ms: number): Promise<boolean> {
    // Holds its place in the queue, so what was asked for later waits until the time is up.
    return this.#queue.add(() => new Promise((resolve) => setTimeout(() => resolve(true), ms)));
  }

  /** Drops all that waits and ends what goes on, but for a walk. */
  stop(): this {
    // Emptied before `#end`, which would otherwise let the waiting pose and the next request
    // begin.
    this.#queue.clear();
    this.#next?.settle(false);
    this.#next = null;
    this.#end(false);
    return this.closeBalloon();
  }

  closeBalloon(): this {
    this.#speech?.close();
    return this;
  }

  /* ------------------------------------------------- the animation going on */

  setLoop(on: boolean): this {
    // Switched off, the pose plays on from where it is to its end, without the leap that `finish`
    // makes.
    if (this.#current) this.#current.loop = on;
    return this;
  }

  stopCurrent(): this {
    this.#end(false);
    return this;
  }

  /** Lets what is played in a loop come to its end. */
  finish(): this {
    const current = this.#current;
    if (!current?.loop) return this;
    current.loop = false;
    current.stopAt = 0;
    // Skips what is left of the looping part: with a part from 1 to 3 and the pose at 1.4, it goes
    // on at 3. The blend covers the leap.
    const end = current.def.seg?.[1];
    if (end !== undefined && current.t < end) {
      current.t = end;
      this.#startBlend();
      this.#wake();
    }
    return this;
  }

  freeze(on: boolean): this {
    // Off the ticker his clock stands still too, so a walk or a timed loop goes on afterwards with
    // the time it had left.
    if (on) scoutTicker.unschedule(this.#animated);
    this.#isFrozen = on;
    if (!on) this.#wake();
    return this;
  }

  get frozen(): boolean {
    return this.#isFrozen;
  }

  pause(): this {
    // Only the pose stands still. Frames go on, and with them blinks and walks.
    if (this.#current) this.#current.paused = true;
    return this;
  }

  resume(): this {
    if (this.#current) this.#current.paused = false;
    this.#wake();
    return this;
  }

  seek(t: number): this {
    if (!this.#current) return this;
    this.#current.t = clamp(t, 0, this.#current.def.dur);
    // Past the blend, so that the frame sought is shown as it is and not mixed with the one
    // before.
    this.#blend = 9;
    this.#wake();
    return this;
  }

  get current(): (Pick<Animation, 'name' | 't' | 'paused' | 'loop' | 'idle'> & { dur: number }) | null {
    if (!this.#current) return null;
    const { name, t, def, paused, loop, idle } = this.#current;
    return { name, t, dur: def.dur, paused, loop, idle };
  }

  get hidden(): boolean {
    return this.#isHidden;
  }

  /** Holds one frame of a pose. */
  pose(name: string, t: number): this {
    const def = scoutPoses[Scout.resolve(name) ?? ''];
    if (!def) return this;
    this.#end(false);
    this.#stillFrame = { def, t };
    this.#blend = 9;
    // A still picture takes its time from the pose, so the same `t` isn't drawn at a different
    // clock time.
    this.#draw(this.o.mode === 'still' ? t : this.#clock);
    return this;
  }

  /** Goes to a place in the window. A part of him may be outside. */
  placeAt(x: number, y: number): this {
    if (this.o.mode !== 'desktop') return this;
    const [width, height] = [this.o.size, this.#height];
    // At most a fifth of him may lie beyond the left, right or top edge, and three tenths below
    // the bottom one. With a width of 168, x may go down to -33.6.
    this.#moveElement([
      clamp(x, -0.2 * width, innerWidth - 0.8 * width),
      clamp(y, -0.2 * height, innerHeight - 0.7 * height),
    ]);
    return this;
  }

  get position(): [number, number] | null {
    return this.o.mode === 'desktop' ? [...this.#position] : null;
  }

  destroy(): void {
    this.stop();
    // After `stop`, whose `#end` may schedule him again. From here on `#wake` schedules nothing.
    this.#isFrozen = true;
    scoutTicker.unschedule(this.#animated);
    this.#releaseInput?.();
    this.el.remove();
  }

  /* ------------------------------------------------------------- inside */

  readonly #animated = {
    // The ticker knows him by this one object, so scheduling and unscheduling must both pass the
    // same one.
    tick: (step: number, clockStep: number) => this.#tick(step, clockStep),
    advance: (seconds: number) => {
      this.#clock += seconds;
    },
    wait: () => this.#wait(),
  };

  /** Something is about to move. The clock is right again afterwards, should it have slept. */
  #wake(): void {
    // Forces at least one new drawing, even if he turns out to be at rest.
    this.#isDrawnSteady = false;
    if (!this.#isFrozen) scoutTicker.schedule(this.#animated);
  }

  #startBlend(): void {
    this.#from = this.#last;
    this.#blend = 0;
  }

  #playNext(name: string, options: PlayOptions): Promise<boolean> {
    this.#next?.settle(false);
    this.#next = null;
    const current = this.#current;
    // With no pose, or an idle one while he's awake, there is nothing worth waiting for. Out of
    // his sleep he is first let wake up, and the request follows from `#end`.
    if (!current || (current.idle && !this.#isAsleep)) return this.#start(name, options);
    const started = new Promise<boolean>((settle) => {
      this.#next = { name, options, settle };
    });
    if (current.idle) this.finish();
    return started;
  }

  async #start(name: string, options: PlayOptions = {}): Promise<boolean> {
    const known = name === ANY_IDLE ? this.#idle.any() : Scout.resolve(name);
    const def = known === undefined ? undefined : scoutPoses[known];
    if (known === undefined || !def) return false;
    this.#end(false);
    const isEntrance = ENTRANCES.includes(known);
    // Hidden on the desktop, he first plays Show to its end and only then what was asked.
    if (this.o.mode === 'desktop' && this.#isHidden && !isEntrance) {
      await this.#start('Show');
      return this.#start(known, options);
    }
    if (isEntrance || this.#isHidden) this.#setHidden(false);
    this.#stillFrame = null;
    this.#startBlend();
    // Brings the clock up to date before `stopAt` is reckoned from it: 5000 milliseconds asked for
    // at 12.5 end at 17.5.
    this.#wake();
    const { at = 0, loop = false, paused = false, idle = false, duration = 0, until } = options;
    return new Promise((settle) => {
      const animation: Animation = {
        name: known,
        def,
        t: clamp(at, 0, def.dur),
        loop: loop || duration > 0 || until !== undefined,
        paused,
        idle,
        stopAt: duration > 0 ? this.#clock + duration / 1000 : 0,
        settle,
      };
      this.#current = animation;
      // Bound to this animation and not to `#current`, so a promise that settles late can't end
      // the loop of a later pose.
      const letEnd = () => {
        animation.loop = false;
      };
      until?.then(letEnd, letEnd);
    });
  }

  #end(completed: boolean): void {
    const current = this.#current;
    if (!current) return;
    // Cleared before anybody is told, so that `onend` may start a new pose without ending this one
    // twice.
    this.#current = null;
    this.#idle.rest(this.#clock);
    this.#startBlend();
    // Only a pose that ran out hides him. Cut off, he stays in view.
    if (completed && current.def.hides) this.#setHidden(true);
    this.onend?.(current.name, completed);
    current.settle(completed);
    if (this.o.mode === 'still' && !this.#stillFrame) scoutTicker.unschedule(this.#animated);
    else this.#wake();
    // Put off, because `#start` calls `#end` just before it sets its own pose. If one has taken
    // the place by then, `#next` keeps waiting for that one's end.
    queueMicrotask(() => {
      const next = this.#next;
      if (!next || this.#current) return;
      this.#next = null;
      void this.#start(next.name, next.options).then(next.settle);
    });
  }

  #setHidden(isHidden: boolean): void {
    this.#isHidden = isHidden;
    this.el.classList.toggle('is-hidden', isHidden);
    if (isHidden) this.closeBalloon();
    this.#wake();
  }

  #moveElement(position: Point): void {
    // Kept unrounded; only the transform is in whole pixels.
    this.#position = position;
    this.el.style.transform = `translate(${Math.round(position[0])}px, ${Math.round(position[1])}px)`;
  }

  #balloonPlace() {
    // The element measures 0 while it has no layout, and then the size asked for counts.
    const width = this.el.offsetWidth || this.o.size;
    const height = this.el.offsetHeight || (width * 235) / 260;
    const scale = width / 260;
    const isDesktop = this.o.mode === 'desktop';
    const { left, top } = this.el.getBoundingClientRect();
    const [x, y] = isDesktop ? this.#position : [left, top];
    const bounds = isDesktop
      ? { from: 10, to: innerWidth - 10 }
      : { from: 8, to: document.documentElement.clientWidth - 8 };
    return { headX: (130 + scoutRig.head) * scale, tipY: 64 * scale, height, x, y, ...bounds };
  }

  /** Degrees to a point of the window, positive downwards. */
  #angleTo(x: number, y: number): number {
    // Measured from the middle of his width and 0.4 of his height down, not from the corner.
    const { left, top, width, height } = this.el.getBoundingClientRect();
    return (Math.atan2(y - top - 0.4 * height, x - left - width / 2) * 180) / Math.PI;
  }

  /* ------------------------------------------------------------- frames */

  #tick(step: number, clockStep: number): void {
    // The clock takes all the time passed, but `step` is at most 0.15. After a gap of 2 seconds
    // the pose goes on by 0.15, while a walk of 0.9 seconds is over.
    this.#clock += clockStep;
    this.#blend += step;
    if (this.#last) this.#wagPhase = (this.#wagPhase + 2 * Math.PI * this.#last.wagHz * step) % (2 * Math.PI);
    const playing = this.#current;
    // `#advance` has already drawn the last frame and ended the pose, so nothing of this frame is
    // left to do.
    if (playing && !playing.paused && this.#advance(playing, step * this.speed)) return;
    this.#walkOn();
    this.#reflexes.follow(this.#clock, () => !this.#current && !isCalm());
    this.#idleOn();
    const isSteady = this.#isSteady();
    // The first frame at rest is still drawn, and those after it are skipped until something
    // moves.
    if (!isSteady || !this.#isDrawnSteady) this.#draw(this.o.mode === 'still' ? (this.#current?.t ?? 0) : this.#clock);
    this.#isDrawnSteady = isSteady;
    if (playing) this.onframe?.(playing.name, playing.t, playing.def.dur);
    // Hidden, he stays scheduled until the blend to nothing and any walk are through.
    const isGone = this.#isHidden && !this.#walk && this.#blend >= BLEND;
    if (!this.#current && (this.o.mode === 'still' || isGone)) scoutTicker.unschedule(this.#animated);
  }

  /** True when the animation has come to its end. */
  #advance(playing: Animation, step: number): boolean {
    const { seg, dur } = playing.def;
    playing.t += step;
    // Only the looping ends here. The pose still plays from where it is to its end.
    if (playing.stopAt > 0 && this.#clock >= playing.stopAt) {
      playing.loop = false;
      playing.stopAt = 0;
    }
    // Keeps what went beyond, so the rhythm doesn't drift: with a part from 1 to 3, 3.05 becomes
    // 1.05.
    if (playing.loop && seg && playing.t >= seg[1]) playing.t = seg[0] + ((playing.t - seg[1]) % (seg[1] - seg[0]));
    else if (playing.t >= dur && playing.loop) playing.t %= dur;
    else if (playing.t >= dur) {
      // Drawn exactly at the end and before `#end`, as the next blend starts from this frame, and
      // a still picture keeps it.
      playing.t = dur;
      this.#draw(this.#clock);
      this.#end(true);
      return true;
    }
    return false;
  }

  #walkOn(): void {
    const walk = this.#walk;
    if (!walk) return;
    walk.progress = clamp((this.#clock - walk.start) / walk.seconds);
    this.#moveElement(lerpPoint(walk.from, walk.to, ease.io(walk.progress)));
    if (walk.progress < 1) return;
    this.#walk = null;
    walk.settle();
  }

  /** Does something by himself, the more the longer nobody has been there. */
  #idleOn(): void {
    if (this.o.mode !== 'desktop' || !this.o.idle) return;
    const isFree = !this.#current && !this.#queue.isBusy && !this.#next && !this.#isHidden && !this.#isDragged;
    if (!isFree || isCalm()) return;
    const name = this.#idle.due(this.#clock);
    // The queue is busy as soon as this is asked, so the next frame doesn't ask again.
    if (name) void this.play(name, { idle: true, loop: name === ASLEEP });
  }

  /** Fast asleep, or just about to wake up. */
  get #isAsleep(): boolean {
    const { name, t, def } = this.#current ?? {};
    // The part before the loop, in which he falls asleep, doesn't count.
    return name === ASLEEP && t !== undefined && t >= (def?.seg?.[0] ?? 0);
  }

  get #isLively(): boolean {
    // Full frame rate for the first 0.4 seconds of a balloon.
    const hasJustOpened = this.#speech?.isOpen === true && this.#clock - this.#openedAt < 0.4;
    return Boolean(this.#walk) || this.#speech?.isTalking === true || this.#blend < BLEND || hasJustOpened;
  }

  #isSteady(): boolean {
    const isMoving = this.#reflexes.isBlinking(this.#clock) || this.#reflexes.isSwaying(this.#clock);
    return !this.#current && !this.#stillFrame && !this.#isLively && !isMoving;
  }

  #wait(): number {
    const current = this.#current;
    if (this.#isLively) return 0;
    // Slow frames only while sleep loops. Once the loop is switched off he wakes up at the full
    // rate.
    if (current) return current.loop && this.#isAsleep ? SLOW_FRAME : 0;
    if (this.#reflexes.isBlinking(this.#clock)) return 0;
    if (!this.#isSteady()) return SLOW_FRAME;
    // At rest nothing is due before the next blink or sway. The ticker wakes at least once a
    // second anyway, and that is when idling gets its chance.
    return 1000 * this.#reflexes.untilNext(this.#clock);
  }

  #draw(time: number): void {
    // A new object each time, since `#last` and `#from` hold on to earlier ones.
    const state = newPoseState();
    const shown = this.#current ?? this.#stillFrame;
    if (shown) shown.def.pose(shown.t, state);
    else if (this.#isHidden) Object.assign(state, { opacity: 0, mat: 0, matO: 0, shadow: 0 });
    if (this.#from && this.#blend < BLEND) {
      const from = this.#from;
      // Slow at both ends: 0.05 seconds into the blend is a quarter of the way, but `k` is only
      // about 0.16.
      const k = ease.io(this.#blend / BLEND);
      for (const name of BLENDED) state[name] = lerp(from[name], state[name], k);
      state.wL = lerpPoint(from.wL, state.wL, k);
      state.wR = lerpPoint(from.wR, state.wR, k);
    }
    // After the blend, so that blinks, speech and walking aren't faded with the pose. A still
    // picture has none of them.
    if (this.o.mode !== 'still') {
      automaticLayer(state, this.#moment());
      state.wagPh = this.#wagPhase;
    }
    this.#last = state;
    this.#drawing.render(state, time);
  }

  #moment(): Moment {
    const speech = this.#speech;
    return {
      clock: this.#clock,
      sinceBlink: this.#reflexes.sinceBlink(this.#clock),
      sinceSway: this.#reflexes.sinceSway(this.#clock),
      isPlaying: this.#current !== null,
      blended: clamp(this.#blend / BLEND),
      isTalking: speech?.isTalking === true,
      balloon: speech?.isOpen ? { age: this.#clock - this.#openedAt, side: speech.side, above: speech.above } : null,
      walk: this.#walk,
    };
  }
}
