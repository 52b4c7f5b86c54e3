import { asText, type JsonObject } from '../../../common/json.ts';
import { checkAborted, ignore } from '../cdp/protocol.ts';
import { StaleTargetError } from '../input/elements.ts';
import { type Call, createCall, reportProgress } from './call.ts';
import { doPdf, doScreenshot } from './capture.ts';
import { smartEval } from './evaluate.ts';
import { doExtract } from './extract.ts';
import { doSaveImages } from './images.ts';
import { INPUTS } from './inputs.ts';
import { admitUrl, doHistory, loadUrl, softNote } from './moves.ts';
import { snapshotTab, takeSnapshot } from './snapshots.ts';
import { doDownload, doUpload } from './transfers.ts';
import { doWait } from './wait.ts';

const NOTE_LIMIT = 2000;
const RETRY_LOAD_WAIT_MS = 5000;

interface StepOutcome {
  note: string;
  files?: string[];
}

type Step = (call: Call) => Promise<StepOutcome>;

const ALIASES = new Map([
  ['open', 'goto'],
  ['navigate', 'goto'],
  ['evaluate', 'eval'],
]);

const STEPS: Record<string, Step> = {
  async goto(call) {
    await admitUrl(call);
    const { softWait } = await loadUrl(call);
    return noted(`goto ${call.args.url}`, softNote(call, softWait));
  },
  async wait(call) {
    const { label, soft } = await doWait(call);
    return noted(`wait ${label}`, softNote(call, soft ? label : ''));
  },

  click: (call) => withRefRetry(call, INPUTS.click, 'click'),
  type: (call) => withRefRetry(call, INPUTS.type, 'type'),
  fill: (call) => withRefRetry(call, INPUTS.fill, `fill ${call.args.fields.length}`),
  hover: (call) => withRefRetry(call, INPUTS.hover, 'hover'),
  select: (call) => withRefRetry(call, INPUTS.select, 'select'),
  check: (call) => withRefRetry(call, INPUTS.check, 'check'),
  press: (call) => INPUTS.press(call).then(() => noted(`press ${call.args.key}`)),
  scroll: (call) => INPUTS.scroll(call).then(() => noted('scroll')),

  back: (call) => doHistory('back', call).then(() => noted('back')),
  forward: (call) => doHistory('forward', call).then(() => noted('forward')),
  reload: (call) => doHistory('reload', call).then(() => noted('reload')),

  upload: (call) => doUpload(call).then((files) => noted(`upload ${files.length} file(s)`)),
  download: (call) => doDownload(call).then(({ op, note, files }) => ({ ...noted(`download ${op}`, note), files })),
  snapshot: (call) => takeSnapshot(call, { diffDefault: false }).then(() => noted('snapshot ok')),
  screenshot: (call) => doScreenshot(call).then(({ path }) => ({ note: `screenshot ${path}`, files: [path] })),
  pdf: (call) => doPdf(call).then((path) => ({ note: `pdf ${path}`, files: [path] })),
  extract: (call) => doExtract(call).then(({ summary, files }) => ({ note: summary.slice(0, NOTE_LIMIT), files })),
  eval: (call) => smartEval(call).then(({ text, files }) => ({ note: `eval → ${text}`.slice(0, NOTE_LIMIT), files })),
  async save_images(call) {
    const { files, found, dir } = await doSaveImages(call);
    return { note: `saved ${files.length}/${found} images → ${dir}`, files };
  },
};

/** Runs the steps in order, up to the first that fails. `inherited` are the arguments of the call as it came. */
export async function runSteps(call: Call, steps: JsonObject[], inherited: JsonObject) {
  const outcomes: StepOutcome[] = [];
  for (const step of steps) {
    checkAborted(call.ctx.signal);
    const written = asText(step.do || step.action).toLowerCase();
    reportProgress(call, call.t('browserTool.stepProgress', { step: written }));
    const kind = ALIASES.get(written) ?? written;
    const run = Object.hasOwn(STEPS, kind) && STEPS[kind];
    if (!run) throw new Error(`unknown step: ${written}`);
    outcomes.push(await run(createCall(stepArguments(kind, step, inherited), call)));
  }
  return { extra: outcomes.map(({ note }) => note).join('\n'), files: outcomes.flatMap(({ files = [] }) => files) };
}

/** Navigation and input read the step alone and work on the active tab. The rest inherit what they do not set. */
function stepArguments(kind: string, step: JsonObject, inherited: JsonObject): JsonObject {
  const own = { ...step, target_id: undefined };
  if (kind === 'goto') return { ...own, url: step.url || inherited.url, wait: step.wait || step.wait_until };
  if (Object.hasOwn(INPUTS, kind)) return own;
  return { ...inherited, ...step, expression: step.expression || step.code };
}

/** An earlier step may have led to a page that is still loading, or of which no snapshot has been taken yet. */
async function withRefRetry(call: Call, input: (call: Call) => Promise<unknown>, note: string): Promise<StepOutcome> {
  try {
    await input(call);
  } catch (error) {
    if (!(error instanceof StaleTargetError)) throw error;
    await call.sessions.waitForLoad('load', { timeoutMs: RETRY_LOAD_WAIT_MS, signal: call.page.signal }).catch(ignore);
    await snapshotTab(call.page);
    await input(call);
  }
  return { note };
}

function noted(...pieces: string[]): StepOutcome {
  return { note: pieces.filter(Boolean).join(' — ') };
}
