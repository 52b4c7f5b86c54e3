/*
 * Turns one import request into staged entries and a report. Sources are collected, shown to the
 * host, then staged one after another, and a source that fails becomes a result instead of ending
 * the run. Text extraction is queued by the staging and finished later through `finishExtract`.
 * Import, sync and single staging share one external map per base, which is how they recognise
 * what is already there.
 */
import { basename } from 'node:path';
import { errorMessage } from '../../../common/errors.ts';
import { asRecord, asText, asTexts } from '../../../common/json.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Extension, ExtensionContext, ExtractJob, KbRuntime, ProviderContext } from '../kernel-api.ts';
import { failureText } from '../failure-text.ts';
import { type Collected, collectSources } from './collect.ts';
import { createExternalMap, DIRECT, type ExternalMap } from './external-map.ts';
import { finishExtract } from './extraction.ts';
import { callerOf, type ExtensionSetup, failureLine, pctxFor, reportProgress } from './operation.ts';
import type { Destination } from './placement.ts';
import type { IngestSource } from './source.ts';
import { type Staged, stageSource } from './staging.ts';
import { createSync } from './sync.ts';

type Result = (Staged | { status: 'failed'; error: string }) & { source: string };

/**
 * Limits the text reply alone; the structured result and the host's hook get the full list.
 */
const MAX_RESULT_LINES = 50;

/**
 * Uses `||` because `basename('')` is an empty string, which must fall through to the address, the
 * title or the fixed word.
 */
const labelOf = ({ path = '', url, title }: IngestSource) => basename(path) || url || title || 'content';

function summarise(results: Result[]) {
  const summary = { created: 0, updated: 0, skipped: 0, failed: 0, queued: 0 };
  for (const result of results) {
    // Each status doubles as the name of its counter, so a new status needs a counter here.
    // `queued` overlaps `created` and `updated`: 3 created and 1 updated files give 4 queued.
    summary[result.status]++;
    if ('queued' in result && result.queued) summary.queued++;
  }
  return summary;
}

function resultLine(kb: string, result: Result): string {
  if (result.status === 'failed') return failureLine(result.source, result.error);
  // A skipped result carries neither path nor title, so the source's label has to name it.
  const name = result.status === 'skipped' ? result.source : result.path || result.title;
  const trouble = 'error' in result && result.error ? ` — ${result.error}` : '';
  return `- ${result.status} ${kb}/${result.id} ${name}${trouble}`;
}

/** Duplicates go last, when it is known whether the entries that they share still hold their bytes. */
function inStagingOrder(sources: IngestSource[], map: ExternalMap): IngestSource[] {
  // The sort is stable and works on a copy: with `b` borrowed, [b, a, c] becomes [a, c, b]. An
  // owner whose bytes changed is thus staged first and releases its duplicates before their turn
  // comes.
  const rank = ({ connector = DIRECT, externalId = '' }: IngestSource) =>
    map.get(connector, externalId)?.borrowed ? 1 : 0;
  return sources.toSorted((a, b) => rank(a) - rank(b));
}

