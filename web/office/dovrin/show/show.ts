/*
 * Runs a slide show over the editor, from `start` to the call that tells the host it has ended.
 * `Show` holds at most one `Playing`, which owns the screen element, the listeners and the timers
 * until `close` takes them down. Keys, clicks, swipes, links and timers end up in `next`,
 * `previous` or `go`: `Course` names the slide, `go` puts it on the stage, `settle` ends its
 * transition, and `draw` repeats per frame while something moves. `since` and `settled` are shared
 * by the transition, the rehearsal clock and the decision whether a step may begin.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import type { Link } from '../../suite/drawing/model.ts';
import { icons } from '../../suite/icons/icons.ts';
import { t } from '../../suite/page/i18n.ts';
import { dialogOpen } from '../../suite/ui/dialog.ts';
import { closeMenus, contextMenu, menuOpen } from '../../suite/ui/menus.ts';
import { msg } from '../../suite/ui/message.ts';
import { linkDialog } from '../../suite/ui/prompts.ts';
import { changeSheet } from '../model/changes.ts';
import { type Deck, type ShowSettings, type Slide, slideOfLink } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { titleOf } from '../slide/prompts.ts';
import { Course } from './course.ts';
import { linkAt } from './links.ts';
import { type ClickTarget, ShownSlide } from './shown-slide.ts';
import { Sounds, soundOf } from './sounds.ts';
import { clockText, transitionLook, withTime } from './transition.ts';

export interface ShowOptions {
  /** Takes the time that each slide needs, and offers to keep it. */
  rehearse?: boolean;
  /** Begins with the slide that is being worked on. */
  fromCurrent?: boolean;
}

export interface ShowHost {
  /** The show is over, and the speaker may have kept the times of a rehearsal. */
  ended: (hasNewTimes: boolean) => void;
}

/**
 * In milliseconds without a movement of the pointer.
 */
const IDLE_MS = 3000;
/**
 * In pixels across: below this a touch counts as a tap, from here on as a swipe. The click and
 * pointerup handlers share the limit, so that one touch never does both.
 */
const SWIPE = 40;

/**
 * What hides the slide: a black or white screen that the speaker asked for, or the closing screen
 * after the last slide.
 */
type Veil = 'black' | 'white' | 'end';

/**
 * Single letters are looked up in lower case, so Shift and Caps Lock make no difference. Digits
 * are absent because `onKey` collects them into a slide number.
 */
const KEYS: Readonly<Record<string, 'next' | 'previous' | 'first' | 'last' | 'black' | 'white' | 'end'>> = {
  ' ': 'next',
  Enter: 'next',
  ArrowRight: 'next',
  ArrowDown: 'next',
  PageDown: 'next',
  n: 'next',
  Backspace: 'previous',
  ArrowLeft: 'previous',
  ArrowUp: 'previous',
  PageUp: 'previous',
  p: 'previous',
  Home: 'first',
  End: 'last',
  b: 'black',
  '.': 'black',
  w: 'white',
  ',': 'white',
  Escape: 'end',
};

/** `show` of `L`: the presentation fills the screen, and goes on by key, click, touch or time. */
export class Show {
  private readonly presentation: Presentation;
  private readonly host: ShowHost;
  private playing: Playing | null = null;

  constructor(presentation: Presentation, host: ShowHost) {
    this.presentation = presentation;
    this.host = host;
  }

  start(options: ShowOptions = {}): void {
    // A second start while a show runs is ignored, and a deck without slides never opens a screen.
    if (this.playing || this.presentation.deck.slides.length === 0) return;
    closeMenus();
    // The embedding page puts a function of its own around `end`, to hear of every end.
    this.playing = new Playing(this.presentation, options, () => void this.end());
  }

  /**
   * Closes the show first and asks about the times afterwards, so the question stands over the
   * editor and not over the show. `ended` is called once per show, after the answer.
   */
  async end(): Promise<void> {
    const { playing } = this;
    if (!playing) return;
    // Cleared before anything else, since closing and the wait for the answer may bring further
    // calls; these find no show and return.
    this.playing = null;
    playing.close();
    // Read after `close`, which adds the time of the slide that was still showing.
    const { times } = playing;
    this.host.ended(times !== null && (await this.keepTimes(times)));
  }

