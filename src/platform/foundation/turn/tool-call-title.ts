/*
 * Gives a tool call a short title in the user's language. `toolCallTitle` looks up the tool's name
 * in a table of title builders, which turn the arguments they need into text or lists and pass
 * them to the translation function. Tools without an entry get a general title, with a separate
 * wording for MCP tools.
 */
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import type { ToolCall } from '../../../common/message/record.ts';
import { preview } from '../../../common/shorten.ts';
import type { Translate } from '../i18n/i18n.ts';

// Calls are titled before they are validated, so no argument can be trusted to have its declared type.

type Title = (args: JsonObject, t: Translate) => string;

/**
 * Brings its own space, so the translated text needs none before an optional part: 'pdf' becomes '
 * pdf', and empty text stays empty.
 */
function afterSpace(text: string): string {
  return text && ` ${text}`;
}

/** The command of an `exec` call, or what it does to a background job. */
export function execSubject({ command, action, job_id }: JsonObject): string {
  // A command wins over the job fields. Without one, action 'kill' and job 'j' give 'kill j', and
  // a missing part leaves no stray space.
  return asText(command) || [action, job_id].map(asText).filter(Boolean).join(' ');
}

/**
 * The first form that matches gives the title, so the batch forms win over single line fields sent
 * along with them.
 */
function editTitle(args: JsonObject, t: Translate): string {
  const path = asText(args.path);
  if (args.edits) return t('tools.describeEditFileBatch', { path, count: asList(args.edits).length });
  if (args.line_edits) return t('tools.describeEditFileLineBatch', { path, count: asList(args.line_edits).length });
  if (args.insert_after_line != null) {
    return t('tools.describeEditFileInsert', { path, line: asText(args.insert_after_line) });
  }
  if (args.start_line != null) {
    return t('tools.describeEditFileLines', { path, start: asText(args.start_line), end: asText(args.end_line) });
  }
  return t('tools.describeEditFile', { path });
}

/**
 * `requests` wins over `urls`, and `urls` over `url`. The result may hold undefined or other
 * unusable items, which `fetchTitle` filters out.
 */
function fetchedUrls({ requests, urls, url }: JsonObject): unknown[] {
  if (Array.isArray(requests)) return requests.map((request) => asRecord(request).url);
  return Array.isArray(urls) ? urls : [url];
}

function fetchTitle(args: JsonObject, t: Translate): string {
  // Filtered before counting, so that only usable addresses count as extra. Five of them show the
  // first two and ' (+3)'.
  const urls = fetchedUrls(args).map(asText).filter(Boolean);
  return t('tools.describeFetch', {
    urls: urls.slice(0, 2).join(', ') || '...',
    extra: urls.length > 2 ? ` (+${urls.length - 2})` : '',
  });
}

function fetchLinksTitle({ url, follow, action }: JsonObject, t: Translate): string {
  return t('tools.describeFetchLinks', {
    url: asText(url) || '...',
    follow: follow === true || action === 'follow' ? t('tools.describeFetchLinksFollow') : '',
  });
}

function planTitle({ action, steps }: JsonObject, t: Translate): string {
  if (action === 'show') return t('tools.describePlanShow');
  if (action === 'clear') return t('tools.describePlanClear');
  // Any other action, even a missing one, is titled as setting the plan.
  return t('tools.describePlanSet', { count: asList(steps).length });
}

const TITLES: Record<string, Title> = {
  read_file: ({ path }, t) => t('tools.describeReadFile', { path: asText(path) }),
  write_file: ({ path }, t) => t('tools.describeWriteFile', { path: asText(path) }),
  edit_file: editTitle,
  list_dir: ({ path }, t) => t('tools.describeListDir', { path: asText(path) }),
  grep: ({ pattern }, t) => t('tools.describeGrep', { pattern: asText(pattern) }),
  send_file: ({ path }, t) => t('tools.describeSendFile', { path: asText(path) }),
  exec: (args, t) => t('tools.describeExec', { command: execSubject(args) }),
  fetch: fetchTitle,
  fetch_links: fetchLinksTitle,
  // A call without an action is shown as 'ask'.
  llm: ({ action, model }, t) => t('tools.describeLlm', { action: asText(action) || 'ask', model: asText(model) }),
  skills: ({ action, name }, t) =>
    t('tools.describeSkills', { action: asText(action), name: afterSpace(asText(name)) }),
  ostrel: ({ command }, t) => t('tools.describeOstrel', { command: asText(command) }),
  mcp: ({ action, name }, t) => t('tools.describeMcp', { action: asText(action), name: afterSpace(asText(name)) }),
  session: ({ action, title }, t) =>
    t('tools.describeSession', { action: asText(action), title: afterSpace(preview(asText(title), 40)) }),
  // Input goes before the action, and trimming drops a line break at its end.
  live: ({ input, action }, t) => t('tools.describeLive', { command: asText(input || action).trim() }),
  plan: planTitle,
  // Only an explicit false reads as a retry; a missing or odd value reads as passed.
  reflect: ({ passed }, t) => (passed === false ? t('tools.describeReflectRetry') : t('tools.describeReflectPass')),
  clarify: ({ questions }, t) => t('tools.describeClarify', { count: asList(questions).length }),
};

/** What a call does, in plain language; empty without a translation function. */
export function toolCallTitle({ name, arguments: args }: ToolCall, t?: Translate): string {
  if (!t) return '';
  // An own-property check, since a plain lookup of a name such as 'constructor' would find an
  // inherited function and call it.
  const title = Object.hasOwn(TITLES, name) ? TITLES[name] : undefined;
  if (title) return title(asRecord(args), t);
  return name.startsWith('mcp__') ? t('tools.describeMcpCall', { name }) : t('tools.describeGeneric', { name });
}
