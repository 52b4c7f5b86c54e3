/*
 * Decides whether the assistant is on the page, and turns clicks, menu entries and window events
 * into poses and questions for a Scout. The wish for him and his place lie in the settings, are
 * read afresh at each use, and so carry over to other windows. The constructor registers the
 * command and the listeners even when he is unwanted; the Scout itself is made at the first show
 * and kept after that. Reactions to commands, saves, messages and printing go through one gate,
 * which lets them pass only while he is visible, silent and not frozen.
 */
import { asRecord } from '../../../../src/common/json.ts';
import type { AssistantControl } from '../contract.ts';
import { isMobile } from '../core/platform.ts';
import { settingsOf } from '../page/head.ts';
import { N, t } from '../page/i18n.ts';
import { cmd, enabled, exec } from '../ui/commands.ts';
import { openMenu } from '../ui/menus.ts';
import { ui } from '../ui/toolkit.ts';
import { commandPoses, saveCommands } from './command-poses.ts';
import { Scout } from './scout.ts';

const WIDTH = 154;
/**
 * 154 * 235 / 260 is 139.19, so he is 139 high.
 */
const HEIGHT = Math.round((WIDTH * 235) / 260);
/**
 * Distances from the window's right and lower edges, used until he has been dragged.
 */
const HOME = { r: 24, b: 56 };

const STATE = 'mellori.assistant';
const GREETED = 'scout.lastGreetedDay';
const HIDDEN = 'scout.lastHiddenDay';

const LABEL = N('Scout, the assistant. Click him for help; right-click for more.');
const QUESTION = N('What would you like to do?');
const GREETED_QUESTION = N('{0} What would you like to do?');
const POINTING = N('Type what you want to do in Search commands, up there.');
const MORNING = N("Good morning! I'm Scout, your soon-to-be-AI assistant. For now, I mostly fetch.");
const AFTERNOON = N("Good afternoon! I'm Scout, your soon-to-be-AI assistant. For now, I mostly fetch.");
const EVENING = N("Good evening! I'm Scout, your soon-to-be-AI assistant. For now, I mostly fetch.");

/** While he comes or goes, nothing else counts. */
const COMINGS_AND_GOINGS = ['Show', 'Greeting', 'Hide', 'GoodBye'];

interface HelpChoice {
  label: string;
  /** A choice without a test is always offered. */
  isOffered?: () => boolean;
  run?: () => unknown;
}

/**
 * A promise with its own resolver. The object also serves as the identity of the period, by which
 * a late timer sees whether its period still runs.
 */
interface BusyPeriod {
  ended: Promise<void>;
  end: () => void;
}

const settings = settingsOf(window);

/**
 * The local day, only ever compared for equality. Months count from 0, so March, a 2, becomes 03.
 */
