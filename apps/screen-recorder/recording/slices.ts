import { ref } from 'vue';
import type { Os } from '../../../web/shell/api/app-api.ts';

export const ROOT = 'generated/screen-recorder';

/** How often the session's record is rewritten. It also shows others that the recording lives. */
const META_MS = 10_000;
const RETRY_MS = 3000;

export interface SessionEvent {
  /** Recorded seconds. */
  t: number;
  type: 'start' | 'pause' | 'resume' | 'stop';
}

export interface Session {
  id: string;
  dir: string;
  mimeType: string;
  startedAt: number;
  title: string;
  events: SessionEvent[];
}

export type Slices = ReturnType<typeof createSlices>;

/** Stores a recording piece by piece while it is made, so that next to nothing of it can be lost. */
export function createSlices({ upload }: Pick<Os, 'upload'>, session: Session, describe: () => object) {
  const segmentCount = ref(0);
  const uploadedBytes = ref(0);
  const waiting = new Map<number, Blob>();
  let isStopped = false;
  let working: Promise<void> | null = null;

  const store = (name: string, type: string, content: BlobPart) =>
    upload(new File([content], name, { type }), `${session.dir}/${name}`, { silent: true });

  /** One after another, and each until it is stored: a film with a gap does not play on. */
  async function storeAll(): Promise<void> {
    for (const [index, blob] of waiting) {
      const name = `seg_${String(index).padStart(4, '0')}.webm`;
      const type = session.mimeType.split(';')[0] || 'video/webm';
      while (!isStopped) {
        const stored = await store(name, type, blob).catch(() => null);
        if (stored) {
          uploadedBytes.value += blob.size;
          waiting.delete(index);
          break;
        }
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      }
    }
    working = null;
  }

  /** One at a time, or an older record could arrive last and stay. */
  let writing = Promise.resolve();
  function writeMeta(state: object = {}): Promise<void> {
    writing = writing.then(() => writeMetaNow(state));
    return writing;
  }

  async function writeMetaNow(state: object): Promise<void> {
    const meta = {
      v: 1,
      id: session.id,
      title: session.title,
      mimeType: session.mimeType,
      startedAt: session.startedAt,
      endedAt: null,
      size: uploadedBytes.value,
      status: 'recording',
      ...describe(),
      segmentCount: segmentCount.value,
      videoPath: `${session.dir}/recording.webm`,
      thumbPath: null,
      sheetPath: null,
      events: [...session.events],
      isActive: true,
      ...state,
    };
    // The next one comes soon, and nothing of the film depends on it.
    await store('meta.json', 'application/json', JSON.stringify(meta, null, 2)).catch(() => undefined);
  }

  const timer = setInterval(() => void writeMeta(), META_MS);

  return {
    segmentCount,
    uploadedBytes,
    writeMeta,
    add(blob: Blob): void {
      if (blob.size === 0) return;
      waiting.set(segmentCount.value++, blob);
      working ??= storeAll();
    },
    /** Completes when every piece is stored. */
    async settle(): Promise<void> {
      clearInterval(timer);
      while (working) await working;
    },
    abandon(): void {
      isStopped = true;
      clearInterval(timer);
    },
  };
}
