// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { freshCore } from '../../../test/support/browser/shell-core.ts';
import { bus } from '../../core/bus.ts';
import { serviceOpen } from './service-channel.ts';

test('a channel carries bytes both ways, hears only of itself and its service, and is silent once closed', async () => {
  const { sent, receive, replyToLast } = freshCore();
  const opening = serviceOpen('terminal');
  await replyToLast('service_opened', { channelId: 'ch1' });
  const channel = await opening;
  const [onData, onError] = [vi.fn(), vi.fn()];
  channel.onData(onData);
  channel.onError(({ error }) => onError(error));

  // Text goes out as UTF-8 before base64: 'é' is the bytes C3 A9, hence 'w6k=' below.
  channel.send('é');
  // The `op` given here loses to the channel's own, which is spread in after the message, so only
  // `resize` gets through.
  channel.ctrl({ resize: { cols: 80 }, op: 'chat' });
  await receive('service_data', { channelId: 'ch1', data: 'AQI=', encoding: 'b64' });
  // With no encoding named, base64 is tried first. This text fails to decode and arrives as it was
  // written.
  await receive('service_data', { channelId: 'ch1', data: 'not base64!' });
  await receive('service_data', { channelId: 'ch2', data: 'other', encoding: 'utf8' });
  // Without a channelId, an error is matched by service name, so 'recorder' below is ignored.
  await receive('service_error', { name: 'terminal', error: 'ours' });
  await receive('service_error', { name: 'recorder', error: 'theirs' });
  channel.close();
  channel.send('late');
  await receive('service_data', { channelId: 'ch1', data: 'late', encoding: 'utf8' });

  expect(onData.mock.calls).toEqual([[new Uint8Array([1, 2])], ['not base64!']]);
  expect(onError.mock.calls).toEqual([['ours']]);
  // The first frame sent is the opening request, so it is skipped. 'late' is missing because
  // `close` sets the flag that `send` checks.
  expect(sent.slice(1)).toEqual([
    { op: 'service_send', channelId: 'ch1', data: 'w6k=', encoding: 'b64' },
    { op: 'service_ctrl', channelId: 'ch1', resize: { cols: 80 } },
    { op: 'service_close', channelId: 'ch1' },
  ]);
});

test('a lost connection ends a channel once', async () => {
  const { replyToLast } = freshCore();
  const opening = serviceOpen('terminal');
  await replyToLast('service_opened', { channelId: 'ch1' });
  const onExit = vi.fn();
  (await opening).onExit(({ code, reason }) => onExit(code, reason));
  bus.emit('ws:close');
  // The channel is still subscribed here; only its `ended` flag keeps a second exit from being
  // reported.
  bus.emit('ws:close');
  expect(onExit.mock.calls).toEqual([[-1, 'disconnected']]);
});

test("opening fails with the server's reason", async () => {
  const { replyToLast } = freshCore();
  // The expectation is attached before the reply arrives, so the rejection already has a handler.
  const refusal = expect(serviceOpen('nope')).rejects.toThrow('service not found: nope');
  await replyToLast('service_error', { error: 'service not found: nope' });
  await refusal;
});
