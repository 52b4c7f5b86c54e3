import type { MermaidConfig } from 'mermaid';
import { asRecord } from '../../../src/common/json.ts';
import { HttpError } from '../../widgets/failed-response.ts';

// A few words can ask for millions of shapes, or for a picture from anywhere. So diagrams are drawn in a frame that can
// reach nothing, and to which the browser gives a process of its own, which ends with the frame.

const LIBRARIES = {
  mermaid: 'lib/ostrel-office/shared/mermaid.min.js',
  mermaidElk: 'lib/ostrel-office/shared/mermaid-elk.bundle.min.js',
};
const TIME_LIMIT_MS = 10_000;
const IDLE_MS = 60_000;

export interface Drawing {
  /** The id of the SVG element. */
  id: string;
  source: string;
  config: MermaidConfig;
}

interface Frame {
  element: HTMLIFrameElement;
  ready: Promise<unknown>;
  /** The layered layout engine, once somebody has wanted it. */
  elk?: Promise<unknown>;
}

let frame: Frame | undefined;
let idle: ReturnType<typeof setTimeout> | undefined;
let lastWork: Promise<unknown> = Promise.resolve();

/** The sources that ran out of time. Another attempt would only hold up the other diagrams again. */
const tooMuch = new Set<string>();

class TimeLimitError extends Error {}

/** The diagram as SVG text, which is not yet fit for the page. One that cannot be drawn, or not in time, rejects. */
export function drawDiagram(drawing: Drawing): Promise<string> {
  // The frame has no way of telling which question it answers.
  const work = lastWork.then(() => draw(drawing));
  lastWork = work.catch(() => {});
  return work;
}

async function draw(drawing: Drawing): Promise<string> {
  if (tooMuch.has(drawing.source)) throw new TimeLimitError();
  clearTimeout(idle);
  frame ??= openFrame();
  try {
    await frame.ready;
  } catch (error) {
    closeFrame();
    throw error;
  }
  try {
    return await drawIn(frame, drawing);
  } catch (error) {
    if (error instanceof TimeLimitError) tooMuch.add(drawing.source);
    throw error;
  } finally {
    idle = setTimeout(closeFrame, IDLE_MS);
  }
}

async function drawIn(frame: Frame, { id, source, config }: Drawing): Promise<string> {
  if (config.layout === 'elk' || /\belk\b/.test(source)) {
    frame.elk ??= addLibrary(frame.element, 'mermaidElk');
    try {
      await frame.elk;
      return await ask(frame.element, { id, source, config });
    } catch (error) {
      // The default layout serves until the layered engine can be had, and the kinds of diagram that it cannot draw.
      if (error instanceof TimeLimitError) throw error;
    }
  }
  return ask(frame.element, { id, source, config: { ...config, layout: 'dagre' } });
}

function openFrame(): Frame {
  const element = document.createElement('iframe');
  element.setAttribute('sandbox', 'allow-scripts');
  element.setAttribute('aria-hidden', 'true');
  element.tabIndex = -1;
  // Texts are measured only where there is a layout.
  element.style.cssText = `position: fixed; inset: 0; z-index: -1; width: 1280px; height: 800px; border: 0;
    opacity: 0; pointer-events: none`;
  const loaded = new Promise((resolve) => element.addEventListener('load', resolve, { once: true }));
  element.src = 'diagram.html';
  document.body.append(element);
  return { element, ready: loaded.then(() => addLibrary(element, 'mermaid')) };
}

function closeFrame(): void {
  frame?.element.remove();
  frame = undefined;
}

async function addLibrary(element: HTMLIFrameElement, library: keyof typeof LIBRARIES): Promise<void> {
  const response = await fetch(new URL(LIBRARIES[library], document.baseURI));
  if (!response.ok) throw new HttpError(response.statusText, response.status);
  await ask(element, { library, code: await response.text() });
}

async function ask({ contentWindow }: HTMLIFrameElement, question: object): Promise<string> {
  const answered = new AbortController();
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const timer = setTimeout(() => {
    closeFrame();
    reject(new TimeLimitError());
  }, TIME_LIMIT_MS);
  const hear = ({ source, data }: MessageEvent<unknown>) => {
    if (source !== contentWindow) return;
    const { svg, error } = asRecord(data);
    if (typeof svg === 'string') resolve(svg);
    else reject(new Error(String(error)));
  };
  addEventListener('message', hear, { signal: answered.signal });
  contentWindow?.postMessage(question, '*');
  return promise.finally(() => {
    clearTimeout(timer);
    answered.abort();
  });
}
