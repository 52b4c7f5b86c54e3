import { media } from '../../suite/files/media.ts';
import { onPage } from '../../suite/drawing/placement.ts';
import type { DrawingObject, Link, Picture } from '../../suite/drawing/model.ts';
import type { Deck, Slide } from '../model/deck.ts';
import { stackOf, themeOf } from '../model/inheritance.ts';
import { SlideView } from '../slide/slide-view.ts';
import { linkAt } from './links.ts';
import { type Look, looksAt, type Place } from './look.ts';
import { revealed } from './reveal.ts';
import { type Sounds, soundOf } from './sounds.ts';
import { textPieces } from './text-pieces.ts';
import { readTimeline, type Step, type Target, type Timeline } from './timeline.ts';
import { readTransition, type Transition } from './transition.ts';

/** A link, or an object that does something itself. */
export type ClickTarget = { link: Link } | { id: string };

interface Begun {
  step: Step;
  /** -Infinity for a step that is over and stays so. */
  at: number;
  /** What of its films and sounds has been started. */
  played: number;
}

const ANIMATED = ['visibility', 'opacity', 'translate', 'rotate', 'scale', 'clip-path', 'mask-image', 'mask-size'];
const NOWHERE: Place = { x: 0.5, y: 0.5, w: 1, h: 1 };

export interface SlideOptions {
  sounds: Sounds;
  /** False for a show without animations. */
  isAnimated: boolean;
  /** False where the speaker's recorded voice stays silent. */
  isNarrated: boolean;
}

/** A slide in a show, which goes through its animations step by step. */
export class ShownSlide {
  readonly slide: Slide;
  /** Takes the slide's size on the screen. */
  readonly element = document.createElement('div');
  readonly transition: Transition | null;
  private readonly view = new SlideView();
  private readonly deck: Deck;
  private readonly sounds: Sounds;
  private readonly timeline: Timeline;
  private readonly places: ReadonlyMap<string, Place>;
  private readonly players = new Map<string, HTMLMediaElement>();
  private readonly begun: Begun[] = [];
  private readonly nextTriggered = new Map<string, number>();
  /** How many of the slide's own steps have begun. */
  private position = 0;

  constructor(deck: Deck, slide: Slide, { sounds, isAnimated, isNarrated }: SlideOptions) {
    this.deck = deck;
    this.slide = slide;
    this.sounds = sounds;
    const { timing, transition, objects } = slide.content();
    this.transition = readTransition(transition);
    this.element.className = 'show-slide';
    this.element.append(this.view.element);
    this.view.show(deck, slide);
    const theme = themeOf(stackOf(deck, slide));
    const { steps, triggered, players } = readTimeline(timing, {
      ...(theme && { theme }),
      piecesIn: (target, by) => textPieces(this.paragraphsOf(target), by).length,
    });
    this.timeline = {
      steps: isAnimated ? steps : [],
      triggered: isAnimated ? triggered : new Map(),
      players: new Map([...players].filter(([, { isNarration }]) => isNarrated || !isNarration)),
    };
    const { w: width, h: height } = deck.size;
    this.places = new Map(
      Array.from(onPage(objects), ({ object, placement: { x, y, w, h } }) => [
        object.id,
        { x: (x + w / 2) / width, y: (y + h / 2) / height, w: w / width, h: h / height },
      ]),
    );
    this.addPlayers();
    document.fonts.addEventListener('loadingdone', this.onFonts);
  }

  resize(scale: number): void {
    const { w, h } = this.deck.size;
    Object.assign(this.element.style, { width: `${w * scale}px`, height: `${h * scale}px` });
    this.view.element.style.transform = `scale(${(scale * 72) / 96})`;
  }

  close(): void {
    document.fonts.removeEventListener('loadingdone', this.onFonts);
    for (const player of this.players.values()) player.pause();
    this.view.close();
    this.element.remove();
  }

  /* ----------------------------------------------------------------- steps */

  /** What plays by itself as soon as the slide is there. */
  begin(now: number): void {
    for (const [id, { startsWithSlide }] of this.timeline.players) if (startsWithSlide) this.play(id, 'play');
    if (this.timeline.steps[0]?.isAutomatic) this.forward(now);
  }

  /** Everything as it is in the end. */
  finish(): void {
    for (const step of this.timeline.steps.slice(this.position)) this.add(step, -Infinity);
    this.position = this.timeline.steps.length;
    for (const one of this.begun) one.at = -Infinity;
  }

  /** Begins the next step; false when there is none. What still moves comes to its end at once. */
  forward(now: number): boolean {
    const step = this.timeline.steps[this.position];
    if (!step) return false;
    for (const one of this.begun) one.at = -Infinity;
    this.position++;
    this.add(step, now);
    return true;
  }