function today(): string {
  const now = new Date();
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`;
}

function storedState(): Record<string, unknown> {
  try {
    return asRecord(JSON.parse(settings.get(STATE, '{}')));
  } catch {
    // What somebody else has broken counts as nothing.
    return {};
  }
}

/**
 * Merges into what is stored, so that switching him on or off keeps his place, and dragging him
 * keeps the wish.
 */
function store(change: Record<string, unknown>): void {
  settings.set(STATE, JSON.stringify({ ...storedState(), ...change }));
}

/** He stays away for the rest of a day on which he was sent off, and comes by himself only where there is room for him. */
function isWanted(): boolean {
  if (settings.get(HIDDEN) === today()) return false;
  // An explicit wish counts on a mobile and under automation too. A stored false doesn't keep him
  // away by itself: elsewhere he is back the next day.
  return storedState().on === true || (!isMobile && !navigator.webdriver);
}

/** The day's first greeting; empty after that. */
function dailyGreeting(): string {
  if (settings.get(GREETED) === today()) return '';
  // Asking for the greeting uses it up, so call this only when he is about to speak. Hours 5 to 11
  // are morning, 12 to 17 afternoon, and 18 to 4 evening.
  settings.set(GREETED, today());
  const hour = new Date().getHours();
  if (hour >= 5 && hour < 12) return t(MORNING);
  return t(hour >= 12 && hour < 18 ? AFTERNOON : EVENING);
}

const isCalm = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Sits in a corner of the page, helps when asked, and takes part in what the user does. */
class Assistant implements AssistantControl {
  #scout: Scout | null = null;
  /**
   * Whether he is wanted, not whether he can be seen: between the start of the page and his
   * entrance this is true while there is no scout.
   */
  #isShown = isWanted();
  /**
   * Kept here as well, because the window may lose the focus before the scout is made.
   */
  #isFrozen = false;
  #busy: BusyPeriod | null = null;
  #lastCommand = '';

  /**
   * Tested and translated each time he asks, so the offer follows the commands that are enabled at
   * that moment.
   */
  readonly #choices: readonly HelpChoice[] = [
    {
      label: N('Find a command by name'),
      isOffered: () => Boolean(ui.searchInput()),
      run: () => this.#pointToSearch(),
    },
    { label: N('Look something up in Help'), isOffered: () => enabled('help'), run: () => exec('help') },
    { label: N('Get started'), isOffered: () => enabled('gettingStarted'), run: () => exec('gettingStarted') },
    {
      label: N('See the keyboard shortcuts'),
      isOffered: () => enabled('keyboardHelp'),
      run: () => exec('keyboardHelp'),
    },
    { label: N('Show me a trick'), run: () => this.#scout?.animate() },
    { label: N('Nothing for now') },
  ];

  constructor() {
    const shownLabel = () => (this.#isShown ? N('Hide the &Assistant') : N('Show the &Assistant'));
    cmd('showAssistant', {
      // A getter, so that the menu names the opposite of the present state each time it is read.
      get label() {
        return shownLabel();
      },
      tip: 'Scout, the assistant',
      icon: 'assistant',
      run: () => (this.#isShown ? this.hide() : this.show(true)),
    });
    this.#followUser();
    this.#followWork();
    settings.on((key) => {
      if (key !== null && key !== STATE && key !== HIDDEN) return;
      // Dragging him writes to the same key, so a change often leaves the wish as it was. Only a
      // real difference moves him.
      if (isWanted() === this.#isShown) return;
      if (this.#isShown) this.hide(true);
      else this.show();
    });
    // Checked again after the pause, as he may have been sent off or called up in the meantime.
    const comeIn = () => setTimeout(() => this.#isShown && !this.#scout && this.show(), 400);
    if (!this.#isShown) return;
    // Once the page is complete, its load event has passed and would never call the listener.
    if (document.readyState === 'complete') comeIn();
    else window.addEventListener('load', comeIn, { once: true });
  }

  shown(): boolean {
    return this.#isShown;
  }

  scout(): Scout | null {
    return this.#scout;
  }

  /**
   * With force he plays Greeting even if the day's greeting has been said; he then comes without a
   * question.
   */
  show(force = false): void {
    if (!this.#isShown) {
      this.#isShown = true;
      store({ on: true });
      // Without this, isWanted would stay false for the rest of the day.
      settings.remove(HIDDEN);
    }
    this.#scout ??= this.#makeScout();
    const scout = this.#scout;
    const greeting = dailyGreeting();
    // Interrupts, so that calling him back cuts a farewell short.
    void scout.play(force || greeting ? 'Greeting' : 'Show', { interrupt: true });
    if (!greeting) return;
    void scout.delay(900);
    this.#ask(scout, t(GREETED_QUESTION, greeting));
  }

  /**
   * Notes the wish even if no scout has been made yet, which also stops an entrance that is still
   * due.
   */
  hide(instant = false): void {
    if (this.#isShown) {
      this.#isShown = false;
      store({ on: false });
      settings.set(HIDDEN, today());
    }
    const scout = this.#scout;
    if (!scout || scout.hidden) return;
    scout.stop();
    void (instant ? scout.hide(true) : scout.play('GoodBye'));
  }

  #makeScout(): Scout {
    const scout = new Scout({
      size: WIDTH,
      label: t(LABEL),
      onclick: () => {
        if (scout.hidden) return;
        // Read before the stop, which closes the balloon. A click on him thus opens the question
        // or closes it.
        const wasOpen = isSpeaking(scout);
        scout.stop();
        if (!wasOpen) this.#ask(scout, t(QUESTION));
      },
      onmenu: (x, y) => this.#openMenu(scout, x, y),
      // Stored as distances to the lower right corner. In a window of 1280 by 800, a drop at
      // (1002, 545) gives r = 1280 - 154 - 1002 = 124 and b = 800 - 139 - 545 = 116.
      onmoved: (x, y) => store({ r: Math.round(innerWidth - WIDTH - x), b: Math.round(innerHeight - HEIGHT - y) }),
    });
    scout.freeze(this.#isFrozen);
    placeHome(scout);
    return scout;
  }

  #openMenu(scout: Scout, x: number, y: number): void {
    const search = {
      label: N('&Search commands'),
      key: 'Alt+Q',
      enabled: () => ui.searchInput(),
      run: () => this.#pointToSearch(),
    };
    const animate = () => {
      scout.stop();
      void scout.animate();
    };
    const hide = { label: N('&Hide'), run: () => this.hide() };
    openMenu([{ label: N('&Animate!'), run: animate }, '-', search, 'help', '-', hide], { x, y });
  }

  #ask(scout: Scout, question: string): void {
    const offered = this.#choices.filter(({ isOffered }) => !isOffered || isOffered());
    const choices = offered.map((choice) => ({ label: t(choice.label), value: choice }));
    // A question that is stopped answers null, and then nothing runs. A choice without run only
    // ends the question.
    void scout.ask<HelpChoice>(question, choices).then((picked) => {
      if (picked && typeof picked === 'object') picked.run?.();
    });
  }

  #pointToSearch(): void {
    const input = ui.searchInput();
    if (!input) return;
    const scout = this.#scout?.stop();
    // He points at the middle of the field: left 400 and width 200 give 500. The focus moves at
    // once, without waiting for his gesture or words.
    const { left, top, width, height } = input.getBoundingClientRect();
    void scout?.gestureAt(left + width / 2, top + height / 2);
    void scout?.speak(t(POINTING));
    input.focus();
  }

  /* ------------------------------------------------------------ taking part */

  /** Whether he may do something about what has happened. */
  #isFree(scout: Scout): boolean {
    return !scout.hidden && !this.#isFrozen && !isSpeaking(scout) && !isCalm();
  }

  #react(pose: string): void {
    const scout = this.#scout;
    if (!scout || !this.#isFree(scout)) return;
    const now = scout.current?.name ?? '';
    // A pose that is already playing isn't started over.
    if (now === pose || COMINGS_AND_GOINGS.includes(now)) return;
    // A later reaction takes the place of one that still waits, which then ends as not completed.
    // So only a pose that was played to its end leads on to Processing, and only while work goes
    // on.
    void scout.play(pose, { next: true }).then((completed) => {
      if (completed && this.#busy) void scout.play('Processing', { until: this.#busy.ended });
    });
  }

  #startBusyPeriod(): void {
    // Lets a Processing pose that waits for the former period come to its end.
    this.#busy?.end();
    const { promise, resolve } = Promise.withResolvers<void>();
    const busy: BusyPeriod = { ended: promise, end: resolve };
    this.#busy = busy;
    // Work that ends within 400 ms shows nothing. The comparison also stops the timer of a period
    // that has been replaced.
    setTimeout(() => {
      const scout = this.#scout;
      if (this.#busy !== busy || !scout || !this.#isFree(scout)) return;
      // A pose in progress isn't disturbed; if it came from a reaction, that one goes on to
      // Processing itself.
      if (!scout.current || scout.current.idle) void scout.play('Processing', { next: true, until: busy.ended });
    }, 400);
  }

  #followWork(): void {
    const hear = <Detail>(name: string, listener: (detail: Detail) => void) =>
      window.addEventListener(name, (event) => listener((event as CustomEvent<Detail>).detail));
    hear<{ id: string }>('mo-command', ({ id }) => {
      // Noted even without a pose, since the event for a save is judged by the last command. A
      // save that follows some other command gets no reaction.
      this.#lastCommand = id;
      const pose = commandPoses.get(id);
      if (pose) this.#react(pose);
    });
    hear('mo-saved', () => {
      if (saveCommands.has(this.#lastCommand)) this.#react('Save');
    });
    hear<{ on: boolean }>('mo-busy', ({ on }) => {
      if (on) this.#startBusyPeriod();
      else {
        this.#busy?.end();
        this.#busy = null;
      }
    });
    hear<{ icon?: string }>('mo-message', ({ icon }) => {
      if (icon === 'warn' || icon === 'error') this.#react('Alert');
    });
    window.addEventListener('beforeprint', () => this.#react('Print'));
  }

  #followUser(): void {
    for (const name of ['keydown', 'pointerdown', 'wheel']) {
      // Capturing hears the event before a handler further in can stop it; passive keeps the wheel
      // from waiting for this listener.
      window.addEventListener(name, () => this.#scout?.userActive(), { capture: true, passive: true });
    }
    let leaving: ReturnType<typeof setTimeout> | undefined;
    window.addEventListener('blur', () => {
      clearTimeout(leaving);
      leaving = setTimeout(() => {
        // The window also loses the focus to a frame within the page, where the document still
        // counts as focused. He freezes only if the focus is really gone after 250 ms.
        if (document.hasFocus()) return;
        this.#isFrozen = true;
        this.#scout?.freeze(true);
      }, 250);
    });
    window.addEventListener('focus', () => {
      clearTimeout(leaving);
      this.#isFrozen = false;
      this.#scout?.freeze(false).userActive();
    });
    window.addEventListener('resize', () => this.#scout && placeHome(this.#scout));
  }
}

const isSpeaking = (scout: Scout) => scout.balloon?.classList.contains('is-on') === true;

/** He keeps his distance to the lower right corner, whatever the window's size. */
function placeHome(scout: Scout): void {
  const { r, b } = storedState();
  // The stored state may hold anything, so whatever isn't a number gives way to the usual
  // distance.
  const distance = (value: unknown, usual: number) => (typeof value === 'number' ? value : usual);
  scout.placeAt(innerWidth - WIDTH - distance(r, HOME.r), innerHeight - HEIGHT - distance(b, HOME.b));
}

const ABSENT: AssistantControl = { show: () => {}, hide: () => {}, shown: () => false, scout: () => null };

/** An embedded page has no assistant, and nothing that speaks of one. */
export function startAssistant(): AssistantControl {
  // The constructor doesn't run for an embedded page, so neither the command nor a listener comes
  // into being, and callers can use the control without a test.
  return document.documentElement.dataset.look === 'ostrel' ? ABSENT : new Assistant();
}
