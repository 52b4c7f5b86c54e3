import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import * as fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { writeTree } from '../../../test/support/home.ts';
import { whenDone } from '../../../test/support/lifetime.ts';
import { serve } from '../../../test/support/loopback.ts';
import { needs } from '../../../test/support/needs.ts';
import { toolBench, type ToolSetup } from '../../../test/support/tool-context.ts';
import { createI18n } from '../../platform/foundation/i18n/i18n.ts';
import { createLiveStreams, type LiveStreamEvent } from './live-streams.ts';
import { createLiveTool } from './live-tool.ts';
import { splitArgv } from './live/inputs.ts';
import { createMjpegSplitter } from './live/mjpeg.ts';
import type { LiveHost } from './live/start.ts';

/**
 * The code sits between double quotes, which the tool's splitter takes off, so it may contain
 * single quotes but no double ones.
 */
const script = (code: string) => `"${process.execPath}" -e "${code}"`;

function liveBench(
  setup: ToolSetup = {},
  { firstFrameTimeoutMs = 30_000, ...host }: Partial<LiveHost> & { firstFrameTimeoutMs?: number } = {},
) {
  const streams = createLiveStreams({ firstFrameTimeoutMs });
  const events: LiveStreamEvent[] = [];
  const stopped = Promise.withResolvers<LiveStreamEvent>();
  // Added before the recording subscriber, so every test on this bench also shows that a throwing
  // one does not keep events from the next.
  streams.subscribe(() => {
    throw new Error('a broken subscriber');
  });
  // `push` returns the new length, which is never zero here, so the check for a stop is always
  // reached.
  streams.subscribe((event) => events.push(event) && event.type === 'stop' && stopped.resolve(event));
  whenDone(streams.stopAll);
  const bench = toolBench([createLiveTool({ getI18n: () => createI18n('en'), streams, ...host })], {
    answer: true,
    ...setup,
  });
  return {
    ...bench,
    streams,
    stopped: stopped.promise,
    start: (args: object) => bench.run('live', { action: 'start', ...args }),
    // The flatMap both filters and narrows the type, so callers can read `data` and `mime` without
    // a check.
    frames: () => events.flatMap((event) => (event.type === 'frame' ? event : [])),
  };
}

test('a JPEG stream gives the same frames however it is cut, and an oversized one is dropped', async () => {
  // The traps are a stray ff right before the first start marker, an ff00 inside the frame, a lone
  // d8 after its end and a third frame that never finishes. Only the two whole frames may come
  // out.
  const bytes = Buffer.from('00ff' + 'ffd8ff00ffd9' + 'd8' + 'ffd8ffd9' + 'ffd801', 'hex');
  await fc.assert(
    fc.property(fc.uniqueArray(fc.nat(bytes.length)), (cuts) => {
      const split = createMjpegSplitter(100);
      const edges = [0, ...cuts.sort((a, b) => a - b)];
      // For the last piece the next edge is undefined, so it runs to the end of the bytes. Cuts at
      // 3 and 9 give the pieces 0–3, 3–9 and 9–16, and a cut at 0 or 16 gives an empty one.
      const frames = edges.flatMap((from, index) => split(bytes.subarray(from, edges[index + 1])));
      expect(frames.map((frame) => frame.toString('hex'))).toEqual(['ffd8ff00ffd9', 'ffd8ffd9']);
    }),
  );
  const split = createMjpegSplitter(2);
  // The first picture is still open after five bytes, past the limit of two, and is given up. Its
  // late ffd9 must not confuse the splitter, which still finds the picture that follows.
  expect(['ffd8010203', 'ffd9ffd8ffd9'].flatMap((hex) => split(Buffer.from(hex, 'hex')))).toHaveLength(1);
});

test('a command line is split by its quotes alone', () => {
  // A different quote inside a pair is kept, text touching a closing quote joins the same word, an
  // empty pair is an empty word, a backslash is an ordinary character, and an unclosed quote runs
  // to the end.
  expect(splitArgv(`cam "a 'b'"x '' c\\d 'open end`)).toEqual(['cam', "a 'b'x", '', 'c\\d', 'open end']);
});

