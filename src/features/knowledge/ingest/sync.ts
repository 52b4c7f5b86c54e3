// Brings a base in line with its bound folder and its declared connectors.
import { errorMessage } from '../../../common/errors.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { createDirConnector } from '../connectors/folder.ts';
import type { Connector, FetchedItem, ListedItem } from '../contracts.ts';
import { stemOf } from '../extractors/file-types.ts';
import { failureText } from '../failure-text.ts';
import type { Extension, ExtensionContext, KbRuntime, ProviderContext } from '../kernel-api.ts';
import { normTags } from '../text/names.ts';
import { DIR_KEY, folderLevels } from './external-map.ts';
import { callerOf, type ExtensionSetup, pctxFor, reportProgress, withOneNotice } from './operation.ts';
import type { Destination } from './placement.ts';
import type { IngestSource } from './source.ts';
import { liveRecord, stageSource } from './staging.ts';
import { countHeld, removeVanished } from './sync-removal.ts';
import { takeSyncTurn } from './sync-turn.ts';

/**
 * Records are filed under `name`, so it must stay the same from one run to the next for a
 * connector to find what it imported before.
 */
export interface NamedConnector {
  /** "source" for the bound folder, else the type and the position, such as `mcp#1`. */
  name: string;
  spec: JsonObject;
  impl: Connector;
}

/**
 * Bounds a service that names a next page forever. If page 200 still gives a cursor, the listing
 * fails, which also rules out any removal.
 */
const MAX_PAGES = 200;
const MAX_ITEM_ERRORS = 10;
const SHOWN_ERRORS = 3;
const COUNTS = ['created', 'updated', 'skipped', 'removed', 'failed'] as const;

/**
 * For the kind of source a path wins over a URL, and a URL over content, while the `source` noted
 * on the entry prefers the URL. `hash` and `mtime` are those of the listing, for `isUnchanged` to
 * compare next time.
 */
function sourceOf({ name, spec }: NamedConnector, item: ListedItem, fetched: FetchedItem): IngestSource {
  const { externalId, hash, mtime } = item;
  const { path, url, content, meta } = fetched;
  // A title that only repeats the file name must leave a Markdown heading free to become the title.
  const listedTitle = item.title === stemOf(externalId) ? '' : item.title;
  return {
    ...(path ? { kind: 'file', path } : url ? { kind: 'url', url } : { kind: 'content', content }),
    title: asText(meta?.title) || listedTitle,
    dirPath: item.path,
    connector: name,
    externalId,
    hash,
    mtime,
    source: url || path || `${asText(spec.type)}:${externalId}`,
    tags: normTags(spec.tags),
  };
}

/**
 * A listed hash decides alone, even if the date differs. Without one the dates must be equal, and
 * with neither the item counts as changed and is fetched.
 */
function isUnchanged(destination: Destination, connector: string, { externalId, hash, mtime }: ListedItem): boolean {
  const record = liveRecord(destination, connector, externalId);
  if (!record) return false;
  return hash ? hash === record.hash : mtime !== undefined && mtime === record.mtime;
}

async function syncConnector(
  destination: Destination,
  connector: NamedConnector,
  pctx: ProviderContext,
  ctx: ExtensionContext,
) {
  const { name, spec, impl } = connector;
  const { t } = pctx;
  const counts = { created: 0, updated: 0, skipped: 0, removed: 0, failed: 0 };
  // A single message in here blocks removal at the end. Defects are kept apart because their items
  // did get imported, and they join the report only on return.
  const errors: string[] = [];
  /** What is wrong with files that were imported all the same. */
  const defects: string[] = [];
  /** The folder of every item and folder seen, by external id. */
  const listed = new Map<string, string>();

  async function syncItem(item: ListedItem): Promise<void> {
    if (isUnchanged(destination, name, item)) {
      counts.skipped++;
      return;
    }
    try {
      const source = sourceOf(connector, item, await impl.fetch(item.externalId));
      const parentId = destination.rt.store.resolveParent(asText(spec.parent));
      const staged = await stageSource(destination, { ...source, parentId }, pctx);
      const { status } = staged;
      counts[status]++;
      if ('error' in staged && defects.length < MAX_ITEM_ERRORS) defects.push(`${item.externalId}: ${staged.error}`);
      reportProgress(
        ctx,
        t('knowledge.syncProgress', { connector: name, status, label: item.title || item.externalId }),
      );
    } catch (error) {
      // Counting goes on past the limit on messages. Since the first failure finds room for its
      // message, `errors` is never empty when `failed` is above 0.
      counts.failed++;
      if (errors.length < MAX_ITEM_ERRORS) errors.push(`${item.externalId}: ${failureText(error, t)}`);
    }
  }

  // Duplicates go last, when it is known whether the entries that they share still hold their bytes.
  const duplicates: ListedItem[] = [];
  try {
    let cursor: string | null = null;
    // The first page is asked for with a null cursor, hence the test for `pages === 0`. After that
    // a missing cursor ends the loop.
    for (let pages = 0; (pages === 0 || cursor) && !ctx.signal?.aborted; pages++) {
      if (pages === MAX_PAGES) throw new Error(t('knowledge.listingTooManyPages', { max: MAX_PAGES }));
      const page = await impl.list({ cursor });
      errors.push(...(page.errors ?? []).slice(0, MAX_ITEM_ERRORS));
      for await (const item of inTurn(page.items, ctx)) {
        const levels = folderLevels(item.path);
        // Noted before the item is synced, so one that fails or is skipped still counts as present
        // in the source.
        listed.set(item.externalId, levels.at(-1) ?? '');
        // Folders have records of their own under `DIR_KEY`. Without these keys `removeVanished`
        // would take each folder for gone.
        for (const level of levels) listed.set(DIR_KEY + level, level);
        if (destination.map.get(name, item.externalId)?.borrowed) duplicates.push(item);
        else await syncItem(item);
      }
      cursor = page.nextCursor ?? null;
    }
  } catch (error) {
    // What was imported up to here stays, and the duplicates are still synced, but the listing is
    // incomplete and so nothing may be removed.
    errors.push(errorMessage(error));
  }
  for await (const item of inTurn(duplicates, ctx)) await syncItem(item);

  // An abort ends the loops without an error, so it needs its own check. Otherwise the items not
  // yet reached would be trashed as vanished.
  if (errors.length === 0 && !ctx.signal?.aborted) {
    // A drive that isn't mounted and a service that has lost its data look just like this.
    const held = listed.size === 0 ? countHeld(destination, name) : 0;
    if (held > 0) errors.push(t('knowledge.listingEmptied', { held }));
    else counts.removed = await removeVanished(destination, name, listed);
  }
  return { connector: name, type: asText(spec.type), ...counts, errors: [...errors, ...defects] };
}