  /**
   * Resolves to true only if the times went into the deck. Slides of 12000 and 8500 ms make a
   * total of 20500 for the question.
   */
  private async keepTimes(times: ReadonlyMap<string, number>): Promise<boolean> {
    const whole = [...times.values()].reduce((sum, time) => sum + time, 0);
    const question = t(
      'The show took {0}. Keep the time of each slide, so that the show runs by itself?',
      clockText(whole),
    );
    // The answer is the index of the button, so 0 is Yes.
    if ((await msg(question, { icon: 'question', buttons: ['&Yes', '&No'] })) !== 0) return false;
    // One change covers all slides: each pass takes the deck that the previous one returned, so no
    // slide's new time is lost.
    this.presentation.change('Rehearse Timings', (deck) =>
      Array.from(times).reduce((changed, [key, time]) => {
        // The old transition is taken out of the sheet and put back only if `withTime` gives one,
        // so a sheet never carries an empty `transition` entry.
        return changeSheet(changed, key, ({ transition: old, ...sheet }) => {
          const transition = withTime(old, Math.round(time));
          return { ...sheet, ...(transition && { transition }) };
        });
      }, deck),
    );
    return true;
  }
}

/** One show, from the first slide to the end. */
class Playing {
  /** What a rehearsal has measured, by slides. */
  readonly times: Map<string, number> | null;
  private readonly deck: Deck;
  private readonly settings: ShowSettings;
  private readonly course: Course;
  private readonly sounds = new Sounds();
  /**
   * Asks `Show` to end the show. `Playing` never calls its own `close`, because the end must also
   * reach the host.
   */
  private readonly leave: () => void;
  /**
   * One abort in `close` removes all the listeners that were added with its signal, on the window,
   * the document and the show's own elements.
   */
  private readonly listening = new AbortController();
  private readonly stage = h('div', { class: 'show-stage' });
  private readonly number = h('span', { class: 'show-number', translate: 'no' });
  private readonly bar = h('div', { class: 'show-bar', role: 'toolbar', 'aria-label': 'Slide show' });
  private readonly screen = h('div', {
    class: 'show',
    role: 'dialog',
    'aria-label': 'Slide show',
    tabindex: -1,
    'data-end': t('End of slide show. Click to leave.'),
  });
  private readonly isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  /** What lies under the show, where no key may lead. */
  private readonly covered: readonly Element[];
  /**
   * The slide on show and, only while its transition runs, the one it replaces. Both are elements
   * on the stage, and both must be closed.
   */
  private now: ShownSlide | null = null;
  private before: ShownSlide | null = null;
  /** When the slide came, and since when it is fully there. */
  private since = 0;
  /**
   * 0 means that the transition is still running; `draw` and `next` test it as a flag.
   */
  private settled = 0;
  private frame = 0;
  private dueTimer: ReturnType<typeof setTimeout> | undefined;
  private clockTimer: ReturnType<typeof setInterval> | undefined;
  private idleTimer: ReturnType<typeof setTimeout> | undefined;
  private restartTimer: ReturnType<typeof setTimeout> | undefined;
  /** The slide's time is over: what is left of it runs by itself. */
  private isDue = false;
  private lastSeen: string | undefined;
  /** The link under the pointer that was followed for being there. */
  private hovered: Link | undefined;
  /**
   * Digits typed so far for a slide number; any other key that gets past the early checks in
   * `onKey` empties it.
   */
  private typed = '';

  constructor(presentation: Presentation, { rehearse = false, fromCurrent = false }: ShowOptions, leave: () => void) {
    this.deck = presentation.deck;
    this.settings = this.deck.show();
    this.course = new Course(this.deck, fromCurrent ? presentation.slide : undefined);
    this.leave = leave;
    // Set along with `settings` before the bar is built, because `runsAlone` reads both.
    this.times = rehearse ? new Map() : null;
    const tool = (icon: string, label: string, run: () => void) =>
      h('button', { type: 'button', 'aria-label': t(label), title: t(label), html: icons.get(icon, 20), onclick: run });
    this.bar.append(
      ...(this.runsAlone
        ? []
        : [
            tool('chevronLeft', 'Previous', () => this.previous()),
            this.number,
            tool('chevronRight', 'Next', () => this.next()),
          ]),
      tool('close', 'End Show', leave),
    );
    this.screen.append(this.stage, this.bar);
    const app = document.querySelector('#app') ?? document.body;
    // Elements that are inert already are left out, as `close` takes the attribute from everything
    // in this list and would otherwise free what others had locked.
    this.covered = [...app.children].filter((element) => !element.hasAttribute('inert'));
    for (const element of this.covered) element.setAttribute('inert', '');
    app.append(this.screen);
    this.listen();
    this.screen.focus();
    // Without it the show fills the window, which is what an embedding page may allow.
    if (!this.settings.inWindow) document.documentElement.requestFullscreen?.().catch(() => {});
    // Four times a second keeps the seconds of the rehearsal clock from visibly lagging.
    if (rehearse) this.clockTimer = setInterval(() => this.showNumber(), 250);
    this.go(this.course.start);
    this.wake();
  }

