/*
 * Runs one list of operations over a selection of entries and reports a status for each entry. The
 * operation names, the write permission and the selection are checked first, and the export folder
 * is opened before any entry is touched, so a refused request changes nothing. Each entry then
 * goes through the operations in the given order, and a failure stops only that entry. The
 * outcomes are counted into a summary, which feeds the log, the text lines and the returned data.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, isOneOf, type JsonObject } from '../../../common/json.ts';
import type { Entry, EntryMeta } from '../../../common/knowledge/entry.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { type ExtensionSetup, failureLine, pctxFor, withOneNotice } from '../ingest/operation.ts';
import type { EntryChange, Extension, KbRuntime, KernelApi } from '../kernel-api.ts';
import { normTags } from '../text/names.ts';
import { type ExportFolder, openExportFolder } from './batch-export.ts';
import { selectEntries, selectionOf } from './selection.ts';

const OPS = ['tag_add', 'tag_remove', 'move', 'remove', 'pin', 'unpin', 'export'] as const;
const MAX_FAILURE_LINES = 20;

type Operation = JsonObject & { op: (typeof OPS)[number] };
/** Each answers whether it changed anything. */
type Steps = Record<Operation['op'], (entry: Entry, fields: JsonObject) => boolean | Promise<boolean>>;

interface Result {
  id: string;
  title: string;
  status: 'ok' | 'skipped' | 'failed';
  error?: string;
}

/**
 * As a type guard it lets `filter` narrow the given records to `Operation[]`, which makes indexing
 * the steps by `op` type-check.
 */
const isOperation = (given: JsonObject): given is Operation => isOneOf(OPS, given.op);

/**
 * Binds the operations to one base. A step returns false when the entry already is as asked, which
 * is how an entry ends up counted as skipped.
 */
function stepsFor(kernel: KernelApi, { meta: { id: kb }, store }: KbRuntime, folder: ExportFolder | undefined): Steps {
  const update = async ({ id }: Entry, change: EntryChange) => (await kernel.updateEntry(kb, id, change)).changed;
  // Comparing lengths is enough because the callers only append missing tags or filter some out;
  // they never swap one for another.
  const retag = (entry: Entry, tags: string[]) => tags.length !== entry.tags.length && update(entry, { tags });
  return {
    tag_add: (entry, { tags }) => retag(entry, [...new Set([...entry.tags, ...normTags(tags)])]),
    tag_remove(entry, { tags }) {
      // Tags must match exactly: removing `t` leaves `t/sub` in place.
      const unwanted = normTags(tags);
      return retag(
        entry,
        entry.tags.filter((tag) => !unwanted.includes(tag)),
      );
    },
    async move(entry, { parent, to }) {
      // `to` counts only when `parent` is null or absent. An unknown parent that makes the lookup
      // throw fails this entry, not the batch.
      const parentId = store.resolveParent(asText(parent ?? to));
      if (parentId === entry.parentId) return false;
      await kernel.moveEntry(kb, entry.id, { parentId });
      return true;
    },
    async remove({ id }, { hard }) {
      // Only a literal true asks for a hard removal; 1 or "true" does not.
      await kernel.removeEntry(kb, id, { hard: hard === true });
      return true;
    },
    pin: (entry) => !entry.pinned && update(entry, { pinned: true }),
    unpin: (entry) => entry.pinned && update(entry, { pinned: false }),
    export(entry) {
      folder?.write(entry);
      return true;
    },
  };
}

/** A failure ends the entry's operations; those already done stay done. */
async function applyAll(
  { id, title }: EntryMeta,
  ops: Operation[],
  steps: Steps,
  { store }: KbRuntime,
): Promise<Result> {
  // One change is enough for "ok": a move that was not needed followed by a pin that was still
  // counts as a change.
  let touched = false;
  try {
    for (const operation of ops) {
      // Read afresh for each operation, so that a step builds on what the previous one wrote. An
      // entry that is gone by now, for example removed along with its parent, is passed over
      // without an error.
      const entry = store.getEntry(id);
      if (entry && (await steps[operation.op](entry, operation))) touched = true;
    }
    return { id, title, status: touched ? 'ok' : 'skipped' };
  } catch (error) {
    return { id, title, status: 'failed', error: errorMessage(error) };
  }
}

/** Applies a list of simple operations to many entries. */
export function createBatch({ kernel, logger, t }: ExtensionSetup) {
  const batch: Extension = async (args, ctx, { ok, fail, format }) => {
    if (!args.kb) return fail(t('knowledge.paramRequired', { param: 'kb' }));
    const given = asList(args.ops).map(asRecord);
    if (given.length === 0) return fail(t('knowledge.paramRequired', { param: 'ops' }));
    // One unknown name refuses the whole batch before the base is even opened.
    const unknown = given.find((operation) => !isOneOf(OPS, operation.op));
    if (unknown) return fail(t('knowledge.batchBadOp', { op: asText(unknown.op), ops: OPS.join('|') }));
    const ops = given.filter(isOperation);
    const names = ops.map(({ op }) => op);

    const rt = await kernel.requireRuntime(asText(args.kb));
    const kb = rt.meta.id;
    // Exporting alone only reads the base, so it also works on a read-only one; any other
    // operation in the list needs write permission.
    if (names.some((name) => name !== 'export')) kernel.requireWritable(rt);
    const selected = selectEntries(rt.store, selectionOf(args), t);
    if (selected.length === 0) return fail(t('knowledge.listEmpty'));

    const target = ops.find(({ op }) => op === 'export');
    let folder: ExportFolder | undefined;
    try {
      // Without an export operation the folder stays undefined. A path that may not be written
      // ends the batch here, while no entry has been changed yet.
      folder =
        target && openExportFolder(asText(target.dir || target.to) || 'knowledge-export', pctxFor(kernel, rt, ctx));
    } catch (error) {
      return fail(errorMessage(error));
    }

    const steps = stepsFor(kernel, rt, folder);
    // `Array.fromAsync` awaits each result before it takes the next entry, so entries are handled
    // one after another and the results keep the order of the selection.
    const results = await withOneNotice(kernel, kb, () =>
      Array.fromAsync(inTurn(selected, ctx), (entry) => applyAll(entry, ops, steps, rt)),
    );
    kernel.afterMutation(rt);
    const summary = { total: selected.length, ok: 0, skipped: 0, failed: 0 };
    // The status values double as the keys of the summary.
    for (const { status } of results) summary[status]++;
    logger.info(EVENTS.knowledge.batch, { kb, ops: names, ...summary });

    // The limit shortens only the text; the returned `results` still hold all failures.
    const failures = results.filter(({ status }) => status === 'failed').slice(0, MAX_FAILURE_LINES);
    const lines = [
      t('knowledge.batchSummary', { ...summary, ops: names.join(', ') }),
      ...failures.map(({ title, error = '' }) => failureLine(title, error)),
      ...(folder ? [t('knowledge.batchExported', { dir: folder.dir })] : []),
    ];
    return ok({ kb, summary, results, exportDir: folder?.dir ?? null }, lines.join('\n'), format);
  };

  return { batch };
}
