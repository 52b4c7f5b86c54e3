/*
 * Carries out the actions of the live tool through a table with one function per action.
 * `runLiveAction` completes the host with defaults, picks the function and passes it the arguments
 * and the context. The functions read or change the stream registry in that host and answer with
 * translated text.
 */
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import type { LiveArgs } from '../live-parameters.ts';
import { sharedLiveStreams } from '../live-streams.ts';
import { listDevices } from './ffmpeg.ts';
import { type LiveHost, startStream } from './start.ts';

type Action = (args: LiveArgs, ctx: ToolContext, host: LiveHost) => ToolResult | Promise<ToolResult>;

const ACTIONS: Record<LiveArgs['action'], Action> = {
  start: startStream,

  stop(args, { sessionId, t }, { streams }) {
    const id = args.stream_id?.trim();
    // Without a stream id the whole session is stopped. If there is no session id either, nothing
    // is stopped and the reply says 0.
    if (!id) return ok(t('liveTool.stoppedSession', { count: sessionId ? streams.stopBySession(sessionId) : 0 }));
    return streams.stop(id) ? ok(t('liveTool.stopped', { id })) : fail(t('liveTool.notFound', { id }));
  },

  status(_args, { sessionId, t }, { streams }) {
    // Limited to the caller's session when there is one, whereas `list` shows the streams of all
    // sessions.
    const own = streams.list().filter((stream) => !sessionId || stream.sessionId === sessionId);
    const lines = own.map(({ id, name, startAt }) =>
      t('liveTool.statusItem', {
        id,
        name: name || '-',
        elapsed: Math.max(0, Math.round((Date.now() - startAt) / 1000)),
      }),
    );
    return ok(lines.join('\n') || t('liveTool.statusNone'));
  },

  list(_args, { t }, { streams }) {
    const lines = streams
      .list()
      .map(({ id, name, command }) => t('liveTool.listItem', { id, name: name || '-', command }));
    return ok(lines.join('\n') || t('liveTool.listEmpty'));
  },

  async devices(_args, { t }, { platform }) {
    const { supported, text } = await listDevices(platform);
    // An unsupported platform is a normal answer; only a supported one that yields no text counts
    // as a failure.
    if (!supported) return ok(t('liveTool.devicesUnsupported', { platform }));
    return text ? ok(`${t('liveTool.devicesHeader')}\n${text}`) : fail(t('liveTool.devicesFailed'));
  },
};

export function runLiveAction(args: LiveArgs, ctx: ToolContext, host: Partial<LiveHost>) {
  // The given host is spread last, so its values win over these defaults, even a key that is
  // present but undefined.
  return ACTIONS[args.action](args, ctx, {
    streams: sharedLiveStreams,
    platform: process.platform,
    getMcp: () => null,
    ...host,
  });
}