  close(): void {
    // Has to come first, while the current slide is still known, or the last slide of a rehearsal
    // would lose its time.
    this.measure();
    // Comes before leaving full screen below, so that the resulting `fullscreenchange` doesn't ask
    // for the end again.
    this.listening.abort();
    cancelAnimationFrame(this.frame);
    clearTimeout(this.dueTimer);
    clearTimeout(this.idleTimer);
    clearTimeout(this.restartTimer);
    this.sounds.stop();
    clearInterval(this.clockTimer);
    closeMenus();
    this.before?.close();
    this.now?.close();
    this.screen.remove();
    for (const element of this.covered) element.removeAttribute('inert');
    if (document.fullscreenElement) void document.exitFullscreen();
  }

  /* ------------------------------------------------------------ the slides */

  private get slides(): readonly Slide[] {
    return this.deck.slides;
  }

  /** A show for passers-by, who may only follow its links. */
  private get runsAlone(): boolean {
    return this.settings.restart !== undefined && !this.times;
  }

  /**
   * The veil lives only in the `data-veil` attribute of the screen, so there is no second copy to
   * keep in step.
   */
  private get veil(): Veil | undefined {
    return this.screen.dataset.veil as Veil | undefined;
  }

  private set veil(veil: Veil | undefined) {
    if (veil) this.screen.dataset.veil = veil;
    else delete this.screen.dataset.veil;
  }

  /** Shows another slide. Those that are gone back to come without ado, and as they were left. */
  private go(slide: Slide | undefined, isBack = false): void {
    // `Course` may have no slide to give, for example before the first one; the current slide then
    // stays untouched.
    if (!slide) return;
    // Must run before `now` and the veil change, since it books the time to the slide that is
    // leaving.
    this.measure();
    // A change in the middle of a transition drops the older slide at once, so the stage never
    // holds more than two.
    this.before?.close();
    this.before = this.now;
    this.lastSeen = this.now?.slide.key;
    const shown = new ShownSlide(this.deck, slide, { sounds: this.sounds, ...this.settings });
    this.now = shown;
    this.veil = undefined;
    this.isDue = false;
    // A timer left from the slide before would otherwise declare this one due.
    clearTimeout(this.dueTimer);
    this.stage.append(shown.element);
    const { sound } = shown.transition ?? {};
    // Any sound entry silences what still plays, even `none`, which then starts nothing. Going
    // back stops sounds in the same way but plays none.
    if (sound) this.sounds.stop();
    if (sound && sound !== 'none' && !isBack) this.sounds.play(soundOf(slide, sound.id), sound.loops);
    this.since = performance.now();
    this.settled = 0;
    // All steps are marked as done, so that `previous` can take them back one click at a time.
    if (isBack) shown.finish();
    if (isBack || this.isStill || !shown.transition?.kind) this.settle(this.since, isBack);
    this.layOut();
    this.showNumber();
    this.draw();
  }

  /** The slide is fully there. */
  private settle(now: number, isBack = false): void {
    this.settled = now;
    this.before?.close();
    this.before = null;
    // The last frame drawn was short of the end, so its styles would leave the slide slightly
    // faded, shifted or clipped.
    for (const name of ['opacity', 'translate', 'scale', 'rotate', 'clip-path', 'mask-image', 'z-index']) {
      this.now?.element.style.removeProperty(name);
    }
    // After going back the slide is already in its final state, and its films and animations must
    // not start over.
    if (!isBack) this.now?.begin(now);
    const after = this.now?.transition?.after;
    // A rehearsal never moves on by itself, since the speaker's own pace is what is being
    // measured.
    if (after === undefined || this.times || !this.settings.byTime) return;
    this.dueTimer = setTimeout(() => {
      this.isDue = true;
      this.draw();
    }, after);
  }

