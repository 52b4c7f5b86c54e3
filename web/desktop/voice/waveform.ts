/*
 * Draws the microphone's recent level as a row of bars that moves left by one bar per frame. A
 * fixed-length history holds one level for each bar, the newest at the right. Every frame sizes
 * and clears the canvas, takes in one new level and paints all bars again. The loop keeps itself
 * going until the returned function cancels the frame that is pending.
 */
import { liveVoice } from '../../services/voice/live.ts';

const BARS = 56;
const MIN_BAR_HEIGHT = 2;

/** Scrolls the microphone's level across a canvas, frame by frame, until the returned function is called. */
export function runWaveform(canvas: HTMLCanvasElement, isLive: () => boolean): () => void {
  const history = Array.from({ length: BARS }, () => 0);
  let frame = requestAnimationFrame(draw);

  function draw(now: number): void {
    // Asked for before anything can return, so a canvas without a size is tried again and drawing
    // starts once it has one.
    frame = requestAnimationFrame(draw);
    const { clientWidth: width, clientHeight: height } = canvas;
    const pen = width && height ? prepare(canvas) : null;
    if (!pen) return;

    const live = isLive();
    // Zeros are pushed when not live, so the old bars scroll out instead of vanishing.
    history.push(live ? liveVoice.voiceLevel : 0);
    history.shift();

    // At a width of 560 each slot is 10 wide and its bar 5.2, set in by 2.4 on either side.
    const slot = width / BARS;
    const barWidth = Math.max(1.5, 0.52 * slot);
    history.forEach((level, index) => {
      // A slow ripple shows that a silent microphone is still being listened to.
      const idle = live ? 0.05 + 0.045 * Math.sin((now / 1000) * 2.4 + index * 0.55) : 0;
      // Levels above 1 are capped and 6 pixels stay free: at a height of 46, a level of 0.5 gives
      // a bar of 20.
      const barHeight = Math.max(MIN_BAR_HEIGHT, Math.min(1, Math.max(level, idle)) * (height - 6));
      // Fades from 0.3 for the oldest bar to almost 1 for the newest.
      pen.globalAlpha = 0.3 + (0.7 * index) / BARS;
      pen.beginPath();
      pen.roundRect(
        (index + 0.24) * slot,
        (height - barHeight) / 2,
        barWidth,
        barHeight,
        Math.min(barWidth, barHeight) / 2,
      );
      pen.fill();
    });
  }

  return () => cancelAnimationFrame(frame);
}

/** An empty canvas at the screen's resolution, with the accent's gradient as its paint. */
function prepare(canvas: HTMLCanvasElement): CanvasRenderingContext2D | null {
  const pen = canvas.getContext('2d');
  if (!pen) return null;
  const { clientWidth, clientHeight } = canvas;
  for (const [side, length] of [
    ['width', clientWidth],
    ['height', clientHeight],
  ] as const) {
    const pixels = Math.round(length * devicePixelRatio);
    // Assigning a canvas size, even the same one, resets the canvas, so it is done only on a
    // change.
    if (canvas[side] !== pixels) canvas[side] = pixels;
  }
  // Sets the scale outright rather than adding to the last frame's, so drawing can go on in CSS
  // pixels.
  pen.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
  pen.clearRect(0, 0, clientWidth, clientHeight);

  const tokens = getComputedStyle(canvas);
  const token = (name: string, fallback: string) => tokens.getPropertyValue(name).trim() || fallback;
  const gradient = pen.createLinearGradient(0, 0, clientWidth, 0);
  gradient.addColorStop(0, token('--accent-2', '#3fd0c0'));
  gradient.addColorStop(1, token('--accent', '#2ec8a2'));
  pen.fillStyle = gradient;
  pen.shadowColor = `rgba(${token('--accent-rgb', '46, 200, 162')}, 0.55)`;
  pen.shadowBlur = 6;
  return pen;
}
