/*
 * Runs a scripted chat against a real server with two open sessions, and follows a live stream
 * from its start through a frame to its stop.
 */
import { expect, test } from 'vitest';
import { writeTree } from '../../../../test/support/home.ts';
import { call } from '../../../../test/support/model.ts';
import { startServer } from '../../../../test/support/server.ts';
import { sharedLiveStreams } from '../../../features/media/live-streams.ts';

test("live frames go to their session's watchers only, and streams end on request and with the server", async () => {
  // Scripted twice below, so that stopping one stream still leaves another for the server's close
  // to end.
  const start = call('live', { action: 'start', source: 'file', input: 'view.png' });
  const { server, workspace, openSession } = await startServer({
    steps: [start, start, 'Showing.'],
    config: { security: { approval: 'auto' } },
  });
  writeTree(workspace, { 'view.png': 'hi' });
  const [{ socket, chat }, bystander] = [await openSession(), await openSession()];

  await chat('Show it');
  const { streamId, name } = await socket.next('live_start');
  // `aGk=` is the base64 form of `hi`, the content written to the file.
  expect([name, (await socket.next('live_frame')).data]).toEqual(['view.png', 'data:image/png;base64,aGk=']);
  socket.send('live_stop', { streamId });
  expect(await socket.next('live_stop')).toMatchObject({ streamId, reason: 'stopped' });
  // Checked after the watcher has received its start, frame and stop, so there were frames that
  // could have gone astray.
  expect(bystander.socket.frames.filter(({ e }) => e.startsWith('live_'))).toEqual([]);

  expect(sharedLiveStreams.list()).toHaveLength(1);
  await server.close();
  expect(sharedLiveStreams.list()).toEqual([]);
});
