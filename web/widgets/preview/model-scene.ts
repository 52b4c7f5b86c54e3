import type { Object3D, PerspectiveCamera, Scene, WebGLRenderer } from 'three';
import type * as Engine from '../../libs/three.entry.ts';
import { asRecord } from '../../../src/common/json.ts';
import { HttpError } from '../failed-response.ts';
import { fmtSize } from './preview-kinds.ts';
import type { PreviewLookup } from './preview-messages.ts';

/** The app API's managed 3D scene, as far as the preview uses it. */
export type ModelSceneFactory = (
  canvas: HTMLCanvasElement,
  options: { onFrame: () => void },
) => Promise<{
  THREE: typeof Engine;
  renderer: WebGLRenderer;
  scene: Scene;
  camera: PerspectiveCamera;
  dispose(): void;
}>;

export interface ModelProgress {
  loaded: number;
  /** 0 when the server does not say. */
  total: number;
}

interface ModelRequest {
  three: ModelSceneFactory;
  canvas: HTMLCanvasElement;
  url: string;
  ext: string;
  onProgress: (progress: ModelProgress) => void;
  /** Releases the scene, during the load or after it. */
  signal: AbortSignal;
}

/** Shows a model on a canvas. Returns the operation that puts the camera back. */
export async function mountModel({ three, canvas, url, ext, onProgress, signal }: ModelRequest): Promise<() => void> {
  let controls: Engine.OrbitControls | undefined;
  const stage = await three(canvas, { onFrame: () => controls?.update() });
  const release = () => {
    controls?.dispose();
    stage.dispose();
  };
  try {
    signal.throwIfAborted();
    signal.addEventListener('abort', release);
    const orbit = new stage.THREE.OrbitControls(stage.camera, stage.renderer.domElement);
    orbit.enableDamping = true;
    controls = orbit;

    const root = await loadModelRoot(stage.THREE, url, ext, ({ loaded, total }) => {
      if (!signal.aborted) onProgress({ loaded: loaded || 0, total: total || 0 });
    });
    signal.throwIfAborted();
    stage.scene.add(root);
    fitModelInView(stage.THREE, root);
    const resetCamera = () => {
      stage.camera.position.set(0, 0.5, 3);
      orbit.target.set(0, 0, 0);
      orbit.update();
    };
    resetCamera();
    return resetCamera;
  } catch (error) {
    signal.removeEventListener('abort', release);
    release();
    // The engine's loaders carry a failed answer inside their error.
    const { response } = asRecord(error);
    throw response instanceof Response ? new HttpError(`HTTP ${response.status}`, response.status) : error;
  }
}

async function loadModelRoot(
  THREE: typeof Engine,
  url: string,
  ext: string,
  onProgress: (event: ProgressEvent) => void,
): Promise<Object3D> {
  if (ext === 'glb' || ext === 'gltf') return (await new THREE.GLTFLoader().loadAsync(url, onProgress)).scene;
  if (ext === 'obj') return new THREE.OBJLoader().loadAsync(url, onProgress);
  if (ext !== 'stl') throw new Error(`unsupported model format: ${ext || '?'}`);
  const geometry = await new THREE.STLLoader().loadAsync(url, onProgress);
  return new THREE.Mesh(
    geometry,
    new THREE.MeshStandardMaterial({ color: 0x9aa3b2, metalness: 0.15, roughness: 0.55 }),
  );
}

/** Makes the model two units across and centres it on the origin. */
function fitModelInView(THREE: typeof Engine, root: Object3D): void {
  const box = new THREE.Box3().setFromObject(root);
  const size = box.getSize(new THREE.Vector3());
  const scale = 2 / Math.max(size.x, size.y, size.z, 0.001);
  root.scale.multiplyScalar(scale);
  root.position.sub(box.getCenter(new THREE.Vector3())).multiplyScalar(scale);
}

/** From 0 to 100, or -1 while the total is not known. */
export function modelPct({ loaded, total }: ModelProgress): number {
  return total > 0 ? Math.min(100, Math.round((loaded / total) * 100)) : -1;
}

export function modelProgressText(tr: PreviewLookup, progress: ModelProgress): string {
  const [loaded, total] = [fmtSize(progress.loaded), fmtSize(progress.total)];
  if (!total) return loaded ? tr('modelLoadingBytes', { loaded }) : tr('modelLoading');
  return `${tr('modelLoadingPct', { pct: modelPct(progress) })} · ${tr('modelLoadingOf', { loaded, total })}`;
}
