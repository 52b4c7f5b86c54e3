import type { ServerResponse } from 'node:http';
import { sendJson, serve } from './loopback.ts';

/** A picture of 4 by 2 pixels. */
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAQAAAACCAIAAADwyuo0AAAAEElEQVR42mM4EaABRwzIHACHGgoBr/yTSwAAAABJRU5ErkJggg==';

/** A provider that makes a picture once `release` is called, and a film once `finish` is. */
export async function mediaProvider() {
  const released = Promise.withResolvers<void>();
  let isFinished = false;
  const orders: string[] = [];
  const film = (res: ServerResponse) => res.writeHead(200, { 'content-type': 'video/mp4' }).end('a film');

  const { url } = await serve(async (req, res) => {
    const path = req.url ?? '';
    if (req.method === 'POST') orders.push(path);
    if (path.startsWith('/images')) {
      await released.promise;
      return sendJson(res, { data: [{ b64_json: PNG }] });
    }
    if (path.includes('/content')) return film(res);
    if (path.startsWith('/videos')) return sendJson(res, { id: 'job', status: isFinished ? 'completed' : 'running' });
    return sendJson(res, {}, 404);
  });

  return {
    orders,
    release: () => released.resolve(),
    finish: () => void (isFinished = true),
    /** The provider as the configuration has it. */
    settings: { type: 'openai', baseURL: url, apiKey: 'sk-scripted-media-key', models: ['a-image', 'a-video'] },
  };
}
