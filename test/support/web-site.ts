import type { IncomingMessage, OutgoingHttpHeaders, RequestListener } from 'node:http';
import { vi } from 'vitest';
import { deepMerge } from '../../src/common/json.ts';
import { createFetchLinksTool, createFetchTool } from '../../src/features/fetch/fetch-tools.ts';
import { tEnglish } from '../../src/platform/foundation/i18n/i18n.ts';
import { NullLogger } from '../../src/platform/foundation/log/logger.ts';
import { serve } from './loopback.ts';
import { toolBench, type ToolSetup } from './tool-context.ts';

/** A route that answers with one body; HTML unless the headers say otherwise. */
export const page =
  (body: string | Uint8Array, headers: OutgoingHttpHeaders = {}, status = 200): RequestListener =>
  (_req, res) =>
    void res.writeHead(status, { 'content-type': 'text/html', ...headers }).end(body);

/** A loopback server with routes by path, and the requests that reached it. */
export async function webSite(routes: Record<string, RequestListener>) {
  const requests: IncomingMessage[] = [];
  const { url, port } = await serve((req, res) => {
    requests.push(req);
    (routes[req.url?.split('?')[0] ?? ''] ?? page('missing', {}, 404))(req, res);
  });
  return { url, port, requests };
}

/** A {@link webSite} and the two fetch tools, which are allowed to reach it. `logged` gives the request log. */
export async function fetchBench(routes: Record<string, RequestListener>, setup: ToolSetup = {}) {
  const logger = new NullLogger();
  const lines: [string, object | undefined][] = [];
  for (const level of ['info', 'warn'] as const) {
    vi.spyOn(logger, level).mockImplementation((event, detail) => void lines.push([event, detail]));
  }
  const config = deepMerge({ security: { fetchAllowHosts: ['127.0.0.1'] } }, { ...setup.config });
  const bench = toolBench([createFetchTool(tEnglish), createFetchLinksTool(tEnglish)], { ...setup, logger, config });
  return { ...bench, ...(await webSite(routes)), logged: () => lines.filter(([event]) => event.startsWith('fetch.')) };
}
