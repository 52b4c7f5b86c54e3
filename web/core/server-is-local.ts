import { store } from './store.ts';

const LOOPBACK_HOSTS = new Set(['localhost', '127.0.0.1', '::1', '[::1]']);

/** Whether the server runs on the browser's machine. The setting wins: behind a tunnel, loopback proves nothing. */
export function serverIsLocal(): boolean {
  return store.remote === 'auto' ? LOOPBACK_HOSTS.has(location.hostname.toLowerCase()) : !store.remote;
}
