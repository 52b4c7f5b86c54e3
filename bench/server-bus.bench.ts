/*
 * Puts two loads on a chat server: many sessions that stream at once, judged by the delay of the
 * event loop, and one session with many watchers, judged against a plain ws broadcast. The first
 * drives whole chats through the model. The second keeps one model answer open so that its session
 * stays busy, and feeds text straight into the handlers of the slot's bridge. They run one after
 * the other, so that neither disturbs the other's timing.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { WebSocket, WebSocketServer } from 'ws';
import { sleep } from '../src/common/time.ts';
import { whenDone } from '../test/support/lifetime.ts';
import { serve } from '../test/support/loopback.ts';
import { heldAnswer } from '../test/support/model.ts';
import { startServer } from '../test/support/server.ts';
import { compare, report, size } from './measure.ts';

async function manySessions(): Promise<void> {
  const words = Array.from({ length: size(300, 5) }, (_, at) => `word${at} `);
  // Each call gives a generator of its own, so every session streams the full list at its own
  // pace: 300 words at 20 ms each take at least 6 seconds.
  async function* spoken() {
    for (const word of words) yield await sleep(20).then(() => word);
  }
  const steps = Array.from({ length: size(50, 2) }, () => () => ({ text: spoken() }));
  const host = await startServer({ steps });
  const sessions = await Promise.all(steps.map(() => host.openSession()));

  // Model and clients share the server's event loop here, so the figure errs on the high side.
  const delay = monitorEventLoopDelay({ resolution: 1 });
  // Switched on only once all sessions are open, so that starting the server and connecting don't
  // count.
  delay.enable();
  await Promise.all(sessions.map(({ chat }) => chat('Speak')));
  delay.disable();

  // Only the joined text is compared, so it doesn't matter how the words were divided among the
  // deltas.
  for (const { socket } of sessions)
    assert.equal(
      socket
        .all('delta')
        .map(({ text }) => text)
        .join(''),
      words.join(''),
    );
  // The histogram counts in nanoseconds; dividing by 1e6 gives milliseconds, to set against 50 ms.
  report(`Event-loop delay (99th percentile) with ${steps.length} sessions streaming`, {
    ours: delay.percentile(99) / 1e6,
    reference: 50,
    target: 1,
  });
  console.log(`The longest delay was ${(delay.max / 1e6).toFixed(0)} ms`);
  await host.server.close();
}

const WATCHERS = 20;
const DELTAS = size(5000, 10);

async function connectWatchers(url: string): Promise<WebSocket[]> {
  const clients = Array.from({ length: WATCHERS }, () => new WebSocket(url));
  whenDone(() => clients.forEach((client) => client.terminate()));
  // once() rejects if a socket emits an error first, so a failed connection ends the benchmark
  // instead of hanging it.
  await Promise.all(clients.map((client) => once(client, 'open')));
  return clients;
}

/** The work of emitting deltas until every client has the last one. */
function fanOut(clients: WebSocket[], emit: (text: string) => void): () => Promise<unknown> {
  const sawLast = (client: WebSocket) =>
    new Promise<void>((resolve) => {
      client.on('message', function listener(data: Buffer) {
        // Searching the raw bytes spares both sides the cost of parsing, and still finds the mark
        // if it shares a message with other text.
        if (!data.includes('the last')) return;
        // The work runs many times on the same sockets; without this, listeners would pile up from
        // run to run.
        client.off('message', listener);
        resolve();
      });
    });
  return () => {
    // The listeners must be in place before the first delta goes out. The loop starts at 1 because
    // 'the last' is itself one of the deltas.
    const arrived = Promise.all(clients.map(sawLast));
    for (let at = 1; at < DELTAS; at++) emit(`word ${at} `);
    emit('the last');
    return arrived;
  };
}

async function manyWatchers(): Promise<void> {
  const held = heldAnswer('Done');
  const { server, address, openSession } = await startServer({ steps: [held.step] });
  const { socket, sid } = await openSession();
  const watchers = await connectWatchers(`ws://127.0.0.1:${address.port}/ws?token=${address.token}`);
  for (const watcher of watchers) watcher.send(JSON.stringify({ op: 'session_open', sid }));
  socket.send('chat', { sid, content: 'Speak' });
  // The socket that asked leaves again, so that the slot ends up with the 20 watchers and no other
  // client.
  socket.send('session_detach', { sid });
  await Promise.all([held.asked, socket.sync()]);
  const slot = server.slots.get(sid);
  // The opening messages were sent without waiting for an answer, so this polls until the slot
  // counts every watcher.
  while (slot?.clients.size !== WATCHERS) await sleep(10);

  const plain = await serve(() => {});
  const theirs = new WebSocketServer({ server: plain.server });
  const listeners = await connectWatchers(`ws://127.0.0.1:${plain.port}`);

  await compare(`Fan ${DELTAS} deltas out to ${WATCHERS} watchers against a ws broadcast`, {
    target: 1.5,
    ours: fanOut(watchers, (text) => slot.bridge?.handlers.onText(text)),
    reference: fanOut(listeners, (text) => {
      // Serialised once per delta and not once per client, so the reference does little beyond the
      // sending itself.
      const frame = JSON.stringify({ e: 'delta', text, sid });
      for (const client of theirs.clients) client.send(frame);
    }),
  });
}

await manySessions();
await manyWatchers();
