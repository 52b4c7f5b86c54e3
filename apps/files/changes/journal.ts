// The steps that change files, and their way back.

import {
  basenameBrowserPath,
  isWithin,
  joinBrowserPath,
  parentBrowserPath,
  pathAfterMove,
  withinAny,
} from '../../../src/common/browser-path.ts';
import { TRASH_ROOT } from '../browse/places.ts';
import { type FilesApi, isRefusal, type WhenTaken } from '../files-api.ts';

const UNDO_MAX = 50;

/** What was done to one entry: it came to be at `to`, from `from` unless it is new. */
export interface Step {
  from?: string;
  to: string;
  /** The answer got lost, so that it may not have happened. */
  unsure?: true;
}

export interface UndoRecord {
  type: 'move' | 'rename' | 'delete' | 'copy' | 'create';
  items: Step[];
}

export type Journal = ReturnType<typeof createJournal>;

/** The name of a folder in the trash. */
const genId = () => Date.now().toString(36) + Math.random().toString(36).slice(2, 8);

/** A place in the trash, in a folder of its own, so that namesakes never meet. */
export const trashPathFor = (path: string) => `${TRASH_ROOT}/${genId()}/${basenameBrowserPath(path)}`;

/** Sources without those that lie in others, which go along. */
export function outermost(paths: readonly string[]): string[] {
  const all = [...new Set(paths)].filter(Boolean);
  const chosen = withinAny(all);
  return all.filter((path) => !chosen(parentBrowserPath(path) ?? ''));
}

/** Records each step as soon as it is done, so that undo knows of it however the batch ends. */
export function createJournal(files: FilesApi, changed: (stack: readonly UndoRecord[]) => void) {
  let stack: readonly UndoRecord[] = [];

  function setStack(records: readonly UndoRecord[]): void {
    stack = records.filter(({ items }) => items.length > 0).slice(-UNDO_MAX);
    changed(stack);
  }

  /** Moves or copies an entry. Fails with the status 409 when the name is taken. */
  async function transfer(items: Step[], kind: 'move' | 'copy', from: string, to: string, taken?: WhenTaken) {
    const step: Step = kind === 'move' ? { from, to } : { to };
    // Each name in the trash is new.
    const wasFree = !taken && (isWithin(to, TRASH_ROOT) || !(await files.exists(to)));
    try {
      step.to = await files.transfer(kind, from, to, taken);
    } catch (error) {
      // A server that gave no answer may have done it all the same. Only where the name was free, what has it is the entry.
      if (!isRefusal(error) && wasFree) items.push({ ...step, unsure: true });
      throw error;
    }
    items.push(step);
    return step.to;
  }

  /** Puts an entry into the trash, in a folder of its own. */
  async function discard(items: Step[], path: string): Promise<string> {
    const to = trashPathFor(path);
    try {
      return await transfer(items, 'move', path, to);
    } catch (error) {
      if (isRefusal(error)) await dropTrashFolder(to);
      throw error;
    }
  }

  /** Sets aside what is at `path` while `replace` puts something else there, and brings it back if that fails. */
  async function replacing(items: Step[], path: string, replace: () => Promise<unknown>): Promise<void> {
    const aside = await discard(items, path);
    try {
      await replace();
    } catch (error) {
      const restored = await files.transfer('move', aside, path).then(
        () => true,
        // The steps say where it is, so that undo brings it back.
        () => false,
      );
      if (restored) {
        // The name was free, so nothing had been put there either.
        const left = items.filter((step) => step.to !== aside && step.to !== path);
        items.splice(0, items.length, ...left);
        await dropTrashFolder(aside);
      }
      throw error;
    }
  }

  /** The folder that an entry had in the trash is of no use without it. */
  async function dropTrashFolder(path: string): Promise<void> {
    const folder = parentBrowserPath(path);
    if (!folder || parentBrowserPath(folder) !== TRASH_ROOT) return;
    try {
      const { entries } = await files.list(folder);
      if (entries.length === 0) await files.remove(folder);
    } catch {
      // It stays as an empty row in the trash.
    }
  }

  /** The entry itself, for a folder of the trash that is only there to hold it. */
  async function heldBy(path: string): Promise<string> {
    if (parentBrowserPath(path) !== TRASH_ROOT) return path;
    const [entry, other] = (await files.list(path).catch(() => ({ entries: [] }))).entries;
    return entry && !other ? joinBrowserPath(path, entry.name) : path;
  }

  /** Takes one step back, and tells where the entry is now. */
  async function revert({ from, to }: Step): Promise<string> {
    if (!from) return files.transfer('move', to, trashPathFor(to));
    const back = await files.transfer('move', to, from).catch((error: unknown) => {
      if (isRefusal(error, 409)) return files.transfer('move', to, from, 'keepBoth');
      throw error;
    });
    await dropTrashFolder(to);
    return back;
  }

  return {
    transfer,
    discard,
    replacing,
    heldBy,
    dropTrashFolder,

    /** Begins the record of a command. Its steps are added to `items` as they are done. */
    begin(type: UndoRecord['type']) {
      const record: UndoRecord = { type, items: [] };
      return { items: record.items, keep: () => record.items.length > 0 && setStack([...stack, record]) };
    },

    /** The newest record, which leaves the stack. */
    take(): UndoRecord | undefined {
      const record = stack.at(-1);
      setStack(stack.slice(0, -1));
      return record;
    },

    putBack: (record: UndoRecord) => setStack([...stack, record]),

    async revert(step: Step): Promise<void> {
      try {
        const now = await revert(step);
        // Where its old name was taken, the entry has another now, by which older steps must know it.
        if (step.from && now !== step.from) setStack(renamed(stack, step.from, now));
      } catch (error) {
        if (!(step.unsure && isRefusal(error, 404))) throw error;
      }
    },
  };
}

function renamed(stack: readonly UndoRecord[], from: string, now: string): UndoRecord[] {
  const follow = (step: Step) => ({ ...step, to: pathAfterMove(step.to, { from, to: now }) });
  return stack.map(({ type, items }) => ({ type, items: items.map(follow) }));
}
