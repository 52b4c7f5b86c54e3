import { changeSheet } from './changes.ts';
import type { Deck, Slide, SlideSheet } from './deck.ts';

/** What the user has before them. It comes back with the state that it belongs to. */
export interface Focus {
  /** The key of the slide that shows. */
  readonly slide: string;
  /** The ids of the objects that are selected on it. */
  readonly objects: readonly string[];
}

export interface Step {
  readonly label: string;
  readonly deck: Deck;
  readonly focus: Focus;
  /** Steps that follow each other with the same word here are undone together, as typed letters. */
  readonly joins?: string;
}

export interface ChangeOptions {
  joins?: string;
  /** What shows and is selected after the change. */
  focus?: Partial<Focus>;
}

const MOST_STEPS = 500;

/** The presentation in the window: what it is now, what is selected in it, and how it came to that. */
export class Presentation {
  /** Steps back, each with the state before it. */
  readonly undoable: Step[] = [];
  readonly redoable: Step[] = [];
  /** Set for viewing: every edit is refused. */
  readOnly = false;
  private state: { deck: Deck; focus: Focus };
  /** The state that is saved, if any is. */
  private saved: Deck | null;
  private readonly listeners = new Set<(before: Deck) => void>();
  private readonly focusListeners = new Set<() => void>();

  constructor(deck: Deck) {
    this.state = { deck, focus: firstFocus(deck) };
    this.saved = deck;
  }

  /** Whether there is something to save. What was undone needs no saving. */
  get dirty(): boolean {
    return this.deck !== this.saved;
  }

  set dirty(isDirty: boolean) {
    this.saved = isDirty ? null : this.deck;
  }

  /** A state has been saved, which need no longer be the present one. */
  markSaved(deck: Deck): void {
    this.saved = deck;
  }

  get deck(): Deck {
    return this.state.deck;
  }

  get focus(): Focus {
    return this.state.focus;
  }

  /** Of the slide that shows; -1 in an empty presentation. */
  get index(): number {
    return this.deck.slides.findIndex(({ key }) => key === this.focus.slide);
  }

  get slide(): Slide | undefined {
    return this.deck.slides[this.index];
  }

  /** Hears of every new state, after an undo as well. Gives the function that ends it. */
  onChange(listener: (before: Deck) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Hears when another slide shows or other objects are selected. */
  onFocus(listener: () => void): () => void {
    this.focusListeners.add(listener);
    return () => this.focusListeners.delete(listener);
  }

  /** Another presentation takes this one's place. */
  load(deck: Deck): void {
    this.undoable.length = 0;
    this.redoable.length = 0;
    this.saved = deck;
    this.show({ deck, focus: firstFocus(deck) });
  }

  /** Makes an edit, which can be undone under its label. */
  change(label: string, change: (deck: Deck) => Deck, { joins, focus }: ChangeOptions = {}): void {
    const deck = this.readOnly ? this.deck : change(this.deck);
    if (deck !== this.deck) {
      if (joins === undefined || this.undoable.at(-1)?.joins !== joins) this.push(label, joins);
      this.replace(deck, focus);
    } else if (focus) this.select(focus);
  }

  /** Makes an edit to the slide that shows. */
  changeSlide(label: string, change: (sheet: SlideSheet) => SlideSheet, options?: ChangeOptions): void {
    this.change(label, (deck) => changeSheet(deck, this.focus.slide, change), options);
  }

  /** Opens a step: what is replaced from here on is undone with it. */
  push(label: string, joins?: string): void {
    this.undoable.push({ label, ...this.state, ...(joins !== undefined && { joins }) });
    if (this.undoable.length > MOST_STEPS) this.undoable.shift();
    this.redoable.length = 0;
  }

  /** A new state within the step that is open. */
  replace(deck: Deck, focus: Partial<Focus> = {}): void {
    this.show({ deck, focus: { ...this.focus, ...focus } });
  }

  select(focus: Partial<Focus>): void {
    const next = { ...this.focus, ...focus };
    const isSame = next.slide === this.focus.slide && String(next.objects) === String(this.focus.objects);
    if (isSame) return;
    this.pause();
    this.state = { ...this.state, focus: next };
    for (const listener of this.focusListeners) listener();
  }

  /** Ends a run of joined steps, as a click elsewhere does. */
  pause(): void {
    const last = this.undoable.pop();
    if (!last) return;
    const { joins: _, ...step } = last;
    this.undoable.push(step);
  }

  undo(): boolean {
    return this.go(this.undoable, this.redoable);
  }

  redo(): boolean {
    return this.go(this.redoable, this.undoable);
  }

  private go(from: Step[], to: Step[]): boolean {
    const step = this.readOnly ? undefined : from.pop();
    if (!step) return false;
    const { label, deck, focus } = step;
    to.push({ label, ...this.state });
    // What is typed from here on is a step of its own, and no longer leads to what was undone.
    this.pause();
    this.show({ deck, focus });
    return true;
  }

  private show(state: { deck: Deck; focus: Focus }): void {
    const before = this.state;
    this.state = state;
    if (state.deck !== before.deck) for (const listener of this.listeners) listener(before.deck);
    if (state.focus !== before.focus) for (const listener of this.focusListeners) listener();
  }
}

const firstFocus = ({ slides }: Deck): Focus => ({ slide: slides[0]?.key ?? '', objects: [] });
