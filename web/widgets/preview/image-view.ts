/*
 * Keeps one reactive state for an image's zoom, pan and rotation, and derives the CSS from it.
 * Pointer and wheel handlers change the state with the animation off, while the button operations
 * switch it on. `measure` has to run once the image has its natural size; until then the style
 * falls back to a plain transform.
 */
import { computed, type CSSProperties, reactive } from 'vue';
import { clamp } from '../../../src/common/clamp.ts';

const MIN_SCALE = 0.1;
const MAX_SCALE = 16;
const PINCH_RATE = 0.01;
const WHEEL_RATE = 0.0022;

const AT_REST = { scale: 1, x: 0, y: 0 };
const UNMEASURED = { natW: 0, natH: 0, baseW: 0, baseH: 0 };

export type ImageView = ReturnType<typeof createImageView>;

/** The zoom, pan and rotation of a previewed image. */
export function createImageView() {
  const view = reactive({
    ...AT_REST,
    ...UNMEASURED,
    /** In degrees; it accumulates, so that the animation always turns forward. */
    rot: 0,
    anim: false,
    dragging: false,
    mode: 'fit' as 'fit' | 'actual',
  });
  let grip = { x: 0, y: 0 };

  const style = computed((): CSSProperties => {
    const { scale, x, y, rot } = view;
    // In actual mode at scale 1, one image pixel covers one device pixel: 800 pixels at a ratio of
    // 2 are 400 CSS pixels wide.
    const [width, height] =
      view.mode === 'actual' && view.natW
        ? [view.natW / devicePixelRatio, view.natH / devicePixelRatio]
        : [view.baseW, view.baseH];
    if (!width) return { transform: `translate(${x}px, ${y}px) scale(${scale}) rotate(${rot}deg)` };
    // Zooming the layout box, not a bitmap of it, keeps a vector image sharp.
    return {
      width: `${width * scale}px`,
      height: `${height * scale}px`,
      maxWidth: 'none',
      maxHeight: 'none',
      transform: `translate(${x}px, ${y}px) rotate(${rot}deg)`,
    };
  });

  function measure({ naturalWidth: natW, naturalHeight: natH }: HTMLImageElement, viewport: Element, vector: boolean) {
    // Other than vector images get a base size of 0, which makes `style` scale them by transform
    // in fit mode. A vector image is shrunk to fit but not enlarged: 800 by 400 in a 400 by 400
    // viewport gives 400 by 200.
    const fit = vector && natW && natH ? Math.min(1, viewport.clientWidth / natW, viewport.clientHeight / natH) : 0;
    Object.assign(view, { natW, natH, baseW: natW * fit, baseH: natH * fit });
  }

  function wheel(event: WheelEvent, viewport: Element) {
    view.anim = false;
    // Sideways movement pans; a purely vertical wheel zooms. Browsers report a trackpad pinch as a
    // wheel event with `ctrlKey` set.
    if (event.deltaX && !event.ctrlKey && !event.metaKey) {
      view.x -= event.deltaX;
      view.y -= event.deltaY;
      return;
    }
    // The exponential makes equal steps in opposite directions cancel out.
    const factor = Math.exp(-event.deltaY * (event.ctrlKey ? PINCH_RATE : WHEEL_RATE));
    const box = viewport.getBoundingClientRect();
    const px = event.clientX - box.left - box.width / 2;
    const py = event.clientY - box.top - box.height / 2;
    const scale = clamp(view.scale * factor, MIN_SCALE, MAX_SCALE);
    // The pixel under the cursor stays where it is.
    const growth = scale / view.scale;
    // Offsets count from the viewport's centre. Doubling the scale with the cursor at 100 and no
    // pan gives x = 100 - 2 * 100 = -100. At a zoom limit the growth is 1, so nothing moves.
    Object.assign(view, { scale, x: px - growth * (px - view.x), y: py - growth * (py - view.y) });
  }

  function grab(event: PointerEvent, viewport: Element) {
    if (event.button !== 0) return;
    event.preventDefault();
    viewport.setPointerCapture(event.pointerId);
    // The pointer's distance from the pan stays fixed during a drag, so `drag` can set positions
    // without adding up steps.
    grip = { x: event.clientX - view.x, y: event.clientY - view.y };
    Object.assign(view, { dragging: true, anim: false });
  }

  function drag(event: PointerEvent) {
    if (view.dragging) Object.assign(view, { x: event.clientX - grip.x, y: event.clientY - grip.y });
  }

  const change = (changes: Partial<typeof view>) => void Object.assign(view, changes);

  return {
    view,
    style,
    measure,
    wheel,
    grab,
    drag,
    drop: () => change({ dragging: false }),
    rotate: () => change({ rot: view.rot + 90, anim: true }),
    toggleFitMode: () => change({ ...AT_REST, mode: view.mode === 'fit' ? 'actual' : 'fit', anim: true }),
    recentre: () => change({ ...AT_REST, rot: 0, anim: true }),
    /** For another image. */
    clear: () => change({ ...AT_REST, ...UNMEASURED, rot: 0, mode: 'fit', anim: false, dragging: false }),
  };
}