/** Fills bases from files, folders, addresses, texts and connected sources. */
export function createIngest(setup: ExtensionSetup) {
  const { kernel, logger, t } = setup;
  // Keyed by base id and filled on first use. A map is reused until `forgetExternal` drops it.
  const maps = new Map<string, ExternalMap>();

  function external({ meta, store }: KbRuntime): ExternalMap {
    const map = maps.get(meta.id) ?? createExternalMap(store);
    maps.set(meta.id, map);
    return map;
  }
  const destinationOf = (rt: KbRuntime): Destination => ({ kernel, rt, map: external(rt) });

  /** The sources that the host lets in; throws when it refuses them all. */
  async function admit(kb: string, all: IngestSource[], sessionId: string): Promise<IngestSource[]> {
    const { lifecycle } = kernel.deps;
    if (!lifecycle?.beforeIngest) return all;
    // The host sees copies of these fields, without the content or title, and so can't alter the
    // sources through them.
    const sources = all.map(({ kind, path, url, parentId, dirPath }) => ({ kind, path, url, parentId, dirPath }));
    const verdict = asRecord(await lifecycle.beforeIngest({ kb, sources, sessionId }));
    if (verdict.allow === false) throw new Error(asText(verdict.reason) || t('knowledge.ingestDenied'));
    const skipped = new Set(asTexts(verdict.skip));
    // Matches the exact path, or the address where there is no path.
    return all.filter(({ path, url = '' }) => !skipped.has(path || url));
  }

  async function stageAll(rt: KbRuntime, sources: IngestSource[], pctx: ProviderContext, ctx: ExtensionContext) {
    const destination = destinationOf(rt);
    const results: Result[] = [];
    for await (const source of inTurn(inStagingOrder(sources, destination.map), ctx)) {
      const name = labelOf(source);
      // Catching here keeps one bad source from stopping those after it.
      const staged = await stageSource(destination, source, pctx).catch((error: unknown) => {
        return { status: 'failed' as const, error: failureText(error, t) };
      });
      // `push` returns the new length, so `i` counts from 1: the first of 3 sources reports 1 of
      // 3.
      const i = results.push({ ...staged, source: name });
      const label = staged.status === 'failed' ? `${name}: ${staged.error}` : name;
      reportProgress(ctx, t('knowledge.ingestProgress', { i, n: sources.length, status: staged.status, label }));
    }
    return results;
  }

  const ingest: Extension = async (args, ctx, { ok, fail, format }) => {
    if (!args.kb) return fail(t('knowledge.paramRequired', { param: 'kb' }));
    const rt = kernel.requireWritable(await kernel.requireRuntime(asText(args.kb)));
    const kb = rt.meta.id;
    const pctx = pctxFor(kernel, rt, ctx);
    const { sessionId = '' } = ctx;

    let collected: Collected;
    try {
      collected = await collectSources(args, rt.store.resolveParent(asText(args.parent)), pctx);
      // With nothing to import, the first gap's reason is more telling than the general message.
      // The check precedes `admit`, so a host that skips all sources gets an empty import, not an
      // error.
      if (collected.sources.length === 0) throw new Error(collected.gaps[0]?.error ?? t('knowledge.ingestNeedsSource'));
      collected.sources = await admit(kb, collected.sources, sessionId);
    } catch (error) {
      return fail(errorMessage(error));
    }

    logger.info(EVENTS.knowledge.ingestStart, { kb, sources: collected.sources.length });
    // What could not be collected counts as failed and heads the results, though it has no part in
    // the progress count.
    const gaps = collected.gaps.map((gap): Result => ({ status: 'failed', ...gap }));
    const results = [...gaps, ...(await stageAll(rt, collected.sources, pctx, ctx))];
    const summary = summarise(results);
    logger.info(EVENTS.knowledge.ingestEnd, { kb, ...summary });
    // Runs once for the whole import, also after an abort, since the sources staged by then
    // remain.
    kernel.afterMutation(rt);
    kernel.emitEvent('knowledge.ingest.end', { kb, ...summary, ...callerOf(ctx) });
    try {
      await kernel.deps.lifecycle?.afterIngest?.({ kb, summary, results, sessionId });
    } catch {
      // The import has happened, whatever its observer makes of it.
    }

    const lines = results.slice(0, MAX_RESULT_LINES).map((result) => resultLine(kb, result));
    if (results.length > lines.length)
      lines.push(t('knowledge.listMore', { shown: lines.length, total: results.length }));
    return ok(
      { kb, summary, results },
      [t('knowledge.ingestSummary', { kb, ...summary }), ...lines].join('\n'),
      format,
    );
  };

  // Stages without the host's hooks, report or end event, and lets errors reach the caller.
  const stageOne = (rt: KbRuntime, source: IngestSource, ctx?: ExtensionContext) =>
    stageSource(destinationOf(rt), source, pctxFor(kernel, rt, ctx));

  return {
    ingest,
    ...createSync(setup, destinationOf),
    external,
    forgetExternal: (kb: string) => void maps.delete(kb),
    finishExtract: (job: ExtractJob) => finishExtract(setup, job),
    stageOne,
  };
}
