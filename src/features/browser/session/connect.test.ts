/*
 * Records which operations a session calls, and in what order, to obtain a browser and to let it
 * go. Each operation that would touch a real browser is replaced by one that notes its name, while
 * the session logic and the protocol connection are the real ones. The three cases are a fresh
 * start, a browser already running on the profile, and a configured port to attach to.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { freePort } from '../../../../test/support/loopback.ts';
import { CdpConnection } from '../cdp/connection.ts';
import type { CdpLine } from '../cdp/line.ts';
import { createBrowserSessions } from '../sessions.ts';

/** A browser that answers everything, and does nothing. */
function agreeableLine(): CdpLine {
  const line: CdpLine = {
    onmessage: undefined,
    onclose: undefined,
    send(text) {
      // One result serves every command: it carries the fields of several answers at once, and the
      // id pairs it with its request.
      const answer = { id: JSON.parse(text).id, result: { targetId: 'tab', sessionId: 'session', entries: [] } };
      // Deferred, so that the answer arrives after `send` has returned, as it would from a real
      // browser.
      queueMicrotask(() => line.onmessage?.(JSON.stringify(answer)));
      return true;
    },
    close() {},
  };
  return line;
}

// Only a browser that the session started is stopped on closing. With attachPort set, the profile
// isn't asked for a running browser at all.
test.each([
  [{}, false, ['running?', 'start', 'endpoint', 'connect', 'stop']],
  [{}, true, ['running?', 'probe', 'connect']],
  [{ attachPort: 9 }, false, ['probe', 'connect']],
])('with %j, a browser running: %s, the given operations do it all', async (settings, running, expected) => {
  const port = await freePort();
  // A real process with real exit events, kept alive by its open stdin.
  const child = spawn(process.execPath, ['-e', 'process.stdin.resume()']);
  const calls: string[] = [];
  const sessions = createBrowserSessions({
    // Node's own executable passes the check for a usable file, so no installed browser is needed.
    getConfig: () => ({ executablePath: process.execPath, userDataDir: '/profile', ...settings }),
    async tryReadActiveDevToolsPort() {
      calls.push('running?');
      return running ? { port } : null;
    },
    async spawnChrome(options) {
      calls.push('start');
      expect(options).toMatchObject({ executablePath: process.execPath, userDataDir: '/profile', activate: true });
      return { child, port };
    },
    async probeDebugPort() {
      calls.push('probe');
      return { port, wsUrl: 'ws://given' };
    },
    async getBrowserWsUrl() {
      calls.push('endpoint');
      return 'ws://given';
    },
    async connectCdp(url) {
      calls.push('connect');
      expect(url).toBe('ws://given');
      return new CdpConnection(agreeableLine());
    },
    killChrome(browser) {
      calls.push('stop');
      browser.kill();
    },
  });
  expect(await sessions.ensureBrowser()).toMatchObject({ port, activeTargetId: 'tab' });
  await sessions.closeBrowser();
  expect(calls).toEqual(expected);
  // In the two attached cases the session has left the process running.
  child.kill();
  await once(child, 'exit');
});
