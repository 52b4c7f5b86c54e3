export type Corner = 'bottom-right' | 'top-right' | 'bottom-left' | 'top-left';
export type CameraSize = 'small' | 'medium' | 'large';

/** The share of the frame's width that the camera picture takes. */
const PIP_SIZE_RATIO: Record<CameraSize, number> = { small: 0.15, medium: 0.2, large: 0.25 };
const PIP_MARGIN_PX = 20;

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where the camera picture lies in a frame, both in a recording and in the preview before it. */
export function calcPipRect(
  [cw, ch]: [width: number, height: number],
  [camW, camH]: [width: number, height: number],
  position: Corner,
  size: CameraSize,
): Rect {
  const width = cw * PIP_SIZE_RATIO[size];
  const height = (width * (camH || 3)) / (camW || 4);
  const margin = Math.min(PIP_MARGIN_PX, Math.max(8, 0.025 * Math.min(cw, ch)));
  return {
    x: position.endsWith('left') ? margin : cw - width - margin,
    y: position.startsWith('top') ? margin : ch - height - margin,
    width,
    height,
  };
}
