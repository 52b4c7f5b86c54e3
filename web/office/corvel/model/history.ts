/** What a step changed, for whoever works out formulas or shows the sheet. */
export interface Changes<Place> {
  /** Cells with other contents than before. A cell may come up twice. */
  readonly cells: readonly Place[];
  /** Cells that only look different. */
  readonly formats: readonly Place[];
  /** Rows, columns, sheets, names or tables changed, so that references may mean something else. */
  readonly structure: boolean;
  /** Something else than cells changed, as a height or a list of the sheet. */
  readonly others: boolean;
}

interface Assignment {
  target: object;
  key: PropertyKey;
  old: unknown;
}

interface Step<Place> {
  label: string;
  /** The next step with the same mark becomes part of this one. */
  joins?: string | undefined;
  assignments: Assignment[];
  cells: Place[];
  formats: Place[];
  structure: boolean;
  others: boolean;
}

export type HistoryEvent = 'edit' | 'undo' | 'redo';

const MAX_STEPS = 100;

/**
 * All changes to a workbook that can be undone. A step notes the old value of every field that it sets, so whatever is
 * made of plain fields can be changed: sheets, rows, lists of cells.
 */
export class History<Place> {
  private done: Step<Place>[] = [];
  private undone: Step<Place>[] = [];
  private open: Step<Place> | null = null;
  private forgotten = 0;
  /** Another number after every step, undoing and redoing. */
  version = 0;
  /** Adds to a step what follows from it, before it ends. It is given the cells with other contents. */
  complete: (cells: readonly Place[]) => void = () => {};
  private readonly listeners = new Set<(changes: Changes<Place>, event: HistoryEvent) => void>();

  /** Hears of every step, and of its being undone or redone. Listeners are called in their order. */
  onChange(listener: (changes: Changes<Place>, event: HistoryEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** True while everything is as it was read. */
  get untouched(): boolean {
    return this.done.length + this.forgotten === 0;
  }

  get undoLabel(): string | undefined {
    return this.done.at(-1)?.label;
  }

  get redoLabel(): string | undefined {
    return this.undone.at(-1)?.label;
  }

  /**
   * Runs `change` as one step. Inside another step it becomes part of that. A failure takes everything back. Steps in a
   * row with the same `joins` are undone together.
   */
  tx<T>(label: string, change: () => T, joins?: string): T {
    if (this.open) return change();
    const step: Step<Place> = { label, assignments: [], cells: [], formats: [], structure: false, others: false };
    this.open = step;
    let result: T;
    try {
      result = change();
      if (step.cells.length > 0) this.complete([...step.cells]);
    } catch (error) {
      reverse(step.assignments);
      throw error;
    } finally {
      this.open = null;
    }
    if (step.assignments.length === 0) return result;
    const before = this.done.at(-1);
    if (joins !== undefined && before?.joins === joins) {
      before.assignments.push(...step.assignments);
      before.cells.push(...step.cells);
      before.formats.push(...step.formats);
    } else {
      this.done.push({ ...step, joins });
    }
    this.undone = [];
    if (this.done.length > MAX_STEPS) {
      this.done.shift();
      this.forgotten++;
    }
    this.tell(step, 'edit');
    return result;
  }

  /** Takes everything as it was opened: there is nothing to undo. */
  forget(): void {
    this.done = [];
    this.undone = [];
  }

  /** What comes next is a step of its own. */
  pause(): void {
    const last = this.done.at(-1);
    if (last) last.joins = undefined;
  }

  /** Sets a field, also one that is read-only for everybody else. */
  set<T extends object, K extends keyof T>(target: T, key: K, value: T[K]): void {
    if (!this.open) throw new Error('A change needs a step that it belongs to');
    if (target[key] === value) return;
    this.open.assignments.push({ target, key, old: target[key] });
    this.open.others ||= !Array.isArray(target);
    target[key] = value;
  }

  /** Notes that a cell has other contents, or only looks different. */
  touch(place: Place, isFormat = false): void {
    (isFormat ? this.open?.formats : this.open?.cells)?.push(place);
  }

  /** Notes that references may mean something else. */
  touchStructure(): void {
    if (this.open) this.open.structure = true;
  }

  undo(): boolean {
    const step = this.done.pop();
    if (!step) return false;
    this.undone.push(step);
    reverse(step.assignments);
    this.tell(step, 'undo');
    return true;
  }

  redo(): boolean {
    const step = this.undone.pop();
    if (!step) return false;
    this.done.push(step);
    reverse(step.assignments);
    this.tell(step, 'redo');
    return true;
  }

  private tell({ cells, formats, structure, others }: Step<Place>, event: HistoryEvent): void {
    this.version++;
    for (const listener of this.listeners) listener({ cells, formats, structure, others }, event);
  }
}

/** Exchanges every field with its noted value, the last first, and notes what takes it back again. */
function reverse(assignments: Assignment[]): void {
  assignments.reverse();
  for (const assignment of assignments) {
    const target = assignment.target as Record<PropertyKey, unknown>;
    const current = target[assignment.key];
    target[assignment.key] = assignment.old;
    assignment.old = current;
  }
}
