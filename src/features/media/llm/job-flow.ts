// Video, music and 3D models take minutes. A call waits for its job for a while, and else hands out the job's id.
import { ok, type ToolResult, withData } from '../../../agent/tools/result.ts';
import type { JsonObject } from '../../../common/json.ts';
import type { MediaBytes } from '../../../platform/llm/http.ts';
import {
  type CreatedJob,
  isJobDone,
  isJobFailed,
  type JobLookup,
  type JobOutcome,
  type JobRequest,
  type JobState,
  type JobWait,
} from '../../../platform/llm/media/jobs.ts';
import { type ActionArgs, type ActionContext, ActionFailure, attempt, providerCall } from './call.ts';
import { checkSaveTo, generatedPath, saveMedia } from './saving.ts';

/**
 * Describes one kind of job to jobActions, which supplies the flow around it. Input is what
 * prepare makes for generate, and Media is what generate or download delivers for saving.
 */
export interface JobKind<Media extends MediaBytes, Input extends object> {
  name: 'video' | 'music' | 'model3d';
  /** The start of the keys of its texts. */
  texts: 'builtin.llmVideo' | 'builtin.llmMusic' | 'builtin.llmModel3d';
  /** The arguments that go to the provider as they are. */
  options: readonly (keyof ActionArgs)[];
  /** Reads and checks what the job is made from. */
  prepare(args: ActionArgs, ctx: ActionContext): Promise<Prepared<Input>>;
  /**
   * Waits within the limits of JobWait, so the outcome is either the finished media or a job that
   * still runs.
   */
  generate(request: JobRequest & JobWait & Input): Promise<JobOutcome<Media>>;
  getJob(lookup: JobLookup): Promise<JobState>;
  download(lookup: JobLookup): Promise<Media>;
  /**
   * Used only when the caller gave no save_to.
   */
  extensionOf(media: Media, args: ActionArgs): string;
}

/**
 * What prepare adds to the result. The data goes into finished and pending results alike, the note
 * just into the text of a finished one.
 */
interface Remarks {
  /** Follows the text of a saved file. */
  note?: string;
  data?: object;
}

/**
 * The input is spread into the request itself, while the options are merged into its options
 * field.
 */
export interface Prepared<Input> extends Remarks {
  input: Input;
  options?: JsonObject;
}

/** The generating action and the status action of one kind of job. */
export function jobActions<Media extends MediaBytes, Input extends object>(kind: JobKind<Media, Input>) {
  // Binds the arguments when a request is made and takes the error message once it has failed,
  // which is the shape that attempt expects of explain.
  const failure =
    ({ model }: ActionArgs, { t }: ActionContext) =>
    (message: string) =>
      t(`${kind.texts}Failed`, { model, message });

  // Saves nothing; the job id in the result is what a later status call needs.
  function pending(
    { jobId, status }: CreatedJob,
    { model }: ActionArgs,
    ctx: ActionContext,
    { data }: Remarks = {},
  ): ToolResult {
    const job = { status, jobId, model };
    return withData(ok(ctx.t(`${kind.texts}Pending`, job)), ctx, { ...job, ...data });
  }

  function finish(
    job: Media & Pick<JobState, 'usage'> & { jobId: string },
    args: ActionArgs,
    ctx: ActionContext,
    { note, data }: Remarks = {},
  ): ToolResult {
    const { model } = args;
    // Folds null into undefined, so one test below covers both and a cost of 0 is still reported.
    const cost = job.usage?.cost ?? undefined;
    const notes = [note, cost !== undefined && `cost ${String(cost)}`].filter(Boolean);
    return saveMedia(ctx, args.save_to || generatedPath(kind.name, kind.extensionOf(job, args)), job.buffer, {
      describe: (saved) => [ctx.t(`${kind.texts}Saved`, { model, ...saved }), ...notes].join(' · '),
      data: { status: 'completed', model, ...(cost !== undefined && { cost }), jobId: job.jobId, ...data },
    });
  }

  // The save path and the inputs are checked before generate is called, so a refusal comes before
  // a job exists.
  async function start(args: ActionArgs, ctx: ActionContext): Promise<ToolResult> {
    const call = await providerCall(args.model, ctx);
    checkSaveTo(args.save_to, ctx);
    const prepared = await kind.prepare(args, ctx);
    // Options from prepare come last and win over arguments of the same name. An argument that was
    // not given stays in the object as undefined.
    const options = { ...Object.fromEntries(kind.options.map((name) => [name, args[name]])), ...prepared.options };
    // Only an explicit false sets the wait to 0; an omitted value keeps the configured limit. The
    // video settings also apply to music and 3D jobs.
    const wait = { pollIntervalMs: ctx.videoPollIntervalMs, maxWaitMs: args.wait === false ? 0 : ctx.videoMaxWaitMs };
    const outcome = await attempt(
      ctx,
      () => kind.generate({ ...call, ...wait, ...prepared.input, options }),
      failure(args, ctx),
    );
    // The presence of the key marks finished media, not its value, so an outcome whose usage is
    // undefined still goes to finish.
    return 'usage' in outcome ? finish(outcome, args, ctx, prepared) : pending(outcome, args, ctx, prepared);
  }

  // Takes up an existing job by its id. prepare does not run here, so the result lacks the note
  // and data that it would have added.
  async function resume(args: ActionArgs, ctx: ActionContext): Promise<ToolResult> {
    const { job_id: jobId = '' } = args;
    const lookup = { ...(await providerCall(args.model, ctx)), jobId };
    // No explain function is passed, because a failed lookup does not mean that the job itself
    // failed.
    const { status, error, usage } = await attempt(ctx, () => kind.getJob(lookup));
    // The job's own error text is preferred, and an empty one gives way to the status.
    if (isJobFailed(status)) throw new ActionFailure(failure(args, ctx)(error || status));
    if (!isJobDone(status)) return pending({ jobId, status }, args, ctx);
    const media = await attempt(ctx, () => kind.download(lookup), failure(args, ctx));
    return finish({ ...media, jobId, usage }, args, ctx);
  }

  // Callers destructure by position, so the generating action has to stay first.
  return [start, resume] as const;
}
