import { type Cell, type CellValue, type Formula, setResult } from '../model/cell.ts';
import { contains } from '../model/ranges.ts';
import type { CellPlace, Sheet, Workbook, WorkbookChanges } from '../model/workbook.ts';
import { attempt, single, UNKNOWN } from './compile.ts';
import { Dependants, type WatchedRange } from './dependants.ts';
import { columnOf, rowOf } from './print.ts';
import { areasRead, findName, isVolatile, type Program, programOf, programOfName } from './program.ts';
import { RangeMemory } from './range-memory.ts';
import type { Scope } from './scope.ts';
import { dropLeftover, spill, takeBackSpill } from './spilling.ts';
import { type Area, type CellReader, Failure, isError, isGrid, NAME, nearly, type Value } from './values.ts';

/**
 * How far the work on a formula is. It is `due` when something that it reads may have changed. While it is `waiting`, what it
 * names is worked out first. An `asking` one runs without that and asks for what it really needs, since what it names may need
 * it in turn: not every branch is taken.
 */
type State = 'done' | 'due' | 'waiting' | 'asking';

/** A formula in its cell. */
export interface Entry {
  readonly sheet: Sheet;
  readonly r: number;
  readonly c: number;
  cell: Cell;
  formula: Formula;
  readonly program: Program;
  readonly ranges: WatchedRange<Entry>[];
  state: State;
  /** The cell holds something else by now. */
  gone: boolean;
  /** Who reads its cell, as it was found when the readers had `version`. */
  readers: readonly Entry[];
  around: readonly WatchedRange<Entry>[];
  version: number;
}

/** Thrown by a read that meets cells without their new results. */
class Missing {
  readonly entries: Entry[];

  constructor(entries: Entry[]) {
    this.entries = entries;
  }
}

