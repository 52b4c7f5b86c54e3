import { onScopeDispose, ref, shallowRef } from 'vue';
import type { Settings } from './settings.ts';

export type Camera = ReturnType<typeof createCamera>;

/** The camera, with the chosen microphone. */
export function createCamera({ pip }: Settings, onFailure: (error: unknown) => void, onFirst: () => void) {
  const stream = shallowRef<MediaStream | null>(null);
  const cameraDevices = shallowRef<MediaDeviceInfo[]>([]);
  const microphoneDevices = shallowRef<MediaDeviceInfo[]>([]);
  const aspect = ref(4 / 3);
  let latest = 0;
  let isKnown = false;
  let isGone = false;

  async function enumerateDevices(): Promise<void> {
    const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);
    cameraDevices.value = devices?.filter(({ kind }) => kind === 'videoinput') ?? [];
    microphoneDevices.value = devices?.filter(({ kind }) => kind === 'audioinput') ?? [];
    pip.cameraId ||= cameraDevices.value[0]?.deviceId ?? '';
    pip.microphoneId ||= microphoneDevices.value[0]?.deviceId ?? '';
  }

  function stopCameraStream(): void {
    latest++;
    for (const track of stream.value?.getTracks() ?? []) track.stop();
    stream.value = null;
  }

  onScopeDispose(() => {
    isGone = true;
    stopCameraStream();
  });

  return {
    stream,
    cameraDevices,
    microphoneDevices,
    aspect,
    enumerateDevices,
    stopCameraStream,

    /** Without a camera, picture-in-picture is switched off. */
    async startCameraStream(): Promise<void> {
      if (isGone) return;
      const current = ++latest;
      const exactly = (deviceId: string) => (deviceId ? { deviceId: { exact: deviceId } } : {});
      try {
        const captured = await navigator.mediaDevices.getUserMedia({
          video: { ...exactly(pip.cameraId), width: { ideal: 640 }, height: { ideal: 480 } },
          audio: pip.microphoneId ? exactly(pip.microphoneId) : false,
        });
        // Permission may come when nobody wants the camera any more.
        if (current !== latest) {
          for (const track of captured.getTracks()) track.stop();
          return;
        }
        stream.value = captured;
        const { width = 4, height = 3 } = captured.getVideoTracks()[0]?.getSettings() ?? {};
        aspect.value = width / height;
      } catch (error) {
        if (current !== latest) return;
        pip.enabled = false;
        onFailure(error);
        return;
      }
      // The names of the devices can be read from now on.
      await enumerateDevices();
      if (!isKnown) onFirst();
      isKnown = true;
    },
  };
}
