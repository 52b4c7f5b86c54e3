/*
 * Decides what kind of source a request for a live stream means, checks its input and passes it to
 * the stream registry. `startStream` fills in defaults and limits and picks one starter by source.
 * The starter answers with a refusal as text or with the registry's result, and `startStream`
 * turns either into a tool result. Media, and screens other than a Mac's, go through ffmpeg;
 * files, web addresses, MCP tools and commands that do not stream are polled image by image.
 */
import { existsSync } from 'node:fs';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { clamp } from '../../../common/clamp.ts';
import type { JsonObject } from '../../../common/json.ts';
import { isWebUrl } from '../../../common/urls.ts';
import { recordSecurityEvent } from '../../../platform/foundation/log/security-log.ts';
import type { LiveArgs } from '../live-parameters.ts';
import type { LiveMeta, LiveStreams, StartResult, StreamOwner } from '../live-streams.ts';
import { buildArgs, type Capture, defaultFfmpegProbe } from './ffmpeg.ts';
import { commandFrame, fileFrame, mcpFrame, urlFrame } from './frame-fetchers.ts';
import { localPathsIn, parseMcpTarget, parseScreenTarget, sanitizeScale, splitArgv } from './inputs.ts';
import type { LiveSandbox } from './launch.ts';
import type { Polling } from './poll-source.ts';

export interface LiveHost {
  streams: LiveStreams;
  platform: NodeJS.Platform;
  getMcp(): {
    listTools(): { server: string; name: string; fullName: string }[];
    callTool(server: string, tool: string, args: JsonObject): Promise<ToolResult>;
  } | null;
}

/** The arguments of a start, with their defaults. */
type Request = LiveArgs & Capture & { owner: StreamOwner & { meta: LiveMeta } };

/** Gives the registry's answer, or the text of a refusal. */
type Starter = (
  request: Request,
  ctx: ToolContext,
  host: LiveHost,
) => StartResult | string | Promise<StartResult | string>;

/**
 * Keyed by the full set of sources, so a new source without a starter does not compile.
 */
const STARTERS: Record<NonNullable<LiveArgs['source']>, Starter> = {
  screen(request, ctx, host) {
    const { input, fps, scale } = request;
    // "screen:2" and "2" both give 2; a text that is no number, such as "desk", gives 0, and a
    // bare "40" is held at 16.
    const screen = parseScreenTarget(input)?.index ?? clamp(Math.floor(Number(input)) || 0, 0, 16);
    const owner = ownerWith(request, { scale, screen });
    // `screen` counts from 0 and `display` from 1, so screen 0 is display 1.
    if (host.platform === 'darwin')
      return host.streams.startScreencapture({ ...owner, display: screen + 1, fps, scale });
    const grab =
      host.platform === 'win32' ? { format: 'gdigrab', input: 'desktop' } : { format: 'x11grab', input: ':0.0' };
    // The order of the spreads matters: `grab` has to replace the input and format of the request,
    // and `owner` the one without the screen's details.
    return startFfmpeg({ ...request, ...grab, owner }, ctx, host);
  },

  media(request, ctx, host) {
    const { input, scale } = request;
    const { security, t } = ctx;
    // One refused path refuses the whole input: "concat:a|b" is checked as written and also as "a"
    // and "b". A plain network address yields no paths to check.
    const refused = localPathsIn(input)
      .map((path) => security.checkPath(path))
      .find((check) => !check.ok);
    if (refused) return t('liveTool.fileBad', { reason: refused.reason });
    // Only we expand a leading "~".
    const { abs } = security.checkPath(input);
    const owner = ownerWith(request, { scale });
    // An input that exists as a file goes in as its absolute path. Anything else, such as an
    // address or a "concat:" list, must reach ffmpeg as it was written.
    return startFfmpeg({ ...request, input: existsSync(abs) ? abs : input, owner }, ctx, host);
  },

  file(request, ctx, host) {
    const check = ctx.security.checkPath(request.input, { mustExist: true });
    if (!check.ok) return ctx.t('liveTool.fileBad', { reason: check.reason });
    return poll(request, host, `file ${check.abs}`, (signal) => fileFrame(check.abs, ctx, signal));
  },

  fetch(request, ctx, host) {
    const { input: url } = request;
    if (!isWebUrl(url)) return ctx.t('liveTool.fetchBad');
    return poll(request, host, `fetch ${url}`, (signal) => urlFrame(url, ctx, signal));
  },

  cmd(request, ctx, host) {
    const { input, stream } = request;
    // The input `cam "a b"` gives the command "cam" and the single argument "a b". An input of
    // nothing but a pair of quotes gives an empty command, which is refused.
    const [command, ...args] = splitArgv(input);
    if (!command) return ctx.t('liveTool.cmdBad');
    const denial = denialOf([input, [command, ...args].join(' ')], ctx);
    if (denial) {
      const { rule } = denial;
      recordSecurityEvent(ctx, { kind: 'command', action: 'live', resource: input, rule, result: 'deny' });
      return ctx.t('liveTool.cmdDenied', { rule });
    }
    // The same words that were judged are the ones that run; the input is not split a second time.
    const program = { command, args, sandbox: sandboxFor(ctx) };
    // With `stream` the registry gets one program to start. Otherwise `commandFrame` is called
    // anew for each image.
    if (stream) return host.streams.startProcess({ ...ownerWith(request, { stream }), ...program });
    return poll(request, host, `cmd ${input}`, (signal) => commandFrame(program, signal));
  },

  mcp(request, { t }, host) {
    // The agent's name for a tool may be cleaned or shortened, and then does not spell out the server's own.
    const listed = host
      .getMcp()
      ?.listTools()
      .find(({ fullName }) => fullName === request.input);
    // A listed name wins over parsing, and with no MCP client nothing is listed. A name that
    // cannot be parsed is therefore reported as bad before a missing client is.
    const target = listed ? { server: listed.server, tool: listed.name } : parseMcpTarget(request.input);
    if (!target) return t('liveTool.mcpBad');
    if (!host.getMcp()) return t('liveTool.mcpUnavailable');
    const tool = `${target.server}/${target.tool}`;
    // The client is looked up again for each image, since it may have gone since the start;
    // `mcpFrame` then receives undefined.
    const fetchFrame = async () =>
      mcpFrame(await host.getMcp()?.callTool(target.server, target.tool, request.args ?? {}));
    return poll({ ...request, owner: ownerWith(request, { tool }) }, host, `mcp ${tool}`, fetchFrame);
  },
};