  /** Takes back the last step that a click began; false when there is none. */
  back(): boolean {
    const { steps } = this.timeline;
    let to = this.position - 1;
    while (to > 0 && steps[to]?.isAutomatic) to--;
    if (to < 0 || steps[to]?.isAutomatic) return false;
    this.begun.length = 0;
    this.position = to;
    this.nextTriggered.clear();
    for (const step of steps.slice(0, to)) this.add(step, -Infinity);
    this.view.drawing.redraw();
    this.addPlayers();
    return true;
  }

  /** What an element shows: an object, and the groups around it. */
  objectsAt(element: Element): DrawingObject[] {
    return this.view.objectsAt(element);
  }

  /** What a click on an element is for. */
  targetOf(element: Element): ClickTarget | undefined {
    const objects = this.objectsAt(element);
    const link = linkAt(element, objects, 'link');
    // A film has such a link, too, which only says that it plays.
    if (link && link.action !== 'ppaction://media') return { link };
    const id = objects.find((object) => this.timeline.triggered.has(object.id) || this.players.has(object.id))?.id;
    return id === undefined ? undefined : { id };
  }

  /** What can be clicked is reached by keyboard as well. */
  private offerTargets(): void {
    const keyOf = (target: ClickTarget | undefined) => (target && 'link' in target ? target.link : target?.id);
    for (const element of this.view.element.querySelectorAll<HTMLElement>('.drawn, [data-run]')) {
      const target = this.targetOf(element);
      // What is only part of a target needs no stop of its own.
      if (!target || keyOf(target) === keyOf(element.parentElement ? this.targetOf(element.parentElement) : undefined))
        continue;
      const [object] = this.objectsAt(element);
      const tip = 'link' in target ? target.link.tip : undefined;
      element.tabIndex = 0;
      element.role = 'link' in target ? 'link' : 'button';
      const label = tip ?? (element.textContent?.trim() ? undefined : (object?.alt ?? object?.name));
      if (label) element.ariaLabel = label;
    }
  }

  press(id: string, now: number): void {
    const steps = this.timeline.triggered.get(id);
    if (!steps) {
      this.play(id, 'togglePause');
      return;
    }
    const next = this.nextTriggered.get(id) ?? 0;
    const step = steps[next];
    if (step) this.add(step, now);
    this.nextTriggered.set(id, (next + 1) % steps.length);
  }

  private add(step: Step, at: number): void {
    this.begun.push({ step, at, played: 0 });
  }

  /** Draws the moment. Tells whether anything still moves. */
  draw(now: number): boolean {
    const last = this.begun.at(-1);
    const next = this.timeline.steps[this.position];
    if (last && next?.isAutomatic && now - last.at >= last.step.length) this.forward(now);
    const runs = this.begun.map(({ step, at }) => ({ step, elapsed: now - at }));
    const all = [...this.timeline.steps, ...[...this.timeline.triggered.values()].flat()];
    for (const look of looksAt(all, runs, (id) => this.places.get(id) ?? NOWHERE)) this.show(look);
    for (const one of this.begun) this.playDue(one, now - one.at);
    const isEndless = ({ step: { effects } }: Begun) =>
      effects.some(({ clocks }) => clocks.some(({ times }) => times === Infinity));
    return this.isBusy(now) || this.begun.some((one) => one.at > -Infinity && isEndless(one));
  }

  /** Whether an animation has yet to come to its end; what repeats for ever counts once. */
  isBusy(now: number): boolean {
    return this.begun.some((one) => now - one.at < one.step.length);
  }

  /** Whether steps are left that wait for a click. */
  get isOver(): boolean {
    return this.position >= this.timeline.steps.length;
  }

  /* ----------------------------------------------------------------- looks */

  private paragraphsOf({ id = '', paragraphs: [from, to] = [0, Infinity] }: Target): HTMLElement[] {
    const element = this.view.drawing.elementOf(id);
    const all = element?.querySelectorAll<HTMLElement>(':scope > .drawn-text [data-paragraph]') ?? [];
    return [...all].filter(({ dataset }) => Number(dataset.paragraph) >= from && Number(dataset.paragraph) <= to);
  }

  private partsOf({ target }: Look): HTMLElement[] {
    const { id, paragraphs, ground, piece } = target;
    const element = id === undefined ? this.element : this.view.drawing.elementOf(id);
    if (!element) return [];
    if (ground) return [...element.querySelectorAll<HTMLElement>(':scope > .drawn-figure')];
    if (piece) return textPieces(this.paragraphsOf(target), piece.by).slice(piece.at, piece.at + 1);
    return paragraphs ? this.paragraphsOf(target) : [element];
  }

