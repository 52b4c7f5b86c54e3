import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import type { JsonObject } from '../../../common/json.ts';
import { ignore } from '../cdp/protocol.ts';
import { StaleTargetError } from '../input/elements.ts';
import type { BrowserAction } from '../parameters.ts';
import { type Call, createCall, reportProgress, type ToolServices } from './call.ts';
import { doPdf, doScreenshot } from './capture.ts';
import { formatEnvelope, observingEnvelope, pageEnvelope } from './envelope.ts';
import { smartEval } from './evaluate.ts';
import { doExtract } from './extract.ts';
import { doSaveImages } from './images.ts';
import { INPUTS } from './inputs.ts';
import { admitUrl, doHistory, loadUrl, softNote } from './moves.ts';
import { cookies, network } from './network.ts';
import { find, snapshotTab, takeSnapshot } from './snapshots.ts';
import { runSteps } from './steps.ts';
import { doDownload, doUpload } from './transfers.ts';
import { doWait } from './wait.ts';

type Action = (call: Call, raw: JsonObject) => string | Promise<string | ToolResult>;

/** These start a browser only once their arguments are known to be good, or never. They use the active tab. */
const SELF_STARTING = new Set(['status', 'close', 'attach', 'open', 'run']);

const observed = (work: (call: Call) => Promise<unknown>) => (call: Call) =>
  work(call).then(() => observingEnvelope(call));
const acknowledged = (work: (call: Call) => Promise<unknown>) => (call: Call) =>
  work(call).then(() => call.t('browserTool.ok'));

const ACTIONS: Partial<Record<string, Action>> = {
  status: ({ sessions }) => JSON.stringify(sessions.status(), null, 2),
  close: ({ sessions, t }) => sessions.closeBrowser().then(() => t('browserTool.closed')),
  attach,
  open,
  run,
  tabs,
  find,
  cookies,
  network,

  click: observed(clickOrExplain),
  type: observed(INPUTS.type),
  fill: observed(INPUTS.fill),
  press: observed(INPUTS.press),
  select: observed(INPUTS.select),
  check: observed(INPUTS.check),
  hover: acknowledged(INPUTS.hover),
  scroll: acknowledged(INPUTS.scroll),
  back: observed((call) => doHistory('back', call)),
  forward: observed((call) => doHistory('forward', call)),
  reload: observed((call) => doHistory('reload', call)),

  snapshot: async (call) => pageEnvelope(call, { snapshot: await takeSnapshot(call, { diffDefault: false }) }),
  pdf: async (call) => pageEnvelope(call, { files: [await doPdf(call)] }),
  eval: async (call) => (await smartEval(call)).text,
  async screenshot(call) {
    const { path, note, media } = await doScreenshot(call);
    return { ...ok(await pageEnvelope(call, { files: [path], extra: note })), ...(media && { media }) };
  },
  async extract(call) {
    const { summary, files } = await doExtract(call);
    return pageEnvelope(call, { files, extra: summary });
  },
  async save_images(call) {
    const { files, found, dir } = await doSaveImages(call);
    return pageEnvelope(call, { files, extra: call.t('browserTool.savedImages', { count: files.length, found, dir }) });
  },
  async upload(call) {
    const { length: count } = await doUpload(call);
    return observingEnvelope(call, { extra: call.t('browserTool.uploaded', { count }) });
  },
  async download(call) {
    const { op, note, files } = await doDownload(call);
    return op === 'wait' ? formatEnvelope(call, { files, extra: note }) : note;
  },
  async wait(call) {
    const { label, soft } = await doWait(call);
    return observingEnvelope(call, { extra: softNote(call, soft ? label : '') });
  },
} satisfies Record<BrowserAction, Action>;

export async function runBrowserCall(raw: JsonObject, services: ToolServices): Promise<ToolResult> {
  try {
    const call = createCall(raw, services);
    const name = call.args.action;
    const action = Object.hasOwn(ACTIONS, name) && ACTIONS[name];
    if (!action) return fail(call.t('browserTool.unknownAction', { action: name }));
    if (!SELF_STARTING.has(name)) await ensureBrowser(call);
    const answer = await action(SELF_STARTING.has(name) ? onActiveTab(call, raw) : call, raw);
    return typeof answer === 'string' ? ok(answer) : answer;
  } catch (error) {
    return fail(errorMessage(error));
  }
}

function ensureBrowser({ sessions, args, ctx, getSettings }: Call, attachPort?: number): Promise<unknown> {
  return sessions.ensureBrowser({ signal: ctx.signal, headless: args.headless, attachPort, getSettings });
}

function onActiveTab(call: Call, raw: JsonObject): Call {
  return createCall({ ...raw, target_id: undefined }, call);
}

async function attach(call: Call): Promise<string> {
  const { args, getSettings, sessions, t } = call;
  const port = args.port || getSettings().attachPort;
  if (!port) throw new Error(t('browserTool.needPort'));
  await sessions.closeBrowser();
  await ensureBrowser(call, port);
  return observingEnvelope(call, { extra: t('browserTool.attached', { port }) });
}

async function open(call: Call): Promise<string> {
  await admitUrl(call);
  await ensureBrowser(call);
  reportProgress(call, call.t('browserTool.navigating', { url: call.args.url }));
  const { softWait } = await loadUrl(call);
  return observingEnvelope(call, { opening: true, extra: softNote(call, softWait) });
}

async function run(call: Call, raw: JsonObject): Promise<string> {
  const { steps, url, wait } = call.args;
  if (steps.length === 0 && !url) throw new Error(call.t('browserTool.needSteps'));
  await ensureBrowser(call);
  const outcome = await runSteps(call, steps.length > 0 ? steps : [{ do: 'goto', url, wait }], raw);
  return observingEnvelope(call, { opening: true, ...outcome });
}

async function tabs(call: Call, raw: JsonObject): Promise<string> {
  const { args, sessions, page, t } = call;
  const op = args.op || args.tabsOp || 'list';
  switch (op) {
    case 'list':
      return JSON.stringify(sessions.status().tabs, null, 2);
    case 'new': {
      if (args.url) await admitUrl(call);
      // Blank at first: a tab that is made at an address loads it before the request guard is in place.
      const { targetId } = await sessions.newTab('about:blank', page);
      if (args.url) await loadUrl(call);
      return observingEnvelope(onActiveTab(call, raw), { extra: `targetId=${targetId}` });
    }
    case 'switch':
      if (!args.targetId) throw new Error(t('browserTool.needTarget'));
      await sessions.switchTab(args.targetId, page);
      return observingEnvelope(call);
    case 'close':
      await sessions.closeTab(args.targetId, page);
      return t('browserTool.tabClosed');
    default:
      throw new Error(t('browserTool.badOp', { op }));
  }
}

/** The click is not tried again: under the same number the fresh snapshot may hold another element. */
async function clickOrExplain(call: Call): Promise<void> {
  try {
    await INPUTS.click(call);
  } catch (error) {
    if (!(error instanceof StaleTargetError)) throw error;
    await snapshotTab(call.page).catch(ignore);
    throw new Error(call.t('browserTool.staleRef', { message: error.message }), { cause: error });
  }
}