export async function startStream(args: LiveArgs, ctx: ToolContext, host: LiveHost): Promise<ToolResult> {
  const { sessionId, channel, logger, t } = ctx;
  const input = args.input?.trim();
  if (!input) return fail(t('liveTool.needInput'));

  // Without a source, "screen" and "screen:1" mean a screen, and everything else is media. A bare
  // "1" needs the source named to be taken for a screen.
  const source = args.source ?? (parseScreenTarget(input) ? 'screen' : 'media');
  // These values reach the starters within their limits: an fps of 60 becomes 15. For ffmpeg's
  // JPEG quality, 2 is the best and 31 the worst.
  const [fps, quality, scale] = [
    clamp(args.fps ?? 4, 1, 15),
    clamp(args.quality ?? 6, 2, 31),
    sanitizeScale(args.scale),
  ];
  // A blank name counts as none, and the input then serves as the name.
  const owner = { sessionId, channel, logger, name: args.name?.trim() || input, meta: { fps, source } };
  const started = await STARTERS[source](
    { ...args, input, format: args.format?.trim(), fps, quality, scale, owner },
    ctx,
    host,
  );

  // A text is a refusal that the starter has already translated; the registry's own failures are
  // put into words below.
  if (typeof started === 'string') return fail(started);
  if (started.ok) return ok(t('liveTool.started', { id: started.id, pid: started.pid ?? '-', fps, scale }));
  return fail(
    started.error === 'limit'
      ? t('liveTool.limit', { max: started.max })
      : t('liveTool.spawnFailed', { message: started.message }),
  );
}

/**
 * Adds details to the fps and source already in `meta`. It copies both levels, so the request
 * itself stays unchanged.
 */
const ownerWith = ({ owner }: Request, meta: LiveMeta) => ({ ...owner, meta: { ...owner.meta, ...meta } });

function poll(
  { owner, fps }: Request,
  { streams }: LiveHost,
  command: string,
  fetchFrame: Polling['fetchFrame'],
): StartResult {
  return streams.startPoll({ ...owner, fps, command, fetchFrame });
}

async function startFfmpeg(request: Request, ctx: ToolContext, { streams }: LiveHost): Promise<StartResult | string> {
  if (!(await defaultFfmpegProbe())) return ctx.t('liveTool.ffmpegMissing');
  // Anywhere else, a relative path would name another file than the one that was checked.
  return streams.start({ ...request.owner, args: buildArgs(request), cwd: ctx.security.workspaceRoot });
}

/**
 * Quotes can hide a word from the rules, so a command is judged both as written and as split. In a sandbox it runs in
 * the workspace, and without one in the host's directory.
 */
function denialOf(spellings: string[], { security }: ToolContext) {
  // Two directories and two spellings make four judgements, those for the workspace first. A
  // single "deny" is enough, and its rule is the one reported.
  return [security.workspaceRoot, process.cwd()]
    .flatMap((cwd) => spellings.map((line) => security.explainCommand(line, { cwd })))
    .find(({ decision }) => decision === 'deny');
}

function sandboxFor(ctx: ToolContext): LiveSandbox | undefined {
  const { security } = ctx;
  // Without a sandbox, `launch` starts the program directly. With one, no `cwd` is given here, so
  // `launch` falls back to the workspace.
  if (security.access === 'full') return undefined;
  const { write, denyRead, denyWrite } = security.sandboxRoots();
  return {
    workspace: security.workspaceRoot,
    writeRoots: write,
    denyReads: denyRead,
    denyWrites: denyWrite,
    audit: ctx,
  };
}