/** Results of these are old as soon as the file is. */
const CHANGES_WITH_TIME = /\b(?:NOW|TODAY|RAND|RANDBETWEEN|RANDARRAY)\(/i;

const NOBODY: readonly never[] = [];

const SLICE_MS = 30;
const PREPARED = 1000;

/** By column and row: what hangs together mostly lies one below the other, and then near in memory too. */
type Entries = (Entry | undefined)[][];

/** Keeps the results of all formulas of a workbook, and works out again what a change has reached. */
export class Recalculation {
  private readonly wb: Workbook;
  private entries = new Map<Sheet, Entries>();
  /** Those of the sheet that was asked for last. */
  private last: { sheet: Sheet | null; entries: Entries } = { sheet: null, entries: [] };
  private dependants = new Dependants<Entry>();
  private readonly volatile = new Set<Entry>();
  private indexed = false;
  private readonly memory = new RangeMemory();

  /** What is due, in the order in which it came up, up to `end`. The list stays for the next time. */
  private due: Entry[] = [];
  private end = 0;
  /** The first that nobody has begun. */
  private next = 0;
  /** The first whose readers nobody has looked up. */
  private followed = 0;
  private readonly stack: Entry[] = [];
  private open = 0;
  /** Counts calculations, so that notes of an earlier one don't count. */
  private run = 0;
  private timer: ReturnType<typeof setTimeout> | null = null;

  /** So many formulas look for what they need before they run. Most come up in an order in which none has to. */
  private prepared = 0;

  private readonly listeners = new Set<() => void>();
  private waiting: (() => void)[] = [];
  private readonly scope: Scope;

  constructor(wb: Workbook) {
    this.wb = wb;
    this.scope = this.scopeAt({ sheet: wb.activeSheet, r: 0, c: 0 }, this.reader);
    wb.history.onChange((changes) => this.onChange(changes));
    if (this.hasOpenResults()) {
      this.index();
      this.begin(this.all().filter(({ cell, formula }) => cell.v === null || CHANGES_WITH_TIME.test(formula.text)));
    }
  }

  get busy(): boolean {
    return this.open > 0;
  }

  settled(): Promise<void> {
    return this.busy ? new Promise((resolve) => void this.waiting.push(resolve)) : Promise.resolve();
  }

  onResults(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  recalculate(): void {
    this.reset();
    this.index();
    this.begin(this.all());
  }

  /** Where a formula runs that no cell holds. It takes the results as they are, and `entered` for that of its place. */
  scopeOf(place: CellPlace, entered?: Cell): Scope {
    const isPlace = (sheet: Sheet, r: number, c: number) => sheet === place.sheet && r === place.r && c === place.c;
    const value = (sheet: Sheet, r: number, c: number) =>
      (entered && isPlace(sheet, r, c) ? entered : sheet.get(r, c))?.v ?? null;
    const each: CellReader['each'] = ({ sheet, r1, c1, r2, c2 }, visit) => {
      sheet.each(r1, c1, r2, c2, (cell, r, c) => {
        if (!entered || !isPlace(sheet, r, c)) visit(cell.v, r, c);
      });
      const isInside = sheet === place.sheet && contains({ r1, c1, r2, c2 }, place.r, place.c);
      if (entered && isInside) visit(entered.v, place.r, place.c);
    };
    return this.scopeAt(place, { value, each });
  }

  private scopeAt(place: CellPlace, reader: CellReader): Scope {
    return {
      wb: this.wb,
      ...place,
      reader,
      name: (name, sheets, scope) => {
        if (sheets?.book) throw UNKNOWN;
        const owner = sheets ? (this.wb.sheetByName(sheets.first) ?? scope.sheet) : scope.sheet;
        const found = findName(this.wb, owner, name);
        const program = found && programOfName(found);
        if (found && !program) throw UNKNOWN;
        return program ? program.run({ ...scope, locals: undefined }) : undefined;
      },
    };
  }

  /* ------------------------------------------------------------- who reads what */

  private hasOpenResults(): boolean {
    const checked = new Set<Formula>();
    return this.wb.sheets.some((sheet) =>
      sheet.rows.some((row) =>
        row?.cells.some((cell) => {
          if (!cell?.f) return false;
          if (cell.v === null && !cell.f.kept) return true;
          if (checked.has(cell.f)) return false;
          checked.add(cell.f);
          return CHANGES_WITH_TIME.test(cell.f.text);
        }),
      ),
    );
  }

  private reset(): void {
    this.entries = new Map();
    this.last = { sheet: null, entries: [] };
    this.dependants = new Dependants();
    this.volatile.clear();
    this.indexed = false;
    this.due = [];
    this.emptyQueue();
    this.stack.length = 0;
    this.open = 0;
  }

  private index(): void {
    if (this.indexed) return;
    this.indexed = true;
    for (const sheet of this.wb.sheets) {
      sheet.rows.forEach((row, r) =>
        row?.cells.forEach((cell, c) => {
          if (cell?.f && !dropLeftover(sheet, r, c, cell.f)) this.enter(sheet, r, c, cell);
        }),
      );
    }
  }

  private all(): Entry[] {
    const all: Entry[] = [];
    for (const columns of this.entries.values())
      columns.forEach((column) => column.forEach((entry) => entry && all.push(entry)));
    return all;
  }

  private entryAt(sheet: Sheet, r: number, c: number): Entry | undefined {
    return this.entriesOf(sheet)[c]?.[r];
  }

  private entriesOf(sheet: Sheet): Entries {
    if (this.last.sheet === sheet) return this.last.entries;
    const entries = this.entries.get(sheet) ?? [];
    this.entries.set(sheet, entries);
    this.last = { sheet, entries };
    return entries;
  }

  /** The entry whose result a cell shows: of an array formula, that of its first cell. */
  private entryOf(sheet: Sheet, r: number, c: number, formula: Formula): Entry | undefined {
    const { array } = formula;
    return array ? this.entryAt(sheet, array.r1, array.c1) : this.entryAt(sheet, r, c);
  }

  private enter(sheet: Sheet, r: number, c: number, cell: Cell): Entry | null {
    const formula = cell.f;
    const { array } = formula ?? {};
    if (!formula || (array && (array.r1 !== r || array.c1 !== c))) return null;
    const program = programOf(formula);
    if (!program) return null;
    const entry: Entry = {
      sheet,
      r,
      c,
      cell,
      formula,
      program,
      ranges: [],
      state: 'done',
      gone: false,
      readers: NOBODY,
      around: NOBODY,
      version: -1,
    };
    for (const corner of program.cells) {
      this.dependants.addCell(entry, sheet, rowOf(corner, r), columnOf(corner, c));
    }
    if (program.sources.length > 0) {
      for (const area of areasRead(program, this.wb, sheet, r, c))
        entry.ranges.push(this.dependants.addRange(entry, area));
    }
    // What somebody puts in the way of the results concerns the formula too.
    if (formula.spills && array) this.dependants.addRange(entry, { sheet, ...array });
    if (isVolatile(program, this.wb, sheet)) this.volatile.add(entry);
    (this.entriesOf(sheet)[c] ??= [])[r] = entry;
    return entry;
  }

  /* ------------------------------------------------------------- what is due */

  private onChange({ cells, formats, structure }: WorkbookChanges): void {
    this.memory.clear();
    if (structure) {
      this.recalculate();
      return;
    }
    const outdated = this.followFormats(formats);
    if (cells.length === 0) {
      if (outdated.length > 0) this.begin(outdated);
      return;
    }
    this.index();
    const changed: Entry[] = [...this.volatile, ...outdated];
    for (const { sheet, r, c } of cells) {
      const cell = sheet.get(r, c);
      const old = this.entryAt(sheet, r, c);
      if (old && old.cell !== cell) this.leave(old);
      const entry = cell?.f && (!old || old.gone) ? this.enter(sheet, r, c, cell) : old;
      if (entry) changed.push(entry);
    }
    this.begin(changed, cells);
  }

  /** A formula in another format has another cell for its results. Gives those whose cell came back with an older one. */
  private followFormats(formats: readonly CellPlace[]): Entry[] {
    const outdated: Entry[] = [];
    for (const { sheet, r, c } of formats) {
      const [entry, cell] = [this.entryAt(sheet, r, c), sheet.get(r, c)];
      if (!entry || !cell || cell.f !== entry.formula) continue;
      if (cell.v !== entry.cell.v) outdated.push(entry);
      entry.cell = cell;
    }
    return outdated;
  }

  private leave(entry: Entry): void {
    entry.gone = true;
    if (entry.state !== 'done') this.open--;
    this.volatile.delete(entry);
    const column = this.entriesOf(entry.sheet)[entry.c];
    if (column) column[entry.r] = undefined;
    if (entry.formula.spills) takeBackSpill(entry.sheet, entry.formula);
  }

  /** Notes everything that hangs on the changed cells, and works out what a moment allows. */
  private begin(entries: readonly Entry[], cells: readonly CellPlace[] = []): void {
    this.run++;
    this.memory.clear();
    for (const entry of entries) this.makeDue(entry);
    for (const { sheet, r, c } of cells) this.reach(sheet, r, c);
    this.follow();
    if (this.open > 0) this.work();
    else for (const listener of this.listeners) listener();
  }

  private makeDue(entry: Entry): void {
    if (entry.gone || entry.state !== 'done') return;
    entry.state = 'due';
    this.open++;
    this.enqueue(entry);
  }

  private enqueue(entry: Entry): void {
    this.due[this.end++] = entry;
  }

  private emptyQueue(): void {
    this.end = 0;
    this.next = 0;
    this.followed = 0;
  }

  private reach(sheet: Sheet, r: number, c: number): void {
    this.reachReaders(this.dependants.ofCell(sheet, r, c), this.dependants.around(sheet, r, c));
  }

  private reachReaders(readers: readonly Entry[], ranges: readonly WatchedRange<Entry>[]): void {
    for (const reader of readers) this.makeDue(reader);
    for (const range of ranges) {
      if (range.wave === this.run) continue;
      range.wave = this.run;
      for (const reader of range.readers) this.makeDue(reader);
    }
  }

  /** From each formula that is due to those that read it. */
  private follow(): void {
    for (; this.followed < this.end; this.followed++) {
      const entry = this.due[this.followed];
      if (entry) this.reachFrom(entry);
    }
  }

  private reachFrom(entry: Entry): void {
    const { sheet, r, c, formula } = entry;
    const { array } = formula;
    if (!array) {
      const { dependants } = this;
      if (entry.version !== dependants.version) {
        entry.readers = dependants.ofCell(sheet, r, c);
        entry.around = dependants.around(sheet, r, c);
        entry.version = dependants.version;
      }
      this.reachReaders(entry.readers, entry.around);
      return;
    }
    const { r1, c1, r2, c2 } = array;
    sheet.each(r1, c1, r2, c2, (_cell, row, column) => this.reach(sheet, row, column));
  }

  /* --------------------------------------------------------------- the work */

  private work(): void {
    if (this.timer !== null) clearTimeout(this.timer);
    this.timer = null;
    const end = performance.now() + SLICE_MS;
    for (let count = 1; ; count++) {
      const waiting = this.stack.length > 0 ? this.stack.at(-1) : undefined;
      const entry = waiting ?? (this.next < this.end ? this.due[this.next++] : undefined);
      if (!entry) break;
      this.advance(entry, waiting !== undefined);
      if (count % 64 === 0 && performance.now() > end && this.open > 0) {
        this.timer = setTimeout(() => this.work());
        break;
      }
    }
    if (this.timer === null) {
      this.memory.clear();
      this.emptyQueue();
      this.open = 0;
    }
    for (const listener of this.listeners) listener();
    if (!this.busy) for (const resolve of this.waiting.splice(0)) resolve();
  }

  /** `top` when it lies on the stack already. */
  private advance(entry: Entry, top: boolean): void {
    if (entry.gone || entry.state === 'done') {
      if (top) this.stack.pop();
      return;
    }
    if (entry.state === 'due' && this.prepared > 0) {
      this.prepared--;
      entry.state = 'waiting';
      const before = this.stack.length;
      this.pushNamed(entry);
      if (this.stack.length > before) {
        // The entry itself comes back once all of them are done.
        if (!top) this.stack.splice(before, 0, entry);
        return;
      }
    }
    const value = this.result(entry);
    if (value === undefined) return;
    if (this.stack.length > 0 && this.stack.at(-1) === entry) this.stack.pop();
    this.finish(entry, value);
  }

  /** What the formula names and is due goes first. */
  private pushNamed({ sheet, r, c, program, ranges }: Entry): void {
    for (const corner of program.cells) {
      const [row, column] = [rowOf(corner, r), columnOf(corner, c)];
      const formula = sheet.get(row, column)?.f;
      const named = formula && this.entryOf(sheet, row, column, formula);
      if (named?.state === 'due') this.stack.push(named);
    }
    for (const range of ranges) {
      if (range.settled === this.run) continue;
      const missing = this.missingIn(range.area);
      if (missing.length === 0) range.settled = this.run;
      for (const named of missing) if (named.state === 'due') this.stack.push(named);
    }
  }

  private missingIn({ sheet, r1, c1, r2, c2 }: Area): Entry[] {
    const missing: Entry[] = [];
    sheet.each(r1, c1, r2, c2, (cell, r, c) => {
      const entry = cell.f && this.entryOf(sheet, r, c, cell.f);
      if (entry && entry.state !== 'done') missing.push(entry);
    });
    return missing;
  }

  /** Undefined while the formula needs others first. */
  private result(entry: Entry): Value | undefined {
    const scope = this.scope as { -readonly [K in keyof Scope]: Scope[K] };
    if (scope.sheet !== entry.sheet) scope.sheet = entry.sheet;
    scope.r = entry.r;
    scope.c = entry.c;
    try {
      const value = entry.program.run(scope);
      return entry.formula.array || typeof value === 'number' ? value : single(value, scope);
    } catch (thrown) {
      if (thrown instanceof Failure) return thrown.error;
      if (thrown instanceof Missing) {
        this.need(entry, thrown.entries);
        return undefined;
      }
      if (thrown !== UNKNOWN && !(thrown instanceof RangeError)) throw thrown;
      // Only a file's own result is worth keeping.
      return entry.cell.v ?? NAME;
    }
  }

  private need(entry: Entry, needed: readonly Entry[]): void {
    if (entry.state === 'due') {
      // The order isn't as good as it was taken for. This one and others after it look first what they need.
      this.prepared = PREPARED;
      if (this.stack.at(-1) !== entry) this.stack.push(entry);
      return;
    }
    if (this.stack.at(-1) !== entry) this.stack.push(entry);
    for (const other of needed) {
      if (other.state === 'asking' || other === entry) {
        this.breakCircle(other);
        return;
      }
    }
    const asking = entry.state === 'asking';
    for (const other of needed) {
      if (asking || other.state === 'waiting') other.state = 'asking';
      this.stack.push(other);
    }
    entry.state = 'asking';
  }

  /** Formulas that need each other keep the numbers of their file, and are 0 without any. */
  private breakCircle(from: Entry): void {
    const first = this.stack.indexOf(from);
    for (const entry of this.stack.splice(Math.max(0, first))) {
      if (entry.state === 'asking' || entry === from) this.finish(entry, entry.cell.v ?? 0);
      else if (entry.state === 'waiting') {
        entry.state = 'due';
        this.enqueue(entry);
      }
    }
  }

  private finish(entry: Entry, value: Value): void {
    if (entry.state === 'done') return;
    entry.state = 'done';
    this.open--;
    const { sheet, formula, r, c } = entry;
    if (!formula.array) {
      store(sheet, r, entry.cell, typeof value === 'object' && isGrid(value) ? value.get(0, 0) : value);
      return;
    }
    if (!formula.spills) {
      const { r1, c1, r2, c2 } = formula.array;
      sheet.each(r1, c1, r2, c2, (cell, row, column) => {
        if (cell.f === formula) store(sheet, row, cell, at(value, row - r1, column - c1));
      });
      return;
    }
    const before = formula.array;
    entry.formula = spill(sheet, formula, value, { at, store: (row, cell, result) => store(sheet, row, cell, result) });
    entry.cell = sheet.get(r, c) ?? entry.cell;
    const after = entry.formula.array;
    if (after === before || !after) return;
    // Others may read the cells that the results fill or have left.
    this.dependants.addRange(entry, { sheet, ...after });
    this.run++;
    this.memory.clear();
    for (const range of [before, after]) {
      for (let row = range.r1; row <= range.r2; row++) {
        for (let column = range.c1; column <= range.c2; column++) this.reachOthers(entry, row, column);
      }
    }
    this.follow();
  }

  private reachOthers(entry: Entry, r: number, c: number): void {
    entry.state = 'waiting';
    this.reach(entry.sheet, r, c);
    entry.state = 'done';
  }

  /* ---------------------------------------------------------------- reading */

  private readonly reader: CellReader = {
    value: (sheet, r, c) => {
      const cell = sheet.rows[r]?.cells[c];
      if (cell === undefined) return null;
      if (cell.f !== null && this.open > 0) {
        const entry = cell.f.array ? this.entryOf(sheet, r, c, cell.f) : this.entriesOf(sheet)[c]?.[r];
        if (entry && entry.state !== 'done') throw new Missing([entry]);
      }
      return cell.v;
    },
    each: (area, visit) => {
      const { sheet, r1, c1, r2, c2 } = area;
      const settled = this.open === 0;
      let missing: Entry[] | null = null;
      sheet.each(r1, c1, r2, c2, (cell, r, c) => {
        if (!settled && cell.f !== null) {
          const entry = this.entryOf(sheet, r, c, cell.f);
          if (entry && entry.state !== 'done') (missing ??= []).push(entry);
        }
        if (!missing) visit(cell.v, r, c);
      });
      if (missing) throw new Missing(missing);
    },
    find: (area, value) => this.memory.find(area, value, this.reader.each),
    rowsLike: (area, values) => this.memory.rowsLike(area, values, (part) => this.missingIn(part).length === 0),
    notes: (area) => this.memory.notesOn(area),
    used: (sheet) => this.memory.usedOf(sheet),
  };
}

/** The value for a cell of an array formula: a single row or column of results serves for all. */
function at(value: Value, r: number, c: number): CellValue {
  if (!isGrid(value)) return value;
  const [row, column] = [value.height === 1 ? 0 : r, value.width === 1 ? 0 : c];
  return row < value.height && column < value.width ? attempt(() => value.get(row, column) ?? 0) : { e: '#N/A' };
}

/** Notes a result if it differs by more than the way in which another program rounds. */
function store(sheet: Sheet, r: number, cell: Cell, result: CellValue): void {
  const value = result === null ? 0 : typeof result === 'number' && !Number.isFinite(result) ? { e: '#NUM!' } : result;
  const { v } = cell;
  if (v === value || (typeof v === 'number' && typeof value === 'number' && nearly(v, value))) return;
  if (isError(v) && isError(value) && v.e === value.e) return;
  const row = sheet.rows[r];
  if (row) setResult(row, cell, value);
}
