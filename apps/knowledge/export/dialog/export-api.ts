import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';
import { storedZip } from '../../../../src/common/stored-zip.ts';
import { sleep } from '../../../../src/common/time.ts';
import { downloadBlob } from '../../../../web/widgets/download-link.ts';
import { blobToPngBlob } from '../../../../web/widgets/png-blob.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { exportFileName, type ExportFormat, exportPagedFormat } from '../export-rules.ts';

const LONGEST_WAIT_MS = 8000;
const CHECK_MS = 50;

/** The view that lays the Word file out. */
export interface PagesView {
  pdf(): Promise<Blob | null>;
  pageJpegs(): Promise<{ jpeg: Uint8Array }[]>;
}

interface Context {
  tr: Tr;
  fail: (error: unknown) => void;
  title: () => string;
  /** Names all that goes into the Word file. Empty while the preview is not rendered. */
  content: () => string;
  /** Builds the Word file. Null when `alive` has become false. */
  build: (alive: () => boolean) => Promise<Blob | null>;
  view: () => PagesView | null;
  /** Downloads the document as it is. */
  original: () => void;
}

interface Build {
  content: string;
  file: Promise<Blob | null>;
}

/** One Word file for the preview and all that is made from its pages. */
export function createExport({ tr, fail, title, content, build, view, original }: Context) {
  const format = ref<ExportFormat>('word');
  const isPaged = computed(() => exportPagedFormat(format.value));

  /** The file that the view is given, and the one that it has laid out. */
  const docx = shallowRef<Blob | null>(null);
  const laidOut = shallowRef<Blob | null>(null);
  const pages = ref(0);
  const building = ref(false);
  /** Why there are no pages. */
  const failure = ref('');
  /** The download that is being made. Another, or none, makes it stale. */
  const job = shallowRef<symbol | null>(null);

  let latest: Build | null = null;
  onScopeDispose(() => {
    job.value = null;
    latest = null;
  });

  function wordFile(): Promise<Blob | null> {
    const wanted = content();
    if (latest?.content === wanted) return latest.file;
    const own: Build = { content: wanted, file: build(() => latest === own && content() === wanted) };
    latest = own;
    const forget = () => {
      if (latest === own) latest = null;
    };
    own.file.then((made) => made ?? forget(), forget);
    return own.file;
  }

  async function showPages(): Promise<void> {
    const wanted = content();
    const isWanted = () => isPaged.value && content() === wanted;
    if (!wanted || !isWanted()) return;
    building.value = true;
    failure.value = '';
    try {
      const made = await wordFile();
      if (made && isWanted()) docx.value = made;
    } catch (error) {
      if (isWanted()) refuse(error);
    } finally {
      if (isWanted()) building.value = false;
    }
  }
  watch([content, isPaged], showPages, { immediate: true });

  function refuse(error: unknown): void {
    docx.value = null;
    laidOut.value = null;
    failure.value = errorMessage(error);
    fail(error);
  }
  watch(format, () => {
    job.value = null;
    building.value &&= isPaged.value;
  });
  // The view may never answer for pages that make way for others.
  watch(content, () => (job.value = null));

  /** The Word file, once the view shows it. Null when the download is not wanted any more. */
  async function shownFile(live: () => boolean): Promise<Blob | null> {
    const file = await wordFile();
    if (!file || !live()) return null;
    if (docx.value !== file) {
      // The view has refused it, and tries once more.
      failure.value = '';
      docx.value = file;
    }
    const deadline = Date.now() + LONGEST_WAIT_MS;
    while (live() && docx.value === file && laidOut.value !== file) {
      if (Date.now() > deadline) throw new Error(tr('exportNotDownloaded'));
      await sleep(CHECK_MS);
    }
    return live() && docx.value === file ? file : null;
  }

  async function pagePictures(live: () => boolean): Promise<[blob: Blob, extension: string] | null> {
    const pictures: Blob[] = [];
    for (const { jpeg } of (await view()?.pageJpegs()) ?? []) {
      if (!live()) return null;
      pictures.push(await blobToPngBlob(new Blob([new Uint8Array(jpeg)], { type: 'image/jpeg' })));
    }
    const [only, ...more] = pictures;
    if (!only) return null;
    if (more.length === 0) return [only, 'png'];
    const files: Record<string, Uint8Array> = {};
    for (const [at, picture] of pictures.entries()) {
      files[`page-${at + 1}.png`] = new Uint8Array(await picture.arrayBuffer());
    }
    return [new Blob([storedZip(files)], { type: 'application/zip' }), 'zip'];
  }

  async function made(live: () => boolean): Promise<[blob: Blob | null | undefined, extension: string] | null> {
    const file = await shownFile(live);
    if (!file) return null;
    if (format.value === 'word') return [file, 'docx'];
    return format.value === 'pdf' ? [await view()?.pdf(), 'pdf'] : pagePictures(live);
  }

  return {
    format,
    isPaged,
    docx,
    pages,
    job,
    failure,
    isWorking: computed(
      () => job.value !== null || (isPaged.value && (building.value || laidOut.value !== docx.value || !content())),
    ),

    async run(): Promise<void> {
      if (job.value) return;
      if (!isPaged.value) {
        original();
        return;
      }
      const own = Symbol('download');
      const wanted = content();
      const live = () => job.value === own && content() === wanted;
      job.value = own;
      try {
        const [blob, extension = ''] = (await made(live)) ?? [];
        if (blob && live()) downloadBlob(blob, exportFileName(title(), extension));
      } catch (error) {
        if (live()) fail(error);
      } finally {
        if (job.value === own) job.value = null;
      }
    },

    /** `settled` is missing while further pages follow. */
    onShown(shown: { pages: number; settled?: true }): void {
      laidOut.value = docx.value;
      pages.value = shown.settled ? shown.pages : 0;
    },
    onRefused: refuse,
  };
}