export function createSync(
  { kernel, registry, logger, t }: ExtensionSetup,
  destinationOf: (rt: KbRuntime) => Destination,
) {
  function boundFolder({ meta }: KbRuntime, pctx: ProviderContext): NamedConnector[] {
    if (!meta.source?.dir) return [];
    const spec = { ...meta.source, type: 'dir' };
    // A folder that can't be set up is logged and left out, so that the declared connectors still
    // run.
    try {
      return [{ name: 'source', spec, impl: createDirConnector(spec, pctx) }];
    } catch (error) {
      logger.warn(EVENTS.knowledge.providerError, {
        kb: meta.id,
        kind: 'connector',
        type: 'dir',
        error: errorMessage(error),
      });
      return [];
    }
  }

  // Positions are counted over all declared connectors, before `sync` filters them. `mcp#1`
  // therefore means the same one whether or not a single connector is asked for.
  function connectorsFor(rt: KbRuntime, ctx?: ExtensionContext): NamedConnector[] {
    const pctx = pctxFor(kernel, rt, ctx);
    const declared = registry.resolveConnectors(rt.meta.id, pctx);
    return [...boundFolder(rt, pctx), ...declared.map((one, index) => ({ name: `${one.spec.type}#${index}`, ...one }))];
  }

  const sync: Extension = async (args, ctx, { ok, fail, format }) => {
    if (!args.kb) return fail(t('knowledge.paramRequired', { param: 'kb' }));
    const rt = kernel.requireWritable(await kernel.requireRuntime(asText(args.kb)));
    const kb = rt.meta.id;
    const wanted = asText(args.connector);
    // A type selects every connector of that type, and a name such as `mcp#1` just the one.
    const connectors = connectorsFor(rt, ctx).filter(
      ({ name, spec }) => !wanted || name === wanted || spec.type === wanted,
    );
    if (connectors.length === 0) return fail(t('knowledge.noConnectors', { kb }));

    logger.info(EVENTS.knowledge.syncStart, { kb, connectors: connectors.map(({ name }) => name) });
    const pctx = pctxFor(kernel, rt, ctx);
    const endTurn = await takeSyncTurn(rt, ctx.signal);
    const report = await withOneNotice(kernel, kb, async () => {
      // The runtime is asked for again now that the turn is held, as another sync may have changed
      // the base during the wait.
      const destination = destinationOf(await kernel.requireRuntime(kb));
      // `Array.fromAsync` awaits each connector before it starts the next, so they never write to
      // the base at the same time, and the report keeps their order.
      return Array.fromAsync(connectors, (connector) => syncConnector(destination, connector, pctx, ctx));
    }).finally(endTurn);
    logger.info(EVENTS.knowledge.syncEnd, { kb, report: report.map(({ errors, ...summary }) => summary) });
    kernel.afterMutation(rt);
    // Adds up each count over the connectors: 2 created by one and 3 by another give `created: 5`
    // in the event.
    const totals = COUNTS.map((count) => [count, report.reduce((sum, summary) => sum + summary[count], 0)]);
    kernel.emitEvent('knowledge.sync.end', { kb, ...Object.fromEntries(totals), ...callerOf(ctx) });

    const lines = report.map(({ errors, ...summary }) => {
      // Only the text is cut to three messages. The `report` in the result carries all that were
      // collected.
      const shown = errors.slice(0, SHOWN_ERRORS).join('; ');
      return t('knowledge.syncSummary', { ...summary, errors: errors.length > 0 ? ` — ${shown}` : '' });
    });
    return ok({ kb, report }, lines.join('\n'), format);
  };

  return { sync, connectorsFor };
}
