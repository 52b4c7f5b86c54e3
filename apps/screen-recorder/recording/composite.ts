/*
 * Merges a screen stream and a camera stream into one. Both play in muted video elements outside
 * the page, and a loop paints them on the given canvas, whose captured stream supplies the
 * picture, while an audio graph joins the sound tracks. Position and size are read anew for each
 * painted frame, so a change shows during a recording. The loop and the audio graph run until
 * `stop` is called.
 */
import { calcPipRect } from './geometry.ts';
import type { Settings } from './settings.ts';

const RADIUS = 8;
const BORDER = 3;

async function playing(stream: MediaStream): Promise<HTMLVideoElement> {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = stream;
  await video.play();
  return video;
}

/** Paints the camera over the screen, on a canvas that can be recorded, and mixes their sounds. */
export async function composeStreams(
  canvas: HTMLCanvasElement,
  screen: MediaStream,
  camera: MediaStream,
  { config, pip }: Settings,
) {
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('no canvas');
  const [picture, face] = await Promise.all([playing(screen), playing(camera)]);
  const accent = getComputedStyle(canvas).getPropertyValue('--accent').trim() || '#007aff';
  let drawn = 0;
  let frame = 0;

  function draw(): void {
    const size: [number, number] = [picture.videoWidth || 1920, picture.videoHeight || 1080];
    // Setting a canvas size clears the canvas, so it is done only when the screen picture has
    // changed its size.
    if (canvas.width !== size[0] || canvas.height !== size[1]) [canvas.width, canvas.height] = size;
    context!.drawImage(picture, 0, 0, ...size);
    const { x, y, width, height } = calcPipRect(size, [face.videoWidth, face.videoHeight], pip.position, pip.size);
    // Saving and restoring confines the clip to the camera picture; otherwise the next screen
    // picture would be painted only inside that rectangle.
    context!.save();
    context!.beginPath();
    context!.roundRect(x, y, width, height, RADIUS);
    context!.clip();
    context!.drawImage(face, x, y, width, height);
    context!.restore();
    context!.strokeStyle = accent;
    context!.lineWidth = BORDER;
    context!.beginPath();
    context!.roundRect(x, y, width, height, RADIUS);
    context!.stroke();
  }

  function loop(now: number): void {
    // Requested before the early return, so a skipped picture does not end the loop. At 30 frames
    // a second the threshold is 31.3 ms: on a 60 Hz display the call after 16.7 ms is skipped and
    // the one after 33.3 ms paints.
    frame = requestAnimationFrame(loop);
    // Displays refresh at odd rates, so a picture may come a little early.
    if (now - drawn < 1000 / config.frameRate - 2) return;
    drawn = now;
    draw();
  }
  draw();
  frame = requestAnimationFrame(loop);

  const sounds = [...(config.audio ? screen.getAudioTracks() : []), ...camera.getAudioTracks()];
  const mixer = sounds.length > 0 ? new AudioContext() : null;
  const mixed = mixer?.createMediaStreamDestination();
  // A source node plays only one audio track of its stream, so each track gets a stream and a node
  // of its own.
  for (const track of sounds) if (mixed) mixer?.createMediaStreamSource(new MediaStream([track])).connect(mixed);

  return {
    stream: new MediaStream([
      ...canvas.captureStream(config.frameRate).getVideoTracks(),
      ...(mixed?.stream.getAudioTracks() ?? []),
    ]),
    stop(): void {
      cancelAnimationFrame(frame);
      void mixer?.close().catch(() => undefined);
      canvas.width = 0;
      canvas.height = 0;
    },
  };
}