  /**
   * One pass of the loop, also called directly after any change. It is an arrow function so that
   * `requestAnimationFrame` can take it as it is.
   */
  private readonly draw = (): void => {
    // A direct call may come while a frame is pending; without this, two loops would run side by
    // side.
    cancelAnimationFrame(this.frame);
    const { now: shown, before } = this;
    if (!shown) return;
    const now = performance.now();
    const transition = shown.transition;
    if (!this.settled && transition) {
      // With a length of 800 ms, 200 ms after `since` gives a share of 0.25. The lower bound of 1
      // avoids dividing by zero for a transition without length.
      const share = (now - this.since) / Math.max(1, transition.length);
      if (share >= 1) this.settle(now);
      else {
        const look = transitionLook(transition, share);
        Object.assign(shown.element.style, look.after);
        if (before) Object.assign(before.element.style, look.before, { zIndex: look.isBeforeOnTop ? '1' : '' });
      }
    }
    const moves = shown.draw(this.isStill ? Infinity : now);
    // Once the slide's time is over, each pass that finds no animation running begins the next
    // step, and after the last step the next slide. A veil holds this up.
    if (this.isDue && !this.veil && !shown.isBusy(now)) this.next();
    else if (!this.settled || moves) this.frame = requestAnimationFrame(this.draw);
  };

  /**
   * One press does one thing, in this order: leave from the closing screen, lift a veil, complete
   * a running transition, begin the next step, change the slide.
   */
  next(): void {
    if (this.veil === 'end') {
      this.leave();
      return;
    }
    if (this.veil) {
      this.veil = undefined;
      // Drawing again lets a slide whose time ran out under the veil go on now.
      this.draw();
      return;
    }
    if (!this.settled) this.settle(performance.now());
    else if (!this.now?.forward(performance.now())) {
      this.nextSlide();
      return;
    }
    this.draw();
  }

  /**
   * Leaves the slide at once, whatever steps are left on it.
   */
  private nextSlide(): void {
    const next = this.course.next();
    if (next) this.go(next);
    else this.finish();
  }

  private finish(): void {
    // A slide to return to comes before looping and before the closing screen, and is shown as it
    // was left.
    const left = this.course.back();
    if (left) {
      this.go(left, true);
      return;
    }
    // A rehearsal doesn't loop, or it would never reach its end.
    if (this.settings.loops && !this.times) {
      this.go(this.course.first());
      return;
    }
    // Must precede the `end` veil, under which `measure` no longer counts. The later call from
    // `close` therefore adds nothing.
    this.measure();
    clearTimeout(this.dueTimer);
    this.veil = 'end';
    if (this.times) this.leave();
  }

  /**
   * Lifts a veil first, the closing screen included; then takes back the last clicked step; only
   * then goes to the slide before, which appears with all its steps done.
   */
  previous(): void {
    if (this.veil) this.veil = undefined;
    else if (this.now?.back()) this.draw();
    else this.go(this.course.previous(), true);
  }

  private measure(): void {
    const key = this.now?.slide.key;
    if (!this.times || key === undefined || this.veil === 'end') return;
    // Times add up over several visits: 4000 ms at first and 2500 ms after coming back make 6500.
    // Resetting `since` below keeps the same stretch from being counted twice.
    this.times.set(key, (this.times.get(key) ?? 0) + performance.now() - this.since);
    this.since = performance.now();
  }

  private showNumber(): void {
    const index = this.slides.findIndex(({ key }) => key === this.now?.slide.key);
    // The place is counted in the whole deck, as in `3 / 12`, even when the course takes only some
    // of the slides.
    const place = `${index + 1} / ${this.slides.length}`;
    const time = this.times ? ` · ${clockText(performance.now() - this.since)}` : '';
    this.number.textContent = place + time;
  }

  private layOut(): void {
    const { w, h: height } = this.deck.size;
    // The smaller ratio keeps the whole slide visible. A slide of 960 by 540 on a screen of 1920
    // by 1200 gets min(2, 2.22) = 2, thus a stage of 1920 by 1080.
    const scale = Math.min(this.screen.clientWidth / w, this.screen.clientHeight / height);
    Object.assign(this.stage.style, { width: `${w * scale}px`, height: `${height * scale}px` });
    this.now?.resize(scale);
    // The leaving slide is still visible during a transition and must keep the same size as the
    // new one.
    this.before?.resize(scale);
  }

  /* ------------------------------------------------------------ the speaker */

