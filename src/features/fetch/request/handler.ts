/*
 * Entry point of a fetch call: it normalizes the arguments, checks the request count and then each
 * address, and only then runs the batch. A refusal at any of these steps is logged and ends the
 * whole call. The outcomes are finally merged into one tool result.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, type ToolResult } from '../../../agent/tools/result.ts';
import { validateUrl } from '../../../platform/net/fetch-target.ts';
import type { FetchArgs } from '../fetch-parameters.ts';
import { fetchAll } from './fetch-one.ts';
import { logFetchError } from './log.ts';
import type { FetchOutcome } from './section.ts';
import { fetchMaxRequests, normalizeRequests } from './spec.ts';

/** Nothing is sent unless every request of the call is well-formed. */
export async function runFetch(args: FetchArgs, ctx: ToolContext): Promise<ToolResult> {
  function refuse(error: string, detail: object = {}): ToolResult {
    logFetchError(ctx, { ...detail, error });
    return fail(error);
  }

  const requests = normalizeRequests(args, ctx);
  if ('err' in requests) return refuse(requests.err);
  const { list } = requests;
  const max = fetchMaxRequests(ctx);
  if (list.length > max) return refuse(ctx.t('builtin.fetchTooMany', { max }), { count: list.length });
  for (const { url, method } of list) {
    const checked = validateUrl(url, ctx);
    if (!checked.ok) return refuse(checked.reason, { url, method });
  }
  return formatFetchResults(await fetchAll(list, ctx), ctx);
}

/**
 * Joins the sections in request order, with headings numbered from 1 only when there are several.
 * One failed request marks the whole result as an error, though the other sections stay readable.
 * The result has room for one file, so the first outcome that carries one supplies it.
 */
function formatFetchResults(results: FetchOutcome[], { t }: ToolContext): ToolResult {
  const total = results.length;
  const heading = (index: number) => (total > 1 ? t('builtin.fetchSection', { index, total }) : '');
  const file = results.find((result) => result.file)?.file;
  return {
    content: results.map(({ lines }, index) => heading(index + 1) + lines.join('\n')).join('\n\n'),
    isError: results.some(({ isError }) => isError),
    ...(file && { file }),
  };
}
