/*
 * Lists and fetches through two tools of one MCP server. The declaration may change the arguments
 * sent and the paths by which answers are read; both start from defaults. Argument templates are
 * filled for each call, and listed items are brought to fixed field names so that the shared
 * listing check can read them.
 */
import { asRecord, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import type { Connector } from '../contracts.ts';
import { callMcpTool, jsonPath } from '../extractors/mcp-result.ts';
import { fillAll, fillArguments } from '../extractors/placeholders.ts';
import { textValues } from '../extractors/run-command.ts';
import type { SourceContext } from '../extractors/source-context.ts';
import { readListing } from './listing.ts';

const DEFAULT_ARGS = { list: { cursor: '{cursor}' }, fetch: { id: '{id}' } };
const DEFAULT_MAP = {
  items: '$.items',
  id: '$.id',
  title: '$.title',
  path: '$.path',
  mtime: '$.mtime',
  hash: '$.hash',
  nextCursor: '$.next_cursor',
  content: '$.content',
  url: '$.url',
};
const ITEM_FIELDS = ['id', 'title', 'path', 'mtime', 'hash'] as const;

/** Two tools of an MCP server, whose answers are read through result paths. */
export function createMcpConnector(spec: JsonObject, ctx: SourceContext): Connector {
  const server = asText(spec.server);
  const { list = '', fetch = '' } = textValues(spec.tools);
  if (!server || !list || !fetch) throw new Error('connector.mcp: server and tools.list/tools.fetch are required');
  // Merged one level deep: a declared `list` replaces the whole default, so it must name
  // `{cursor}` itself if the server pages.
  const templates = { ...DEFAULT_ARGS, ...asRecord(spec.args) };
  const map = { ...DEFAULT_MAP, ...textValues(spec.map) };

  function call(tool: string, template: unknown, values: Record<string, string>) {
    const filled = Object.entries(fillArguments(asRecord(template), (text) => fillAll(text, values)));
    // The first page sends no cursor at all.
    return callMcpTool(ctx, server, tool, Object.fromEntries(filled.filter(([, value]) => value !== '')));
  }

  const mapItem = (item: unknown) =>
    Object.fromEntries(ITEM_FIELDS.map((field) => [field, jsonPath(item, map[field])]));

  return {
    kind: 'connector',
    type: 'mcp',
    async list({ cursor }) {
      const { json } = await call(list, templates.list, { cursor: cursor ?? '' });
      // Falls back to the answer itself when that is an array. If neither is one, `items` stays
      // undefined and `readListing` throws.
      const items = [jsonPath(json, map.items), json].find(Array.isArray);
      return readListing({ items: items?.map(mapItem), nextCursor: jsonPath(json, map.nextCursor) }, ctx.t);
    },
    async fetch(id) {
      const { text, json } = await call(fetch, templates.fetch, { id });
      const content = jsonPath(json, map.content);
      const url = asText(jsonPath(json, map.url));
      // An address is used only when there is no content; with both, the content wins.
      if (url && !content) return { url };
      // An object becomes JSON text. Null also has the type `object`, so it passes through as null
      // and the plain text answer is used below; an empty string stays empty.
      const body = typeof content === 'object' ? content && JSON.stringify(content) : asText(content ?? text);
      return { content: body ?? text, meta: isRecord(json) ? json : undefined };
    },
  };
}
