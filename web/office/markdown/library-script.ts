import { loadHeadElement } from '../../widgets/library-loader.ts';
import { loadOnce } from '../../widgets/load-once.ts';
import { officeUrl } from '../config.ts';

const scripts = new Map<string, Promise<unknown>>();

/** A script that the editor library brings, loaded once into the page; its result is the global that it defines. */
export async function loadScript<Library>(file: string, global: string): Promise<Library> {
  const library: unknown = await loadOnce(scripts, file, async () => {
    const src = officeUrl(`markdown/dist/js/${file}`);
    await loadHeadElement(Object.assign(document.createElement('script'), { src }), `${file} load failed`);
    return Reflect.get(globalThis, global);
  });
  return library as Library;
}
