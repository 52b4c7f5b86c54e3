/*
 * Holds one camera stream, with a microphone track when one is chosen, and the lists of devices to
 * choose from. Starting asks the browser for the devices saved in the settings, saves the ones it
 * really got and then refreshes the lists. Starting and stopping share a counter that both raise:
 * a start that finds it changed after waiting has been overtaken and drops its result. Disposing
 * the scope stops the stream and bars later starts.
 */
import { onScopeDispose, ref, shallowRef } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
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
    // Only an empty id is filled in, so a stored choice stays even when its device is not in the
    // list. Without devices both ids stay empty.
    pip.cameraId ||= cameraDevices.value[0]?.deviceId ?? '';
    pip.microphoneId ||= microphoneDevices.value[0]?.deviceId ?? '';
  }

  function capture(): Promise<MediaStream> {
    const size = { width: { ideal: 640 }, height: { ideal: 480 } };
    // An empty id adds no constraint, which leaves the choice of camera to the browser. An empty
    // microphone id is different: it turns sound off.
    const exactly = (deviceId: string) => (deviceId ? { deviceId: { exact: deviceId } } : {});
    const hasSound = pip.microphoneId !== '';
    return navigator.mediaDevices
      .getUserMedia({ video: { ...exactly(pip.cameraId), ...size }, audio: hasSound && exactly(pip.microphoneId) })
      .catch((error: unknown) => {
        // A device that was chosen in another browser, or has been unplugged: any other will do.
        if (asRecord(error).name !== 'OverconstrainedError') throw error;
        return navigator.mediaDevices.getUserMedia({
          video: size,
          audio: hasSound && microphoneDevices.value.length > 0,
        });
      });
  }

  function stopCameraStream(): void {
    // A start still waiting for permission sees the new number and stops its own tracks when they
    // arrive.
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
      try {
        const captured = await capture();
        // Permission may come when nobody wants the camera any more.
        if (current !== latest) {
          for (const track of captured.getTracks()) track.stop();
          return;
        }
        stream.value = captured;
        // A track that does not report its size counts as 4 by 3; one of 640 by 480 gives the same
        // 1.33.
        const { width = 4, height = 3, deviceId } = captured.getVideoTracks()[0]?.getSettings() ?? {};
        aspect.value = width / height;
        pip.cameraId = deviceId ?? pip.cameraId;
        pip.microphoneId = captured.getAudioTracks()[0]?.getSettings().deviceId ?? pip.microphoneId;
      } catch (error) {
        if (current !== latest) return;
        pip.enabled = false;
        onFailure(error);
        return;
      }
      // The names of the devices can be read from now on.
      await enumerateDevices();
      // Runs once, after the first successful start, when the lists have been refreshed.
      if (!isKnown) onFirst();
      isKnown = true;
    },
  };
}
