import { shallowRef } from 'vue';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { SharedKey } from '../../data/storage-keys.ts';
import type { Tr } from '../../texts/dictionary.ts';

const CAPTION_KEY: SharedKey = 'canvasRecordCaption';

const REC_MIMES = [
  { mime: 'audio/webm', label: 'WebM', extension: 'webm' },
  { mime: 'audio/mp4', label: 'MP4', extension: 'm4a' },
  { mime: 'audio/ogg', label: 'Ogg', extension: 'ogg' },
] as const;

export interface Microphone {
  /** Empty for the system's own choice. */
  id: string;
  label: string;
}

export const extensionFor = (mime: string): string =>
  REC_MIMES.find((format) => mime.startsWith(format.mime))?.extension ?? 'webm';

/** How recordings are made, the same for all cards of the window. */
export function createRecordingSettings({ os, tr }: { os: Pick<Os, 'storage' | 'state'>; tr: Tr }) {
  const formats = REC_MIMES.filter(({ mime }) => globalThis.MediaRecorder?.isTypeSupported(mime));
  const microphones = shallowRef<readonly Microphone[]>([]);
  const microphone = shallowRef('');
  /** Only when asked for: they send what is said to the recogniser. */
  const wantsCaptions = shallowRef(false);
  void os.storage
    .get(CAPTION_KEY, false)
    .then((wanted) => (wantsCaptions.value = wanted === true || wanted === '1'))
    .catch(() => {});

  return {
    formats,
    format: shallowRef<string>(formats[0]?.mime ?? ''),
    microphones,
    microphone,
    wantsCaptions,
    /** Somebody can turn speech into text while it is spoken. */
    canCaption: (): boolean => os.state.asr.engine === 'browser' || os.state.asr.ready,

    setCaptions(wanted: boolean): void {
      wantsCaptions.value = wanted;
      // The next window asks again, which is all that is lost.
      void os.storage.set(CAPTION_KEY, wanted).catch(() => {});
    },

    async loadMicrophones(): Promise<void> {
      const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? [];
      const inputs = devices.filter(({ kind }) => kind === 'audioinput');
      // The browser names none before the user has let it use one.
      const named = inputs.filter(({ deviceId }) => deviceId);
      microphones.value = (named.length > 0 ? named : inputs.slice(0, 1)).map(({ deviceId, label }, index) => ({
        id: deviceId,
        label: label.trim() || tr('canvasMicN', { n: index + 1 }),
      }));
      if (!microphones.value.some(({ id }) => id === microphone.value)) {
        microphone.value = microphones.value[0]?.id ?? '';
      }
    },
  };
}
