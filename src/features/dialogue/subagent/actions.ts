import { lines, paragraphs } from '../../../agent/prompt/sections.ts';
import { type AwaitedChildren, SubagentLimitError, type SubagentSpec } from '../../../agent/subagents/records.ts';
import type { Supervisor } from '../../../agent/subagents/supervisor.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { clip } from '../../../common/shorten.ts';
import type { SubagentSnapshot } from '../../../common/subagent.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { unlessAborted } from '../../../platform/foundation/waiting.ts';

const RESULT_CLIP = 6000;

interface SubagentArgs extends Partial<SubagentSpec> {
  tasks?: SubagentSpec[];
  id?: string;
  ids?: string[];
  timeout?: number;
}

interface Call {
  supervisor: Supervisor;
  signal: AbortSignal | undefined;
  t: Translate;
}

export const SUBAGENT_ACTIONS = {
  fork({ task, name, dir, model }, call) {
    const { supervisor, t } = call;
    if (!task?.trim()) return fail(t('subagentTool.taskRequired'));
    try {
      const child = supervisor.fork({ task, name, dir, model });
      return ok(t('subagentTool.forked', { id: child.id, name: child.name }));
    } catch (error) {
      return fail(startFailure(error, call));
    }
  },

  async run({ tasks = [], timeout }, call) {
    const { supervisor, t } = call;
    const specs = tasks.filter(({ task }) => task.trim());
    if (specs.length === 0) return fail(t('subagentTool.tasksRequired'));

    const ids: string[] = [];
    const failures: string[] = [];
    for (const spec of specs) {
      try {
        ids.push(supervisor.fork(spec).id);
      } catch (error) {
        failures.push(t('subagentTool.forkError', { name: spec.name || '-', error: startFailure(error, call) }));
      }
    }
    if (ids.length === 0) return ok(paragraphs(...failures));
    return batch(await waitFor(ids, timeout, call), failures, t);
  },

  async await({ id = '', ids = [id], timeout }, call) {
    const named = ids.map((each) => each.trim()).filter(Boolean);
    const waited = await waitFor(named.length > 0 ? named : undefined, timeout, call);
    return waited?.notFound
      ? fail(call.t('subagentTool.notFound', { id: named.join(', ') }))
      : batch(waited, [], call.t);
  },

  kill(args, { supervisor, t }) {
    const id = args.id?.trim();
    if (!id) return fail(t('subagentTool.idRequired'));
    const { notFound, status } = supervisor.kill(id);
    if (notFound) return fail(t('subagentTool.notFound', { id }));
    return ok(status ? t('subagentTool.killNoop', { id, status }) : t('subagentTool.killRequested', { id }));
  },

  list(_args, { supervisor, t }) {
    const rows = supervisor.list().map((child) => statusLine(child, t));
    return ok(
      rows.length > 0
        ? lines(t('subagentTool.listHeader', { count: rows.length }), ...rows)
        : t('subagentTool.listEmpty'),
    );
  },

  status(args, { supervisor, t }) {
    const id = args.id?.trim();
    if (!id) return fail(t('subagentTool.idRequired'));
    const child = supervisor.get(id);
    return child ? ok(detail(child, t)) : fail(t('subagentTool.notFound', { id }));
  },
} satisfies Record<string, (args: SubagentArgs, call: Call) => ToolResult | Promise<ToolResult>>;

/** Waits for the children, or for all without `ids`. An abort of the turn stops them, and gives null at once. */
async function waitFor(ids: string[] | undefined, timeoutMs: number | undefined, { supervisor, signal }: Call) {
  // The wait itself never fails.
  const waited = await unlessAborted(supervisor.awaitChildren(ids, timeoutMs), signal).catch(() => null);
  if (!waited) for (const id of ids ?? supervisor.list().map((child) => child.id)) supervisor.kill(id);
  return waited;
}

function batch(waited: AwaitedChildren | null, failures: string[], t: Translate): ToolResult {
  if (!waited) return ok(t('subagentTool.aborted'));
  const details = waited.children.map((child) => detail(child, t));
  return ok(
    paragraphs(...details, ...failures, waited.timedOut && t('subagentTool.timedOut')) || t('subagentTool.listEmpty'),
  );
}

function statusLine({ id, name, status, dir, ms }: SubagentSnapshot, t: Translate): string {
  return t('subagentTool.row', { id, name, status, dir: dir || '-', secs: Math.max(0, Math.round(ms / 1000)) });
}

function detail(child: SubagentSnapshot, t: Translate): string {
  const { error, result } = child;
  const body = error
    ? t('subagentTool.errorBody', { error })
    : result && t('subagentTool.resultBody', { result: clip(result, RESULT_CLIP) });
  return lines(statusLine(child, t), body);
}

function startFailure(error: unknown, { supervisor, t }: Call): string {
  if (!(error instanceof SubagentLimitError)) return errorMessage(error);
  const { maxDepth, maxParallel } = supervisor.getLimits();
  return error.code === 'max_depth'
    ? t('subagentTool.errMaxDepth', { max: maxDepth })
    : t('subagentTool.errMaxParallel', { max: maxParallel });
}
