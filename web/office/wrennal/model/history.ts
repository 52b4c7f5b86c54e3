import type { Doc } from './document.ts';
import type { Selection } from './places.ts';

export interface State {
  doc: Doc;
  selection: Selection | null;
}

export interface Edit extends State {
  /** Shown beside Undo. */
  label: string;
  /** Edits that follow each other with the same word here are undone together, as typed letters. */
  joins?: string;
}

interface Step {
  label: string;
  joins?: string;
  before: State;
  after: State;
}

const MOST_STEPS = 500;

/**
 * The document as it is, and as it was. Documents share what they have in common, so a step costs no more than what it
 * changed, and what is shown finds out by itself which records are new.
 */
export class History {
  private state: State;
  private steps: Step[] = [];
  /** How many of the steps are done; those after them were undone. */
  private done = 0;
  private readonly onChange: (now: State, before: State) => void;

  constructor(doc: Doc, onChange: (now: State, before: State) => void) {
    this.state = { doc, selection: null };
    this.onChange = onChange;
  }

  get doc(): Doc {
    return this.state.doc;
  }

  get selection(): Selection | null {
    return this.state.selection;
  }

  /** Labels of the next step back and forth, where there is one. */
  get undoLabel(): string | undefined {
    return this.steps[this.done - 1]?.label;
  }

  get redoLabel(): string | undefined {
    return this.steps[this.done]?.label;
  }

  /** Makes an edit. One that leaves the document as it is only moves the selection. */
  commit({ label, joins, doc, selection }: Edit): void {
    const [before, after] = [this.state, { doc, selection }];
    if (doc === before.doc) {
      this.select(selection);
      return;
    }
    const last = this.steps[this.done - 1];
    this.steps.length = this.done;
    if (joins !== undefined && last?.joins === joins) last.after = after;
    else this.steps.push({ label, joins, before, after });
    if (this.steps.length > MOST_STEPS) this.steps.shift();
    this.done = this.steps.length;
    this.show(after);
  }

  select(selection: Selection | null): void {
    this.state = { ...this.state, selection };
  }

  /** Ends a run of joined edits, as a click elsewhere does. */
  pause(): void {
    const last = this.steps[this.done - 1];
    if (last) delete last.joins;
  }

  undo(): boolean {
    const step = this.steps[this.done - 1];
    if (!step) return false;
    this.done--;
    this.pause();
    this.show(step.before);
    return true;
  }

  redo(): boolean {
    const step = this.steps[this.done];
    if (!step) return false;
    this.done++;
    this.show(step.after);
    return true;
  }

  private show(state: State): void {
    const before = this.state;
    this.state = state;
    this.onChange(state, before);
  }
}
