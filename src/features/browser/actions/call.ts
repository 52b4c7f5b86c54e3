import type { ToolContext } from '../../../agent/tools/context.ts';
import { asList, asRecord, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Field } from '../input/input.ts';
import { type Page, pageOf } from '../input/page.ts';
import type { BrowserSettings } from '../session/state.ts';
import type { BrowserSessions } from '../sessions.ts';
import type { NavigationGuard } from './guard.ts';

export interface ToolServices {
  sessions: BrowserSessions;
  guard: NavigationGuard;
  ctx: ToolContext;
  t: Translate;
  getSettings: () => BrowserSettings;
}

/** One call of the tool, or one step of a run. */
export interface Call extends ToolServices {
  args: BrowserArgs;
  /** The tab that `target_id` names, else whichever is active. */
  page: Page;
}

type BrowserArgs = ReturnType<typeof readArgs>;

export function createCall(raw: JsonObject, services: ToolServices): Call {
  const args = readArgs(raw);
  const { sessions, guard, ctx } = services;
  return {
    ...services,
    args,
    page: pageOf(sessions, { targetId: args.targetId, signal: ctx.signal, guard: guard.allowPageRequest }),
  };
}

/** The cross-origin frame that the call names, if it names one. */
export function frameOf({ args, sessions, ctx }: Call): { url: string; page: Page } | undefined {
  if (!args.frame) return undefined;
  const { url, sessionId } = sessions.resolveFrameSession(args.frame);
  return { url, page: pageOf(sessions, { sessionId, signal: ctx.signal }) };
}

export function reportProgress({ ctx }: Call, text: string): void {
  ctx.emitDelta?.(`${text}\n`, { kind: 'text' });
}

/** The schema checks neither the members of steps nor the rarer arguments, so everything is read here. */
function readArgs(raw: JsonObject) {
  const lower = (value: unknown) => asText(value).toLowerCase();
  return {
    action: lower(raw.action) || 'status',
    op: lower(raw.op),
    tabsOp: lower(raw.tabs_op),
    steps: asList(raw.steps).map(asRecord),
    port: number(raw.port),
    headless: flag(raw.headless),
    targetId: asText(raw.target_id) || undefined,
    frame: asText(raw.frame),

    url: asText(raw.url).trim(),
    wait: asText(raw.wait),
    for: asText(raw.for),
    matches: asText(raw.matches),
    ms: number(raw.ms),
    timeoutMs: number(raw.timeout_ms),
    hard: raw.hard === true,

    ref: asText(raw.ref),
    selector: asText(raw.selector),
    text: asText(raw.text),
    value: asText(raw.value),
    role: asText(raw.role).trim(),
    key: asText(raw.key) || 'Enter',
    clear: raw.clear === true,
    fields: asList(raw.fields).map(asRecord).map(readField),
    button: asText(raw.button),
    count: number(raw.count),
    checked: raw.checked !== false,
    dx: number(raw.dx),
    dy: number(raw.dy),

    observe: raw.observe,
    fullSnapshot: raw.observe === 'full' || raw.mode === 'full',
    diff: flag(raw.diff),
    errors: raw.errors === true,
    expression: asText(raw.expression),
    what: asText(raw.what) || 'text',
    max: number(raw.max),
    full: raw.full === true,
    id: number(raw.id),
    cookies: asList(raw.cookies).map(asRecord),

    path: asText(raw.path).trim(),
    files: asTexts(raw.files),
    save: raw.save !== false,
    format: lower(raw.format),
    quality: number(raw.quality),
    fullPage: raw.full_page === true,
    vision: raw.vision === true,
    printBackground: raw.print_background !== false,
    landscape: raw.landscape === true,
  };
}

function readField({ ref, selector, value, clear }: JsonObject): Field {
  return { ref: asText(ref), selector: asText(selector), value: asText(value), clear: clear !== false };
}

function number(value: unknown): number | undefined {
  const parsed = Number(asText(value) || Number.NaN);
  return Number.isFinite(parsed) ? parsed : undefined;
}

function flag(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}
