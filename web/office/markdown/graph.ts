/*
 * Draws each graph in a worker of its own and waits for whichever comes first: a reply, a worker
 * error or the time limit. The promise settles once, so later events change nothing, and the
 * cleanup follows success and failure alike.
 */
import { asRecord } from '../../../src/common/json.ts';
import { pageUrl } from '../config.ts';

const TIME_LIMIT_MS = 10_000;

/** Lays out a Graphviz source, in a worker that ends with it: some sources take for ever. */
export function drawGraph(src: string): Promise<Element> {
  const worker = new Worker(pageUrl('markdown/dist/js/graphviz/full.render.js'));
  const { promise, resolve, reject } = Promise.withResolvers<Element>();
  const timer = setTimeout(() => reject(new Error('The graph takes too long')), TIME_LIMIT_MS);
  worker.addEventListener('error', () => reject(new Error('The graph could not be drawn')));
  worker.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    const { result } = asRecord(data);
    if (typeof result !== 'string') return reject(new Error('The graph has a mistake'));
    const svg = new DOMParser().parseFromString(result, 'image/svg+xml').documentElement;
    // A skin would paint over the attribute.
    for (const shape of svg.querySelectorAll<SVGPolygonElement>('polygon[fill]')) {
      shape.style.fill = shape.getAttribute('fill') ?? '';
    }
    return resolve(svg);
  });
  const options = { format: 'svg', engine: 'dot', files: [], images: [], yInvert: false, nop: 0 };
  worker.postMessage({ id: 0, src, options });
  // Rejecting on the time limit does not stop the layout; only terminating the worker does.
  // Clearing the timer keeps it from outliving a finished drawing.
  return promise.finally(() => {
    clearTimeout(timer);
    worker.terminate();
  });
}
