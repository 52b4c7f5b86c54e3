/*
 * Keeps the recording options and those of the camera picture in two reactive objects that begin
 * with defaults. `load` lays the stored values over them and then checks the codec against what
 * the browser can record; until then the codec list is empty. `persist` writes both objects back.
 */
import { reactive, ref } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { CameraSize, Corner } from './geometry.ts';

export const RESOLUTIONS = {
  native: undefined,
  '720p': [1280, 720],
  '1080p': [1920, 1080],
  '1440p': [2560, 1440],
} as const;
export const FRAME_RATES = [15, 24, 30, 60];

const CODEC_CANDIDATES = [
  { label: 'AV1', mimeType: 'video/webm;codecs=av1' },
  { label: 'VP9', mimeType: 'video/webm;codecs=vp9' },
  { label: 'VP8', mimeType: 'video/webm;codecs=vp8' },
  { label: 'H.264', mimeType: 'video/webm;codecs=h264' },
];

export type Settings = ReturnType<typeof createSettings>;

/** What the user has chosen, kept from window to window. */
export function createSettings({ storage }: Pick<Os, 'storage'>) {
  const config = reactive({
    resolution: 'native' as keyof typeof RESOLUTIONS,
    frameRate: 60,
    videoBitsPerSecond: 4,
    mimeType: 'video/webm;codecs=vp9',
    audio: true,
    minimizeOnStart: true,
    countdown: true,
  });
  const pip = reactive({
    enabled: false,
    cameraId: '',
    microphoneId: '',
    position: 'bottom-right' as Corner,
    size: 'medium' as CameraSize,
  });
  const codecs = ref<{ label: string; mimeType: string }[]>([]);

  /** A codec that was chosen in another browser may be missing in this one. */
  function checkCodecs(): void {
    // Without a `MediaRecorder` the call yields undefined and no candidate passes, which leaves
    // plain WebM as the only entry.
    const supported = CODEC_CANDIDATES.filter(({ mimeType }) => globalThis.MediaRecorder?.isTypeSupported(mimeType));
    codecs.value = supported.length > 0 ? supported : [{ label: 'WebM', mimeType: 'video/webm' }];
    // A listed choice stays; otherwise the first entry replaces it. If only VP8 and H.264 are
    // supported, a chosen VP9 becomes VP8.
    if (!codecs.value.some(({ mimeType }) => mimeType === config.mimeType)) {
      config.mimeType = codecs.value[0]?.mimeType ?? 'video/webm';
    }
  }

  return {
    config,
    pip,
    codecs,
    async load(): Promise<void> {
      const read = (key: string) => storage.get(key).catch(() => null);
      const [storedConfig, storedPip] = await Promise.all([read('config'), read('pip')]);
      // An older record lacks what was added since, which keeps its default.
      Object.assign(config, asRecord(storedConfig));
      Object.assign(pip, asRecord(storedPip));
      checkCodecs();
    },
    async persist(): Promise<void> {
      // The spreads store plain copies, not the reactive proxies. A failed write does not reject,
      // so a caller need not wait or catch.
      await Promise.allSettled([storage.set('config', { ...config }), storage.set('pip', { ...pip })]);
    },
  };
}
