import { asRecord, asText } from '../../../src/common/json.ts';

const RETRY_MS = 16;
const MAX_RETRIES = 180;

type Listener = (event: unknown) => void;

/** The application object that the PDF renderer's viewer page puts on its window. */
interface ViewerApplication {
  eventBus?: { on(name: string, listener: Listener): void; off(name: string, listener: Listener): void };
  pdfLoadingTask?: { promise: Promise<unknown> };
  initializedPromise?: Promise<unknown>;
}

/** Reports, once, that the viewer in a frame could not read its document. Returns the operation that stops listening. */
export function attachPdfDocumentError(win: object | null, onError: (error: Error) => void): () => void {
  const viewer: ViewerApplication | undefined = win ? Reflect.get(win, 'PDFViewerApplication') : undefined;
  let listening = true;
  let bus: ViewerApplication['eventBus'];
  let task: ViewerApplication['pdfLoadingTask'];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retries = 0;

  function detach() {
    listening = false;
    clearTimeout(timer);
    bus?.off('documenterror', report);
  }

  function report(event: unknown) {
    const { name, message, reason } = asRecord(event);
    const text = asText(message) || asText(reason) || 'pdf';
    // A document that asks for a password, or does not get one, is not damaged.
    if (!listening || /password/i.test(`${asText(name)} ${text}`)) return;
    detach();
    onError(new Error(text));
  }

  function attach() {
    if (!viewer || !listening) return;
    clearTimeout(timer);
    if (viewer.pdfLoadingTask !== task) {
      task = viewer.pdfLoadingTask;
      task?.promise.catch(report);
    }
    if (bus) return;
    bus = viewer.eventBus;
    if (bus) bus.on('documenterror', report);
    else if (retries++ < MAX_RETRIES) timer = setTimeout(attach, RETRY_MS);
  }

  attach();
  viewer?.initializedPromise?.then(attach, report);
  return detach;
}

/** Keeps the hook on the viewer frame inside `root`, which may come late and may load more than once. */
export function watchPdfFrame(root: HTMLElement, onError: (error: Error) => void): () => void {
  let detach = () => {};
  const attach = () => {
    detach();
    detach = attachPdfDocumentError(root.querySelector('iframe')?.contentWindow ?? null, onError);
  };
  // A frame's load event does not bubble, but it can be captured.
  root.addEventListener('load', attach, true);
  attach();
  return () => {
    root.removeEventListener('load', attach, true);
    detach();
  };
}