  private listen(): void {
    const { signal } = this.listening;
    new ResizeObserver(() => this.layOut()).observe(this.screen);
    // The editor below must not hear of any key.
    window.addEventListener('keydown', (event) => this.onKey(event), { capture: true, signal });
    const { screen } = this;
    // Where the last touch or click began. Without one, the handlers below take the distance as 0.
    let press: PointerEvent | null = null;
    screen.addEventListener('pointerdown', (event) => (press = event), { signal });
    // Keys go on to mean the show after a click on something.
    this.stage.addEventListener('mousedown', (event) => event.preventDefault(), { signal });
    screen.addEventListener(
      'pointermove',
      (event) => {
        this.wake();
        this.hover(event);
      },
      { signal },
    );
    screen.addEventListener(
      'click',
      (event) => {
        if (event.target instanceof Element && event.target.closest('.show-bar')) return;
        // A mouse may be dragged any distance and still clicks, since `pointerup` ignores it; for
        // touch and pen a long way across was a swipe and is dropped here.
        const across = press?.pointerType === 'mouse' ? 0 : event.clientX - (press?.clientX ?? event.clientX);
        if (Math.abs(across) < SWIPE) this.press(event);
      },
      { signal },
    );
    screen.addEventListener(
      'pointerup',
      (event) => {
        // From 300 to 240 the distance is -60: a swipe to the left, which goes on. A show for
        // passers-by takes no swipes.
        const across = event.clientX - (press?.clientX ?? event.clientX);
        if (event.pointerType === 'mouse' || Math.abs(across) < SWIPE || this.runsAlone) return;
        if (across < 0) this.next();
        else this.previous();
      },
      { signal },
    );
    screen.addEventListener(
      'contextmenu',
      (event) => contextMenu(event, this.runsAlone ? [{ label: '&End Show', run: this.leave }] : this.menu()),
      { signal },
    );
    // Needed to tell leaving full screen from entering it; a show that never filled the screen
    // isn't ended by this event.
    let wasFull = false;
    document.addEventListener(
      'fullscreenchange',
      () => {
        // The browser takes the key that ends the full screen for itself.
        if (wasFull && !document.fullscreenElement) this.leave();
        wasFull = document.fullscreenElement !== null;
      },
      { signal },
    );
  }

  private onKey(event: KeyboardEvent): void {
    // An open dialog or menu gets its keys itself, and combinations with these modifiers stay with
    // the browser.
    if (dialogOpen() || menuOpen() || event.ctrlKey || event.altKey || event.metaKey) return;
    const focused = event.target instanceof Element ? event.target : this.screen;
    const isPress = event.key === ' ' || event.key === 'Enter';
    // Tab has to move the focus, and a button of the bar has to answer to its own key press.
    if (event.key === 'Tab' || (isPress && focused.closest('.show-bar'))) return;
    event.preventDefault();
    event.stopPropagation();
    // Space and Enter use the focused link or object instead of going on, but not under a veil,
    // where it can't be seen.
    const target = isPress && !this.veil && this.stage.contains(focused) && this.now?.targetOf(focused);
    if (target) {
      this.use(target);
      return;
    }
    if (this.runsAlone && event.key !== 'Escape') return;
    // Taken before `typed` is emptied. With `1`, `2` and Enter the show jumps to slide 12, or to
    // slide 8 if there are only 8. Without digits it is 0, and Enter means next.
    const number = Number(this.typed);
    if (/^\d$/.test(event.key)) {
      this.typed += event.key;
      return;
    }
    this.typed = '';
    if (event.key === 'Enter' && number > 0) {
      this.jump(this.slides[Math.min(number, this.slides.length) - 1]);
      return;
    }
    const action = KEYS[event.key.length === 1 ? event.key.toLowerCase() : event.key];
    if (action) this.act(action);
  }

  /** Shows a slide that was asked for by itself; the show goes on from there. */
  private jump(slide: Slide | undefined): void {
    if (!slide) return;
    this.course.enter(slide);
    this.go(slide);
  }

  private act(action: (typeof KEYS)[string]): void {
    switch (action) {
      case 'next':
        this.next();
        break;
      case 'previous':
        this.previous();
        break;
      case 'first':
        this.go(this.course.first());
        break;
      case 'last':
        this.go(this.course.last());
        break;
      case 'black':
      case 'white':
        // The same key again lifts the veil, the other one changes its colour. The closing screen
        // can't be replaced this way.
        if (this.veil !== 'end') this.veil = this.veil === action ? undefined : action;
        break;
      case 'end':
        this.leave();
        break;
      case undefined:
    }
  }