test('ffmpeg streams a clip of the workspace frame by frame, and leaves no process', async (context) => {
  needs(context, 'ffmpeg');
  const { workspace, start, streams, stopped, frames } = liveBench();
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=d=2:s=64x48', join(workspace, 'clip.avi')]);

  const { content } = await start({ input: 'clip.avi', fps: 3, scale: '32:-2,movie=x' });
  // The given scale carries a second filter after a comma, which would become part of ffmpeg's
  // filter chain. The reply shows 1280:-2 in its place.
  const pid = Number(/process (\d+), 3 fps, scale 1280:-2/.exec(content)?.[1]);
  expect(await stopped).toMatchObject({ reason: 'ended' });
  // Two seconds at 3 frames a second make six frames, each beginning with the JPEG start marker.
  expect(frames().map(({ data }) => data.toString('hex', 0, 2))).toEqual(Array(6).fill('ffd8'));
  // Signal 0 is not delivered; it only asks whether the process exists, and ESRCH means it does
  // not.
  expect(() => process.kill(pid, 0)).toThrow(/ESRCH/);
  expect(streams.list()).toEqual([]);
});

// Without its quotes the second command reads as sudo, and two of the denied paths are wrapped in
// a protocol or a filter expression. Each call must come back as an error and leave no stream in
// the list.
test.each([
  [{ source: 'cmd', input: 'sudo ls' }, /forbids/],
  [{ source: 'cmd', input: `'su'"do" ls` }, /forbids/],
  [{ input: '~/.ssh/id_rsa' }, /cannot be shown/],
  [{ input: 'concat:a.avi|file:~/.ssh/id_rsa' }, /cannot be shown/],
  [{ input: 'movie=~/.ssh/id_rsa', format: 'lavfi' }, /cannot be shown/],
  [{ source: 'file', input: 'missing.png' }, /cannot be shown/],
  [{ source: 'fetch', input: 'file:///etc/passwd' }, /http/],
  [{ source: 'mcp', input: 'cam/' }, /server\/tool/],
  [{ source: 'mcp', input: 'cam/snap' }, /not available/],
])('%j is refused', async (args, text) => {
  const { home, start, streams } = liveBench();
  writeTree(home, { '.ssh/id_rsa': 'secret' });
  expect(await start(args)).toMatchObject({ isError: true, content: expect.stringMatching(text) });
  expect(streams.list()).toEqual([]);
});

test("a denied file is reached neither through a wrapping protocol nor from the host's directory", async (context) => {
  needs(context, 'ffmpeg');
  const { home, start, stopped, frames } = liveBench();
  const secret = join(home, '.aws', 'secret.avi');
  // This creates the folder and an empty file, which ffmpeg then overwrites because of -y.
  writeTree(home, { '.aws/secret.avi': '' });
  execFileSync('ffmpeg', ['-y', '-v', 'error', '-f', 'lavfi', '-i', 'testsrc=d=1:s=64x48', secret]);
  const before = process.cwd();
  // From here on a bare "secret.avi" would be found if it were resolved against the test process's
  // own directory.
  process.chdir(join(home, '.aws'));
  whenDone(() => process.chdir(before));

  expect(await start({ input: `concat://${secret}` })).toMatchObject({ isError: true });
  expect(await start({ source: 'cmd', input: 'cat ./secret.avi' })).toMatchObject({ isError: true });
  await start({ input: 'secret.avi' });
  // The bare name is not refused at the start. The stream opens, but ffmpeg exits without a frame,
  // which shows that it did not run in the host's directory.
  expect([await stopped, frames()]).toMatchObject([{ reason: 'exit' }, []]);
});

test('a stream stops even when a daemon holds its output open', async () => {
  const { start, streams, stopped, frames } = liveBench();
  // The daemon writes until nobody reads any more.
  const daemon = `setInterval(() => process.stdout.write(Buffer.from([255, 216, 255, 217])), 50)`;
  // On POSIX systems detached gives the daemon a process group of its own, and the inherited
  // output keeps the pipe open after its parent has died. A stop that waited for the pipe to close
  // would hang.
  const spawning = `require('child_process').spawn(process.execPath, ['-e', '${daemon}'], { detached: true, stdio: 'inherit' })`;
  await start({ source: 'cmd', input: script(spawning), stream: true });
  await expect.poll(() => frames().length).toBeGreaterThan(0);
  streams.stopAll();
  expect(await stopped).toMatchObject({ reason: 'stopped' });
});

// With `stream` true the command's own end is the stream's end, and blank lines after the error
// text are left out of the detail. With false the command is run for each frame, so a successful
// exit without output is a failure.
test.each([
  [script("console.error('x\\n\\n'); process.exit(1)"), true, { reason: 'exit', detail: 'x' }],
  ['no-such-program', true, { reason: 'error', detail: expect.stringContaining('ENOENT') }],
  [script(''), false, { reason: 'error', detail: 'command produced no output' }],
])('the command %s ends its stream with a reason', async (input, stream, ending) => {
  const { start, stopped } = liveBench();
  await start({ source: 'cmd', input, stream });
  expect(await stopped).toMatchObject(ending);
});

