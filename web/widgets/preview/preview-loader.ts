import { nextTick, reactive } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
import { decodeUnlabelled } from '../../../src/common/text-encoding.ts';
import {
  fmtSize,
  type PreviewKind,
  previewKind,
  previewOpenLimit,
  previewTextRefusal,
  previewTooLarge,
} from './preview-kinds.ts';
import { previewEngineFailText, type PreviewLookup, unsupportedText } from './preview-messages.ts';
import { downloadSource, fullPathOf, measureSource, SAMPLE_BYTES } from './preview-source.ts';
import type { PreviewHost, PreviewProps, PreviewState } from './preview-types.ts';

interface LoaderOptions {
  props: PreviewProps;
  host: () => PreviewHost;
  tr: PreviewLookup;
  /** Whether the page has a viewer for these kinds, which live in the office pack. */
  canShow: { pdf: boolean; office: boolean };
  /** Returns the views to their resting state. */
  resetViews(): void;
  showModel(url: string, signal: AbortSignal): Promise<void>;
  showOffice(bytes: ArrayBuffer, version: string): void;
}

const NO_FILE: Omit<PreviewState, 'steps'> = {
  path: '',
  url: '',
  name: '',
  kind: '',
  size: 0,
  text: '',
  error: '',
  sourceMissing: false,
  blockError: false,
  rawSrc: '',
  measuring: false,
  loading: false,
  usedFallback: false,
};

/** Only a file that we refuse, but that exists on this very machine, is worth handing to another program. */
export function showSystemOpen(state: PreviewState, os: PreviewHost): boolean {
  const refused = state.kind === 'info' && state.blockError && !state.sourceMissing;
  return refused && Boolean(state.path && os.local && os.openWithSystem);
}

/**
 * Brings a file into the preview's state. Each load has its own abort signal: a newer load ends the
 * older one, whose late results are dropped.
 */
export function createPreviewLoader(options: LoaderOptions) {
  const { props, host, tr, canShow } = options;
  const state = reactive<PreviewState>({ ...NO_FILE, steps: 0 });
  let running = new AbortController();

  const src = () => state.url || (state.path && host().fileUrl(state.path));

  function applyFallback(message: string, { report = true, sourceMissing = false } = {}) {
    const text = props.fallbackText ?? '';
    Object.assign(state, { sourceMissing, blockError: !report, usedFallback: text !== '', text });
    state.kind = text ? 'md' : 'info';
    state.error = message || (text ? '' : tr('unsupported'));
    state.steps++;
  }

  const refuse = (message: string) => applyFallback(message, { report: false });
  const refuseFormat = () => refuse(unsupportedText(tr, state.name, state.path));
  const refuseSize = () => refuse(tr('tooLarge', { size: fmtSize(state.size) }));

  /** Ends the load under way, if any. */
  function stop() {
    running.abort();
    options.resetViews();
  }

  async function load() {
    stop();
    running = new AbortController();
    const { signal } = running;
    const { path = '', url = '' } = props;
    Object.assign(state, NO_FILE, { path, url, name: props.name || (path.split('/').at(-1) ?? '') });
    if (!path && !url) return applyFallback(tr('nothing'));

    state.kind = previewKind(state.name, path);
    try {
      await open(state.kind, signal);
    } catch (error) {
      if (signal.aborted) return;
      const sourceMissing = asRecord(error).status === 404;
      applyFallback(previewEngineFailText(tr, error), { report: !sourceMissing, sourceMissing });
    }
    if (signal.aborted) return;
    state.loading = false;
    state.steps++;
  }

  async function open(kind: PreviewKind, signal: AbortSignal) {
    switch (kind) {
      case 'legacyDoc':
      case 'legacyPpt':
      case 'legacyXls':
        return refuse(tr(kind));
      case 'officeText':
        return refuseFormat();
      case 'text':
      case 'md':
        return openText(kind, signal);
      case 'docx':
      case 'xlsx':
      case 'pptx':
        return canShow.office ? openOffice(kind, signal) : refuseFormat();
      case 'pdf':
        return canShow.pdf ? openMeasured(kind, signal) : refuseFormat();
      case 'image':
      case 'video':
      case 'audio':
      case 'html':
      case 'model':
        return openMeasured(kind, signal);
    }
  }

  async function download(kind: PreviewKind, signal: AbortSignal) {
    state.loading = true;
    const { body, size, version } = await downloadSource(src(), previewOpenLimit(kind), signal);
    const bytes = await (previewTooLarge(kind, size) ? body.slice(0, SAMPLE_BYTES) : body).arrayBuffer();
    return { bytes, size, version };
  }

  async function openText(kind: PreviewKind, signal: AbortSignal) {
    const { bytes, size } = await download(kind, signal);
    signal.throwIfAborted();
    state.size = size;
    const sample = decodeUnlabelled(new Uint8Array(bytes));
    const refusal = previewTextRefusal(size, sample);
    if (refusal === 'unsupported') refuseFormat();
    else if (refusal === 'tooLarge') refuseSize();
    else state.text = sample;
  }

  async function openOffice(kind: PreviewKind, signal: AbortSignal) {
    const { bytes, size, version } = await download(kind, signal);
    signal.throwIfAborted();
    state.size = size;
    if (previewTooLarge(kind, size)) refuseSize();
    else options.showOffice(bytes, version);
  }

  /** The kinds whose viewer fetches the source by itself, once its size has been found acceptable. */
  async function openMeasured(kind: PreviewKind, signal: AbortSignal) {
    state.measuring = true;
    const size = await measureSource(src(), signal);
    signal.throwIfAborted();
    Object.assign(state, { size: size ?? 0, measuring: false });
    if (previewTooLarge(kind, state.size)) return refuseSize();

    if (kind === 'html') {
      state.loading = true;
      const address = await pageAddress(signal);
      signal.throwIfAborted();
      state.rawSrc = address;
    } else if (kind === 'model') {
      state.loading = true;
      await nextTick();
      signal.throwIfAborted();
      await options.showModel(src(), signal);
    }
  }

  /** A page can read its own address, so one of our files gets a signed address, without the access token. */
  async function pageAddress(signal: AbortSignal): Promise<string> {
    const { url, path } = state;
    if (url && !URL.parse(url, document.baseURI)?.searchParams.has('token')) return url;
    const signed = await host().rawUrl?.(url ? await fullPathOf(url, signal) : path);
    if (!signed) throw new Error('The page has no signed address');
    return signed;
  }

  /** For a drawing that the server will not have drawn: its source says what is in it. */
  async function showSource() {
    const { signal } = running;
    try {
      await openText('text', signal);
      if (!signal.aborted) state.kind = 'text';
    } finally {
      state.loading = false;
    }
  }

  /** The office editor or the PDF viewer could not read the file. */
  function viewerFailed(error: unknown) {
    options.resetViews();
    applyFallback(previewEngineFailText(tr, error, state.kind));
  }

  return { state, src, load, stop, showSource, viewerFailed };
}
