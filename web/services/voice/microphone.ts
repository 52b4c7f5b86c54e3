import { asRecord, asText } from '../../../src/common/json.ts';
import { t } from '../../core/i18n/translate.ts';
import VOICE_TAP_WORKLET from './pcm-tap.worklet.js?raw';

const SCRIPT_TAP_FRAMES = 2048;

type OnBlock = (block: Float32Array) => void;

/** Asks for the microphone, and gives it back when `signal` aborts. What it rejects with can be shown to the user. */
export async function openMic(deviceId: string | undefined, signal: AbortSignal): Promise<MediaStream> {
  if (!navigator.mediaDevices?.getUserMedia) throw new Error(t(isSecureContext ? 'voiceUnsupported' : 'voiceInsecure'));
  const audio = { channelCount: 1, echoCancellation: true, noiseSuppression: true };
  const stream = await navigator.mediaDevices
    .getUserMedia({ audio: deviceId ? { ...audio, deviceId: { exact: deviceId } } : audio })
    .catch((error: unknown) => {
      const { message, name } = asRecord(error);
      throw new Error(t('voiceMicDenied', { error: asText(message || name) }));
    });

  const release = () => stream.getTracks().forEach((track) => track.stop());
  if (signal.aborted) release();
  else signal.addEventListener('abort', release);
  return stream;
}

/** Hands the stream's samples to `onBlock` until `signal` aborts. Gives their rate. */
export async function setupTap(stream: MediaStream, onBlock: OnBlock, signal: AbortSignal): Promise<number> {
  const context = new AudioContext();
  // Neither closing nor resuming a context can fail in a way that anything could be done about.
  signal.addEventListener('abort', () => void context.close().catch(() => {}));

  const tap = context.audioWorklet ? await workletTap(context, onBlock) : scriptTap(context, onBlock);
  // A graph is rendered only when it reaches the output, where the user is not to hear themselves.
  const mute = new GainNode(context, { gain: 0 });
  context.createMediaStreamSource(stream).connect(tap).connect(mute).connect(context.destination);
  if (context.state === 'suspended') context.resume().catch(() => {});
  return context.sampleRate;
}

async function workletTap(context: AudioContext, onBlock: OnBlock): Promise<AudioNode> {
  const url = URL.createObjectURL(new Blob([VOICE_TAP_WORKLET], { type: 'text/javascript' }));
  await context.audioWorklet.addModule(url).finally(() => URL.revokeObjectURL(url));
  const tap = new AudioWorkletNode(context, 'ostrel-pcm-tap', { numberOfInputs: 1, numberOfOutputs: 1 });
  tap.port.onmessage = ({ data }: MessageEvent<Float32Array>) => onBlock(data);
  return tap;
}

function scriptTap(context: AudioContext, onBlock: OnBlock): AudioNode {
  const tap = context.createScriptProcessor(SCRIPT_TAP_FRAMES, 1, 1);
  tap.onaudioprocess = ({ inputBuffer }) => onBlock(inputBuffer.getChannelData(0).slice());
  return tap;
}