test('a silent source times out, and one that ignores SIGTERM is killed', async () => {
  // The short limit replaces the bench's 30 seconds, and the script never writes, so only the
  // watchdog can end this stream.
  const silent = liveBench({}, { firstFrameTimeoutMs: 50 });
  await silent.start({ source: 'cmd', input: script('setInterval(() => {}, 1000)'), stream: true });
  expect(await silent.stopped).toMatchObject({ reason: 'timeout' });

  const { start, run, stopped, frames } = liveBench();
  const stubborn =
    "process.on('SIGTERM', () => {}); setInterval(() => process.stdout.write(Buffer.from('ffd8ffd9', 'hex')), 20)";
  await start({ source: 'cmd', input: script(stubborn), stream: true });
  await expect.poll(() => frames().length).toBeGreaterThan(0);
  // Without a stream id the action stops the session's streams and replies with their number. The
  // script ignores SIGTERM, so the end comes with the later SIGKILL, yet the reason remains
  // "stopped".
  expect((await run('live', { action: 'stop' })).content).toContain('stopped: 1');
  expect(await stopped).toMatchObject({ reason: 'stopped' });
});

test('an address survives two failures in a row, but not three', async () => {
  // Once these are used up, `shift` gives undefined and each further request gets a 404. The
  // stream outlives both 500s, shows one picture and ends with the last error.
  const statuses = [500, 500, 200];
  const { url } = await serve((_req, res) =>
    res.writeHead(statuses.shift() ?? 404, { 'content-type': 'image/gif; x=1' }).end('GIF'),
  );
  const { start, stopped, frames } = liveBench({ config: { security: { fetchAllowHosts: ['127.0.0.1'] } } });
  await start({ source: 'fetch', input: url, fps: 40 });
  expect(await stopped).toMatchObject({ reason: 'error', detail: 'HTTP 404' });
  // The parameter after the semicolon is gone from the reported type.
  expect(frames()).toMatchObject([{ mime: 'image/gif' }]);
});

test('an MCP tool is asked for each frame, and a fifth stream is refused', async () => {
  const callTool = async (server: string, tool: string) => ({
    content: '',
    media: [{ type: 'image' as const, mimeType: '', data: btoa(`${server} ${tool}`) }],
  });
  // The name contains the double underscore that also separates the parts, and the full name is a
  // different, shortened one. All the inputs below must still lead to this one tool.
  const listTools = () => [{ server: 'cam', name: 'snap__v2', fullName: 'mcp__cam__sn_0a1b2c3d' }];
  const { start, run, frames } = liveBench({}, { getMcp: () => ({ listTools, callTool }) });
  for (const input of ['mcp__cam__snap__v2', 'mcp__cam__sn_0a1b2c3d', 'cam/snap__v2', 'cam/snap__v2'])
    await start({ source: 'mcp', input });
  expect(await start({ source: 'mcp', input: 'cam/snap' })).toMatchObject({ isError: true });
  await expect.poll(() => frames()[0]?.data.toString()).toBe('cam snap__v2');
  expect((await run('live', { action: 'list' })).content.match(/\(mcp cam\/snap__v2\)/g)).toHaveLength(4);
});

test("on a Mac the screen comes from the system's own programs", async () => {
  const { home, start, streams, frames } = liveBench({}, { platform: 'darwin' });
  // In the command checked below, the fifth argument is the display number and the sixth the
  // output file, so the frame tells which display was asked for. The failing sips shows that the
  // unscaled picture is used then.
  writeTree(home, { 'bin/screencapture': '#!/bin/sh\necho "display $5" > "$6"', 'bin/sips': '#!/bin/sh\nexit 1' });
  execFileSync('chmod', ['-R', '+x', join(home, 'bin')]);
  // Replaces the whole PATH, so chmod has to run before this line.
  vi.stubEnv('PATH', join(home, 'bin'));

  await start({ input: 'Screen:1', scale: '100:-2' });
  // Screen 1 becomes display 2, since the tool counts from 0 and screencapture from 1. The
  // requested width of 100 is raised to 160.
  expect(streams.list()[0]?.command).toBe('screencapture -x -t jpg -D 2 | sips -Z 160 (loop 4fps)');
  await expect.poll(() => frames()[0]?.data.toString()).toBe('display 2\n');
});
