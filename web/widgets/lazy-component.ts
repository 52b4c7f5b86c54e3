import { type AsyncComponentLoader, type Component, defineAsyncComponent } from 'vue';
import { loadWhenServed, MOST_ATTEMPTS } from './server-back.ts';

/** A component whose code comes with the first template that uses it, or as soon after that as there is a server. */
export function lazyComponent<Loaded extends Component>(load: AsyncComponentLoader<Loaded>): Loaded {
  return defineAsyncComponent<Loaded>(() => loadWhenServed(load, { attempts: MOST_ATTEMPTS }));
}
