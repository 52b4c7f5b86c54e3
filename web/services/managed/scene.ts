/*
 * Builds a renderer, a scene and a camera on a canvas and runs a frame loop until the managed
 * handle is disposed. A resize observer keeps the drawing buffer and the camera's aspect in step
 * with the layout. Each frame first calls the app's `onFrame` and then draws, unless the app
 * renders itself. Cleanup stops the loop before it releases GPU resources, so no later frame uses
 * them.
 */
import type { BufferGeometry, Material, Object3D, Scene, WebGLRenderer } from 'three';
import { setAppError } from '../../core/apps/app-error.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { manage } from '../../core/windows/resources.ts';
import type { Libraries } from '../libs/library-types.ts';
import { loadLib } from '../libs/load-lib.ts';

export interface SceneOptions {
  antialias?: boolean;
  alpha?: boolean;
  maxDpr?: number;
  fov?: number;
  near?: number;
  far?: number;
  /** The camera's distance. */
  z?: number;
  /** False leaves out the room that lights physically based materials without lamps. */
  env?: boolean;
  /** False is for callers that render themselves, as a post-processing chain does. */
  render?: boolean;
  /** Both times are in seconds. */
  onFrame?: (delta: number, elapsed: number) => void;
}

type Engine = Libraries['three'];

/** A lit 3D scene that fills its canvas and draws on every frame. */
export async function createManagedThree(
  win: WindowRecord | null,
  canvas: HTMLCanvasElement | null | undefined,
  options: SceneOptions = {},
) {
  if (!canvas) throw new Error('os.three: missing canvas element');
  const { antialias = true, alpha = true, maxDpr = 2, fov = 45, near = 0.1, far = 100, z = 5 } = options;
  const THREE = await loadLib('three');

  const renderer = new THREE.WebGLRenderer({ canvas, antialias, alpha });
  // Caps the cost of dense screens: a ratio of 3 is drawn at 2 by default, which is 4 instead of 9
  // pixels per CSS pixel.
  renderer.setPixelRatio(Math.min(devicePixelRatio || 1, maxDpr));
  const scene = new THREE.Scene();
  if (options.env !== false) scene.environment = roomLight(THREE, renderer);
  const camera = new THREE.PerspectiveCamera(fov, 1, near, far);
  camera.position.z = z;

  const fit = () => {
    // A canvas without layout measures 0, and 0 / 0 would make the aspect NaN; it counts as 1 by 1
    // instead.
    const [width, height] = [canvas.clientWidth || 1, canvas.clientHeight || 1];
    // False leaves the canvas's CSS size alone, so that the page's layout goes on deciding what is
    // measured here.
    renderer.setSize(width, height, false);
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
  };
  const observer = new ResizeObserver(fit);
  observer.observe(canvas.parentElement ?? canvas);
  fit();

  const clock = new THREE.Timer();
  let frame = requestAnimationFrame(function draw() {
    clock.update();
    try {
      options.onFrame?.(clock.getDelta(), clock.getElapsed());
    } catch (error) {
      // An error in `onFrame` is reported, but the loop goes on.
      setAppError(win, error);
    }
    // `onFrame` may have disposed the handle. Cancelling the frame that is already running has no
    // effect, so without this check the loop would queue another.
    if (handle.disposed) return;
    if (options.render !== false) renderer.render(scene, camera);
    frame = requestAnimationFrame(draw);
  });

  const handle = manage(win, { THREE, renderer, scene, camera }, () => {
    cancelAnimationFrame(frame);
    observer.disconnect();
    releaseScene(THREE, scene);
    renderer.dispose();
  });
  return handle;
}

function roomLight(THREE: Engine, renderer: WebGLRenderer) {
  const generator = new THREE.PMREMGenerator(renderer);
  const { texture } = generator.fromScene(new THREE.RoomEnvironment(), 0.04);
  generator.dispose();
  return texture;
}

function releaseScene(THREE: Engine, scene: Scene): void {
  // Groups have neither geometry nor material, hence the empty default; `flat` lets one material
  // and a list take the same path.
  scene.traverse(({ geometry, material = [] }: Object3D & Drawn) => {
    geometry?.dispose();
    for (const each of [material].flat()) {
      for (const property of Object.values(each)) {
        if (property instanceof THREE.Texture) property.dispose();
      }
      each.dispose();
    }
  });
  scene.environment?.dispose();
}

interface Drawn {
  geometry?: BufferGeometry;
  material?: Material | Material[];
}