  private show(look: Look): void {
    const base = this.places.get(look.target.id ?? '') ?? NOWHERE;
    const { w, h } = this.deck.size;
    const scale = [look.w / (base.w || 1), look.h / (base.h || 1)].map((share) => Math.max(0, share));
    const style: Partial<CSSStyleDeclaration> = {
      visibility: look.isVisible ? '' : 'hidden',
      opacity: look.opacity < 1 ? String(look.opacity) : '',
      translate: look.x === base.x && look.y === base.y ? '' : `${(look.x - base.x) * w}pt ${(look.y - base.y) * h}pt`,
      rotate: look.turn ? `${look.turn}deg` : '',
      scale: scale.every((share) => share === 1) ? '' : scale.join(' '),
      ...(look.reveal && revealed(look.reveal.filter, look.reveal.share)),
    };
    for (const part of this.partsOf(look)) {
      for (const name of ANIMATED) part.style.removeProperty(name);
      Object.assign(part.style, style);
      paint(part, look);
      // A bullet comes with the first letter behind it.
      const paragraph = look.target.piece && part.closest('[data-bullet]');
      if (paragraph?.querySelector(`.show-piece${look.target.piece?.by === 'letter' ? ' .show-piece' : ''}`) === part)
        paragraph.classList.toggle('awaited', !look.isVisible);
    }
  }

  private readonly onFonts = (): void => {
    // The texts have been drawn anew.
    this.addPlayers();
    this.draw(performance.now());
  };

  /* ----------------------------------------------------------------- media */

  private addPlayers(): void {
    const { objects } = this.slide.content();
    for (const { object } of onPage(objects)) {
      if (object.kind === 'picture' && object.plays) this.addPlayer(object, object.plays);
    }
    this.offerTargets();
  }

  private addPlayer({ id }: Picture, { media: file, type }: NonNullable<Picture['plays']>): void {
    const place = this.view.drawing.elementOf(id);
    if (!place) return;
    const { volume = 1, isMuted = false, loops = false } = this.timeline.players.get(id) ?? {};
    const player = this.players.get(id) ?? document.createElement(type);
    player.src ||= media.url(file);
    Object.assign(player, { volume: Math.min(1, volume), muted: isMuted, loop: loops });
    player.className = 'show-player';
    // Until it plays, the picture that stands for it shows.
    player.hidden = player.currentTime === 0;
    place.append(player);
    this.players.set(id, player);
  }

  private playDue(begun: Begun, elapsed: number): void {
    const due = begun.step.effects
      .filter(({ change: { t }, start }) => (t === 'media' || t === 'sound') && start <= elapsed)
      .toSorted((a, b) => a.start - b.start);
    for (const { change, target } of due.slice(begun.played)) {
      // What was skipped on the way back or to the end stays silent.
      if (elapsed === Infinity) break;
      if (change.t === 'sound') this.sounds.play(soundOf(this.slide, change.id));
      else if (change.t === 'media' && change.command === 'onstopaudio') this.sounds.stop();
      else if (change.t === 'media') this.play(target.id ?? '', change.command);
    }
    begun.played = due.length;
  }

  private play(id: string, command: string): void {
    const player = this.players.get(id);
    if (!player) return;
    const from = /playFrom\(([\d.]+)\)/.exec(command)?.[1];
    const stops = command === 'stop' || command === 'pause' || (command === 'togglePause' && !player.paused);
    if (stops) player.pause();
    else {
      player.hidden = player instanceof HTMLAudioElement;
      if (from !== undefined) player.currentTime = Number(from);
      // A file that the browser can't play leaves its picture standing.
      player.play().catch(() => (player.hidden = true));
    }
    if (command === 'stop') player.currentTime = 0;
  }
}

const FONT_STYLES: Readonly<Record<string, (value: string) => [name: string, value: string]>> = {
  'style.fontWeight': (value) => ['font-weight', value],
  'style.fontStyle': (value) => ['font-style', value],
  'style.textDecorationUnderline': (value) => ['text-decoration-line', value === 'true' ? 'underline' : 'none'],
};

/** Gives an object and its text other colours. */
function paint(element: HTMLElement, { colors, styles }: Look): void {
  const set = (selector: string, name: string, value: string) => {
    for (const part of element.querySelectorAll<HTMLElement>(selector)) part.style.setProperty(name, value);
  };
  const { fillcolor, 'stroke.color': stroke, 'style.color': text, ppt_c: all } = colors;
  const [fill, letters] = [fillcolor ?? all, text ?? all];
  if (fill) set('.drawn-figure path[fill]:not([fill=none])', 'fill', fill);
  if (stroke) set('.drawn-figure path[stroke]', 'stroke', stroke);
  if (letters) set('[data-run]', 'color', letters);
  for (const [name, value] of Object.entries(styles)) {
    const css = FONT_STYLES[name]?.(value);
    if (css) set('[data-run]', ...css);
  }
}