  private menu(): MenuEntry[] {
    return [
      { label: '&Next', run: () => this.next() },
      { label: '&Previous', run: () => this.previous() },
      {
        label: '&Go to Slide',
        sub: this.slides.map((slide, i) => ({
          label: `${i + 1}  ${titleOf(slide.content().objects) || t('Slide {0}', i + 1)}`.replaceAll('&', '&&'),
          raw: true,
          // A function, because the current slide is to be compared when the menu asks, not when
          // it is built.
          checked: () => slide.key === this.now?.slide.key,
          run: () => this.jump(slide),
        })),
      },
      '-',
      { label: '&Black Screen', run: () => this.act('black') },
      { label: '&White Screen', run: () => this.act('white') },
      '-',
      { label: '&End Show', run: () => this.leave() },
    ];
  }

  /** Shows the bar and the pointer for a while. */
  private wake(): void {
    this.screen.classList.remove('idle');
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.screen.classList.add('idle'), IDLE_MS);
    // In a show for passers-by, each movement of the pointer also puts off the return to the first
    // slide. The timer sets itself again after each return.
    if (!this.runsAlone) return;
    clearTimeout(this.restartTimer);
    this.restartTimer = setTimeout(() => {
      this.go(this.course.first());
      this.wake();
    }, this.settings.restart);
  }

  /** What a click at a place is for. What is painted there covers all that lies below. */
  private targetAt({ clientX, clientY }: MouseEvent): ClickTarget | undefined {
    const { now: shown } = this;
    if (!shown || this.veil) return undefined;
    // The elements come topmost first. A drawn figure without a target ends the search, so a link
    // hidden beneath it can't be clicked.
    for (const element of document.elementsFromPoint(clientX, clientY)) {
      const target = shown.targetOf(element);
      if (target || element.closest('.drawn-figure')) return target;
    }
    return undefined;
  }

  private use(target: ClickTarget): void {
    if ('link' in target) {
      this.follow(target.link);
      return;
    }
    this.now?.press(target.id, performance.now());
    this.draw();
  }

  /** Some links are followed by pointing at them. */
  private hover(event: PointerEvent): void {
    this.screen.classList.toggle('on-target', this.targetAt(event) !== undefined);
    const { now: shown } = this;
    const { target, pointerType } = event;
    if (!shown || this.veil || pointerType === 'touch' || !(target instanceof Element)) return;
    const link = linkAt(target, shown.objectsAt(target), 'hover');
    // The pointer moves many times over the same link, which is followed only on arrival. Moving
    // off it clears `hovered`, so coming back follows it again.
    if (link === this.hovered) return;
    this.hovered = link;
    if (link) this.follow(link);
  }

  /** A click does what is under it, and goes on otherwise. */
  private press(event: MouseEvent): void {
    const { now: shown } = this;
    const target = this.targetAt(event);
    if (target) {
      this.use(target);
      return;
    }
    if (this.runsAlone) return;
    // A click on an empty place does nothing only if the slide refuses clicks, the show goes by
    // time and no steps are left; the timer then moves on. A click always counts while a veil is
    // up.
    const waits = shown?.transition?.waitsForClick !== false || !this.settings.byTime || !shown.isOver;
    if (waits || this.veil) this.next();
  }

  private follow({ url, part, action = '', sound, endsSounds }: Link): void {
    // Stopping comes before playing, or the link would silence its own sound.
    if (endsSounds) this.sounds.stop();
    this.sounds.play(sound?.media);
    const jump = /jump=(\w+)/.exec(action)?.[1];
    const target = slideOfLink(this.slides, part);
    const custom = /customshow\?id=(\d+)/.exec(action)?.[1];
    // Only the first match is followed: an address, then a slide, then a custom show, then a named
    // jump. An action with `customshow?id=2&return=true` starts show 2 and hands over the current
    // slide as the one to return to.
    if (url) linkDialog(url);
    else if (target) this.jump(target);
    else if (custom !== undefined) {
      this.go(this.course.turnTo(custom, action.includes('return=true') ? this.now?.slide : undefined));
    } else if (jump === 'nextslide') this.nextSlide();
    else if (jump === 'previousslide') this.go(this.course.previous(), true);
    else if (jump === 'firstslide') this.act('first');
    else if (jump === 'lastslide') this.act('last');
    else if (jump === 'lastslideviewed') this.jump(this.slides.find(({ key }) => key === this.lastSeen));
    else if (jump === 'endshow') this.leave();
  }
}
