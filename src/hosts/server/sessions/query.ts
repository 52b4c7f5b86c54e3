/*
 * Filters, pages and counts session rows in memory. The rows are narrowed in two stages: `scope`
 * and the excluded ids give the set that is counted, and `matcher` then gives the set that is
 * paged. Request values arrive untyped and are converted before use, except for flags, which are
 * tested for truth.
 */
import { clamp } from '../../../common/clamp.ts';
import { asNumber, asText, asTexts } from '../../../common/json.ts';
import type { SessionListRow, SessionPage, SessionQuery } from '../../../common/protocol/payloads/session.ts';
import { channelCategory, channelKeyMatches } from '../../../common/session-channel.ts';
import { sessionSearch } from '../../../common/session-search.ts';
import { SESSIONS_LIVE_LIMIT } from './listing.ts';

const DEFAULT_LIMIT = 60;

type QueryParams = { [Name in keyof SessionQuery]?: unknown };

/** One page of `all`, the rows of every stored session. The counts follow the user's folders but no other filter. */
export function sessionQuery(all: readonly SessionListRow[], params: QueryParams): SessionPage {
  const offset = Math.max(0, Math.floor(asNumber(params.offset)));
  // A limit of 0 falls to the default of 60, 0.5 is floored to 0 and raised to 1, and 500 is cut
  // to 200.
  const limit = clamp(Math.floor(asNumber(params.limit) || DEFAULT_LIMIT), 1, SESSIONS_LIVE_LIMIT);
  const excluded = new Set(asTexts(params.excludeIds));

  const counted = scope(all, params).filter(({ id }) => !excluded.has(id));
  const matching = counted.filter(matcher(params));
  // Grouped from `all`, not from the filtered rows, so that children hidden by a filter still
  // count.
  const children = Map.groupBy(all, ({ parentSid }) => parentSid);
  const items = matching
    .slice(offset, offset + limit)
    .map((row) => ({ ...row, subCount: children.get(row.id)?.length ?? 0 }));
  return {
    items,
    total: matching.length,
    offset,
    hasMore: offset + items.length < matching.length,
    channelCounts: sessionChannelCounts(counted),
    appCounts: sessionAppCounts(counted),
  };
}

function scope(all: readonly SessionListRow[], { parentSid, roots }: QueryParams): readonly SessionListRow[] {
  const parent = asText(parentSid);
  // A given parent takes precedence, and `roots` is then ignored.
  if (!parent) return roots ? all.filter((row) => !row.parentSid) : all;
  const startOrder = (a: SessionListRow, b: SessionListRow) =>
    (a.startTime === b.startTime ? a.id < b.id : a.startTime < b.startTime) ? -1 : 1;
  // `filter` gives a new array, so the sort leaves the caller's rows in their order. Equal start
  // times are ordered by id, which keeps pages stable.
  return all.filter((row) => row.parentSid === parent).sort(startOrder);
}

function matcher(params: QueryParams): (row: SessionListRow) => boolean {
  // Keeps an empty list apart from no list: the empty set matches no row, while `undefined`
  // switches the filter off. An empty `channels` list, by contrast, filters nothing.
  const setIfList = (value: unknown) => (Array.isArray(value) ? new Set(asTexts(value)) : undefined);
  const ids = setIfList(params.ids);
  const appIds = setIfList(params.appIds);
  const taskId = asText(params.taskId);
  const channels = asTexts(params.channels);
  const excludeChannels = asTexts(params.excludeChannels);
  const found = sessionSearch(asText(params.q));
  return (row) =>
    !(params.excludeHasApp && row.appId) &&
    (appIds?.has(row.appId) ?? true) &&
    (ids?.has(row.id) ?? true) &&
    (!taskId || row.taskId === taskId) &&
    (channels.length === 0 || channelKeyMatches(row.channel, channels)) &&
    !channelKeyMatches(row.channel, excludeChannels) &&
    found(row);
}

function sessionChannelCounts(rows: readonly SessionListRow[]): SessionPage['channelCounts'] {
  const counts: SessionPage['channelCounts'] = {};
  for (const { channel } of rows) {
    // A plugin row counts under its category and under its full channel, so the counts can add up
    // to more than the number of rows.
    const keys = channel.startsWith('plugin:') ? [channelCategory(channel), channel] : [channelCategory(channel)];
    for (const key of keys) counts[key] = (counts[key] ?? 0) + 1;
  }
  return counts;
}

function sessionAppCounts(rows: readonly SessionListRow[]): SessionPage['appCounts'] {
  // A map, because the ids come from clients and may be any name at all.
  const counts = new Map<string, SessionPage['appCounts'][string]>();
  for (const { appId, appTitle, lastTime } of rows) {
    const id = appId.trim();
    if (!id) continue;
    const app = counts.get(id) ?? { title: appTitle || id, count: 0, lastTime };
    app.count++;
    // The most recent row names the app, but one without a title leaves the earlier title in
    // place. Times are compared as text.
    if (lastTime > app.lastTime) Object.assign(app, { lastTime, title: appTitle || app.title });
    counts.set(id, app);
  }
  // Defines each id as an own property, even `__proto__`, where a plain assignment would set the
  // prototype instead.
  return Object.fromEntries(counts);
}
